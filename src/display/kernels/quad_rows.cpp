/*
 * Draws a quadrilateral row by row between two outlines that run down from its highest corner.
 * mapQuad sorts the corners, decides which neighbour of the top lies left, and lets one Side
 * follow each outline. For each row both sides are advanced, and the source position is then
 * stepped evenly from the left one to the right one. The entry points differ only in the rule that
 * joins a source pixel with the one below it.
 */
#include "display/kernels/quad_rows.h"

#include <algorithm>

#include "display/kernels/pixel_math.h"

namespace vn {

namespace {

// Positions have 20 fraction bits. Corners come straight from scripts, so all of it is 64 bits wide.
constexpr int FractionBits = 20;
constexpr int64_t fixed(int64_t value) { return value * (int64_t{1} << FractionBits); }

using Corners = std::array<int, 4>;

// One side of the outline, from the highest corner down to the lowest, with the source position that belongs to it.
class Side {
 public:
  // Beginning with y_ equal to end_ makes the first advance load an edge. The mapping is kept by
  // reference and must outlive the side.
  Side(const QuadMapping& mapping, const Corners& corners) : mapping_(mapping), corners_(corners) {
    y_ = end_ = mapping.to[corners[0]].y;
    x = fixed(mapping.to[corners[0]].x);
  }

  // Crosses as many edges as needed: with 3 rows left on an edge, a step of 5 takes those 3, loads
  // the next edge and takes 2. Clipped rows are skipped in one call this way.
  void advance(int64_t rows) {
    while (rows > 0) {
      if (y_ == end_) beginEdge();
      int64_t now = std::min(rows, end_ - y_);
      x += now * xStep_;
      u += now * uStep_;
      v += now * vStep_;
      y_ += now;
      rows -= now;
    }
  }

  int64_t x = 0, u = 0, v = 0;

 private:
  void beginEdge() {
    Point from = mapping_.to[corners_[corner_]], to = mapping_.to[corners_[corner_ + 1]];
    for (; to.y == y_; to = mapping_.to[corners_[corner_ + 1]]) {  // a flat edge has no rows
      from = to;
      x = fixed(from.x);
      ++corner_;
    }
    // corner_ moves on to the end of this edge here, ready for the next call. The height is above
    // 0 because flat edges were passed over and the corners are visited downwards.
    Point source = mapping_.from[corners_[corner_]], sourceEnd = mapping_.from[corners_[++corner_]];
    const int64_t height = int64_t{to.y} - from.y;
    end_ = to.y;
    // Starting from the corner itself drops what the truncated steps of the previous edge lost.
    u = fixed(source.x);
    v = fixed(source.y);
    xStep_ = fixed(int64_t{to.x} - from.x) / height;
    uStep_ = fixed(int64_t{sourceEnd.x} - source.x) / height;
    vStep_ = fixed(int64_t{sourceEnd.y} - source.y) / height;
  }

  const QuadMapping& mapping_;
  const Corners corners_;
  int corner_ = 0;  // the last one passed
  int64_t y_, end_;
  int64_t xStep_ = 0, uStep_ = 0, vStep_ = 0;
};

// Every destination pixel d inside becomes rule(s, d). Row y takes the positions that belong to y + 1.
template <class Rule>
void mapQuad(const PixelArea& picture, const PixelSource& source, const QuadMapping& mapping, Rule rule) {
  Corners order = {0, 1, 2, 3};
  // Among equally high corners the leftmost comes first, so the top is well defined for an upright
  // rectangle.
  std::sort(order.begin(), order.end(), [&](int a, int b) {
    const Point &p = mapping.to[a], &q = mapping.to[b];
    return p.y != q.y ? p.y < q.y : p.x < q.x;
  });
  // Corners 0 and 3 lie opposite each other, and so do 1 and 2.
  const int top = order[0], opposite = 3 - top, bottom = order[3];
  if (order[1] == opposite) return;  // the outline crosses itself
  // The two neighbours of the top, in provisional order; the cross product settles which is left.
  int left = top == 0 || top == 3 ? 1 : 0, right = 3 - left;
  const Point peak = mapping.to[top], a = mapping.to[left], b = mapping.to[right];
  // Negative when a lies to the right of b as seen from the peak. With the peak at (0, 0), a =
  // (-2, 3) and b = (4, 1) it is 3 * 4 - 1 * -2 = 14, so they stay. Products of two 33-bit
  // differences don't fit 64 bits.
  const __int128 cross = __int128{int64_t{a.y} - peak.y} * (int64_t{b.x} - peak.x) -
                         __int128{int64_t{b.y} - peak.y} * (int64_t{a.x} - peak.x);
  if (cross < 0) std::swap(left, right);

  const Rect clip = mapping.clip.intersected({0, 0, picture.width, picture.height});
  const int32_t firstRow = std::max(peak.y, clip.top), endRow = std::min(mapping.to[bottom].y, clip.bottom);
  // Each list goes on past the opposite corner, because the lowest corner may be the other side's
  // neighbour.
  Side leftSide(mapping, {top, left, opposite, right}), rightSide(mapping, {top, right, opposite, left});
  // Starting `passed` one row above the peak puts the sides at y + 1. With the peak at 10 and the
  // clip at 15, the first step is 6 rows, to 16; later steps are 1.
  for (int64_t y = firstRow, passed = peak.y - int64_t{1}; y < endRow; passed = y++) {
    leftSide.advance(y - passed);
    rightSide.advance(y - passed);
    const int64_t x = leftSide.x >> FractionBits, width = (rightSide.x >> FractionBits) - x;
    // For 5 pixels and a source running from 0 to 4, width - 1 gives steps of 1 and ends on 4,
    // while perPixel gives 0.8 and ends on 3.2. The minimum of 1 prevents a division by zero.
    const int64_t steps = std::max<int64_t>(mapping.perPixel ? width : width - 1, 1);
    const int64_t uStep = (rightSide.u - leftSide.u) / steps, vStep = (rightSide.v - leftSide.v) / steps;
    const int64_t first = std::max<int64_t>(x, clip.left), end = std::min<int64_t>(x + width, clip.right);
    if (first >= end) continue;
    // Columns cut off at the left still count, so clipping doesn't shift the picture.
    int64_t u = leftSide.u + (first - x) * uStep, v = leftSide.v + (first - x) * vStep;
    uint32_t* row = reinterpret_cast<uint32_t*>(picture.pixels + y * picture.pitch);
    for (int64_t i = first; i < end; ++i, u += uStep, v += vStep) {
      const int64_t column = u >> FractionBits, line = v >> FractionBits;
      // This is the only bound on source reads, so sourceClip must lie inside the source.
      if (column < mapping.sourceClip.left || column >= mapping.sourceClip.right || line < mapping.sourceClip.top ||
          line >= mapping.sourceClip.bottom) {
        continue;
      }
      row[i] = rule(reinterpret_cast<const uint32_t*>(source.pixels + line * source.pitch)[column], row[i]);
    }
  }
}

}  // namespace

void MapQuad32(PixelArea picture, PixelSource source, const QuadMapping& mapping, uint32_t key) {
  if (key == kNoColorKey) {
    mapQuad(picture, source, mapping, [](uint32_t s, uint32_t) { return s; });
  } else {
    // The comparison covers all 32 bits, alpha included.
    mapQuad(picture, source, mapping, [=](uint32_t s, uint32_t d) { return s == key ? d : s; });
  }
}

// The source's alpha is scaled by the opacity, 128 at 128 giving 64; the destination keeps its own
// alpha.
void MapQuadAlpha32(PixelArea picture, PixelSource source, const QuadMapping& mapping, uint8_t opacity) {
  mapQuad(picture, source, mapping,
          [=](uint32_t s, uint32_t d) { return lerpColor(s, d, AlphaScale(blendProduct(opacity, alphaOf(s)))); });
}

}  // namespace vn
