// Arithmetic on whole 32-bit pixels: two channels at a time in one word, exact to the last bit, and free of tables and
// branches, so that loops over it vectorise.
#pragma once

#include <algorithm>
#include <cstdint>

#include "display/kernels/blend_tables.h"

namespace vn {

inline constexpr uint32_t AlphaBits = 0xFF000000;
inline constexpr uint32_t ColorBits = 0x00FFFFFF;
inline constexpr uint32_t RedBlueBits = 0x00FF00FF;  // also green and alpha, moved down by 8
inline constexpr uint32_t GreenBits = 0x0000FF00;

constexpr uint32_t alphaOf(uint32_t pixel) { return pixel >> 24; }
constexpr uint32_t keepAlpha(uint32_t pixel, uint32_t color) { return (pixel & AlphaBits) | (color & ColorBits); }

// Single channels, by the bit at which they begin, and a pixel of the four that channel(shift) gives.
constexpr uint32_t channelOf(uint32_t pixel, int shift) { return (pixel >> shift) & 255; }
template <class Channel>
constexpr uint32_t joinChannels(Channel channel) {
  return channel(0) | channel(8) << 8 | channel(16) << 16 | channel(24) << 24;
}

// x / 255 rounded down, for x up to 65534.
constexpr uint32_t dividedBy255(uint32_t x) { return (x + 1 + (x >> 8)) >> 8; }

// BlendProduct[a][b], and the same for two channels of a word.
constexpr uint32_t blendProduct(uint32_t a, uint32_t b) { return dividedBy255(a * b + 127); }
constexpr uint32_t blendProductPair(uint32_t a, uint32_t pair) {
  uint32_t x = a * pair + 0x007F007F;
  return ((x + 0x00010001 + ((x >> 8) & RedBlueBits)) >> 8) & RedBlueBits;
}
constexpr uint32_t blendProductPixel(uint32_t a, uint32_t pixel) {
  return blendProductPair(a, pixel & RedBlueBits) | blendProductPair(a, (pixel >> 8) & RedBlueBits) << 8;
}

// The colour channels times weight / 256, rounded down; weights are 0 to 256.
constexpr uint32_t scaleColor(uint32_t color, uint32_t weight) {
  return (((color & RedBlueBits) * weight >> 8) & RedBlueBits) | (((color & GreenBits) * weight >> 8) & GreenBits);
}

// d + (s - d) * weight / 256 in every colour channel, rounded down; d's alpha stays. What the lower channel borrows in
// the difference it gives back in the sum.
constexpr uint32_t lerpColor(uint32_t s, uint32_t d, uint32_t weight) {
  uint32_t dRedBlue = d & RedBlueBits, dGreen = d & GreenBits;
  uint32_t redBlue = (((s & RedBlueBits) - dRedBlue) * weight >> 8) + dRedBlue;
  uint32_t green = (((s & GreenBits) - dGreen) * weight >> 8) + dGreen;
  return (redBlue & RedBlueBits) | (green & GreenBits) | (d & AlphaBits);
}

// For a source of alpha s over a destination of alpha d: the source's share in the colour of both together, and their
// alpha. The quotient is exact: no fraction with such a divisor is so near to the next whole number that 24 bits would
// round it up.
constexpr uint32_t CompositeFactor(uint32_t d, uint32_t s) {
  s |= d == 0;  // over nothing any source is all there is
  int32_t share = static_cast<int32_t>(255 * 255 * s), both = static_cast<int32_t>(255 * s + 255 * d - s * d);
  return static_cast<uint32_t>(static_cast<int32_t>(static_cast<float>(share) / static_cast<float>(both)));
}
constexpr uint32_t CompositeAlpha(uint32_t d, uint32_t s) { return 255 - dividedBy255((255 - d) * (255 - s)); }

// A colour laid at the alpha `a` over a pixel with alpha of its own.
constexpr uint32_t compositePixel(uint32_t color, uint32_t a, uint32_t d) {
  uint32_t mixed = lerpColor(color, d, AlphaScale(CompositeFactor(alphaOf(d), a)));
  return CompositeAlpha(alphaOf(d), a) << 24 | (mixed & ColorBits);
}

// 0xFF in every colour channel whose sum leaves 8 bits.
constexpr uint32_t overflowingChannels(uint32_t a, uint32_t b) {
  uint32_t carries = ((((a & b) << 1) + ((a ^ b) & 0x00FEFEFE)) & 0x01010100) >> 8;
  return (carries + 0x007F7F7F) ^ 0x007F7F7F;
}
// Saturated in the colour channels, modulo 256 in the alpha.
constexpr uint32_t addColor(uint32_t s, uint32_t d) {
  uint32_t full = overflowingChannels(s, d);
  return ((s + d) - full) | full;
}
constexpr uint32_t subtractColor(uint32_t s, uint32_t d) {
  uint32_t empty = overflowingChannels(s, ~d);
  return (d | empty) - (s | empty);
}

}  // namespace vn
