/*
 * Samples a picture smoothly in two passes, across and then down. The constructor works out the
 * left neighbour and the weight for each column once; row() finds the two source rows around a
 * position, gets both from mixed() and mixes them downwards. mixed() keeps the last two rows it
 * made, so calls whose y moves slowly mostly need the second pass alone.
 */
#include "pixelops/smooth_stretch.h"

#include <algorithm>

#include "display/kernels/alpha_row.h"
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

// A position between two neighbours, of which the first is `low` to `high` - 2.
struct Between {
  int64_t first;
  uint32_t weight;  // of the second, 0 to 256
};

// With 0 to 10, position 3.5 gives pixel 3 and weight 128, anything before 0 gives pixel 0 alone,
// and anything from 9 on gives pixel 8 with weight 256, which is pixel 9 alone. Thus first + 1 can
// be read as well, unless the range holds one pixel only.
Between between(int64_t position, int64_t low, int64_t high) {
  const int64_t first = position >> 16;
  if (first < low) return {low, 0};
  if (first >= high - 1) return {std::max(high - 2, low), 256};
  return {first, static_cast<uint32_t>(position >> 8) & 255};
}

KERNEL void mixAcross(uint32_t* out, const uint32_t* row, const int32_t* columns, const uint32_t* weights,
                      int32_t count) {
  constexpr int32_t kRun = 64;
  alignas(32) uint64_t pairs[kRun];
  alignas(32) uint32_t left[kRun], right[kRun];
  for (int32_t begin = 0; begin < count; begin += kRun) {
    const int32_t length = std::min(kRun, count - begin);
    // Both neighbours in one load.
    for (int32_t i = 0; i < length; ++i) std::memcpy(&pairs[i], row + columns[begin + i], sizeof(uint64_t));
    for (int32_t i = 0; i < length; ++i) {
      // On a little-endian machine the lower half of the load is the pixel at the lower address,
      // the left one.
      left[i] = static_cast<uint32_t>(pairs[i]);
      right[i] = static_cast<uint32_t>(pairs[i] >> 32);
    }
    const HalfWeights halves{reinterpret_cast<const HalfPixel*>(weights + begin)};
    lerpHalves(out + begin, left, right, halves, halves, length);
  }
}

struct OneWeight {
  uint16_t weight;

  uint16_t operator[](int32_t) const { return weight; }
};

KERNEL void mixDown(uint32_t* out, const uint32_t* upper, const uint32_t* lower, OneWeight weight, int32_t count) {
  lerpHalves(out, upper, lower, weight, weight, count);
}

}  // namespace

SmoothColumns::SmoothColumns(const PixelArea& source, const Rect& limits, int64_t x, int64_t step, int32_t count)
    : source_(source), limits_(limits), count_(count) {
  for (int32_t i = 0; i < count; ++i, x += step) {
    const Between at = between(x, limits.left, limits.right);
    columns_[i] = static_cast<int32_t>(at.first);
    // A weight of 128 is stored as 0x00800080, so that mixAcross can read it as two 16-bit weights
    // for each pixel.
    weights_[i] = at.weight | at.weight << 16;
  }
}

SmoothColumns::MixedRow& SmoothColumns::mixed(int64_t y) {
  // Neighbouring rows differ in their lowest bit and never displace each other: going from rows 6
  // and 7 to 7 and 8 replaces only 6.
  MixedRow& row = rows_[y & 1];
  if (row.y == y) return row;
  row.y = y;
  const uint32_t* const from = pixelAt(source_, 0, y);
  // A single column has no right neighbour, and the double load in mixAcross would read past it.
  if (limits_.width() == 1) {
    row.pixels.fill(from[limits_.left]);
  } else {
    mixAcross(row.pixels.data(), from, columns_.data(), weights_.data(), count_);
  }
  return row;
}

void SmoothColumns::row(uint32_t* out, int64_t y) {
  const Between at = between(y, limits_.top, limits_.bottom);
  const MixedRow& upper = mixed(at.first);
  const MixedRow& lower = limits_.height() > 1 ? mixed(at.first + 1) : upper;
  mixDown(out, upper.pixels.data(), lower.pixels.data(), {static_cast<uint16_t>(at.weight)}, count_);
}

}  // namespace vn
