/*
 * Steps a fixed-point share through the entries and mixes each colour byte by it; plain rising or
 * falling grey ramps take the share itself.
 */
#include "display/images/gradient_table.h"

#include "display/kernels/blend_tables.h"

namespace vn {

namespace {

uint32_t between(uint32_t first, uint32_t last, uint32_t share) {
  // Signed, so that a falling channel gives a negative difference.
  const int from = first & 0xFF, to = last & 0xFF;
  return static_cast<uint32_t>(from + ((to - from) * static_cast<int>(AlphaScale(share)) >> 8)) & 0xFF;
}

}  // namespace

int GlyphGradientTable::Build(int32_t size, uint32_t first, uint32_t last, int depth) {
  Free();
  if (size < 2) return 1;
  if (depth != 8 && depth != 32) return 3;
  entries_.resize(size);
  // The share is the top byte of a 32-bit fraction: size 4 gives a step of 1 << 30 and shares 0,
  // 64, 128 and 192.
  const uint64_t step = (uint64_t{1} << 32) / static_cast<uint32_t>(size);
  for (int32_t i = 0; i < size; ++i) {
    const uint32_t share = static_cast<uint32_t>(i * step >> 24);
    if (depth == 32) {
      entries_[i] = (first & 0xFF000000) | between(first >> 16, last >> 16, share) << 16 |
                    between(first >> 8, last >> 8, share) << 8 | between(first, last, share);
    } else if (first == 0 && last == 255) {
      entries_[i] = share;
    } else if (first == 255 && last == 0) {
      // Filled from the far end, so the ramp ends on 0: size 4 gives 192, 128, 64, 0.
      entries_[size - 1 - i] = share;
    } else {
      entries_[i] = between(first, last, share);
    }
  }
  return 0;
}

}  // namespace vn
