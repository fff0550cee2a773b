// The one text scene of a game: scripts make it, run scene files in it and end it.
#include "framework/settings.h"
#include "framework/stop_state.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/text/font_system.h"
#include "objects/windows/choice_menu.h"
#include "objects/windows/ui_window.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {
namespace {

// A scene runs script code, which may call these commands; the scene that runs it must stay.
bool busy(const Game& game) {
  if (!game.scene || !game.scene->running()) return false;
  logError("A running scene can neither be replaced nor started again");
  return true;
}

int openScene(Game& game, const Args& args) {
  constexpr int kCanvas = 2;
  StageCanvas* canvas = nullptr;
  if (args.word(kCanvas) != 0 && !args.isNone(kCanvas)) {
    canvas = args.object<SceneOverlayCanvas>(kCanvas);
    if (!canvas) return 1;
  }
  NvsScene& scene = *game.scene;
  if (scene.Open(canvas) != 0) return 2;
  scene.links = game.sceneLinks;
  scene.files.SetFolder("SCRIPT\\");
  if (scene.files.flags.LoadFlagTable("SCRIPT\\NVS_INIT.DAT") > 1) return 3;
  scene.files.flags.SetRecordFile(game.scripts.saveFolder + "TEXT_LOG.DAT");
  scene.files.flags.LoadRecords();
  return 0;
}

int32_t NvsStartFrame(Game& game, const Args& args) {
  if (busy(game)) return -1;
  game.scene.reset();
  game.scene = std::make_unique<NvsScene>(game);
  const int code = openScene(game, args);
  if (code != 0) game.scene.reset();
  return code;
}

int32_t CmdEndNvsFrame(Game& game, const Args&) {
  if (!busy(game)) game.scene.reset();
  return 0;
}

// Mode, name. With a negative mode the scene goes on where it has paused.
int32_t NvsRunScript(Game& game, const Args& args) {
  constexpr int kTitle = 1, kLoaded = 2, kPaused = 4;
  if (busy(game)) return 1;
  if (!game.scene) {
    ShowSceneError(game, sjis("NVSフレームが初期化されていません。"));
    return 1;
  }
  NvsScene& scene = *game.scene;
  const bool resume = args.number(0) < 0;
  if (!resume && scene.files.Start(args.text(1)) != 0) {
    game.stop.SceneFailed();
    ShowSceneError(game, sjis("NVSスクリプト「") + std::string(args.text(1)) + sjis("」のロードに失敗。"));
    return 2;
  }
  const UiContainer::Present before = game.controls.GetPresent();
  const int result = scene.Run(resume);
  if (result == kSceneNotOpen) {
    logError("There is no scene to go on with: NvsStartFrame comes before LoadSlot, and NvsRunScript behind both");
    ShowSceneError(game, sjis("続ける物語がありません。"));
  }
  game.world.memory.setWord(game.scripts.engineVariable(EngineVariable::kRetNvsExp), static_cast<Word>(result));
  if (result < kSceneUnwinds) game.stop.SceneFailed();
  if (result == kSceneUnwinds && !game.stop.toTitle()) return 1;
  if (result == kPaused) {
    scene.run.EndPointerHide();
    return 0;
  }
  if (result > 0 || result == kSceneUnwinds) {
    if (result != kLoaded) game.messageBox.CancelNotice();  // of a loaded game it tells just that
    scene.transitions.RedrawScreen();
  }
  scene.EndScene();
  // Nothing of the story is left to click when the player has gone to the title.
  if (result == kTitle || result == kSceneUnwinds) game.controls.ReturnTo(before);
  return 0;
}

int32_t CmdSetNvsVariableLink(Game& game, const Args& args) {
  SceneLinks& links = game.sceneLinks;
  Address* const all[] = {&links.choice,       &links.saveScreenMode,     &links.saveScreenResult,
                          &links.settingsPage, &links.settingsChanged[0], &links.settingsChanged[1]};
  if (args.word(0) < std::size(all)) *all[args.word(0)] = args.word(1);
  return 0;
}

// --- The player's settings.

// Lets texts follow them: those of the scene, or else the window, choices and font that a script gives. Words: whether
// only those count that the program's own dialogs have changed; that these are done with; window, choices, font (0: the
// one of all texts without their own); whether fonts and the history follow. Whether the dialogs had changed any.
int32_t CmdApplyTextSettings(Game& game, const Args& args) {
  constexpr int kOnlyChanged = 0, kDone = 1, kWindow = 2, kChoices = 3, kFont = 4, kFonts = 5, kHistory = 6;
  const AppConfig& config = game.settings.config;
  const bool changed = game.settingsChanged;
  const bool fonts = args.byte(kFonts) != 0, history = args.byte(kHistory) != 0;
  if (args.byte(kOnlyChanged) != 0 && !changed) return 0;
  if (game.scene && game.scene->windows.created()) {
    game.scene->windows.ApplySettings(
        {.choices = args.word(kWindow) != 0 && !args.isNone(kWindow), .fonts = fonts, .history = history});
  } else if (!game.scene) {
    if (auto* window = args.object<UiWindow>(kWindow))
      window->SetWindowColor(config.windowTint, config.windowColor, config.windowAlpha, false);
    if (auto* choices = args.object<ChoiceMenu>(kChoices)) {
      choices->SetBackground(config.windowTint, config.windowColor, config.windowAlpha);
      choices->markChosen = config.markChosen;
    }
    auto* font = args.object<GlyphFont>(kFont);
    if (!font) font = dynamic_cast<GlyphFont*>(game.fonts.defaultFont.get());
    if (fonts && font) ApplyFontSettings(*font, game.settings, config.fontBold);
    const int32_t texts = config.historyPages ? config.historyPages + 1 : 0;
    if (history && texts != game.textDrawer.storedTextCapacity()) game.textDrawer.SetStoredTextCapacity(texts);
  }
  if (args.byte(kDone) != 0) game.settingsChanged = false;
  return changed;
}

}  // namespace

CommandFamily sceneCommands() {
  return {
      COMMAND(CmdApplyTextSettings), COMMAND(NvsStartFrame),         COMMAND(CmdEndNvsFrame),
      COMMAND(NvsRunScript),         COMMAND(CmdSetNvsVariableLink),
  };
}

}  // namespace vn
