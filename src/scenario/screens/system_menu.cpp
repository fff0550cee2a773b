/*
 * Pops up a menu of twelve buttons and holds the caller until the player has chosen, running the
 * game's frames meanwhile. Run puts the scene's controls aside, finds the place, loads the
 * buttons, fades them in and waits in choose. What comes back is the number of an action, and
 * carrying it out is left to the caller. An item's index links the layout, items_ and kActions, so
 * the three must keep one order.
 */
#include "scenario/screens/system_menu.h"

#include <algorithm>

#include "framework/frame_runner.h"
#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/stage_canvas.h"
#include "platform/encoding.h"
#include "platform/log.h"
#include "scenario/engine/game.h"
#include "scenario/engine/music.h"
#include "scenario/engine/place_sprite.h"
#include "scenario/engine/window_commands.h"
#include "scenario/nvs/nvs_scene.h"
#include "scenario/nvs/screen_layout.h"
#include "scenario/screens/saved_controls.h"

namespace vn {

namespace {

constexpr Size kMenu{148, 330};
constexpr uint32_t kPriority = 899;
constexpr int32_t kTag = 5;
// Item 3 puts the pointer 24 * 3 + 43 = 115 pixels below the menu's top edge.
constexpr int32_t kItemHeight = 24, kFirstItem = 43;

// What the objects of the layout do, in its order.
constexpr int32_t kActions[] = {
    static_cast<int32_t>(BarButton::kAutoPlay),       static_cast<int32_t>(BarButton::kSkip),
    static_cast<int32_t>(BarButton::kPreviousChoice), static_cast<int32_t>(BarButton::kHistory),
    static_cast<int32_t>(BarButton::kHideWindow),     static_cast<int32_t>(BarButton::kSave),
    static_cast<int32_t>(BarButton::kLoad),           static_cast<int32_t>(BarButton::kQuickSave),
    static_cast<int32_t>(BarButton::kQuickLoad),      static_cast<int32_t>(BarButton::kSettings),
    static_cast<int32_t>(BarButton::kTitle),          SystemMenu::kQuit};

// Questions and notices come when the menu has gone; what has a screen of its own or changes the reading comes at once.
bool fadesFirst(int32_t chosen) {
  constexpr BarButton kTells[] = {BarButton::kPreviousChoice, BarButton::kQuickSave, BarButton::kQuickLoad,
                                  BarButton::kTitle};
  // kUnwinds comes out as false, so Run asks for no further frames once the game unwinds.
  return chosen == SystemMenu::kNothing || chosen == SystemMenu::kQuit ||
         std::ranges::find(kTells, static_cast<BarButton>(chosen)) != std::end(kTells);
}

}  // namespace

// With the chosen item under the pointer, as far as the menu then stays on the screen.
Point SystemMenu::place(bool& moved) const {
  const Game& game = scene_.game;
  const int32_t item = std::min<int32_t>(game.settings.config.firstMenuItem, kItems - 1);
  const int32_t above = kItemHeight * item + kFirstItem;
  constexpr int32_t kRight = kScreenSize.width - kMenu.width, kLower = kScreenSize.height - kMenu.height;
  const Point pointer = game.pointer.position();
  const PointerEdge edge = game.pointer.edge();
  Point at{pointer.x - 71, pointer.y - above};
  // A coordinate of -2 gives no position to reckon from, so the edge picks the side; -1 in either
  // one puts the menu in the top right corner.
  if (pointer.x == -2) at.x = edge == PointerEdge::kLeft ? 0 : kRight;
  if (pointer.y == -2) at.y = edge == PointerEdge::kTop ? 0 : kLower;
  if (pointer.x == -1 || pointer.y == -1) at = {kRight, 0};
  // With the pointer at y = 100 and item 3, at.y is 100 - 115 = -15 and becomes 0. The item then
  // no longer lies under the pointer, and `moved` tells Run to bring the pointer to it.
  const Point inside{std::clamp(at.x, 0, kRight), std::clamp(at.y, 0, kLower)};
  moved = pointer.x < 0 || pointer.y < 0 || inside != at;
  return inside;
}

bool SystemMenu::create() {
  const std::vector<Weak<SurfaceObjectBase>> controls = scene_.LoadControls("SYS\\SM_BG.GMP", 0, kPriority, kTag);
  // copy_n below takes exactly twelve, so a shorter list must stop here. Buttons already loaded
  // are left to Run, which deletes them by tag.
  if (controls.size() < kItems) {
    logWarning("The system menu needs 12 buttons (SYS\\SM_BG.GMP)");
    return false;
  }
  std::copy_n(controls.begin(), kItems, items_.begin());
  return true;
}

void SystemMenu::enableItems() {
  const WindowCommands& window = scene_.game.window;
  for (int i = 0; i < kItems; ++i) {
    if (!items_[i]) continue;
    const int32_t action = kActions[i];
    ButtonLight light = action < kBarButtons ? scene_.bar.state(static_cast<BarButton>(action)) : ButtonLight::kEnabled;
    // A command closed in the window turns its button off whatever the bar says.
    if ((action == static_cast<int32_t>(BarButton::kTitle) && !window.IsMenuCommandEnabled(MenuCommand::kTitle)) ||
        (action == static_cast<int32_t>(BarButton::kSettings) && !window.IsMenuCommandEnabled(MenuCommand::kSettings)))
      light = ButtonLight::kDisabled;
    ButtonBar::ShowLight(*items_[i], light);
    if (action == static_cast<int32_t>(BarButton::kSkip) && light != ButtonLight::kDisabled)
      items_[i]->SetName(sjis("次の選択肢までスキップ"));
  }
}

// Fading in only starts the effect and returns, so the player can choose meanwhile; fading out
// waits until it has ended.
int SystemMenu::fade(bool in) {
  constexpr uint32_t kTime = 150;
  if (!fade_) {  // at once
    base_.SetVisible(in);
    for (const Weak<SurfaceObjectBase>& item : items_)
      if (item) item->Show(in);
    return 0;
  }
  const SpFadeEffect::Fade entry{.in = in, .duration = kTime, .delay = 0, .move = {}};
  int32_t index = 0;
  fade_->SetEntry(index++, &base_, entry);
  for (const Weak<SurfaceObjectBase>& item : items_) {
    if (item) fade_->SetEntry(index++, &item->sprite(), entry);
  }
  while (!in && fade_ && fade_->IsRunning()) {
    if (scene_.game.frames.RunFrame() == 0) return -1;
  }
  return 0;
}

// `keyCame`: in the present frame, while the pointer moved.
int32_t SystemMenu::choose(bool keyCame) {
  Game& game = scene_.game;
  for (;; keyCame = false) {
    // With keyCame the input of the present frame is judged before another one runs, which could
    // lose that key.
    if (!keyCame && game.frames.RunFrame() == 0) return kUnwinds;
    const int32_t item = game.screenInput.Take().control;
    if (item >= 0 && item < kItems) return kActions[item];
    const Point pointer = game.pointer.position();
    const MouseInput& mouse = game.input.mouse;
    // An item's answer was looked at first, so a click that chooses does not count as one that
    // closes. The right button closes anywhere, the left one only outside the background.
    if (game.keys.IsTriggered(kActionCancel) || mouse.IsPressed(MouseInput::kRight) ||
        (mouse.IsPressed(MouseInput::kLeft) && !base_.HitTest(pointer.x, pointer.y, false))) {
      game.channels.PlayChannel(kOpenSound, false);
      return kNothing;
    }
  }
}

int32_t SystemMenu::Run() {
  constexpr Point kInItem{63, 12};
  Game& game = scene_.game;
  DrawList* list = scene_.windowList();
  if (!list) return kNothing;
  // Lives until after removeControls has run, so the scene's controls come back when those of the
  // menu are gone.
  const SavedControls before(game);
  bool moved = false;
  const Point at = place(moved);
  const auto removeControls = [&] { game.widgets.DeleteObjectsByTag(kTag, false); };
  if (!create()) {
    removeControls();
    return kNothing;
  }
  picture_.LoadImage(game.images, "SYS\\SM_BASE.YMG", kPlainSurface);
  base_.SetImage(&picture_, nullptr, at.x, at.y);
  base_.id = kNotInSaves;
  base_.SetVisible(false);
  // Higher numbers lie further back, so the background stands behind its buttons.
  list->Insert(&base_, kPriority + 1, 0);
  for (const Weak<SurfaceObjectBase>& item : items_) {
    item->Show(false);
    item->MoveTo(item->GetX() + at.x, item->GetY() + at.y);
  }
  enableItems();
  game.channels.PlayChannel(kOpenSound, false);
  if (!game.settings.config.menusAtOnce) {
    auto effect = std::make_unique<SpFadeEffect>(kItems + 1);
    fade_ = effect.get();
    game.frameTasks.Add(std::move(effect));
  }
  fade(true);

  UiObject* first = items_[std::min<int32_t>(game.settings.config.firstMenuItem, kItems - 1)].get();
  int led = kWaitOver;
  // A mouse in the bottom right corner stays there, and the first item gets the keys instead of
  // the pointer.
  if (game.pointer.IsMouseAt(kScreenSize.width - 1, kScreenSize.height - 1))
    game.controls.SetFocus(first);
  else if (moved)
    led = scene_.run.MovePointerTo({first->GetX() + kInItem.x, first->GetY() + kInItem.y});
  int32_t result = led == kWaitUnwinds ? kUnwinds : choose(led == kWaitCut);
  if (fadesFirst(result) && fade(false) < 0) result = kUnwinds;
  // The effect holds the addresses of base_ and of the items' sprites. After a choice that does
  // not fade out it may still be running, so it is ended before they go.
  if (fade_) fade_->Cancel();
  removeControls();
  return result;
}

}  // namespace vn
