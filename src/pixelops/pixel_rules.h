// What one source pixel s makes of one destination pixel d. All rules work on whole words without tables and branches,
// so that the loops over them vectorise; `o` is an opacity of 0 to 255. Straight alpha means colour as it is, additive
// alpha ("add-alpha") colour already multiplied by its alpha.
#pragma once

#include <algorithm>
#include <cstdint>

#include "display/kernels/pixel_math.h"

namespace vn {

// --- Arithmetic on all four channels at once.

// d + (s - d) * weight / 256, rounded down; weights are 0 to 256.
constexpr uint32_t lerpPixel(uint32_t s, uint32_t d, uint32_t weight) {
  const uint32_t redBlue = d & RedBlueBits, alphaGreen = (d >> 8) & RedBlueBits;
  return ((((redBlue << 8) + ((s & RedBlueBits) - redBlue) * weight) >> 8) & RedBlueBits) |
         (((alphaGreen << 8) + (((s >> 8) & RedBlueBits) - alphaGreen) * weight) & ~RedBlueBits);
}

constexpr uint32_t scalePixel(uint32_t pixel, uint32_t weight) {
  return (((pixel & RedBlueBits) * weight >> 8) & RedBlueBits) |
         ((((pixel >> 8) & RedBlueBits) * weight) & ~RedBlueBits);
}

constexpr uint32_t withAlpha(uint32_t color, uint32_t alpha) { return (color & ColorBits) | alpha << 24; }

// --- By the source's alpha.

template <bool scaled>
constexpr uint32_t sourceAlpha(uint32_t s, uint32_t o) {
  return scaled ? blendProduct(o, alphaOf(s)) : alphaOf(s);
}

// Onto a pixel with straight alpha.
template <bool scaled>
constexpr uint32_t alphaOntoAlpha(uint32_t s, uint32_t d, uint32_t o) {
  return compositePixel(s, sourceAlpha<scaled>(s, o), d);
}

// --- Additive alpha. Empty pixels change nothing: times 255 / 256 they would darken the picture at every draw.

// The two alphas together never leave 8 bits.
constexpr uint32_t addAlphaOntoAddAlpha(uint32_t s, uint32_t d, uint32_t = 255) {
  return s == 0 ? d : addColor(s, scalePixel(d, 255 - alphaOf(s)));
}
constexpr uint32_t addAlphaOntoAddAlphaScaled(uint32_t s, uint32_t d, uint32_t o) {
  return addAlphaOntoAddAlpha(scalePixel(s, o), d);
}
// The result has the source's alpha.
constexpr uint32_t addAlphaBlend(uint32_t s, uint32_t d, uint32_t = 255) {
  return s == 0 ? d : addColor(s, scaleColor(d, 255 - alphaOf(s)));
}
constexpr uint32_t addAlphaBlendScaled(uint32_t s, uint32_t d, uint32_t o) {
  return addAlphaBlend(scalePixel(s, o), d);
}
constexpr uint32_t addAlphaHold(uint32_t s, uint32_t d, uint32_t = 255) { return keepAlpha(d, addAlphaBlend(s, d)); }
constexpr uint32_t addAlphaHoldScaled(uint32_t s, uint32_t d, uint32_t o) { return addAlphaHold(scalePixel(s, o), d); }

constexpr uint32_t toAddAlpha(uint32_t pixel) {
  const uint32_t alpha = alphaOf(pixel);
  return keepAlpha(pixel, scalePixel(pixel, alpha + (alpha >> 7)));
}
// Every channel times 255 / alpha, rounded down, at most 255; nothing at alpha 0. A float's quotient is exact here.
constexpr uint32_t toStraightAlpha(uint32_t pixel) {
  const uint32_t alpha = alphaOf(pixel), visible = pixel & (0u - (alpha != 0));
  const float divisor = static_cast<float>(static_cast<int32_t>(alpha | (alpha == 0)));
  const auto straight = [=](int shift) {
    const float channel = static_cast<float>(static_cast<int32_t>(visible >> shift & 255) * 255);
    return static_cast<uint32_t>(std::min(static_cast<int32_t>(channel / divisor), 255)) << shift;
  };
  return (pixel & AlphaBits) | straight(16) | straight(8) | straight(0);
}

template <bool scaled>
constexpr uint32_t alphaOntoAddAlpha(uint32_t s, uint32_t d, uint32_t o) {
  return addAlphaOntoAddAlpha(toAddAlpha(withAlpha(s, sourceAlpha<scaled>(s, o))), d);
}

// --- One opacity for all pixels.

constexpr uint32_t opaqueCopy(uint32_t s, uint32_t, uint32_t) { return s | AlphaBits; }
constexpr uint32_t copyColor(uint32_t s, uint32_t d, uint32_t) { return keepAlpha(d, s); }
constexpr uint32_t copyAlpha(uint32_t s, uint32_t d, uint32_t) { return keepAlpha(s, d); }
constexpr uint32_t opacityBlend(uint32_t s, uint32_t d, uint32_t o) { return lerpPixel(s, d, o); }
constexpr uint32_t opacityHold(uint32_t s, uint32_t d, uint32_t o) { return lerpColor(s, d, o); }
constexpr uint32_t opacityOntoAlpha(uint32_t s, uint32_t d, uint32_t o) { return compositePixel(s, o, d); }
constexpr uint32_t opacityOntoAddAlpha(uint32_t s, uint32_t d, uint32_t o) { return lerpPixel(s | AlphaBits, d, o); }

// --- Blend modes: what two channels make, 0 to 255 each.

namespace modes {

constexpr uint32_t normal(uint32_t s, uint32_t) { return s; }
constexpr uint32_t plus(uint32_t s, uint32_t d) { return std::min(s + d, 255u); }
constexpr uint32_t minus(uint32_t s, uint32_t d) { return d - std::min(s, d); }
constexpr uint32_t multiply(uint32_t s, uint32_t d) { return blendProduct(s, d); }
constexpr uint32_t screen(uint32_t s, uint32_t d) { return s + d - blendProduct(s, d); }
constexpr uint32_t hardLight(uint32_t s, uint32_t d) {
  return s <= 127 ? blendProduct(2 * s, d) : 255 - blendProduct(510 - 2 * s, 255 - d);
}
constexpr uint32_t overlay(uint32_t s, uint32_t d) { return hardLight(d, s); }
// The quotient, rounded to the nearest; it never lies so near the border that a float would err.
constexpr uint32_t colorDodge(uint32_t s, uint32_t d) {
  const int32_t rest = 255 - static_cast<int32_t>(s), value = static_cast<int32_t>(d);
  const float quotient = static_cast<float>(510 * value + rest) / static_cast<float>(2 * rest | (rest == 0));
  return static_cast<uint32_t>(std::min(static_cast<int32_t>(quotient), 255));
}
constexpr uint32_t colorBurn(uint32_t s, uint32_t d) { return 255 - colorDodge(255 - s, 255 - d); }
constexpr uint32_t lighten(uint32_t s, uint32_t d) { return std::max(s, d); }
constexpr uint32_t darken(uint32_t s, uint32_t d) { return std::min(s, d); }
constexpr uint32_t difference(uint32_t s, uint32_t d) { return std::max(s, d) - std::min(s, d); }
constexpr uint32_t exclusion(uint32_t s, uint32_t d) { return dividedBy255(s * (255 - d) + d * (255 - s) + 127); }

}  // namespace modes

}  // namespace vn
