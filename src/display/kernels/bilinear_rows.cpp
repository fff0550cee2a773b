#include "display/kernels/bilinear_rows.h"

#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

// a + (b - a) * weight / 256 in all four channels, rounded down.
constexpr uint32_t lerpPair(uint32_t a, uint32_t b, uint32_t weight) {
  a &= RedBlueBits;
  return ((((b & RedBlueBits) - a) * weight >> 8) + a) & RedBlueBits;
}
constexpr uint32_t lerpPixel(uint32_t a, uint32_t b, uint32_t weight) {
  return lerpPair(a, b, weight) | lerpPair(a >> 8, b >> 8, weight) << 8;
}

// Works strip by strip. Source rows are stretched to the strip's width once and kept as long as they are needed, row n
// in line n % 2; every destination row then lies between two of them. `color` turns a source pixel into a word.
template <class To, class From, class Color>
inline void bilinearRows(const PixelArea& to, const PixelSource& from, const SmoothSteps& steps, Color color) {
  constexpr int32_t StripWidth = 512;
  int32_t columns[StripWidth];
  uint32_t weights[StripWidth];
  uint32_t lines[2][StripWidth];
  uint64_t x = steps.xStart;
  for (int32_t begin = 0, count; begin < to.width; begin += count) {
    count = std::min(StripWidth, to.width - begin);
    for (int32_t i = 0; i < count; ++i, x += steps.xStep) {
      columns[i] = static_cast<int32_t>(x >> 32);
      weights[i] = static_cast<uint32_t>(x) >> 24;
    }
    uint64_t y = steps.yStart;
    int64_t stretched = -1;  // the last source row that is in its line
    for (int32_t line = 0; line < to.height; ++line, y += steps.yStep) {
      const int64_t row = static_cast<int64_t>(y >> 32);
      for (int64_t n = std::max(row, stretched + 1); n <= row + 1; ++n) {
        const From* s = reinterpret_cast<const From*>(from.pixels + n * from.pitch);
        uint32_t* stretchedRow = lines[n % 2];
        for (int32_t i = 0; i < count; ++i) {
          stretchedRow[i] = lerpPixel(color(s[columns[i]]), color(s[columns[i] + 1]), weights[i]);
        }
        stretched = n;
      }
      To* d = reinterpret_cast<To*>(to.pixels + line * to.pitch) + begin;
      const uint32_t *upper = lines[row % 2], *lower = lines[(row + 1) % 2];
      const uint32_t weight = static_cast<uint32_t>(y) >> 24;
#pragma GCC ivdep
      for (int32_t i = 0; i < count; ++i) d[i] = static_cast<To>(lerpPixel(upper[i], lower[i], weight));
    }
  }
}

}  // namespace

KERNEL void BilinearRows32(PixelArea to, PixelSource from, const SmoothSteps& steps) {
  bilinearRows<uint32_t, uint32_t>(to, from, steps, [](uint32_t s) { return s; });
}

KERNEL void BilinearRows8To32(PixelArea to, PixelSource from, const uint32_t* palette, const SmoothSteps& steps) {
  bilinearRows<uint32_t, uint8_t>(to, from, steps, [=](uint8_t s) { return palette[s]; });
}

KERNEL void StretchBilinear8(PixelArea to, PixelSource from, const SmoothSteps& steps) {
  bilinearRows<uint8_t, uint8_t>(to, from, steps, [](uint8_t s) { return s; });
}

}  // namespace vn
