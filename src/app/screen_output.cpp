#include "app/screen_output.h"

#include <algorithm>

#include "display/screen/display.h"
#include "framework/frame_timing.h"
#include "platform/threads.h"
#include "platform/window.h"

namespace vn {

void ScreenOutput::setPictureSize(Size size) {
  if (size == picture_) return;
  picture_ = size;
  window_.setPictureSize(size);
}

void ScreenOutput::ComposeFrame() {
  if (FrameSource* image = display_.GetScreenImage()) {
    const Size size{image->GetWidth(), image->GetHeight()};
    const bool sameSize = size == picture_;
    setPictureSize(size);
    const ScreenFrame frame = image->PresentChanges(sameSize);
    window_.update(frame.pixels, frame.pitch, frame.changed);
    show(!frame.changed.empty());
    return;
  }
  PixelSurface* back = display_.GetBackSurface();
  if (!back) return;
  if (display_.clearBeforeDrawing) {
    const uint32_t color = display_.backgroundColor;
    back->Fill(static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8), static_cast<uint8_t>(color));
  }
  display_.primitives.DrawAll(*back, back->bounds());
  hasDrawn_ = true;
}

void ScreenOutput::ShowDrawn() {
  PixelSurface* back = hasDrawn_ && !display_.GetScreenImage() ? display_.GetBackSurface() : nullptr;
  if (!back) return;
  const Rect all = back->bounds();
  setPictureSize({all.right, all.bottom});
  window_.update(reinterpret_cast<const uint32_t*>(back->pixels()), back->pitch(), {&all, 1});
  show(true);
}

// A still picture costs nothing: the window keeps it, and draws its menu itself. Then only the time that showing the
// picture would take must pass.
void ScreenOutput::show(bool changed) {
  const auto blanks = static_cast<uint64_t>(std::max(0, timing_.blanksToWait()));
  if (changed || window_.movieIsDue()) {
    timing_.Presented(window_.present(static_cast<int32_t>(blanks)));
  } else if (blanks > 0) {
    sleepUntil(shownAt_ + blanks * kTicksPerSecond / static_cast<uint64_t>(std::max(1, window_.refreshRate())));
  }
  shownAt_ = counter();
}

}  // namespace vn
