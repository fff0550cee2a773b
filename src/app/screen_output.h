// Shows in the window what the game composes: the display's screen image, of which only changed parts move, or what the
// display primitives draw. The application owns the one; the frame loop calls it.
#pragma once

#include <cstdint>

#include "base/rect.h"

namespace vn {

class Display;
class FrameTiming;
class Window;

class ScreenOutput {
 public:
  ScreenOutput(Display& display, Window& window, FrameTiming& timing)
      : display_(display), window_(window), timing_(timing) {}

  // With a screen image: composes it and shows it. Without one: draws the primitives; ShowDrawn shows them, which the
  // loop does before the next frame.
  void ComposeFrame();
  void ShowDrawn();

 private:
  void setPictureSize(Size size);
  void show(bool changed);

  Display& display_;
  Window& window_;
  FrameTiming& timing_;
  Size picture_;
  bool hasDrawn_ = false;
  uint64_t shownAt_ = 0;  // ticks of the fine counter
};

}  // namespace vn
