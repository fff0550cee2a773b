/*
 * Copies or blends a rectangle between two surfaces of 32 bits, cut to what both of them hold.
 */
#include "effects/transitions/drawing.h"

#include "display/kernels/blend_rows.h"
#include "display/kernels/copy_rows.h"

namespace vn {

void copyPart(DibSurface& to, Point at, DibSurface& from, const Rect& part, uint8_t opacity) {
  if (to.GetBits() != 32 || from.GetBits() != 32) return;
  const int64_t dx = int64_t{at.x} - part.left, dy = int64_t{at.y} - part.top;
  // With part.left 0 and at.x -10, dx is -10: reading starts at column 10 and writing at column 0.
  const Rect read = part.intersected(from.GetFullRect()).intersected(to.GetFullRect().moved(-dx, -dy));
  if (read.empty()) return;
  const Rect written = read.moved(dx, dy);
  const PixelArea area = PixelArea::of(to.GetPixels(), to.GetPitch(), 4, written);
  const PixelSource source = PixelSource::of(from.GetPixels(), from.GetPitch(), 4, read);
  if (opacity == 255) {
    CopyRows32(area, source);
  } else {
    OpacityBlendRows32(area, source, opacity);
  }
  to.MarkChanged(written);
}

}  // namespace vn
