/*
 * Finds the corner points of upright rectangles and of those turned and scaled about an anchor.
 * ComputeRotatedQuad turns the scaled corners and measures the box around them. It leaves the
 * corners relative to that box and keeps the box's own place in whole pixels; placed() adds the
 * two together again.
 */
#include "display/images/quad.h"

#include <algorithm>

#include "base/trig.h"

namespace vn {

namespace {

// Towards zero; defined for every value, since scales come from scripts.
int32_t whole(double value) {
  // NaN fails every ordered comparison, so the negated test sends it to INT32_MIN.
  if (!(value > INT32_MIN)) return INT32_MIN;
  return value < INT32_MAX ? static_cast<int32_t>(value) : INT32_MAX;
}

}  // namespace

Quad cornersOf(const Rect& rect) {
  const int32_t right = clampTo32(int64_t{rect.right} - 1), bottom = clampTo32(int64_t{rect.bottom} - 1);
  return {Point{rect.left, rect.top}, {right, rect.top}, {rect.left, bottom}, {right, bottom}};
}

QuadF RotatedQuad::placed() const {
  QuadF result = corners;
  for (PointF& corner : result) {
    corner.x += left;
    corner.y += top;
  }
  return result;
}

std::optional<RotatedQuad> ComputeRotatedQuad(int32_t x, int32_t y, int32_t angle, double scale, Size size,
                                              Point anchor) {
  if (scale == 0 || ((angle & 511) == 0 && x == 0 && y == 0 && scale == 1)) return {};
  const double width = size.width * scale, height = size.height * scale;
  const double centerX = anchor.x * scale, centerY = anchor.y * scale;
  // Negated as unsigned, because -INT32_MIN does not fit into int32_t.
  const auto back = static_cast<int32_t>(0u - static_cast<uint32_t>(angle));
  const double c = cosDouble(back), s = sinDouble(back);
  RotatedQuad quad{{PointF{0, 0}, {width, 0}, {0, height}, {width, height}}, 0, 0, 0, 0};
  for (PointF& corner : quad.corners) {
    const double dx = corner.x - centerX, dy = corner.y - centerY;
    corner = {c * dx - s * dy + centerX, s * dx + c * dy + centerY};
  }
  const auto [minX, maxX] = std::minmax({quad.corners[0].x, quad.corners[1].x, quad.corners[2].x, quad.corners[3].x});
  const auto [minY, maxY] = std::minmax({quad.corners[0].y, quad.corners[1].y, quad.corners[2].y, quad.corners[3].y});
  quad.width = whole(maxX - minX);
  quad.height = whole(maxY - minY);
  quad.left = clampTo32(int64_t{whole(anchor.x - centerX + minX + 0.5)} + x);
  quad.top = clampTo32(int64_t{whole(anchor.y - centerY + minY + 0.5)} + y);
  for (PointF& corner : quad.corners) {
    // The extra half puts the box's edge at -0.5: a picture 10 wide at scale 2 without a turn,
    // moved to x = 3, gets left 3, width 20 and corners from -0.5 to 19.5.
    corner.x -= minX + 0.5;
    corner.y -= minY + 0.5;
  }
  return quad;
}

}  // namespace vn
