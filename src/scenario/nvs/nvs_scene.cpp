/*
 * Binds the parts of a text scene to a canvas and leads them from opening to end. Open settles the
 * canvas, Run prepares everything through begin and then hands control to the interpreter, and
 * EndScene clears the parts. Without a canvas Run gives kSceneNotOpen. The scene holds the canvas
 * weakly, so callers of page and windowList must expect null.
 */
#include "scenario/nvs/nvs_scene.h"

#include "display/screen/display.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/widgets/control_layer.h"
#include "platform/dialogs.h"
#include "platform/encoding.h"
#include "platform/platform.h"
#include "scenario/engine/game.h"
#include "scenario/engine/window_commands.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/saved_scene.h"

namespace vn {

// The parts receive a scene that is still being built, so their constructors must not use parts
// that are declared after them.
NvsScene::NvsScene(Game& theGame)
    : game(theGame),
      files(theGame),
      fonts(theGame.fonts, theGame.settings),
      sounds(theGame),
      layers(*this),
      effects(*this),
      transitions(*this),
      windows(*this),
      bar(*this),
      run(*this),
      interpreter(*this) {
  SetHistoryLength();
}

NvsScene::~NvsScene() {
  game.saves.FinishSaving();  // which may be writing what was read: the last word is this scene's
  EndScene();
  game.controls.SetOwner(nullptr);
}

int NvsScene::Open(StageCanvas* canvas) {
  constexpr int kBits = 32, kUnusable = 2;
  if (!canvas) {
    const AppRecord& screen = game.settings.app;
    ownScreen_ = std::make_unique<SceneOverlayCanvas>();
    ownNext_ = std::make_unique<ScenePlainCanvas>();
    if (ownScreen_->Create(screen.screenWidth, screen.screenHeight, kBits, kWithOverlay) != 0 ||
        ownNext_->Create(screen.screenWidth, screen.screenHeight, kBits, kWithStage) != 0)
      return kUnusable;
    ownScreen_->SetNextCanvas(ownNext_.get());
    canvas = ownScreen_.get();
  }
  if (!canvas->GetStage() || canvas->GetWidth() < 1) return kUnusable;
  // Set only after the checks, so a refused canvas does not replace the one before.
  screen_ = canvas;
  game.display.SetScreenImage(canvas);
  game.controls.SetOwner(canvas);
  layers.LoadBgTable("DATA\\BG.TXT");
  fonts.Open();
  return 0;
}

void NvsScene::SetHistoryLength() {
  const int32_t pages = game.settings.config.historyPages;
  // One more than the setting: 20 pages give a capacity of 21. 0 stays 0 and must not become 1.
  backlog.SetCapacity(pages ? pages + 1 : 0);
}

StageCanvas* NvsScene::page(int which) const {
  return which == 0 ? screen_.get() : screen_ ? screen_->GetNextCanvas() : nullptr;
}

DrawList* NvsScene::windowList() const {
  if (!screen_ || !screen_->GetStage()) return nullptr;
  return screen_->GetOverlayList() ? screen_->GetOverlayList() : &screen_->GetStage()->mainList;
}

std::vector<Weak<SurfaceObjectBase>> NvsScene::LoadControls(std::string_view layout, int32_t firstId, uint32_t priority,
                                                            int32_t tag) {
  GraphicObjectFactory& factory = game.widgets;
  DrawStage* const stage = factory.stage();
  // The factory is shared with others, so its list choice, tag and stage are swapped for this load
  // and put back afterwards. page(0) is used unchecked: the canvas must exist.
  const bool secondList = std::exchange(factory.useSecondList, windowList() == page(0)->GetOverlayList());
  const int32_t tagBefore = std::exchange(factory.tag, tag);
  factory.SetStage(page(0)->GetStage());
  game.controlSet.Load(layout, firstId, priority, false);
  factory.SetStage(stage);
  factory.useSecondList = secondList;
  factory.tag = tagBefore;
  std::vector<Weak<SurfaceObjectBase>> controls;
  // An object of another type leaves an empty entry, so positions still match the order of the
  // loaded items.
  for (const ResourceSetB::Item& item : game.controlSet.items())
    controls.emplace_back(dynamic_cast<SurfaceObjectBase*>(item.object.get()));
  return controls;
}

void ShowSceneError(const Game& game, const std::string& text) {
  game.window.ShowMessageDialog({.text = text, .icon = Icon::kError});
}

int NvsScene::Run(bool resume) {
  running_ = true;
  int result = begin(resume);
  if (result == kSceneOk) {
    interpreter.DecodeAhead();
    result = interpreter.Execute();
  }
  running_ = false;
  return result;
}

int NvsScene::begin(bool resume) {
  if (!screen_) return kSceneNotOpen;
  // Taken out before anything can fail, so a loaded save is used for one run and never restored a
  // second time.
  const std::unique_ptr<SavedScene> loaded = std::exchange(loaded_, nullptr);
  run.Begin(loaded ? loaded->resume : SceneResume::kText);
  if (!resume) {
    state = {};
    interpreter.gathered = {};
    fonts.ResetFonts();
  }
  if (!windows.created() && (!windows.Create() || !bar.Create())) return kSceneNotOpen;
  bar.screen().SetEnabled(true);  // the last run may have been left in a choice
  windows.ApplySettings({});
  if (!loaded) windows.ShowMessageWindow(true, true);
  bar.AllowSaves();
  // Comes before leadsBack is asked, so that the button's light follows what is left after
  // forgetting. A resumed run keeps its choice.
  if (!resume && !game.window.IsMenuCommandEnabled(MenuCommand::kSave)) game.saves.ForgetChoice();
  const bool wayBack = game.settings.config.backToChoice && game.saves.leadsBack();
  bar.SetButtonState(BarButton::kPreviousChoice, wayBack ? ButtonLight::kEnabled : ButtonLight::kDisabled);
  run.SetAutoPlay(false);
  run.CancelSkip();
  state.run.read = files.flags.TestFlag(state.run.messageId);
  run.AllowSkip();
  run.ResetPointerTracking();
  // Restoring comes last, on a run that is already set up. Any result but kSceneOk keeps Run from
  // starting the interpreter.
  return loaded ? RestoreAfterLoad(*loaded) : kSceneOk;
}

void NvsScene::EndScene() {
  // A screen that was destroyed meanwhile counts as lost, not as never opened, and the parts are
  // still cleared.
  if (!screen_ && !screen_.lost()) return;  // never opened
  run.EndPointerHide();
  run.StopVoice(true);
  // The transition is finished while the layers and windows still exist. Effects move the layers'
  // sprites, so they go before the layers too.
  transitions.FinishScreenTransition();
  effects.Clear();
  bar.Clear();
  windows.Clear();
  layers.Clear();
  transitions.ForgetRuleImage();
  files.ClearBlocks();
  backlog.Reset();
  loaded_.reset();
  state = {};
  interpreter.gathered = {};
}

}  // namespace vn
