#include "app/start_up.h"

#include "app/game_app.h"
#include "app/icon.h"
#include "base/text.h"
#include "display/kernels/area.h"
#include "framework/idle_drawing.h"
#include "objects/compositor/canvas_objects.h"
#include "platform/calendar.h"
#include "platform/encoding.h"
#include "platform/keys.h"
#include "platform/log.h"
#include "resources/yrc_archive.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"

namespace vn {

namespace {

// "/L" and the game's folder, or both in one.
std::string gameFolder(Disk& disk, const std::vector<std::string>& arguments) {
  if (arguments.empty() || !toLower(arguments[0].substr(0, 2)).starts_with("/l")) return {};
  const std::string folder = arguments[0].size() > 2 ? arguments[0].substr(2)
                             : arguments.size() > 1  ? arguments[1]
                                                     : "";
  return folder.empty() ? folder : disk.absolute(folder);
}

void registerDecoders(GameApp& app) {
  app.images.RegisterBuiltIns();
  app.images.ScanFolder(kPluginFolder);
  registerYrcDecoder(app.files);
  app.files.ScanYadFolder(kPluginFolder);
  app.sound.decoders.ScanFolder(kPluginFolder);
  app.spiPlugins.ScanFolder(kPluginFolder);
}

// Look-up order: the highest patch first, "PATCH.YRC" and "SCRIPT.YRC" last. The highest ones exist only with those
// below them.
void mountArchives(FileSystem& files) {
  if (files.MountArchive("PATCH.YRC", -2, {.append = true}) == 0) {
    for (int number = 2; files.MountArchive("PATCH" + std::to_string(number) + ".YRC", -2, {}) == 0; ++number) {
    }
  }
  files.MountArchive("SCRIPT.YRC", -2, {.ownFolder = true, .append = true});
}

bool lockSingleCopy(GameApp& app) {
  const std::string name = "Yarvelle DX" + app.store.texts.name;
  System& system = app.platform.system();
  if (!app.settings.app.singleInstance || system.lockSingleCopy(name)) return true;
  system.callOtherCopy(name);
  logWarning("This game runs already, perhaps on another display or in another session: its window comes to the front");
  return false;
}

// In Latin letters, which can be shown without it.
void tellMissingFont(GameApp& app) {
  if (!app.platform.fonts().japaneseFonts().proportional.file.empty()) return;
  BoxRequest box{.title = "No Japanese font",
                 .text =
                     "The texts of this game cannot be seen: no Japanese font is installed.\n"
                     "Please install one, such as \"fonts-ipafont-gothic\", and start again.",
                 .icon = Icon::kWarning};
  app.platform.dialogs().box(box);
}

// False when a game that only runs in a window finds no desktop for it.
bool checkDesktop(GameApp& app) {
  app.monitors.Refresh(app.platform.window().monitors());
  const auto& monitors = app.monitors.monitors();
  if (app.settings.app.screenModes != 0 || monitors.empty()) return true;
  const char* complaint = nullptr;
  if (monitors[0].depth <= 8)
    complaint = "画面モードをHighColor(16bit)以上にして起動して下さい";
  else if (!app.window.DesktopFits())
    complaint = "画面解像度を現在の設定より大きくして起動して下さい";
  if (complaint) app.messages.Show(sjis(complaint), Icon::kInformation);
  return !complaint;
}

// False when the settings want a log that cannot be written. It tells what the processor offers, not what is used.
bool beginLog(GameApp& app) {
  IdentifyCpu(app.platform.system(), app.processor);
  if (!app.settings.user.writeLog) return true;
  app.log = std::make_unique<StartLog>(app);
  if (app.log->Begin()) return true;
  app.messages.Show(sjis("ログファイルの作成に失敗"), Icon::kError);
  return false;
}

void applyProcessorSettings(GameApp& app) {
  ProcessorInfo& processor = app.processor;
  const EngineUserRecord& user = app.settings.user;
  if (!user.allowCmov) processor.cmov = 0;
  if (!user.allowMmx) processor.mmx = processor.extendedMmx = 0;
  if (!user.allowSse) processor.sse = processor.extendedMmx = 0;
  if (!user.allowSse2) processor.sse2 = 0;
  fastRules = processor.mmx != 0;
}

// The picture that scripts find as the screen image.
bool makeScreenCanvas(GameApp& app) {
  const AppRecord& record = app.settings.app;
  const uint8_t kind = app.settings.user.screenCanvas;
  app.display.screenSize = {record.screenWidth, record.screenHeight};
  if (kind == 0) return true;
  auto canvas = std::make_unique<SceneOverlayCanvas>();
  if (canvas->Create(record.screenWidth, record.screenHeight, 32, kind == 2 ? kWithOverlay : kWithoutStage) != 0) {
    app.messages.Show(sjis("ディスプレイキャンバスの作成に失敗"), Icon::kError);
    return false;
  }
  app.display.SetScreenImage(canvas.get());
  app.firstCanvas = std::move(canvas);
  return true;
}

bool wantsFullScreen(GameApp& app) {
  enum Modes : uint8_t { kWindowOnly, kFullScreenOnly };
  const uint8_t modes = app.settings.app.screenModes, wanted = app.settings.screen.screenMode;
  if (modes == kWindowOnly) return false;
  const Window& window = app.platform.window();
  const bool asksForWindow = window.keyHeld(kKeyLeftControl) || window.keyHeld(kKeyRightControl);
  if (!app.window.DesktopFits()) return asksForWindow || modes == kFullScreenOnly || wanted != kWindowScreen;
  return !asksForWindow && (wanted == kFullScreen || modes == kFullScreenOnly);
}

// A full screen that is refused leaves the window, unless the game has none.
bool setFirstScreenMode(GameApp& app) {
  const bool full = wantsFullScreen(app);
  const bool fullOnly = app.settings.app.screenModes == 1;
  if (app.window.SwitchScreenMode(full) || (full && !fullOnly && app.window.SwitchScreenMode(false))) return true;
  app.messages.Show(sjis("画面の初期化に失敗 : 3"), Icon::kError);
  return false;
}

void startDevices(GameApp& app) {
  const Settings& settings = app.settings;
  app.graphicsLibrary = LoadGraphicsLibrary(app.platform.system());
  if (app.graphicsLibrary) {
    SetActiveGraphicsLibrary(&app.graphicsLibrary->operations());
  } else {
    app.messages.Show(sjis("ライブラリ「pixelops」を読み込めないため、人物や文字など、画像の一部を表示できません。\n"
                           "「pixelops」がプログラムと同じフォルダにあるか確認して下さい。"),
                      Icon::kWarning);
  }
  DrawStage::banding = settings.game.bandedComposition != 0;
  app.images.SetImageCacheLimit(settings.game.imageCacheMegabytes());
  app.fonts.glyphCacheCapacity = settings.game.glyphCacheSize;

  if (settings.game.movieLibraries) {
    app.movies.Load(settings.user.screenCanvas ? FilmWay::kCanvas : FilmWay::kLayer);
    app.movies.Load(FilmWay::kDeck);
  }
  app.sound.globalFocus = settings.user.soundInBackground != 0;
  app.sound.decoders.wholeFileOnly = settings.user.readSoundsWhole != 0;

  app.input.CreateDevices(settings.user.inputMethod, settings.user.inputMethod);
  app.keys.Allocate(kActionCount);
  app.keys.BindDefaults();
  app.ApplyInputSettings();
  app.input.mouse.SetSystemCursor(0);
  if (!settings.game.systemCursor) app.input.mouse.SetSystemCursorVisible(false);

  const GameRecord& game = settings.game;
  app.timing.Start({.mode = game.timingMode,
                    .blankInterval = game.blankInterval,
                    .allowCounter = game.allowCounter != 0,
                    .allowOverride = game.allowTimingOverride != 0,
                    .screenCanvas = settings.user.screenCanvas != 0,
                    .keepPriority = game.keepPriority != 0},
                   app.platform.window().refreshRate());
  app.timing.ApplyFrameRate(-1);
  app.timing.pacer.SetCountLateFrames(game.countLateFrames != 0);
  IdleDrawing::SetTiming(&app.timing);

  const EngineUserRecord& user = settings.user;
  if (user.suspendScreenSaver || user.suspendMonitorPower || user.keepAwake) app.platform.system().keepAwake(true);
}

}  // namespace

StartResult StartProgram(GameApp& app, const std::vector<std::string>& arguments) {
  tellMissingFont(app);
  if (const std::string folder = gameFolder(app.platform.disk(), arguments); !folder.empty())
    app.files.paths().InitBaseDirectory(folder);
  registerDecoders(app);
  mountArchives(app.files);
  if (!app.store.ReadGameFiles() || !app.store.FindPlayerFiles()) return kNoSettings;
  if (!lockSingleCopy(app)) return kOtherCopyRuns;
  if (!checkDesktop(app)) return kBadDesktop;
  if (!beginLog(app)) return kNoLog;
  applyProcessorSettings(app);
  if (!makeScreenCanvas(app)) return kNoCanvas;
  if (!app.window.Open()) {
    app.messages.Show(sjis("ウィンドウの作成に失敗"), Icon::kError);
    return kNoWindow;
  }
  app.platform.window().setIcon(makeIcon());
  if (app.log) app.log->WriteDevices();
  if (!setFirstScreenMode(app)) return kNoScreenMode;
  if (app.log) app.log->WriteScreen();
  startDevices(app);
  if (app.log) app.log->End();
  return kStarted;
}

StartResult StartScripts(GameApp& app) {
  const auto fail = [&](const char* reason) {
    app.messages.Show(sjis(reason), Icon::kError);
    return kScriptsFailed;
  };
  constexpr uint64_t kSecond = 10'000'000;  // of the calendar
  const auto generation = static_cast<uint32_t>(currentMoment().ticks / kSecond);
  app.world.reset(new ScriptWorld{.memory = {}, .handles = HandleTable(generation)});
  app.game = std::make_unique<Game>(app.services());
  if (EngineBitmap* screen = app.firstCanvas.get()) {
    app.game->screen.AddImage(std::move(app.firstCanvas));
    screen->SetUserWord(kNoOwner);
  }
  ScriptEngine& scripts = app.game->scripts;
  scripts.saveFolder = app.store.saveFolder;
  app.game->saves.ReadRings();
  if (app.settings.game.nativeCode && scripts.SetNativeMode(true) != 0)
    logWarning("Scripts are interpreted: this machine has no place for machine code");
  if (scripts.LoadInitFiles("SCRIPT\\SOB_INIT.DAT", "SCRIPT\\USER_VAR.SOB", "SCRIPT\\FUNC_LIB.SOB") != 0)
    return fail("スクリプト初期化ファイルのロードに失敗");
  scripts.LoadVoiceInfo("SCRIPT\\VOICEINF.DAT");
  ApplySoundSettings(*app.game);
  constexpr const char* kReasons[] = {"メインスクリプトを開けません", "メインスクリプトが不正です",
                                      "デバッグモード用のスクリプトです"};
  const int code = scripts.LoadScriptFile("MAIN");
  return code == 0 ? kStarted : fail(kReasons[std::min<size_t>(code, std::size(kReasons)) - 1]);
}

}  // namespace vn
