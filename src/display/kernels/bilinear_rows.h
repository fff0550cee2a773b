// Smooth enlargement and mild reduction: every pixel from the four around its place in the source, all channels alike.
// The source is plain or flipped.
#pragma once

#include "display/kernels/area.h"

namespace vn {

void BilinearRows32(PixelArea to, PixelSource from, const SmoothSteps& steps);
void BilinearRows8To32(PixelArea to, PixelSource from, const uint32_t* palette, const SmoothSteps& steps);
void StretchBilinear8(PixelArea to, PixelSource from, const SmoothSteps& steps);

}  // namespace vn
