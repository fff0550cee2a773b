#include "app/window_shell.h"

#include "app/game_app.h"

namespace vn {

bool WindowShell::DesktopFits() {
  const Size size = app_.store.windowSize();
  return app_.monitors.FindMonitorForSize(size.width, size.height) >= 0;
}

bool WindowShell::Open() {
  const EngineScreenRecord& screen = app_.settings.screen;
  std::optional<Point> position;
  if (screen.left != -1 || screen.top != -1) position = Point{screen.left, screen.top};
  return app_.platform.window().open(
      {.title = app_.store.texts.name, .client = app_.store.windowSize(), .position = position});
}

bool WindowShell::SwitchScreenMode(bool fullScreen) {
  if (!app_.platform.window().setFullScreen(fullScreen, -1)) return false;
  app_.settings.screen.screenMode = fullScreen ? kFullScreen : kWindowScreen;
  return true;
}

void WindowShell::Handle(const WindowEvent& event) {
  if (event.kind == WindowEvent::kClose || event.kind == WindowEvent::kSessionEnd) app_.stop.Quit();
}

void WindowShell::Update() { app_.pointer.UpdateMousePosition(); }

void WindowShell::Close() { app_.platform.window().close(); }

void WindowShell::EnableMenuCommand(MenuCommand, bool) {}
bool WindowShell::IsMenuCommandEnabled(MenuCommand) const { return false; }
bool WindowShell::InvokeCommand(WindowCommand, bool) { return false; }
uint8_t WindowShell::fullScreenAvailability() const { return 0; }
bool WindowShell::screenModeSwitchingAllowed() const { return false; }
void WindowShell::AllowScreenModeSwitching(bool) {}
int WindowShell::ChangeScreenMode(bool) { return 1; }
bool WindowShell::TakeScreenModeSwitched() { return false; }
int WindowShell::SetWindowSize(int32_t) { return 0; }
void WindowShell::SetSystemKeyMode(uint8_t) {}

}  // namespace vn
