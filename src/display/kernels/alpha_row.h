// The one loop that most of the game's pixels go through: a row of a sprite or a text blended by its alpha. For kernels
// only, which put it between their own loops.
#pragma once

#include "display/kernels/pixel_math.h"

namespace vn {

using HalfPixel = uint16_t __attribute__((may_alias));  // blue and green, or red and alpha

// Weights of half pixels. Templates and `auto` forget that these may alias: such pointers need their type written out.
struct HalfWeights {
  const HalfPixel* first;

  uint16_t operator[](int32_t i) const { return first[i]; }
};

// d + (s - d) * weight / 256 in every channel, rounded down; `low` and `high` are the weights of a half pixel's
// channels. A channel fits into 16 bits before it is divided, and the compiler mixes twice as many of those at once as
// of whole pixels.
template <class Weights>
inline void lerpHalves(uint32_t* out, const uint32_t* to, const uint32_t* from, Weights low, Weights high,
                       int32_t count) {
  HalfPixel* const mixed = reinterpret_cast<HalfPixel*>(out);
  const HalfPixel* const d = reinterpret_cast<const HalfPixel*>(to);
  const HalfPixel* const s = reinterpret_cast<const HalfPixel*>(from);
#pragma GCC ivdep
  for (int32_t i = 0; i < 2 * count; ++i) {
    const uint16_t lowStep = static_cast<uint16_t>((s[i] & 255) - (d[i] & 255)) * low[i];
    const uint16_t highStep = static_cast<uint16_t>((s[i] >> 8) - (d[i] >> 8)) * high[i];
    const uint16_t lowMixed = static_cast<uint16_t>(d[i] << 8) + lowStep;
    const uint16_t highMixed = (d[i] & 0xFF00) + highStep;
    mixed[i] = lowMixed >> 8 | (highMixed & 0xFF00);
  }
}

// By a = BlendProduct[opacity][source alpha]. Figures and texts are empty for the most part, and the rest of them is
// mostly opaque.
inline void blendRowByAlpha(uint32_t* to, const uint32_t* from, int32_t count, uint32_t opacity) {
  constexpr int32_t kRun = 64;
  alignas(32) uint32_t redBlueWeights[kRun], greenWeights[kRun];  // red and blue in both halves, green in the lower one
  for (int32_t begin = 0; begin < count; begin += kRun) {
    const int32_t length = std::min(kRun, count - begin);
    const uint32_t* const s = from + begin;
    uint32_t* const d = to + begin;
    uint32_t any = 0, all = ~0u;
    for (int32_t i = 0; i < length; ++i) {
      any |= s[i];
      all &= s[i];
    }
    if (alphaOf(any) == 0) continue;
    if (alphaOf(all) == 255 && opacity == 255) {
#pragma GCC ivdep
      for (int32_t i = 0; i < length; ++i) d[i] = keepAlpha(d[i], s[i]);
      continue;
    }
    for (int32_t i = 0; i < length; ++i) {
      greenWeights[i] = AlphaScale(opacity == 255 ? alphaOf(s[i]) : blendProduct(opacity, alphaOf(s[i])));
      redBlueWeights[i] = greenWeights[i] | greenWeights[i] << 16;
    }
    const HalfWeights low{reinterpret_cast<const HalfPixel*>(redBlueWeights)};
    const HalfWeights high{reinterpret_cast<const HalfPixel*>(greenWeights)};  // d's alpha stays
    lerpHalves(d, d, s, low, high, length);
  }
}

}  // namespace vn
