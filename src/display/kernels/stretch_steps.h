// How stretched copies walk through their source. The clippers fill these records, the kernels only add and compare.
#pragma once

#include <algorithm>
#include <cstdint>

namespace vn {

// One axis of a nearest-pixel stretch: every destination pixel moves the source by `step` whole pixels and adds
// `remainder` to the error; when that reaches 0, the source moves one pixel more and `divisor` is taken off.
struct StretchAxis {
  int32_t error = -2;  // at the first pixel drawn: -divisor - 1 to -1
  int32_t remainder = 0;
  int32_t divisor = 1;
  int32_t step = 1;

  // For `source` pixels drawn onto `target` pixels, of which the first `hidden` are clipped away. `skipped` receives
  // how many source pixels are clipped with them; the others are drawn as in the whole picture. Both extents are at
  // least 1.
  static StretchAxis between(int32_t source, int32_t target, int64_t hidden = 0, int64_t* skipped = nullptr) {
    const int64_t moved = hidden * source;
    // Without a remainder there are whole steps only. With one, the error has to pass 0 for every further pixel.
    const bool whole = source % target == 0;
    const int64_t skip = whole ? moved / target : std::max<int64_t>(moved - 1, 0) / target;
    if (skipped) *skipped = skip;
    const int64_t error = whole ? -target : moved - (skip + 1) * target;
    return {static_cast<int32_t>(error - 1), source % target, target, source / target};
  }

  // The same where target pixel i shows source pixel i * source / target.
  static StretchAxis even(int32_t source, int32_t target, int64_t hidden, int64_t& skipped) {
    skipped = hidden * source / target;
    return {static_cast<int32_t>(hidden * source % target - target), source % target, target, source / target};
  }
};

struct StretchSteps {
  StretchAxis x, y;
};

// A bilinear stretch: positions in source pixels with 32 fraction bits. The kernels read the right and lower neighbour
// too, so positions stay before the last column and row.
struct SmoothSteps {
  uint32_t xStart = 0, yStart = 0;  // fractions at the first pixel drawn
  uint64_t xStep = 0, yStep = 0;
};

}  // namespace vn
