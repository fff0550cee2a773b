// What the blend methods make of one pixel, written down plainly: integers where the arithmetic is fixed to the last
// bit, real numbers where only the formula is.
#pragma once

#include <algorithm>
#include <cmath>

#include "display/images/pixelops.h"

namespace vn {

// The tolerance is the greatest difference allowed in a channel: 0 demands the exact pixel, and
// the formula modes at the end of expectedPixel allow 1.
struct Expected {
  uint32_t pixel;
  int tolerance = 0;
};

namespace reference {

// Stretches 0..255 to 0..256, so that 255 is the full weight in a division by 256. 0 stays 0 and 1
// becomes 2, so no input gives a weight of 1.
inline int weight(int a) { return a ? a + 1 : 0; }
// The product of two values from 0 to 255, rounded to the nearest: 128 and 128 give 16511 / 255 =
// 64.
inline int times(int a, int b) { return (a * b + 127) / 255; }
// Rounds down even when the value falls: from 10 to 5 at 128 is 7.5 and gives 7, where integer
// division would cut -2.5 to -2 and give 8.
inline int mix(int d, int s, int k) { return static_cast<int>(std::floor(d + (s - d) * k / 256.0)); }

// The mode's formula for values from 0 to 1: s the source, d the destination.
inline double mode(BlendMethod method, double s, double d) {
  const auto hardLight = [](double s, double d) { return s <= 0.5 ? 2 * s * d : 1 - 2 * (1 - s) * (1 - d); };
  switch (method) {
    case BlendMethod::kLayerNormal:
      return s;
    case BlendMethod::kLayerAdd:
      return std::min(1.0, s + d);
    case BlendMethod::kLayerSubtract:
      return std::max(0.0, d - s);
    case BlendMethod::kMultiply:
    case BlendMethod::kLayerMultiply:
      return s * d;
    case BlendMethod::kScreen:
    case BlendMethod::kLayerScreen:
      return s + d - s * d;
    case BlendMethod::kLayerOverlay:
      // Overlay is hard light with the roles exchanged: here the destination chooses the branch.
      return hardLight(d, s);
    case BlendMethod::kLayerHardLight:
      return hardLight(s, d);
    case BlendMethod::kLayerSoftLight:
      if (s <= 0.5) return d - (1 - 2 * s) * d * (1 - d);
      return d + (2 * s - 1) * ((d <= 0.25 ? ((16 * d - 12) * d + 4) * d : std::sqrt(d)) - d);
    case BlendMethod::kColorDodge:
    case BlendMethod::kLayerColorDodge:
    case BlendMethod::kLayerColorDodge2:
      // The order decides the corner cases: a black destination stays black even under a full
      // source, and only then does s == 1 give white, before 1 - s could become a divisor of 0.
      return d == 0 ? 0 : s == 1 ? 1 : std::min(1.0, d / (1 - s));
    case BlendMethod::kLayerColorBurn:
      // The mirror image of the dodge: white stays white even under a black source, and s == 0 is
      // answered before the division.
      return d == 1 ? 1 : s == 0 ? 0 : 1 - std::min(1.0, (1 - d) / s);
    case BlendMethod::kLighten:
    case BlendMethod::kLayerLighten:
      return std::max(s, d);
    case BlendMethod::kDarken:
    case BlendMethod::kLayerDarken:
      return std::min(s, d);
    case BlendMethod::kLayerDifference:
    case BlendMethod::kLayerDifference2:
      return std::fabs(s - d);
    default:
      return s + d - 2 * s * d;
  }
}

// Colour channels from rule(s, d), and an alpha.
template <class Rule>
uint32_t pixelOf(uint32_t s, uint32_t d, int alpha, Rule rule) {
  // The rule must return 0 to 255 for each colour channel. A greater or negative result would
  // spill into the neighbouring channels, as nothing is masked here.
  uint32_t pixel = static_cast<uint32_t>(alpha) << 24;
  for (int shift = 0; shift < 24; shift += 8) {
    pixel |= static_cast<uint32_t>(rule(int(s >> shift & 255), int(d >> shift & 255))) << shift;
  }
  return pixel;
}

// Colour that is already multiplied by its alpha over the destination.
inline uint32_t over(uint32_t s, uint32_t d) {
  // An empty source must leave the pixel exactly as it is. The formula below would darken it,
  // since 200 * 255 >> 8 is 199.
  if (s == 0) return d;
  const int rest = 255 - int(s >> 24);
  const auto rule = [=](int s, int d) { return std::min(255, s + (d * rest >> 8)); };
  // Alpha goes through the same rule as the colours, capped at 255.
  return pixelOf(s, d, rule(s >> 24, d >> 24), rule);
}

// Straight colour of alpha t over a pixel with straight alpha.
inline uint32_t composite(uint32_t s, uint32_t d, int t) {
  const int da = d >> 24;
  // The source's share in the resulting alpha, from 0 to 255. With t = 128 over da = 128 it is
  // 8323200 / 48896 = 170, while the alpha becomes 255 - 63 = 192. Over an opaque pixel the share
  // is t itself. The case da == 0 keeps t == 0 from dividing 0 by 0.
  const int factor = da == 0 ? 255 : std::min(255, 65025 * t / (255 * t + 255 * da - t * da));
  return pixelOf(s, d, 255 - (255 - da) * (255 - t) / 255, [&](int s, int d) { return mix(d, s, weight(factor)); });
}

}  // namespace reference

// Gives the pixel that a method should leave when s is drawn over d. The opacity o runs from 0 to
// 255, and t is that opacity times the source's own alpha. Methods that take notice of hold keep
// the destination's alpha when it is set; the others ignore it.
inline Expected expectedPixel(BlendMethod method, uint32_t s, uint32_t d, int opacity, bool hold) {
  using namespace reference;
  const int sa = s >> 24, da = d >> 24, o = opacity, t = times(o, sa);
  const auto scaled = [&](uint32_t p) {  // all four channels, as additive alpha is dimmed
    // Full opacity skips the scaling, which would turn 255 into 255 * 255 >> 8 = 254.
    return o == 255 ? p : pixelOf(p, 0, (p >> 24) * o >> 8, [&](int c, int) { return c * o >> 8; });
  };
  const auto holding = [&](uint32_t pixel) { return hold ? (pixel & 0xFFFFFF) | (d & 0xFF000000) : pixel; };
  if (method == BlendMethod::kNone || method > BlendMethod::kLayerExclusion || o == 0) return {d};
  switch (method) {
    case BlendMethod::kCopy:
      if (o == 255) return {holding(s)};
      // Copies mix with the bare opacity, not with weight(o): 128 is exactly half. 255 would fall
      // short of the source by 1/256, hence the separate case above.
      return {holding(pixelOf(s, d, mix(da, sa, o), [&](int s, int d) { return mix(d, s, o); }))};
    case BlendMethod::kCopyOntoAlpha:
      return {o == 255 ? s | 0xFF000000 : composite(s, d, o)};
    case BlendMethod::kCopyOntoAddAlpha:
      if (o == 255) return {s | 0xFF000000};
      return {pixelOf(s, d, mix(da, 255, o), [&](int s, int d) { return mix(d, s, o); })};
    case BlendMethod::kAlpha:
      return {pixelOf(s, d, da, [&](int s, int d) { return mix(d, s, weight(t)); })};
    case BlendMethod::kAlphaOntoAlpha:
      return {composite(s, d, t)};
    case BlendMethod::kAdd:
      return {pixelOf(s, d, da, [&](int s, int d) { return std::min(255, d + (s * weight(o) >> 8)); })};
    case BlendMethod::kSubtract:
      return {pixelOf(s, d, da, [&](int s, int d) { return std::max(0, d - (s * weight(o) >> 8)); })};
    case BlendMethod::kAddAlpha: {
      const uint32_t source = scaled(s);
      // Unlike kAddAlphaOntoAddAlpha, this puts the dimmed source's alpha in place of the
      // destination's, unless hold is set. A source that dims to 0 changes nothing, alpha
      // included.
      return {source == 0 ? d : holding((over(source, d) & 0xFFFFFF) | (source & 0xFF000000))};
    }
    case BlendMethod::kAddAlphaOntoAddAlpha:
      return {over(scaled(s), d)};
    case BlendMethod::kAlphaOntoAddAlpha:
      // Multiplies the straight colour by its alpha first, as over expects. t + (t >> 7) lifts
      // 128..255 to 129..256, so that colours of an opaque source pass unchanged, while 127 stays
      // 127.
      return {over(pixelOf(s, 0, t, [&](int c, int) { return c * (t + (t >> 7)) >> 8; }), d)};
    default: {
      // This relies on the order of the enumeration: methods before kLayerNormal ignore the
      // source's alpha, those from there on are weighed by it too.
      const int k = method < BlendMethod::kLayerNormal ? weight(o) : weight(t);
      return {pixelOf(s, d, da,
                      [&](int s, int d) {
                        const double blended = 255 * mode(method, s / 255.0, d / 255.0);
                        // The tiny addition keeps a result that should be a whole number from
                        // being floored to the one below by floating-point error.
                        return static_cast<int>(std::floor(d + (blended - d) * k / 256 + 1e-9));
                      }),
              1};
    }
  }
}

}  // namespace vn
