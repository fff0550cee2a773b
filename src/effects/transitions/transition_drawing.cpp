/*
 * Copies or blends a part of one 32-bit picture onto another; with any other depth nothing is
 * drawn.
 */
#include "effects/transitions/transition_drawing.h"

#include "display/images/run_row_kernel.h"
#include "display/kernels/blend_rows.h"
#include "display/kernels/copy_rows.h"

namespace vn {

void copyPart(DibSurface& to, Point at, DibSurface& from, const Rect& part, uint8_t opacity) {
  if (to.GetBits() != 32 || from.GetBits() != 32) return;
  // Full opacity takes the plain row copy; every lower value, 0 included, is blended.
  const auto copy = [=](const PixelArea& area, const PixelSource& source) {
    opacity == 255 ? CopyRows32(area, source) : OpacityBlendRows32(area, source, opacity);
  };
  RunRowKernel(copy, to, at.x, at.y, from, part);
}

}  // namespace vn
