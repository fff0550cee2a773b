/*
 * Keeps the platform's window, the settings and the menu in step. Requests to change the mode pass
 * changeScreenMode, which decides whether it may be done, then SwitchScreenMode, which does it,
 * and followScreenMode, which records the result; a change made by the desktop enters at
 * followScreenMode. Handle takes events as they come, while posted commands and the action chosen
 * in the menu wait for Update. Open has to succeed before the window can be switched.
 */
#include "app/window_shell.h"

#include <algorithm>

#include "app/game_app.h"
#include "platform/encoding.h"
#include "scenario/engine/game.h"

namespace vn {

bool WindowShell::DesktopFits() {
  const Size size = app_.store.windowSize();
  return app_.monitors.FindMonitorForSize(size.width, size.height) >= 0;
}

bool WindowShell::Open() {
  const EngineScreenRecord& screen = app_.settings.screen;
  const Size size = app_.store.windowSize();
  Window& window = app_.platform.window();
  WindowOptions options{.title = app_.store.texts.name, .client = size, .position = {}};
  // -1 for both is what RememberPlace stores when the place is unknown; the position then stays
  // empty.
  if (screen.left != -1 || screen.top != -1) {
    // Where the desktop has no room for all of it, the window is shown smaller, and what stands out is moved in.
    Point place{screen.left, screen.top}, half = place;
    // The first test tries half the size, 640x360 for 1280x720, on a copy, so that it cannot move
    // place. If it gives 0, the second call is skipped and the stored place is used as it is.
    if (app_.monitors.FitRect(half.x, half.y, size.width / 2, size.height / 2, true, true) == 0 ||
        app_.monitors.FitRect(place.x, place.y, size.width, size.height, true, true) >= 0)
      options.position = place;
  }
  options.canMaximise = maximises();
  updateMenu();
  if (!window.open(options)) return false;
  // Lets the close button work while a dialog is open; the answer tells whether the program now
  // ends. The function holds this, so Close takes it away again.
  app_.platform.dialogs().setClosing([this] {
    askToClose();
    return app_.stop.ends();
  });
  // Remembered so that applyWindowSize acts only when the game's size really changes.
  client_ = size;
  window.setMenuDelay(screen.menuRevealDelay);
  ApplySettings();
  return true;
}

void WindowShell::ApplySettings() {
  app_.platform.window().setFilter(app_.settings.config.bilinearFilter ? Filter::kLinear : Filter::kNearest);
  applyScreenMode();
}

// --- Screen mode.

uint8_t WindowShell::fullScreenAvailability() const { return app_.settings.app.screenModes; }

// The stored value is 0 for no switching, 1 for the full screen only and 2 for both ways.
bool WindowShell::canSwitchScreenMode() const { return app_.settings.app.screenModes == 2 && switchingAllowed_; }

// The setting counts monitors from 1, the result from 0. With two monitors 2 gives 1, while 3,
// perhaps a monitor since unplugged, falls back to the first.
int32_t WindowShell::chosenMonitor() const {
  const int32_t wanted = app_.settings.config.targetMonitor;
  if (wanted == 0) return -1;  // the one that shows the window
  return wanted <= static_cast<int32_t>(app_.monitors.monitors().size()) ? wanted - 1 : 0;
}

bool WindowShell::SwitchScreenMode(bool fullScreen) {
  Window& window = app_.platform.window();
  // The pointer and the window's place are read before the switch, because afterwards they can no
  // longer be told.
  const Point pointer = app_.pointer.position();
  RememberPlace();
  if (!window.setFullScreen(fullScreen, fullScreen ? chosenMonitor() : -1)) return false;
  followScreenMode();
  if (app_.settings.screen.autoPointerMove) keepPointer(pointer);
  return true;
}

void WindowShell::followScreenMode() {
  const Window& window = app_.platform.window();
  const bool full = window.fullScreen();
  // In full screen the size is left alone; a preset chosen meanwhile is applied here on the way
  // back.
  if (!full) applyWindowSize();
  app_.settings.screen.screenMode = full ? kFullScreen : kWindowScreen;
  app_.settings.screen.colorDepth = full ? 32 : 3;
  // Stays set until TakeScreenModeSwitched fetches it.
  switched_ = true;
  applyScreenMode();
  app_.timing.SetRefreshRate(window.refreshRate());
  app_.timing.ApplyFrameRate(-1);
}

// What the desktop's keys and the menu bar do in this mode.
void WindowShell::applyScreenMode() {
  constexpr uint8_t kNoMenu = 0, kWithCaption = 1;
  const AppRecord& record = app_.settings.app;
  Window& window = app_.platform.window();
  const bool full = window.fullScreen();
  const bool menuHasCaption = record.menu != 0 && record.fullScreenMenuStyle == kWithCaption;
  // Key modes 2 and 3 keep the desktop's keys for the game in full screen, unless the menu there
  // has a caption. Mode 1, the initial one, only leaves Alt to the menu, and mode 0 takes that
  // away too.
  window.grabKeyboard(full && systemKeyMode_ >= 2 && !menuHasCaption);
  window.keepAbove(full && app_.settings.config.topMostInFullScreen != 0);
  window.showMenu(!full || (record.fullScreenMenuStyle != kNoMenu && systemKeyMode_ != 0));
  // Games use F10 themselves.
  menuTakesPointer_ = app_.settings.screen.autoPointerMove != 0;
  window.setMenuKeys({.alt = systemKeyMode_ != 0, .f10 = false, .takePointer = menuTakesPointer_});
}

// Puts the pointer back to where it was in the picture. If it was outside, it is moved only when
// the window now has no pointer, and then to the middle: 640, 360 for a screen of 1280x720.
void WindowShell::keepPointer(Point before) {
  if (before.x >= 0 && before.y >= 0) {
    app_.pointer.SetMousePosition(before.x, before.y);
  } else if (!app_.platform.window().pointer()) {
    app_.pointer.SetMousePosition(app_.settings.app.screenWidth / 2, app_.settings.app.screenHeight / 2);
  }
}

int WindowShell::ChangeScreenMode(bool fullScreen) { return changeScreenMode(fullScreen, "画面モード変更設定に失敗"); }

// Returns 0 when the mode is now the wanted one, also if it was before; 1 when the game or a
// script forbids it; 2 when there is no monitor, which the player has been told; 3 when the window
// refused, which is left to the caller to tell.
int WindowShell::changeScreenMode(bool fullScreen, const char* complaint) {
  const uint8_t modes = fullScreenAvailability();
  if (modes == 0 || !switchingAllowed_ || (modes == 1 && !fullScreen)) return 1;
  if (fullScreen && app_.platform.window().monitors().empty()) {
    app_.messages.Show(sjis(complaint), Icon::kError);
    return 2;
  }
  if (app_.platform.window().fullScreen() != fullScreen && !SwitchScreenMode(fullScreen)) return 3;
  if (!fullScreen) centreTightWindow();
  return 0;
}

// A size that the player has given the window with the mouse stays until he chooses another one.
void WindowShell::applyWindowSize() {
  const Size size = app_.store.windowSize();
  // The exchange stores the new size in any case, so a second call with the same size leaves the
  // window as the player has made it.
  if (std::exchange(client_, size) != size) app_.platform.window().setClientSize(size);
}

// A window as wide as the desktop is put where all of it shows.
void WindowShell::centreTightWindow() {
  Window& window = app_.platform.window();
  const Size client = window.clientSize();
  const Point place = window.position().value_or(Point{});
  const int monitor = app_.monitors.MonitorAt(Rect::at(place.x, place.y, client.width, client.height));
  if (monitor < 0) return;
  const Rect work = app_.monitors.monitors()[static_cast<size_t>(monitor)].workArea;
  if (work.width() != client.width) return;
  // Flush left, and vertically in the middle of the spare room: 1000 rows in a work area of 1040
  // begin 20 below its top. A window that is too high starts at the top, so its upper edge stays
  // in reach.
  window.setPosition({work.left, clampTo32(work.top + std::max<int64_t>(0, work.height() - client.height) / 2)});
}

// Reading clears the flag, so several switches between two calls count as one.
bool WindowShell::TakeScreenModeSwitched() { return std::exchange(switched_, false); }

void WindowShell::AllowScreenModeSwitching(bool allow) {
  if (fullScreenAvailability() == 0) return;
  // Has to be set before the two calls below, which both read it through maximises().
  switchingAllowed_ = allow;
  updateMenu();
  app_.platform.window().allowMaximise(maximises());
}

// Negative presets count as 0. An unchanged one or one above 2 does nothing and still returns 0.
int WindowShell::SetWindowSize(int32_t preset) {
  constexpr int32_t kPresets = 2;
  uint8_t& stored = app_.settings.config.windowSizePreset;
  preset = std::max(0, preset);
  if (preset == stored || preset > kPresets) return 0;
  stored = static_cast<uint8_t>(preset);
  // Here only the setting changes; the window is not touched now.
  if (fullScreenAvailability() == 0 || !switchingAllowed_ || app_.platform.window().fullScreen()) return 0;
  // The window is already in this mode; the call is made for followScreenMode, which applies the
  // new size. It also sets switched_, so scripts see a change of size as a switch.
  return SwitchScreenMode(false) ? 0 : 3;
}

void WindowShell::SetSystemKeyMode(uint8_t mode) {
  // Only the two lowest bits count: 5 becomes 1.
  systemKeyMode_ = mode & 3;
  applyScreenMode();
}

// --- Events.

void WindowShell::Handle(const WindowEvent& event) {
  switch (event.kind) {
    case WindowEvent::kClose:
      askToClose();
      break;
    case WindowEvent::kSessionEnd:
      endSession();
      break;
    case WindowEvent::kMoved:
      RememberPlace();  // from the full screen nobody can tell it
      break;
    case WindowEvent::kScreenMode:
      followScreenMode();
      break;
    case WindowEvent::kMaximise:
      run(WindowCommand::kScreenMode);
      break;
    case WindowEvent::kMenu:
      // Smaller ids belong to the games' own items and are not handled here.
      if (event.code >= kFirstMenuItem) run(static_cast<WindowCommand>(event.code - kFirstMenuItem));
      break;
    case WindowEvent::kDisplayChanged:
      app_.monitors.Refresh(app_.platform.window().monitors());
      app_.timing.SetRefreshRate(app_.platform.window().refreshRate());
      app_.timing.ApplyFrameRate(-1);
      break;
    default:
      break;
  }
}

void WindowShell::Update() {
  // The list is emptied before the commands run. What is posted while one of them has a dialog
  // open goes into the new list and waits for the next frame, without disturbing this loop.
  for (const WindowCommand command : std::exchange(posted_, {})) run(command);
  // After the loop, so that a posted save or load reaches the keys in this same frame. -1 means
  // that nothing was chosen.
  app_.keys.chosen = std::exchange(chosenAction_, -1);
  // The setting can change without a call to the shell, so it is compared with what the window was
  // last told.
  if (menuTakesPointer_ != (app_.settings.screen.autoPointerMove != 0)) applyScreenMode();
  app_.pointer.UpdateMousePosition();
}

// The system may not wait for the program's orderly end.
void WindowShell::endSession() {
  // The place has to be in the settings before the store is saved, and all saving is done before
  // the program is asked to quit.
  RememberPlace();
  if (app_.game) app_.game->SaveSystemData();
  app_.store.Save();
  app_.stop.Quit();
}

void WindowShell::RememberPlace() {
  const Window& window = app_.platform.window();
  // A closed window or the full screen keeps the place stored last, which is where the window is
  // to come back.
  if (!window.isOpen() || window.fullScreen()) return;
  const Point place = window.position().value_or(Point{-1, -1});
  app_.settings.screen.left = place.x;
  app_.settings.screen.top = place.y;
}

void WindowShell::Close() {
  app_.platform.dialogs().setClosing({});
  app_.platform.window().close();
}

}  // namespace vn
