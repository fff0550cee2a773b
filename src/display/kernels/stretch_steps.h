// How stretched copies walk through their source. The clippers fill these records, the kernels only add and compare.
#pragma once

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
  // how many source pixels are clipped with them. Both extents are at least 1.
  static StretchAxis between(int32_t source, int32_t target, int64_t hidden = 0, int64_t* skipped = nullptr) {
    int64_t error = int64_t{source} * hidden - target;
    int64_t skip = error > 0 ? error / target + 1 : 0;
    if (source % target == 0) {  // whole steps only: the error never moves
      skip = hidden * (source / target);
      error = (skip - 1) * target;
    }
    if (skipped) *skipped = skip;
    return {static_cast<int32_t>(error - skip * target - 1), source % target, target, source / target};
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
