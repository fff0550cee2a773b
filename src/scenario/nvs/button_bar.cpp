/*
 * Puts the row of buttons below a text scene and carries out what the buttons, the keys and the
 * system menu ask for. All requests meet in BarAction, whose result tells the scene whether to go
 * on waiting, to leave or to unwind. Questions, the system menu, the history and the save and
 * settings screens run inside a pause of the scene, and the window and the bar are put back as
 * they stood. A result that unwinds or leaves must be handed up at once, as the restoring steps
 * are then skipped. Actions that replace the story only note where to go; the scene ends after
 * they return.
 */
#include "scenario/nvs/button_bar.h"

#include <algorithm>

#include "display/screen/display.h"
#include "effects/sprite/sp_fade_effect.h"
#include "framework/frame_runner.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "framework/stop_state.h"
#include "objects/compositor/stage_canvas.h"
#include "platform/encoding.h"
#include "platform/keys.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/window_commands.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/screen_layout.h"
#include "scenario/screens/system_menu.h"
#include "scenario/screens/text_history.h"

namespace vn {

namespace {

constexpr uint32_t kPriority = 10000;
constexpr int32_t kTag = 1000;  // of the buttons, so that they go together
constexpr uint32_t kFadeTime = 200;
constexpr uint32_t kNoticeSoon = 100;

// In the order of BarButton, since Create uses one index for the names, the controls and the
// states.
constexpr const char* kNames[kBarButtons] = {
    "クイックセーブ",         "クイックロード", "前の選択肢に戻る", "セーブ",   "ロード",
    "次の選択肢までスキップ", "オートプレイ",   "テキスト履歴",     "環境設定", "ウィンドウを消去"};

}  // namespace

// --- Life.

bool ButtonBar::Create() {
  // Makes repeated calls possible: the old strip, buttons and fade go before new ones are made,
  // even when there turns out to be no list.
  Clear();
  Game& game = scene_.game;
  DrawList* list = scene_.windowList();
  if (!list) return false;
  picture_.LoadImage(game.images, "SYS\\MS_BAR.YMG", kPlainSurface);
  strip_.SetImage(&picture_, nullptr, 0, kBarTop);
  strip_.SetVisible(false);
  list->Insert(&strip_, kPriority, 0);

  const std::vector<Weak<SurfaceObjectBase>> controls =
      scene_.LoadControls("SYS\\SYS_FRAM.GMP", kFirstBarControl, kPriority, kTag);
  if (controls.size() < kBarButtons)
    logWarning("The bar has only " + std::to_string(controls.size()) + " buttons (SYS\\SYS_FRAM.GMP)");
  for (int i = 0; i < kBarButtons; ++i) {
    SurfaceObjectBase* button = i < static_cast<int>(controls.size()) ? controls[i].get() : nullptr;
    buttons_[i] = button;
    // Noted even when the layout lacks the button, because BarAction checks the state for keys as
    // well.
    SetButtonState(static_cast<BarButton>(i), ButtonLight::kEnabled);
    if (!button) continue;
    button->SetName(sjis(kNames[i]));
    button->rectHitTest = true;  // also between its letters
    button->Show(false);
  }
  // Further objects are pictures for the eye alone.
  for (size_t i = kBarButtons; i < game.controlSet.items().size(); ++i)
    game.controls.RemoveChild(game.controlSet.items()[i].object.get());
  SetButtonState(BarButton::kPreviousChoice, ButtonLight::kDisabled);
  SetButtonState(BarButton::kHistory, scene_.backlog.size() > 1 ? ButtonLight::kEnabled : ButtonLight::kDisabled);

  // One entry for each button and a last one for the strip, numbered as in forNodes. The pointer
  // is taken before the move, which empties `fade`.
  auto fade = std::make_unique<SpFadeEffect>(kBarButtons + 1);
  fade_ = fade.get();
  game.frameTasks.Add(std::move(fade));

  const AppRecord& size = game.settings.app;
  screen_.Setup({0, 0, size.screenWidth, size.screenHeight}, {-1, -1}, true, false, kTag);
  game.controls.AddChild(&screen_);
  return true;
}

void ButtonBar::Clear() {
  // Set up with the same tag as the buttons but a member of the bar, so it leaves its parent
  // before the deletion by tag.
  if (screen_.parent()) screen_.parent()->RemoveChild(&screen_);
  // Before the buttons are deleted, since the fade was given pointers to their sprites.
  if (fade_) fade_->Cancel();
  fade_.reset();
  scene_.game.widgets.DeleteObjectsByTag(kTag, false);  // the layout may have more than the buttons
  // The strip draws from picture_, so it leaves the list and is reset before the picture is
  // released.
  if (strip_.list()) strip_.list()->Remove(&strip_);
  strip_.Reset();
  picture_.Release();
  // Otherwise ShowButtonBar(true) on a bar made anew would see no change and do nothing.
  shown_ = false;
}

// --- How it looks.

void ButtonBar::SetButtonState(BarButton button, ButtonLight state) {
  // Actions can have numbers beyond the buttons; those have neither a state nor a light.
  const int index = static_cast<int>(button);
  if (index < 0 || index >= kBarButtons) return;
  states_[index] = state;
  if (buttons_[index]) ShowLight(*buttons_[index], state);
}

// Follows what the window's menu permits, so the bar and the menu agree once this is called after
// a change. Buttons whose light is already right are left alone.
void ButtonBar::AllowSaves() {
  const auto allow = [&](MenuCommand command, std::initializer_list<BarButton> buttons) {
    const bool allowed = scene_.game.window.IsMenuCommandEnabled(command);
    for (const BarButton each : buttons) {
      const ButtonLight light = allowed ? ButtonLight::kEnabled : ButtonLight::kDisabled;
      if (light != state(each)) SetButtonState(each, light);
    }
  };
  allow(MenuCommand::kSave, {BarButton::kQuickSave, BarButton::kSave});
  allow(MenuCommand::kLoad, {BarButton::kQuickLoad, BarButton::kLoad});
}

// Only toggles can show kOn as a light of their own; for a plain button the cast gives null, and
// kOn looks like kEnabled.
void ButtonBar::ShowLight(SurfaceObjectBase& button, ButtonLight state) {
  if (auto* toggle = dynamic_cast<ToggleButton*>(&button)) toggle->SetChecked(state == ButtonLight::kOn);
  button.SetEnabled(state != ButtonLight::kDisabled);
}

// A missing button still uses up its index, so each sprite keeps the same fade entry and the strip
// stays at kBarButtons.
template <class Work>
void ButtonBar::forNodes(Work work) {
  int32_t index = 0;
  for (const Weak<SurfaceObjectBase>& button : buttons_) {
    if (button) work(index, button->sprite());
    ++index;
  }
  work(index, strip_);
}

void ButtonBar::ShowButtonBar(bool show, bool fade) {
  // Notes the wanted state at once, so while a fade is running a second call with the same wish
  // doesn't start it again.
  if (show == std::exchange(shown_, show)) return;
  scene_.game.controls.HoldPointer(false);  // what lies under it has changed
  if (fade && fade_) {
    forNodes(
        [&](int32_t index, Sprite& sprite) { fade_->SetEntry(index, &sprite, {.in = show, .duration = kFadeTime}); });
    return;
  }
  // A fade still under way is brought to its end first, or it could go on changing sprites after
  // they are set here.
  if (fade_) fade_->FinishAll();
  for (const Weak<SurfaceObjectBase>& button : buttons_)
    if (button) button->Show(show);
  strip_.SetVisible(show);
}

void ButtonBar::SetOpacity(uint8_t opacity) {
  forNodes([&](int32_t, Sprite& sprite) { sprite.SetOpacity(opacity); });
}

// --- What it does.

ButtonBar::Choice ButtonBar::keyAction() const {
  // By the order of the bindings from kActionAutoPlay on.
  static constexpr BarButton kByBinding[] = {BarButton::kAutoPlay,   BarButton::kSave,           BarButton::kLoad,
                                             BarButton::kQuickSave,  BarButton::kQuickLoad,      BarButton::kHideWindow,
                                             BarButton::kSystemMenu, BarButton::kSettings,       BarButton::kHistory,
                                             BarButton::kSkip,       BarButton::kPreviousChoice, BarButton::kTitle};
  // FirstTriggered counts from the first of all bindings, hence the subtraction: kActionAutoPlay +
  // 3 becomes index 3, kQuickSave. A negative number means that none was triggered.
  const int32_t binding = scene_.game.keys.FirstTriggered(kActionAutoPlay, std::size(kByBinding));
  if (binding >= 0) return {static_cast<int32_t>(kByBinding[binding - kActionAutoPlay])};

  // F1 to F5 load, and save together with the key that doesn't skip.
  constexpr int32_t kShift[] = {kKeyLeftShift, kKeyRightShift}, kControl[] = {kKeyLeftControl, kKeyRightControl};
  const KeyboardDevice& keyboard = scene_.game.input.keyboard;
  // With Alt the function keys belong to the window, as in Alt+F4, and must not load a save.
  if (keyboard.IsDown(kKeyLeftAlt) || keyboard.IsDown(kKeyRightAlt)) return {};
  const auto& saving = scene_.game.settings.config.skipWithControl ? kShift : kControl;
  // The slot counts from 0, so F3 stands for slot 2, which notices call "３". When Control skips,
  // Shift+F3 saves there and F3 alone loads.
  for (int32_t key = kKeyF1; key <= kKeyF5; ++key) {
    if (!keyboard.IsPressed(key)) continue;
    const bool saves = keyboard.IsDown(saving[0]) || keyboard.IsDown(saving[1]);
    return {static_cast<int32_t>(saves ? BarButton::kQuickSave : BarButton::kQuickLoad), key - kKeyF1};
  }
  return {};
}

// A negative action means that no button was clicked, and the keys are asked instead. Any other is
// a BarButton number, from a click or from the system menu, and keeps the newest slot; only keys
// can name another one.
BarResult ButtonBar::BarAction(int32_t action) {
  Game& game = scene_.game;
  RunRecord& run = scene_.state.run;
  int32_t slot = SaveSlots::kNewest;
  if (action < 0) {
    // Comes before the keys, so the click that ends auto play does nothing else in this call.
    if (run.autoPlay && game.settings.config.rightClickEndsAutoPlay && game.input.mouse.IsPressed(MouseInput::kRight)) {
      scene_.run.SetAutoPlay(false);
      return BarResult::kKeepWaiting;
    }
    const Choice choice = keyAction();
    if (choice.action < 0) return BarResult::kNothing;
    action = choice.action;
    slot = choice.slot;
  }
  // Keys and menu entries obey the same lights as clicks. The bound keeps actions without a button
  // from reading past the states.
  if (action < kBarButtons && states_[action] == ButtonLight::kDisabled) return BarResult::kNothing;
  switch (static_cast<BarButton>(action)) {
    case BarButton::kQuickSave:
      return quickSave(slot);
    case BarButton::kQuickLoad:
      return quickLoad(slot);
    case BarButton::kPreviousChoice:
      return previousChoice();
    case BarButton::kSave:
    case BarButton::kLoad:
      return openSaveScreen(action == static_cast<int32_t>(BarButton::kSave));
    case BarButton::kSkip:
      game.channels.PlayChannel(kSwitchSound, false);
      scene_.run.SetSkip(!run.skipToChoice);
      // `run` is a reference, so this is the value after SetSkip and not the one that was passed
      // in.
      return run.skipToChoice ? BarResult::kSkipOn : BarResult::kSkipOff;
    case BarButton::kAutoPlay:
      game.channels.PlayChannel(kSwitchSound, false);
      scene_.run.SetAutoPlay(!run.autoPlay);
      return BarResult::kKeepWaiting;
    case BarButton::kSettings:
      return openSettings();
    case BarButton::kHideWindow:
      return hideWindow();
    case BarButton::kTitle:
      return toTitle();
    case BarButton::kHistory:
      return openHistory();
    case BarButton::kSystemMenu:
      return openSystemMenu();
    default:
      return BarResult::kKeepWaiting;
  }
}

BarResult ButtonBar::openSystemMenu() {
  scene_.run.BeginMenuPause();
  const int32_t chosen = SystemMenu(scene_).Run();
  // Ended before the choice is acted on, since that action may begin a pause of its own.
  scene_.run.EndMenuPause();
  if (chosen == SystemMenu::kUnwinds) return BarResult::kUnwinds;
  if (chosen == SystemMenu::kNothing) return BarResult::kKeepWaiting;
  // Quitting is no BarButton and so is caught here; the rest goes through BarAction and its check
  // of the lights again.
  return chosen == SystemMenu::kQuit ? quit() : BarAction(chosen);
}

// --- Questions, and what leaves the scene.

std::optional<BarResult> ButtonBar::ask(const std::string& text, bool underPointer) {
  // Empty means yes. Any other answer is the result that the caller must return, which is why
  // callers write `if (refused) return *refused`. The pause ends before the answer is looked at,
  // so it is closed on each path.
  scene_.game.channels.PlayChannel(kOpenSound, false);
  scene_.run.BeginMenuPause();
  const int answer = scene_.game.messageBox.ShowModal(
      {.kind = MessageBoxWindow::Kind::kOkCancel, .text = text, .underPointer = underPointer});
  scene_.run.EndMenuPause();
  if (answer == MessageBoxWindow::kYes) return std::nullopt;
  return answer == MessageBoxWindow::kUnwinds ? BarResult::kUnwinds : BarResult::kKeepWaiting;
}

// What the notice says belongs to the story that is left.
BarResult ButtonBar::leave(SceneExit exit) {
  scene_.game.messageBox.CancelNotice();
  scene_.run.Leave(exit);
  return BarResult::kLeaves;
}

// An update of the game may have taken away the scene of the choice.
BarResult ButtonBar::previousChoice() {
  // Tested before the question, so that the player doesn't agree to something that can't be done.
  if (scene_.game.saves.CheckHeldGameState() != 0) {
    scene_.game.messageBox.ShowNotice(sjis("前の選択肢に戻れません"), kNoticeSoon);
    return BarResult::kKeepWaiting;
  }
  if (scene_.game.settings.config.confirmBackToChoice) {
    if (const auto refused = ask(sjis("前の選択肢に戻ります。\nよろしいですか？"), true)) return *refused;
  }
  return leave(SceneExit::kPreviousChoice);
}

BarResult ButtonBar::toTitle() {
  // Has no light on the bar to stop it in BarAction, so the permission is asked for here.
  if (!scene_.game.window.IsMenuCommandEnabled(MenuCommand::kTitle)) return BarResult::kKeepWaiting;
  if (const auto refused = ask(sjis("タイトルに戻ります。\nよろしいですか？"), true)) return *refused;
  return leave(SceneExit::kTitle);
}

BarResult ButtonBar::quit() {
  constexpr uint32_t kTime = 1000;
  if (const auto refused = ask(sjis("ゲームを終了します。\nよろしいですか？"), true)) return *refused;
  Game& game = scene_.game;
  if (game.settings.config.fadeOutOnQuit) {
    // Both are given the same time, so music and picture go together. What the fade returns
    // doesn't matter, as the scene unwinds next anyway.
    PlayBgmByNumber(game, 0, kTime, true);
    scene_.transitions.FadeScreen(false, kTime);
  }
  game.stop.Quit();
  return BarResult::kUnwinds;
}

// --- Quick saves. The function keys have slots of their own.

namespace {

// The slot must be 0 to 4, so callers handle the negative "newest" with a text of its own. Slot 1
// puts "２" in place of "%s", and this happens before the conversion so that the digit is converted
// too.
std::string named(const char* text, int32_t slot) {
  constexpr const char* kDigits[] = {"１", "２", "３", "４", "５"};
  std::string message = text;
  if (const size_t at = message.find("%s"); at != std::string::npos) message.replace(at, 2, kDigits[slot]);
  return sjis(message);
}

}  // namespace

BarResult ButtonBar::quickSave(int32_t slot) {
  Game& game = scene_.game;
  int code = game.saves.BeginSaving(SaveSlots::kQuick, slot);
  // Saving goes on over several frames, and running them here keeps the game alive until it is
  // done. A frame that returns 0 means that the game unwinds, and then no notice is shown.
  while (game.saves.isSaving()) {
    if (game.frames.RunFrame() == 0) return BarResult::kUnwinds;
  }
  // Starting well isn't enough: the outcome of the writing counts as well, and a failure of either
  // gives the same notice.
  if (code == 0) code = game.saves.FinishSaving();
  game.messageBox.ShowNotice(code != 0  ? sjis("クイックセーブに失敗しました")
                             : slot < 0 ? sjis("クイックセーブを実行しました")
                                        : named("スロット%sにセーブしました", slot),
                             kNoticeSoon);
  return BarResult::kKeepWaiting;
}

// Only notes the file: the scripts load it once the scene has ended.
BarResult ButtonBar::quickLoad(int32_t slot) {
  constexpr uint32_t kNoticeLater = 850;  // when the loaded scene is there
  Game& game = scene_.game;
  SaveSlots& saves = game.saves;
  const AppConfig& config = game.settings.config;
  const auto refuse = [&](const std::string& why) {
    game.messageBox.ShowNotice(why, kNoticeSoon);
    return BarResult::kKeepWaiting;
  };
  std::string path, caption;
  if (saves.SlotFilePath(path, SaveSlots::kQuick, slot) != 0) {
    return refuse(slot < 0 ? sjis("クイックセーブデータは存在しません")
                           : named("スロット%sにデータは存在しません", slot));
  }
  if (saves.CheckSlotFile(path) != 0) return refuse(sjis("セーブデータを読み込めません"));
  if (config.confirmLoading) {
    saves.GetSlotCaption(caption, SaveSlots::kQuick, slot, SaveSlots::Separator::kLine);
    if (const auto refused = ask(caption + sjis("をロードしますか？"), false)) return *refused;
    game.channels.PlayChannel(kYesSound, false);
  }
  saves.pendingFile = path;
  const BarResult result = leave(SceneExit::kLoaded);
  // Must follow leave(), which cancels the notice that is up. Whoever has just confirmed the
  // question needs no notice.
  if (!config.confirmLoading) {
    game.messageBox.ShowNotice(
        slot < 0 ? sjis("クイックロードを実行しました") : named("スロット%sからロードしました", slot),
        config.noWaits ? kNoticeSoon : kNoticeLater);
  }
  return result;
}

// The scene itself may have hidden the text of the last page.
bool ButtonBar::textStands() const { return scene_.state.run.waiting || scene_.windows.message().IsVisible(); }

// What the player sees again he reads, also when auto play had hidden it for a voice.
int ButtonBar::bringBack(bool text, uint32_t milliseconds) {
  // With text, a negative result means unwinding, which openSettings hands on. Without it, the
  // caller's hiding is undone first and the window is then hidden by itself, as the scene had left
  // it.
  if (text) {
    scene_.run.EndVoiceWait();
    return scene_.windows.FadeMessageWindow(true, milliseconds, true);
  }
  scene_.windows.ShowMessageWindow(true, true);
  scene_.windows.SetWindowVisible(false, 0);
  return 0;
}

// Until the player has seen enough of the picture.
BarResult ButtonBar::hideWindow() {
  Game& game = scene_.game;
  // Read before anything is hidden, so that a bar or text that was already away doesn't appear on
  // the way back.
  const bool barShown = shown_, text = textStands();
  game.channels.PlayChannel(kSwitchSound, false);
  scene_.windows.ShowMessageWindow(false, true);
  game.screenInput.ChangeScreen();
  const auto enough = [&] {
    return game.input.mouse.IsPressed(MouseInput::kLeft) || game.input.mouse.IsPressed(MouseInput::kRight) ||
           game.keys.IsTriggered(kActionDecide) || game.keys.IsTriggered(kActionCancel) ||
           game.keys.IsTriggered(kActionHideWindow);
  };
  if (game.frames.WaitUntil(enough) == kWaitUnwinds) return BarResult::kUnwinds;
  game.channels.PlayChannel(kSwitchSound, false);
  scene_.run.CancelSkip();
  scene_.run.ReadAnew();
  bringBack(text, 0);
  ShowButtonBar(barShown, false);
  return BarResult::kKeepWaiting;
}

BarResult ButtonBar::openHistory() {
  const bool barShown = shown_, text = textStands();
  scene_.run.BeginMenuPause();
  scene_.windows.ShowMessageWindow(false, true);
  if (TextHistory(scene_).Run() < 0) return BarResult::kUnwinds;
  bringBack(text, 0);
  ShowButtonBar(barShown, false);
  // Only after the text and the bar are back, so the scene doesn't go on behind a screen half
  // restored.
  scene_.run.EndMenuPause();
  return BarResult::kHistoryClosed;
}

// --- The game's own screens are scripts, which speak with the scene through the linked variables.

// A script that is cut off leaves its screen and its controls behind.
int ButtonBar::runScreen(std::string_view script) {
  Game& game = scene_.game;
  // The count before the script is the mark to return to: if it was 1 and the script stops with 3,
  // two sets of controls are restored.
  const size_t waiting = game.controls.savedCount();
  game.screenInput.Spend();  // the key that has opened it
  const int result = scene_.interpreter.RunSobScript(script);
  while (game.controls.savedCount() > waiting) game.controls.RestoreChildren();
  // Done for every result, since a script that was cut off may have left its own picture on the
  // screen.
  StageCanvas* screen = scene_.page(0);
  if (game.display.GetScreenImage() != screen) game.display.SetScreenImage(screen);
  game.controls.SetOwner(screen);
  return result;
}

BarResult ButtonBar::openSaveScreen(bool save) {
  constexpr Word kLoaded = 2;
  ScriptMemory& memory = scene_.game.world.memory;
  const SceneLinks& links = scene_.links;
  scene_.run.BeginMenuPause();
  // An address of 0 means that the scripts have linked no such variable, so each link is tested
  // before its use.
  if (links.saveScreenMode) memory.setWord(links.saveScreenMode, save ? 1 : 0);
  const int result = runScreen("SaveLoad");
  if (result == kSceneUnwinds) return BarResult::kUnwinds;
  // The variable counts only when the script ran to its end. The pause isn't ended here, as the
  // scene is being left.
  if (result == kSceneOk && links.saveScreenResult && memory.word(links.saveScreenResult) == kLoaded)
    return leave(SceneExit::kLoaded);
  scene_.run.EndMenuPause();
  return BarResult::kKeepWaiting;
}

BarResult ButtonBar::openSettings() {
  const uint32_t time = scene_.game.settings.config.menusAtOnce ? 0 : 100;
  ScriptMemory& memory = scene_.game.world.memory;
  const SceneLinks& links = scene_.links;
  const bool text = textStands();
  scene_.run.BeginMenuPause();
  if (scene_.windows.FadeMessageWindow(false, time, true) < 0) return BarResult::kUnwinds;
  if (links.saveScreenMode) {
    memory.setWord(links.saveScreenMode, 0);
    memory.setWord(links.saveScreenMode + 4, 1);
  }
  const bool second = links.settingsPage && memory.word(links.settingsPage) == 1;
  if (runScreen(second ? "Config2" : "Config1") == kSceneUnwinds) return BarResult::kUnwinds;
  bool changed = false;
  // One link that is set and not 0 is enough, and the windows are redrawn once, before they fade
  // in with the new settings.
  for (const Address link : links.settingsChanged) changed |= link && memory.word(link) != 0;
  if (changed) scene_.windows.Redraw();
  if (bringBack(text, time) < 0) return BarResult::kUnwinds;
  scene_.run.EndMenuPause();
  // While a choice is open, skipping isn't allowed again from here.
  if (!scene_.state.run.choosing) scene_.run.AllowSkip();
  return BarResult::kKeepWaiting;
}

}  // namespace vn
