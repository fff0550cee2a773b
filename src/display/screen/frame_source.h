// What the screen shows: a picture that knows which of its parts have changed. A stage canvas is one. The display holds
// a weak reference, asks once a frame and hands the answer to the window.
#pragma once

#include <span>

#include "display/bitmaps/engine_bitmap.h"

namespace vn {

// Pixels are 0xXXRRGGBB, `pixels` is the one at (0, 0), and everything stays valid until the source is used again.
// Nothing has changed when `changed` is empty.
struct ScreenFrame {
  const uint32_t* pixels = nullptr;
  int32_t pitch = 0;  // bytes
  std::span<const Rect> changed;
};

class FrameSource : public EngineBitmap {
 public:
  // Brings the picture up to date, which also takes a running transition one step further, and tells what is new since
  // the last call; without `changedOnly` everything is.
  virtual ScreenFrame PresentChanges(bool changedOnly) = 0;
  // In place of that while nobody looks: the picture is brought up to date when somebody asks for it. False when it
  // has to go on all the same, as a transition.
  virtual bool Defer() = 0;
  // Lets a part, or with null everything, count as changed.
  virtual void Invalidate(const Rect* rect) = 0;
};

}  // namespace vn
