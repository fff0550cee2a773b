// A desktop for the virtual screen: gives windows a frame with a title bar, hides and shows them, puts them over the
// whole screen, and takes none of it as an order. What players' desktops do and a bare X server does not.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <thread>

#include "base/rect.h"

namespace vn {

class VirtualDesktop {
 public:
  static constexpr int32_t kTitleBar = 24, kEdge = 2, kPanel = 30;  // the panel lies at the top of the screen

  VirtualDesktop();  // on the display of this process, before any window opens
  ~VirtualDesktop();
  VirtualDesktop(const VirtualDesktop&) = delete;

  Rect frame() const;  // of the newest window, with its title bar
  bool above() const { return above_; }
  bool resizable();                                       // as the newest window wants to be
  int screenRequests() const { return screenRequests_; }  // to give the whole screen or take it back
  void goToOtherWorkspace();                              // the window is hidden until somebody asks for it
  bool hidden() const { return hidden_; }
  // What it covers with full screens, and has room for. The server and SDL know nothing of it.
  void changeScreen(Size size);
  void pressFullScreenKey();  // its own, for the newest window
  void moveWindow(Point corner);
  void useKeyboard();  // for a moment, as for a menu of its own

 private:
  struct State;
  void run();
  void act(std::function<void()> work);

  std::unique_ptr<State> state_;
  std::atomic<bool> ending_ = false, above_ = false, hidden_ = false;
  std::atomic<int> screenRequests_ = 0;
  std::thread thread_;
};

}  // namespace vn
