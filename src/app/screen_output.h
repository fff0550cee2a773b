// Shows in the window what the game composes: the display's screen image, of which only changed parts move, or what the
// display primitives draw. The application owns the one; the frame loop calls it.
#pragma once

#include <optional>
#include <vector>

#include "display/images/dirty_region.h"

namespace vn {

class Display;
class FrameTiming;
class PixelSurface;
class Window;

class ScreenOutput {
 public:
  ScreenOutput(Display& display, Window& window, FrameTiming& timing)
      : display_(display), window_(window), timing_(timing) {}

  // With a screen image: composes it and shows it; of a minimised window only on its return. Without one: draws the
  // primitives; ShowDrawn shows them, which the loop does before the next frame.
  void ComposeFrame();
  void ShowDrawn();

 private:
  bool setPictureSize(Size size);  // true when it is another one
  void drawPrimitives(PixelSurface& back);
  void show(bool changed);

  Display& display_;
  Window& window_;
  FrameTiming& timing_;
  Size picture_;
  bool deferred_ = false;  // the last frames were not composed

  // Of the last frame of primitives.
  uint32_t frame_ = 0;
  uint32_t edition_ = 0;               // of the surface; another one: games have drawn there, or it is new
  std::optional<uint32_t> clearedTo_;  // the colour behind the primitives
  std::vector<Rect> places_;           // where they have changed
  DirtyRegion notShown_;

  uint64_t shownAt_ = 0;  // ticks of the fine counter
};

}  // namespace vn
