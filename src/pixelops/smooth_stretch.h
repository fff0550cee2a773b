// Columns of a smoothly stretched picture. An enlarged picture shows the same two rows of the source many times: those
// are mixed across once, and each row that lies between them downwards only.
#pragma once

#include <array>
#include <cstdint>

#include "pixelops/operations.h"

namespace vn {

// Positions as in sampling.h. Pixels of the source outside `limits` look like the nearest one inside.
class SmoothColumns {
 public:
  static constexpr int32_t kMost = 1024;

  SmoothColumns(const PixelArea& source, const Rect& limits, int64_t x, int64_t step, int32_t count);

  void row(uint32_t* out, int64_t y);

 private:
  struct MixedRow {
    int64_t y = -1;
    std::array<uint32_t, kMost> pixels;
  };

  MixedRow& mixed(int64_t y);

  PixelArea source_;
  Rect limits_;
  int32_t count_;
  std::array<int32_t, kMost> columns_;   // of the left neighbours
  std::array<uint32_t, kMost> weights_;  // of the right ones, in both halves
  std::array<MixedRow, 2> rows_;         // the even and the odd one
};

}  // namespace vn
