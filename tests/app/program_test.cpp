#include <gmock/gmock.h>

#include "app/program_fixture.h"
#include "app/start_up.h"
#include "gamekit/new_game_scripts.h"
#include "gamekit/pack.h"
#include "platform/full_disk.h"
#include "platform/log.h"
#include "resources/file_object.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"

namespace vn {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::StartsWith;

struct ProgramTest : testing::Test {
  Program program;
  gamekit::NewGame& game = program.game;
};

TEST_F(ProgramTest, TheSmallestGameRunsUntilItIsClosed) {
  uint32_t shown = 0;
  program.at(400, [&] { shown = program.pixel(); });
  program.at(500, [&] { program.platform->put({.kind = WindowEvent::kClose}); });
  program.answers = {"yes"};
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(shown, 0x283C5Au);
  EXPECT_EQ(program.events, "『New game』\nを終了しますか？ [yes]\n");
  EXPECT_EQ(program.textOf("game/USER.CFG").size(), 111u);
  EXPECT_EQ(program.textOf("game/SAVEDATA/APP_CFG.DAT").size(), 4 + sizeof(AppConfig));
}

TEST_F(ProgramTest, TheHighestPatchWins) {
  const struct {
    std::vector<std::string> patches;
    const char* winner;
  } cases[] = {{{"PATCH", "PATCH2", "PATCH3"}, "PATCH3"},
               {{"PATCH", "PATCH2"}, "PATCH2"},
               {{"PATCH", "PATCH3"}, "PATCH"},  // one is missing between
               {{"PATCH2"}, "CG"},
               {{}, "CG"}};
  for (const auto& each : cases) {
    Program updated;
    updated.spoil = [&] {
      const auto pack = [&](const std::string& name, const std::string& file) {
        const Bytes archive = gamekit::packArchive(name + ".YRC", {{file, Bytes(name.begin(), name.end())}}, {});
        updated.folder.make("game/" + name + ".YRC", std::string(asText(archive)));
      };
      for (const std::string& name : each.patches) pack(name, "CG\\WHO.TXT");
      pack("CG", "WHO.TXT");
    };
    std::string winner;
    updated.at(100, [&] {
      updated.app->files.MountArchive("CG.YRC", 1, {.ownFolder = true, .append = true});
      FileObject file(updated.app->files);
      EXPECT_EQ(file.Load("CG\\WHO.TXT"), 0);
      winner = file.data();
    });
    updated.endAt(200);
    EXPECT_EQ(updated.play(), 0);
    EXPECT_EQ(winner, each.winner) << each.patches.size();
  }
}

TEST_F(ProgramTest, PluginsLieInTheGamesFolder) {
  program.spoil = [&] { program.folder.make("game/plugin/OLD.SPI", "MZ: a library of another system"); };
  std::string log;
  LogListener listener([&](Level, const std::string& line) { log += line; });
  program.endAt(100);
  EXPECT_EQ(program.play(), 0);
  EXPECT_THAT(log, HasSubstr("C:\\GAME\\plugin\\OLD.SPI"));
}

TEST_F(ProgramTest, AMissingFontIsToldInLettersThatAreThere) {
  setenv("FONTCONFIG_FILE", program.folder.make("none.conf", "<fontconfig></fontconfig>").c_str(), 1);
  program.endAt(100);
  EXPECT_EQ(program.play(), 0);
  unsetenv("FONTCONFIG_FILE");
  EXPECT_THAT(program.events, HasSubstr("no Japanese font is installed"));
  EXPECT_TRUE(std::ranges::all_of(program.events, [](char c) { return static_cast<uint8_t>(c) < 0x80; }));
}

// What is broken in the game, what the player reads, and the exit code.
TEST_F(ProgramTest, AFailedStartSaysWhatIsWrong) {
  const auto remove = [&](const char* name) { return [&, name] { fs::remove(program.gameFolder + "/" + name); }; };
  const auto damage = [&](const char* name) { return [&, name] { program.folder.make(std::string("game/") + name); }; };
  const struct {
    std::function<void()> spoil;
    std::string message;
    int code;
  } cases[] = {
      {remove("SCRIPT/YX_APP.SYS"), "アプリケーション設定ファイルの読み込みに失敗", 1},
      {damage("SCRIPT/YX_APP.SYS"), "アプリケーション設定ファイルの読み込みに失敗", 1},
      {remove("SCRIPT/YX_APP.INF"), "アプリケーション情報ファイルの読み込みに失敗", 1},
      {remove("USER.CFG"), "環境設定ファイルの読み込みに失敗", 1},
      {[&] { program.options.hasDisplay = false; }, "ウィンドウの作成に失敗", 11},
      {remove("SCRIPT/MAIN.SOB"), "メインスクリプトを開けません", 14},
      {damage("SCRIPT/MAIN.SOB"), "メインスクリプトが不正です", 14},
      {damage("SCRIPT/SOB_INIT.DAT"), "スクリプト初期化ファイルのロードに失敗", 14},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.message);
    program.options.hasDisplay = true;
    fs::remove_all(program.gameFolder);
    program.spoil = each.spoil;
    EXPECT_EQ(program.play(), each.code);
    EXPECT_EQ(program.events, each.message + " [cancel]\n");
  }
}

TEST_F(ProgramTest, AGameThatIsTooLargeForTheDesktopIsRefusedOnlyWithoutAFullScreen) {
  game.settings.app.screenWidth = 3000;
  game.settings.app.screenModes = 0;
  EXPECT_EQ(program.play(), 5);
  EXPECT_EQ(program.events, "画面解像度を現在の設定より大きくして起動して下さい [cancel]\n");
  game.settings.app.screenModes = 2;
  bool full = false;
  program.at(100, [&] { full = program.platform->window().fullScreen(); });
  program.endAt(200);
  EXPECT_EQ(program.play(), 0);
  EXPECT_TRUE(full);
}

TEST_F(ProgramTest, AFailingScriptIsTold) {
  const std::pair<std::string, std::string> cases[] = {
      {"yield\n call \"MISSING\"", "Call命令でスクリプトのロードに失敗"},
      {"yield\n jump \"MISSING\"", "Jump命令でスクリプトのロードに失敗"},
      {"local i\n yield\n i = 0\n i = 5 / i", "不正なスクリプトを実行しました"}};
  for (const auto& [script, message] : cases) {
    game.scripts["MAIN"] = script;
    EXPECT_EQ(program.play(), 14);
    EXPECT_EQ(program.events, message + " [cancel]\n");
    EXPECT_TRUE(program.has("game/SAVEDATA/APP_CFG.DAT"));
  }
  game.scripts["MAIN"] = "yield\n end";
  EXPECT_EQ(program.play(), 0);
}

// A script that draws in every step shows 60 pictures a second, whatever paces them, whichever thread plays, and with a
// screen image as well as without.
TEST_F(ProgramTest, FramesComeEvenly) {
  game.scripts["MAIN"] = R"(
    local n = 0
    SetAutoClear(1)
    while 1 {
      n += 1
      FillObject(GetScreenImage(), n / 256, n % 256, 0)
      SetBackgroundColor(n / 256, n % 256, 0)
      yield
    }
  )";
  enum { kVblank = 1, kOwnThread = 2, kMilliseconds = 4, kWithoutImage = 8, kVariants = 16 };
  for (int variant = 0; variant < kVariants; ++variant) {
    SCOPED_TRACE(variant);
    game.settings.game.timingMode = variant & kVblank ? 2 : 1;
    game.settings.user.gameThread = variant & kOwnThread ? 1 : 0;
    game.settings.game.allowCounter = variant & kMilliseconds ? 0 : 1;
    game.settings.user.screenCanvas = variant & kWithoutImage ? 0 : 1;
    std::vector<uint64_t> times;
    program.onFrame = [&] { times.push_back(counter()); };
    uint32_t steps = 0;
    program.at(1000, [&] { steps = program.pixel() >> 8; });
    program.at(2000, [&] { steps = (program.pixel() >> 8) - steps; });
    program.endAt(2000);
    EXPECT_EQ(program.play(), 0);
    const bool wholeMilliseconds = (variant & (kVblank | kMilliseconds)) == kMilliseconds;  // 16 for a frame
    EXPECT_NEAR(steps, wholeMilliseconds ? 62 : 60, 1);
    for (size_t i = 3; i + 1 < times.size(); ++i)
      EXPECT_NEAR(times[i + 1] - times[i], kTicksPerSecond / 60, kTicksPerMillisecond * 1.1) << i;
  }
}

// Ticks once a drawn frame.
class Ticker : public TimedTask {
 public:
  explicit Ticker(uint32_t pause = 0) : pause_(pause) {}
  bool Update(uint32_t) override {
    ++count;
    if (pause_) sleepFor(pause_);
    return false;
  }
  int count = 0;

 private:
  const uint32_t pause_;
};

TEST_F(ProgramTest, MovingThingsAreDrawnWithEveryRefreshOfTheDisplay) {
  game.scripts["MAIN"] = "SetFrameRate(20)\n while 1 { yield }";
  auto task = std::make_unique<Ticker>();
  Ticker* ticker = task.get();
  int slow = 0, smooth = 0;
  program.at(100, [&] { program.app->frameTasks.Add(std::move(task)); });
  program.at(1100, [&] {
    slow = std::exchange(ticker->count, 0);
    program.app->timing.LowerMainThreadPriority();
  });
  program.at(2100, [&] { smooth = ticker->count; });
  program.endAt(2100);
  EXPECT_EQ(program.play(), 0);
  EXPECT_NEAR(slow, 20, 1);
  EXPECT_NEAR(smooth, 60, 3);
}

// Each frame takes 60 ms, in which three are due: two late ones are caught up by a second step, or by two on the game's
// own thread.
TEST_F(ProgramTest, LateFramesAreCaughtUpBySteps) {
  game.scripts["MAIN"] = R"(
    local n = 0
    while 1 {
      n += 1
      FillObject(GetScreenImage(), 0, 0, n)
      yield
    }
  )";
  const std::tuple<int, int, uint32_t> cases[] = {{0, 0, 1}, {1, 0, 2}, {1, 1, 3}};
  for (const auto& [countLate, ownThread, steps] : cases) {
    game.settings.game.countLateFrames = static_cast<uint8_t>(countLate);
    game.settings.user.gameThread = static_cast<uint8_t>(ownThread);
    uint32_t before = 0, after = 0;
    program.at(100, [&] { program.app->frameTasks.Add(std::make_unique<Ticker>(60)); });
    program.at(500, [&] { before = program.pixel(); });
    program.at(1100, [&] { after = program.pixel(); });
    program.endAt(1100);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(after - before, 10 * steps);
  }
}

TEST_F(ProgramTest, AnInactiveGameWaitsWhenThePlayerWantsIt) {
  game.scripts["MAIN"] = R"(
    local n = 0
    while 1 {
      n += 1
      FillObject(GetScreenImage(), 0, n / 256, n % 256)
      yield
    }
  )";
  for (const uint8_t pause : {0, 1}) {
    game.settings.screen.pauseWhenInactive = pause;
    uint32_t before = 0, after = 0;
    program.at(500, [&] { program.platform->put({.kind = WindowEvent::kDeactivated}); });
    program.at(600, [&] { before = program.pixel(); });
    program.at(1600, [&] {
      after = program.pixel();
      program.platform->put({.kind = WindowEvent::kActivated});
    });
    program.endAt(1700);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(after - before, pause ? 0 : 60);
  }
}

TEST_F(ProgramTest, ScriptsAreNotBlamedForFramesThatAPlayerWasAwayFor) {
  game.scripts["MAIN"] = "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"TALK\")\nShowMessage(\"\", \"Bye\", 0)";
  game.scenes["TALK"] = "Good evening.";
  game.settings.screen.pauseWhenInactive = 1;
  std::string told;
  const LogListener listener([&](Level, const std::string& line) { told += line; });
  program.at(500, [&] { program.platform->put({.kind = WindowEvent::kDeactivated}); });
  program.endAt(20'000);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(told.find("no frame"), std::string::npos) << told;
}

// Auto play gives the player all his time to read once he is back.
TEST_F(ProgramTest, NobodyReadsBehindADialog) {
  game.scripts["MAIN"] = "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"TALK\")";
  game.scenes["TALK"] = "Good evening.\n\nGood night.";
  game.settings.config.unreadAtOnce = 1;
  game.settings.config.autoPlaySpeed = 0;
  game.settings.config.autoPlayWait = 1000;
  game.settings.screen.pauseWhenInactive = 1;
  const auto put = [&](WindowEvent::Kind kind, int32_t code = 0) {
    program.platform->put({.kind = kind, .code = code});
  };
  const std::function<void()> ways[] = {[&] { put(WindowEvent::kMenu, WindowShell::kFirstMenuItem + 5); },
                                        [&] { put(WindowEvent::kDeactivated); }};
  for (const auto& leave : ways) {
    std::string page;
    program.onDialog = [] { sleepFor(3000); };
    program.at(200, [&] { program.app->game->scene->run.SetAutoPlay(true); });
    program.at(700, leave);
    program.at(3700, [&] { put(WindowEvent::kActivated); });
    program.at(4500, [&] { page = program.app->game->scene->windows.message().pageText(); });
    program.endAt(4600);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(page, "Good evening.") << &leave - ways;
  }
}

// The main script begins anew and learns why; variables of the running game are still there.
TEST_F(ProgramTest, TheTitleComesBackFromAnyDepth) {
  game.scripts["MAIN"] = R"(
    shared rounds
    rounds += 1
    FillObject(GetScreenImage(), ScriptBootFlg & 255, rounds, 0)
    call "DEEP"
  )";
  game.scripts["DEEP"] = "while 1 { yield }";
  std::vector<uint32_t> shown;
  program.at(300, [&] {
    shown.push_back(program.pixel());
    program.app->stop.ReturnToTitle();
  });
  program.at(600, [&] { shown.push_back(program.pixel()); });
  program.endAt(700);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(shown, (std::vector<uint32_t>{0x000100, 0xFF0200}));

  game.scripts["MAIN"] = R"(
    if ScriptBootFlg != 0 { end }
    while 1 {
      NvsStartFrame(0, 0, 0)
      NvsRunScript(0, "TALK")
    }
  )";
  game.scenes["TALK"] = "Good evening.";
  program.at(300, [&] { program.app->stop.ReturnToTitle(); });
  EXPECT_EQ(program.play(), 0);
}

// So that it can fade.
TEST_F(ProgramTest, TheLastPictureIsThereForTheMainScriptThatBeginsAnew) {
  game.scripts["MAIN"] = R"(
    local last
    local canvas
    if ScriptBootFlg != 0 {
      last = CreateSurface(1280, 720, 32)
      canvas = CreateOverlayCanvas(1280, 720, 32, 2)
      Blt(last, GetScreenImage())
      SetStageBackgroundImage(canvas, last, 0, 0, 1)
      SetScreenImage(canvas)
      while 1 { yield }
    }
    NvsStartFrame(0, 0, 0)
    NvsRunScript(0, "TALK")
    yield
  )";
  game.scenes["TALK"] = "[SetBgColor 0x204060, 0]\nGood evening.";
  uint32_t shown = 0;
  program.at(300, [&] { program.app->stop.ReturnToTitle(); });
  program.at(600, [&] { shown = program.pixel(); });
  program.endAt(700);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(shown, 0x204060u);
}

// A story that goes on from scene to scene and never yields, whatever becomes of them.
TEST_F(ProgramTest, AStoryThatNeverYieldsEndsSoon) {
  const std::string variables = R"(
    system begun
    SetSystemDataName("SYSTEM.DAT")
    LoadSystemData()
  )";
  game.scripts["MAIN"] = variables + R"(
    while 1 {
      begun += 1
      NvsStartFrame(0, 0, 0)
      NvsRunScript(0, "TALK")
    }
  )";
  game.scenes["TALK"] = "Good evening.";
  program.endAt(500);
  EXPECT_EQ(program.play(), 0);
  game.scripts["MAIN"] = variables + "FillObject(GetScreenImage(), 0, 0, begun)\n while 1 { yield }";
  uint32_t begun = 0;
  program.at(100, [&] { begun = program.pixel(); });
  program.endAt(200);
  EXPECT_EQ(program.play(), 0);
  EXPECT_GT(begun, 0u);
  EXPECT_LT(begun, 20u);
}

// Scripts that want an answer, whatever it takes. Nobody is asked once the program ends, be it before the first
// question or while it is open.
TEST_F(ProgramTest, QuestionsWithoutEndEndWithTheProgram) {
  game.scenes["TALK"] = "Good evening.";
  const std::string begin = R"(
    system count
    local a = AllocateMemory(260)
    local b = AllocateMemory(260)
    SetSystemDataName("SYSTEM.DAT")
    LoadSystemData()
    count += 1
  )";
  for (const std::string question :
       {"RunInputDialog(a) != 0", "AskYesNo(0, \"b\", 0) == 0", "AskOkCancel(0, \"b\", 0) == 0",
        "ShowMessage(0, \"b\", 0) == 0", "ShowNotice(1, 0, \"b\") == 0", "ShowNotice(0, 0, \"b\") < 2",
        "OpenFileDialog(0, a, b, 0, 0) == 0", "SaveFileDialog(0, a, b, 0, 0, 0) == 0", "FolderDialog(0, 0, a) == 0",
        "InvokeMenuCommand(0, 1) < 2", "InvokeMenuCommand(5, 1) < 2", "NvsRunScript(0, \"NONE\") != 0",
        "SystemService(7, 2, \"b\", -1, -1, 1, 0) < 9"}) {
    SCOPED_TRACE(question);
    fs::remove_all(program.gameFolder + "/SAVEDATA");
    game.scripts["MAIN"] = begin + "NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"TALK\")\nwhile " + question + " { }";
    program.endAt(500);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(program.events, "");
    EXPECT_TRUE(program.has("game/SAVEDATA/SYSTEM.DAT"));
    if (question.starts_with("SystemService")) continue;  // lets frames pass
    fs::remove_all(program.gameFolder + "/SAVEDATA");
    game.scripts["MAIN"] = begin + "NvsStartFrame(0, 0, 0)\nwhile " + question + " { }";
    program.onDialog = [&] {
      program.platform->put({.kind = WindowEvent::kSessionEnd});
      program.onDialog = nullptr;
    };
    EXPECT_EQ(program.play(), question.starts_with("NvsRunScript") ? kSceneStopped : 0);
    EXPECT_EQ(std::ranges::count(program.events, ']'), 1);
    EXPECT_TRUE(program.has("game/SAVEDATA/SYSTEM.DAT"));
  }
}

// Where the player's files lie by save mode.
TEST_F(ProgramTest, EverySaveModeHasItsFolders) {
  game.texts.name = sjis("冬の駅");
  const std::pair<uint8_t, std::pair<std::string, std::string>> cases[] = {
      {0, {"home/documents/冬の駅 SaveData", "home/documents/冬の駅 SaveData"}},
      {1, {"game", "game/SAVEDATA"}},
      {3, {"home/userdata/stagerun/冬の駅 SaveData", "home/userdata/stagerun/冬の駅 SaveData"}},
      {4, {"home/commondata/stagerun/冬の駅 SaveData", "home/commondata/stagerun/冬の駅 SaveData"}}};
  for (const auto& [mode, folders] : cases) {
    SCOPED_TRACE(int{mode});
    game.settings.app.saveMode = mode;
    for (int start = 0; start < 2; ++start) {
      program.endAt(50);
      EXPECT_EQ(program.play(), 0);
      EXPECT_EQ(program.events, "");
    }
    EXPECT_TRUE(program.has(folders.first + "/USER.CFG"));
    EXPECT_TRUE(program.has(folders.second + "/APP_CFG.DAT"));
  }
  game.settings.app.saveMode = 5;
  fs::remove(program.gameFolder + "/SAVEDATA/APP_CFG.DAT");
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_FALSE(program.has("game/APP_CFG.DAT"));
}

// As a game that root has installed for all. What it brings for new players is still found.
TEST_F(ProgramTest, WhoMayNotWriteAGameKeepsHisSavesAmongHisOwnData) {
  game.texts.name = "Game";
  const Bytes archive =
      gamekit::packArchive("PATCH.YRC", {{"SAVEDATA\\APP_CFG.DAT", writeConfigFile({.musicVolume = 7})}}, {});
  program.folder.make("game/PATCH.YRC", std::string(asText(archive)));
  game.settings.user.writeLog = 1;
  // Not even root has the right to write there.
  fs::create_symlink("/proc/sys/kernel/random", program.gameFolder + "/SAVEDATA");
  for (int start = 0; start < 2; ++start) {
    program.at(50, [&] { EXPECT_EQ(program.app->settings.config.musicVolume++, 7 + start); });
    program.endAt(100);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(program.events, "");
  }
  const std::string own = "home/userdata/stagerun/Game SaveData/";
  EXPECT_TRUE(program.has(own + "SAVEDATA/APP_CFG.DAT"));
  EXPECT_TRUE(program.has(own + "SAVEDATA/boot_id"));  // what lay there came along
  for (const char* name : {"USER.CFG", "SYS_LOG.TXT"}) EXPECT_TRUE(program.has(own + name));

  // He has got the right, or a copy of the game. On a disk that is full he stays where he is.
  fs::rename(program.gameFolder + "/SAVEDATA", program.gameFolder + "/link");
  program.folder.make(own + "SAVEDATA/DATA0001.SAV", std::string(100'000, 'x'));
  for (const bool isFull : {true, false}) {
    std::optional<FullDisk> full;
    if (isFull) full.emplace(50'000);
    program.at(50, [&] { EXPECT_EQ(+program.app->settings.config.musicVolume, 9u); });
    program.endAt(100);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(program.events, "");
    EXPECT_EQ(program.has("game/SAVEDATA/DATA0001.SAV"), !isFull);
  }
  fs::remove_all(program.gameFolder + "/SAVEDATA");
  fs::rename(program.gameFolder + "/link", program.gameFolder + "/SAVEDATA");

  // Those of an earlier version, which had a place for each copy of the game, are his rather than what lies there.
  fs::remove_all(program.folder.path() + "/" + own);
  program.folder.make("home/userdata/stagerun/Game SaveData 98DF54FE/SAVEDATA/DATA0001.SAV", "his");
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_TRUE(program.has(own + "SAVEDATA/DATA0001.SAV"));
}

TEST_F(ProgramTest, SavesThatCannotComeAlongTodayDoSoLater) {
  game.texts.name = "Game";
  const std::string data = program.folder.path() + "/home/userdata/stagerun";
  fs::create_directories(program.gameFolder);
  fs::create_symlink("/proc/sys/kernel/random", program.gameFolder + "/SAVEDATA");
  program.folder.make("home/userdata/stagerun", "no place for folders");
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_THAT(program.events, StartsWith(program.gameFolder + "/SAVEDATA\nセーブデータ作成フォルダの作成に失敗"));
  fs::remove(data);
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_TRUE(fs::exists(data + "/Game SaveData/SAVEDATA/boot_id"));
}

TEST_F(ProgramTest, AMissingSettingsFileIsNamedInTheLog) {
  program.spoil = [&] { fs::remove(program.gameFolder + "/USER.CFG"); };
  std::string log;
  const LogListener listener([&](Level, const std::string& line) { log += line; });
  EXPECT_EQ(program.play(), kNoSettings);
  EXPECT_THAT(program.events, HasSubstr("環境設定ファイルの読み込みに失敗"));
  EXPECT_THAT(log, HasSubstr("there is no USER.CFG in " + program.gameFolder));
}

TEST_F(ProgramTest, AFolderThatIsThereAlreadyIsUsedOnlyIfThePlayerAgrees) {
  game.texts.name = "Game";
  game.texts.saveFolderName = "Maker\\Game";
  game.settings.app.saveMode = 3;
  fs::create_directories(program.folder.path() + "/home/userdata/stagerun/Maker/Game");
  program.answers = {"no"};
  EXPECT_EQ(program.play(), 1);
  EXPECT_THAT(program.events,
              HasSubstr("/home/userdata/stagerun/Maker/Game\nに、「Game」のセーブデータを作成します。"));
  EXPECT_THAT(program.events, HasSubstr("を移動させるか名前を変更して"));
  EXPECT_FALSE(program.has("home/userdata/stagerun/Maker/Game/USER.CFG"));
  program.answers = {"yes"};
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_TRUE(program.has("home/userdata/stagerun/Maker/Game/USER.CFG"));
}

// The saves of an earlier version stay where they are, also behind a link of the player.
TEST_F(ProgramTest, OldSavesStayInUse) {
  game.texts.name = "Game";
  game.settings.app.saveMode = 3;
  program.endAt(50);
  program.play();
  fs::rename(program.folder.path() + "/home/userdata/stagerun/Game SaveData", program.folder.path() + "/disk");
  fs::create_symlink("../../disk", program.folder.path() + "/home/userdata/Game SaveData");
  fs::remove(program.folder.path() + "/disk/APP_CFG.DAT");
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, "");
  EXPECT_TRUE(program.has("disk/APP_CFG.DAT"));
  EXPECT_FALSE(program.has("home/userdata/stagerun/Game SaveData"));
}

// The player has moved the saves to another disk. Scripts write beside them, but not through links that lie there.
TEST_F(ProgramTest, TheSaveFolderMayBeALink) {
  game.scripts["MAIN"] = R"(
    local file = CreateFileObject()
    CreateFile(file, "SAVEDATA/NOTE.TXT", 1)
    CloseFile(file)
    CreateFile(file, "SAVEDATA/out/evil", 1)
    CloseFile(file)
    SetSystemDataName("SYSTEM.DAT")
    SaveSystemData()
    end
  )";
  for (const std::string folder : {"disk", ".config"}) {
    const std::string target = program.folder.path() + "/" + folder;
    fs::create_directories(target);
    fs::create_directories(program.folder.path() + "/other");
    fs::create_symlink("../other", target + "/out");
    fs::remove_all(program.gameFolder);
    fs::create_directories(program.gameFolder);
    fs::create_symlink(target, program.gameFolder + "/SAVEDATA");
    EXPECT_EQ(program.play(), 0);
    EXPECT_TRUE(program.has(folder + "/SYSTEM.DAT"));
    EXPECT_TRUE(program.has(folder + "/APP_CFG.DAT"));
    EXPECT_EQ(program.has(folder + "/NOTE.TXT"), folder == "disk") << "where other programs keep their settings";
    EXPECT_FALSE(program.has("other/evil"));
  }
}

// Nor on one that takes nothing today. The player hears it at the start, and not again.
TEST_F(ProgramTest, SavesOnADiskThatIsMissingAreNotBegunAnew) {
  const std::string saves = program.gameFolder + "/SAVEDATA";
  for (const bool missing : {true, false}) {
    program.spoil = [&] {
      fs::remove(saves);
      if (missing)
        fs::create_symlink("/missing disk/saves", saves);
      else
        program.folder.make("game/SAVEDATA", "takes no files");
    };
    program.endAt(50);
    EXPECT_EQ(program.play(), 0);
    EXPECT_THAT(program.events, StartsWith(saves + "\nセーブデータ作成フォルダの作成に失敗しました。"));
    EXPECT_EQ(std::ranges::count(program.events, ']'), 1);
    EXPECT_FALSE(program.has("home/userdata/stagerun"));
  }

  // Nor does he find those again that he has left among his own data.
  game.texts.name = "Game";
  program.folder.make("home/userdata/stagerun/Game SaveData/SAVEDATA/DATA0001.SAV", "old");
  program.spoil = [&] { fs::remove(saves), fs::create_symlink("/missing disk/saves", saves); };
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_THAT(program.events, StartsWith(saves));
}

// What is left of a file that was being written when the power failed.
TEST_F(ProgramTest, DamagedSettingsAreTheDefaults) {
  for (const std::string text : {"", "x", "\x48"}) {
    program.spoil = [&] { program.folder.make("game/USER.CFG", text); };
    program.endAt(50);
    EXPECT_EQ(program.play(), 0);
    EXPECT_EQ(program.events, "");
    EXPECT_EQ(program.textOf("game/USER.CFG").size(), 111u);
  }
}

TEST_F(ProgramTest, ThePlayerChoosesTheSaveFolderOnce) {
  game.texts.name = "Game";
  game.settings.app.saveMode = 2;
  const std::string disk = program.folder.path() + "/disk";
  fs::create_directories(disk);
  EXPECT_EQ(program.play(), 1);
  EXPECT_THAT(program.events, HasSubstr("セーブデータ作成フォルダがないため、起動できません。"));

  program.answers = {"file " + disk};
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_TRUE(program.has("disk/Game SaveData/APP_CFG.DAT"));
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, "");

  fs::remove_all(disk + "/Game SaveData");
  program.answers = {"no"};
  EXPECT_EQ(program.play(), 1);
  EXPECT_THAT(program.events, HasSubstr(disk + "/Game SaveData\nセーブデータ作成フォルダが見つかりません。"));

  // A folder that only the settings name, but the player never chose.
  fs::create_directories(disk + "/Game SaveData");
  program.answers = {"no"};
  EXPECT_EQ(program.play(), 1);
}

// Settings of an earlier version name a folder among those of other programs as F:, too.
TEST_F(ProgramTest, TheChosenSaveFolderStaysWhereItIs) {
  game.texts.name = "Game";
  game.settings.app.saveMode = 2;
  const std::string data = program.folder.path() + "/home/userdata/";
  fs::create_directories(data + "stagerun/mine");
  program.answers = {"file " + data + "stagerun/mine"};
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  fs::rename(data + "stagerun/mine", data + "mine");
  fs::remove(data + "mine/Game SaveData/APP_CFG.DAT");
  program.endAt(50);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, "");
  EXPECT_TRUE(program.has("home/userdata/mine/Game SaveData/APP_CFG.DAT"));
  EXPECT_FALSE(program.has("home/userdata/stagerun/mine"));
}

// The same story and the same saves, whichever thread plays.
TEST_F(ProgramTest, TheGameMayRunOnAThreadOfItsOwn) {
  game.scripts["MAIN"] = R"(
    system seen
    local n = 0
    SetSystemDataName("SYSTEM.DAT")
    LoadSystemData()
    while n < 90 {
      n += 1
      seen += n
      FillObject(GetScreenImage(), n, seen % 256, 9)
      yield
    }
    end
  )";
  std::vector<std::string> results;
  for (const uint8_t own : {0, 1}) {
    fs::remove_all(program.gameFolder);
    game.settings.user.gameThread = own;
    std::string pictures;
    program.onFrame = [&] { pictures += std::to_string(program.pixel()) + " "; };
    for (int start = 0; start < 2; ++start) EXPECT_EQ(program.play(), 0);
    results.push_back(pictures + program.textOf("game/SAVEDATA/SYSTEM.DAT"));
  }
  EXPECT_GT(results[0].size(), 200u);
  EXPECT_EQ(results[0], results[1]);
}

// Its variables of the kind "system" outlive the program: the scene ends well once, and fails the second time.
TEST_F(ProgramTest, NewGamesRememberAndTellOfFailures) {
  game.scripts = {{"MAIN", std::string("system seen = 0\n") + gamekit::kFirstMain}, {"SAVELOAD", gamekit::kSaveScreen}};
  game.scenes["START"] = "[script seen += 1]\n[if seen == 2]\n[SetBgImage \"CG/SEA.YMG\"]\n[Jump _, \"NO\"]\n[end]\n";
  std::string log;
  const LogListener listener([&](Level, const std::string& line) { log += line + '\n'; });
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, "");
  EXPECT_EQ(program.play(), kSceneStopped);
  EXPECT_TRUE(program.events.starts_with("エラーのため、物語を続けられません。")) << program.events;
  EXPECT_NE(log.find("there is no such picture: CG/SEA.YMG (in START, [SetBgImage])\n"), log.npos) << log;
}

// Also when it is that of a single folder, and when the author has packed all of them together.
TEST_F(ProgramTest, NewGamesFindWhatTheirArchivesHold) {
  const std::string main = gamekit::kFirstMain, open = "//   open(\"CG.YRC\")";
  ASSERT_NE(main.find(open), main.npos);
  game.scripts = {{"MAIN", std::string(main).replace(main.find(open), 5, "")}, {"SAVELOAD", gamekit::kSaveScreen}};
  game.scenes["START"] = "[WaitFixed 500]";
  for (const char* const name : {"SEA.TXT", "CG\\SEA.TXT"}) {
    program.spoil = [&] {
      const Bytes archive = gamekit::packArchive("CG.YRC", {{name, Bytes(3)}}, {});
      program.folder.make("game/CG.YRC", std::string(asText(archive)));
    };
    program.at(300, [&] { EXPECT_EQ(FileObject(program.app->files).Load("CG\\SEA.TXT"), 0) << name; });
    EXPECT_EQ(program.play(), 0);
  }
}

}  // namespace
}  // namespace vn
