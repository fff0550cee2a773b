// What the screen shows: the picture that was made the screen image, or without one what the display primitives draw.
// The application owns the one display and shows it every frame.
#pragma once

#include "display/screen/frame_source.h"
#include "display/screen/pixel_surface.h"
#include "framework/priority_registry.h"

namespace vn {

class Display {
 public:
  // Null: none. The new one is shown as a whole.
  void SetScreenImage(FrameSource* image) {
    screenImage_ = image;
    if (image) image->Invalidate(nullptr);
  }
  FrameSource* GetScreenImage() const { return screenImage_.get(); }

  // What the screen shows without a screen image: primitives are drawn on it in every frame, games may do so at any
  // time, and all that stays. Null while the screen has no size.
  PixelSurface* GetBackSurface() {
    const bool fits = Size{backSurface_.width(), backSurface_.height()} == screenSize;
    return fits || backSurface_.Create(screenSize.width, screenSize.height) ? &backSurface_ : nullptr;
  }
  Size screenSize;

  PriorityRegistry primitives;
  uint32_t backgroundColor = 0;     // 0x00RRGGBB, behind the primitives
  bool clearBeforeDrawing = false;  // with that colour, in every frame

 private:
  Weak<FrameSource> screenImage_;
  PixelSurface backSurface_;
};

}  // namespace vn
