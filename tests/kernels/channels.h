// The documented arithmetic, channel by channel, with which the kernels' results are compared.
#pragma once

#include <algorithm>
#include <array>

#include "display/kernels/blend_tables.h"

namespace vn {

using Channels = std::array<int, 4>;  // blue, green, red, alpha

inline Channels split(uint32_t pixel) {
  return {int(pixel & 255), int(pixel >> 8 & 255), int(pixel >> 16 & 255), int(pixel >> 24)};
}
inline uint32_t join(const Channels& c) { return uint32_t(c[0] | c[1] << 8 | c[2] << 16) | uint32_t(c[3]) << 24; }

inline int floorDiv(int a, int b) { return a >= 0 ? a / b : -((-a + b - 1) / b); }
inline int product(int a, int b) { return BlendProduct[a][b]; }
inline int lerp(int s, int d, int a) { return d + floorDiv((s - d) * (a ? a + 1 : 0), 256); }
inline int scaled(int s, int a) { return s * (a ? a + 1 : 0) / 256; }

// A source of alpha s over a destination of alpha d: its share in the colour, and the alpha of both.
inline int shareOver(int d, int s) { return d == 0 ? 255 : std::min(255, 255 * 255 * s / (255 * s + 255 * d - s * d)); }
inline int alphaOver(int d, int s) { return 255 - (255 - d) * (255 - s) / 255; }

// Colour channels by a formula, the alpha kept.
template <class Formula>
uint32_t colors(uint32_t s, uint32_t d, Formula formula) {
  Channels from = split(s), to = split(d);
  for (int i = 0; i < 3; ++i) to[i] = formula(from[i], to[i], i);
  return join(to);
}

}  // namespace vn
