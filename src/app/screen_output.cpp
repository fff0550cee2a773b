#include "app/screen_output.h"

#include <algorithm>
#include <utility>

#include "display/screen/display.h"
#include "framework/frame_timing.h"
#include "platform/threads.h"
#include "platform/window.h"

namespace vn {

bool ScreenOutput::setPictureSize(Size size) {
  if (size == picture_) return false;
  picture_ = size;
  window_.setPictureSize(size);
  return true;
}

void ScreenOutput::ComposeFrame() {
  if (FrameSource* image = display_.GetScreenImage()) {
    if (window_.minimised() && image->Defer()) {
      deferred_ = true;
      return show(false);
    }
    const bool resized = setPictureSize({image->GetWidth(), image->GetHeight()});
    const ScreenFrame frame = image->PresentChanges(!std::exchange(deferred_, false) && !resized);
    window_.update(frame.pixels, frame.pitch, frame.changed);
    show(!frame.changed.empty());
    edition_ = 0;  // primitives that follow are drawn anew
  } else if (PixelSurface* back = display_.GetBackSurface()) {
    drawPrimitives(*back);
  }
}

// Only where something has changed: elsewhere the surface shows already what drawing everything again would give.
void ScreenOutput::drawPrimitives(PixelSurface& back) {
  constexpr size_t kMostPlaces = 32;  // with more, one place around all of them costs less
  const Rect all = back.bounds();
  const auto clearTo = display_.clearBeforeDrawing ? std::optional(display_.backgroundColor) : std::nullopt;
  DirtyRegion changes;
  places_.clear();
  display_.primitives.TakeChanges(++frame_, places_);
  if (back.edition() != edition_ || clearTo != clearedTo_) places_ = {all};
  if (places_.size() > kMostPlaces) {
    Rect around;
    for (const Rect& place : places_) around = around.united(place);
    places_ = {around};
  }
  for (const Rect& place : places_) changes.AddRect(place.intersected(all));
  changes.Coalesce();
  for (const Rect& place : changes) {
    if (clearTo) {
      const uint32_t color = *clearTo;
      back.Fill(static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8), static_cast<uint8_t>(color), 0,
                &place);
    }
    display_.primitives.DrawAll(back, place);
    notShown_.AddRect(place);
  }
  edition_ = back.edition();
  clearedTo_ = clearTo;
}

void ScreenOutput::ShowDrawn() {
  PixelSurface* back = edition_ && !display_.GetScreenImage() ? display_.GetBackSurface() : nullptr;
  if (!back) return;
  const Rect all = back->bounds();
  if (setPictureSize({all.right, all.bottom}) || back->edition() != edition_) notShown_.AddRect(all);
  window_.update(reinterpret_cast<const uint32_t*>(back->pixels()), back->pitch(), notShown_.rects());
  show(!notShown_.empty());
  notShown_.Clear();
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
