// Four-cornered areas, and the corners of a rectangle that was turned and scaled.
#pragma once

#include <array>
#include <optional>

#include "display/images/pixelops.h"
#include "display/kernels/quad_rows.h"

namespace vn {

using QuadF = std::array<PointF, 4>;  // corners in the order of Quad

// The corner pixels of a rectangle: right and bottom are the last column and row.
Quad cornersOf(const Rect& rect);

// A rectangle of `size` pixels, turned by `angle` (512 steps a turn, counter-clockwise) and scaled about `anchor`.
struct RotatedQuad {
  QuadF corners;          // counted from the bounding box's corner
  int32_t width, height;  // of the bounding box
  int32_t left, top;      // where the bounding box lies when the unturned rectangle lies at (x, y)
  QuadF placed() const;   // the corners counted from where x and y are
};
// Nothing when the scale is 0 or there is nothing to change: no turn, scale 1 and the position (0, 0).
std::optional<RotatedQuad> ComputeRotatedQuad(int32_t x, int32_t y, int32_t angle, double scale, Size size,
                                              Point anchor);

}  // namespace vn
