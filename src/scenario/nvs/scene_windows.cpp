#include "scenario/nvs/scene_windows.h"

#include "framework/settings.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/widgets/control_layer.h"
#include "objects/windows/choice_menu.h"
#include "platform/encoding.h"
#include "scenario/engine/game.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/nvs_text_window.h"
#include "scenario/nvs/screen_layout.h"

namespace vn {

namespace {

constexpr uint32_t kPriority = 10000;

// Who speaks, does so in lines that stand behind the bracket.
std::string speechBegins() { return sjis("「"); }

// A picture without a shape below it, which still follows the player's opacity.
TintLayers<std::string_view> frame(std::string_view name) { return {.picture = name, .apart = true}; }

}  // namespace

SceneWindows::SceneWindows(NvsScene& scene) : scene_(scene) {}
SceneWindows::~SceneWindows() { Clear(); }

bool SceneWindows::Create() {
  Clear();
  DrawList* list = scene_.windowList();
  if (!list) return false;
  createMessageWindow(*list);
  createNamePlate(*list);
  createPanel(*list);
  createChoices(*list);
  return true;
}

void SceneWindows::Clear() {
  choices_.reset();
  panel_.reset();
  message_.reset();
  namePlate_.reset();
}

// The sizes count for games without pictures.
void SceneWindows::createMessageWindow(DrawList& list) {
  constexpr Size kSize{870, 138};
  constexpr int32_t kSoftFront = 78, kCursorCells = 6;
  constexpr uint32_t kCursorTime = 100;
  constexpr Point kCursorPlaces[] = {{818, 85}, {815, 85}};
  Game& game = scene_.game;
  message_ = std::make_unique<NvsTextWindow>(*this, game.frameTasks, game.images);
  NvsTextWindow& window = *message_;
  window.SetWindowColor(1, 0, 255, false);
  window.LoadWindowPictures(frame("SYS\\MS_FRM.YMG"), false);
  window.Create({&list, kPriority}, kSize, {205, 547}, &scene_.fonts.message.text, &scene_.fonts.message.ruby);
  window.SetMargins({40, 17, 40, 0}, false);
  window.sprite().SetDrawMode(1);
  window.softFront = kSoftFront;
  window.indentCharacters = speechBegins();
  for (int i = 0; i < 2; ++i) {
    cursors_[i].LoadImage(game.images, "SYS\\MS_CUR" + std::to_string(i) + ".YMG", kPlainSurface);
    window.AddPageCursor(&cursors_[i], kCursorCells, kCursorTime, kCursorPlaces[i]);
  }
  window.UiWindow::Show(false);
  game.controls.AddChild(&window);
}

void SceneWindows::createNamePlate(DrawList& list) {
  constexpr Size kSize{264, 52};
  namePlate_ = std::make_unique<UiWindow>(scene_.game.images);
  UiWindow& plate = *namePlate_;
  plate.SetWindowColor(1, 0, 255, false);
  plate.LoadWindowPictures(frame("SYS\\MS_NAME.YMG"), false);
  plate.Create({&list, kPriority}, kSize, {217, 499}, &scene_.fonts.message.text, nullptr);
  plate.SetMargins({0, 15, 40, 0}, false);
  plate.Show(false);
  message_->namePlate = &plate;
  scene_.game.controls.AddChild(&plate);
}

// Never seen: it measures texts, and the history shows it.
void SceneWindows::createPanel(DrawList& list) {
  panel_ = std::make_unique<NvsTextWindow>(*this, scene_.game.frameTasks, scene_.game.images);
  NvsTextWindow& window = *panel_;
  window.SetWindowColor(1, 0, 0, false);
  window.Create({&list, kPriority}, kPanelSize, kPanelPlace, &scene_.fonts.panel.text, &scene_.fonts.panel.ruby);
  window.SetMargins({2, 0, 2, 0}, false);  // for the edges of letters
  window.SetInsets({}, false);
  window.layout.minimumLineHeight = kPanelLine;
  window.layout.rubyGap = 2;
  window.indentCharacters = speechBegins();
  window.joinsLines = true;
  list.Remove(&window.sprite());
}

void SceneWindows::createChoices(DrawList& list) {
  constexpr Size kCell{788, 64};
  constexpr int32_t kLeft = 246, kMiddle = 270, kGap = 10;
  choices_ = std::make_unique<ChoiceMenu>(scene_.game.images);
  ChoiceMenu& menu = *choices_;
  menu.Init({&list, kPriority}, kLeft, kMiddle, kCell, kGap, &scene_.fonts.message.text);
  menu.SetBackground(1, 0, 255);
  menu.LoadImages({.count = 3, .pressed = true}, {.choice = frame("SYS\\MS_SEL.YMG")});
  menu.inks[static_cast<int>(ChoiceLook::kChosenBefore)].color = 0xD2AFCB;
  menu.SetTextArea({8, 8, 8, 10}, {18, 11});
  menu.lowest = namePlate_->GetY();
  menu.SetId(kFirstChoiceControl);
  menu.Show(false);
  scene_.game.controls.AddChild(&menu);
}

// --- What the windows ask of the scene.

NvsTextWindow& SceneWindows::current() { return scene_.fonts.panelInUse ? *panel_ : *message_; }
void SceneWindows::ResetFonts() { scene_.fonts.ResetFonts(); }
int SceneWindows::RunDeferred(std::string_view& text) { return scene_.interpreter.RunDeferred(text); }

// --- The player's settings.

void SceneWindows::ApplySettings(const Settings& which) {
  const AppConfig& config = scene_.game.settings.config;
  if (which.choices) choices_->markChosen = config.markChosen;
  if (which.fonts) {
    scene_.fonts.ApplySettings();
    message_->layout.characterGap = config.fontBold ? -1 : 0;  // so that lines end where writers have ended them
    message_->SetWindowColor(config.windowTint, config.windowColor, config.windowAlpha, false);
    choices_->SetBackground(config.windowTint, config.windowColor, config.windowAlpha);
  }
  if (which.history) scene_.SetHistoryLength();
}

void SceneWindows::Redraw() {
  ApplySettings({});
  message_->RedrawPage();
}

// --- Seen or not.

int SceneWindows::SetWindowVisible(bool show, int which) {
  if (which >= 1) return 1;
  message_->Show(show);
  scene_.state.window.shown = show;
  scene_.state.window.empty = message_->IsVisible() && message_->pageText().empty();
  return 0;
}

void SceneWindows::ShowMessageWindow(bool show, bool withBar) {
  SetWindowVisible(show, 0);
  if (scene_.state.run.choosing) choices_->Show(show);
  if (withBar && !(show && scene_.game.settings.config.hideFrameAtBottom)) scene_.bar.ShowButtonBar(show, false);
}

int SceneWindows::FadeMessageWindow(bool show, uint32_t milliseconds, bool withBar) {
  constexpr int32_t kOpaque = 255;
  const bool text = show != message_->IsVisible(), bar = withBar && show != scene_.bar.shown();
  const auto setOpacity = [&](int32_t opacity) {
    if (text) message_->SetOpacity(static_cast<uint8_t>(opacity));
    if (bar) scene_.bar.SetOpacity(static_cast<uint8_t>(opacity));
  };
  int result = kWaitOver;
  if (milliseconds > 0 && (text || bar) && !scene_.run.IsHurried(SceneRun::kAtOnce)) {
    if (show) {
      ShowMessageWindow(true, withBar);
      setOpacity(0);
    }
    const Stopwatch watch;
    const auto over = [&] {
      const auto elapsed =
          static_cast<int32_t>(std::min(watch.Elapsed(), milliseconds) * uint64_t{kOpaque} / milliseconds);
      setOpacity(show ? elapsed : kOpaque - elapsed);
      return elapsed == kOpaque;
    };
    result = scene_.run.WaitUntil(over, true);
  }
  ShowMessageWindow(show, withBar);
  setOpacity(kOpaque);
  return result < 0 ? kWaitUnwinds : kWaitOver;
}

int SceneWindows::CloseWindow(int which) {
  if (which >= 1) return 1;
  message_->ClearPageText();
  return SetWindowVisible(false, which);
}

}  // namespace vn
