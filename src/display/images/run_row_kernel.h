// For transitions, which draw parts of whole pictures with one kernel after the other.
#pragma once

#include "display/bitmaps/engine_bitmap.h"
#include "display/images/blit_clip.h"
#include "display/kernels/area.h"

namespace vn {

// Hands kernel(PixelArea, PixelSource) the pixels of two 32-bit pictures: the part `rect` of `from`, drawn to (x, y) of
// `to`. What lies outside of either is left out; clip rectangles are not looked at.
template <class Kernel>
void RunRowKernel(Kernel kernel, EngineBitmap& to, int32_t x, int32_t y, EngineBitmap& from, const Rect& rect) {
  const Rect inside = rect.intersected(from.GetFullRect());
  const auto parts = ClipBlit(clampTo32(int64_t{x} + inside.left - rect.left),
                              clampTo32(int64_t{y} + inside.top - rect.top), inside, to.GetFullRect());
  if (!parts || !to.GetPixels() || !from.GetPixels()) return;
  kernel(PixelArea::of(to.GetPixels(), to.GetPitch(), 4, parts->to),
         PixelSource::of(from.GetPixels(), from.GetPitch(), 4, parts->from));
}

}  // namespace vn
