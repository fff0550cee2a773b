/*
 * Mixes rows of 32-bit pixels, with most kernels supplying only the arithmetic for one pixel. They
 * turn their opacity, weights or level table into a small function of source and destination,
 * which the shared row loops apply over the two areas. Opacities mostly pass through AlphaScale on
 * the way, so that 255 takes the source whole and a shift can replace the division.
 */
#include "display/kernels/blend_rows.h"

#include <array>

#include "display/kernels/alpha_row.h"
#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

KERNEL void AlphaBlendRows(PixelArea to, PixelSource from, bool fast) {
  // The weights add up to 256, or without `fast` to 255 unless one of them is all.
  const uint32_t whole = fast ? 256 : 255;
  blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) {
    uint32_t a = alphaOf(s);
    // Between the ends the source's weight is a itself, not AlphaScale(a). With s and d both 200
    // and a = 128, `fast` gives 100 + 100 = 200, the other rule 100 + 99 = 199.
    uint32_t toWeight = a == 0 ? 256 : a == 255 ? 0 : whole - a;
    return scaleColor(s, a == 255 ? 256 : a) + scaleColor(d, toWeight);
  });
}

KERNEL void AlphaBlendRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  walkRows<uint32_t, uint32_t>(
      to, from, [=](uint32_t* d, const uint32_t* s, int32_t count) { blendRowByAlpha(d, s, count, opacity); });
}

KERNEL void AlphaAddRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) {
    // Opacity and alpha are joined into one weight first: 128 and 128 give 64, then 65 of 256, so
    // a channel of 200 adds 50.
    return addColor(scaleColor(s, AlphaScale(blendProduct(opacity, alphaOf(s)))), d);
  });
}

KERNEL void AlphaSubRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) {
    return subtractColor(scaleColor(s, AlphaScale(blendProduct(opacity, alphaOf(s)))), d);
  });
}

KERNEL void CompositeRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  blendRows(to, from, kNoColorKey,
            [=](uint32_t s, uint32_t d) { return compositePixel(s, blendProduct(opacity, alphaOf(s)), d); });
}

KERNEL void RuleBlendRows32(PixelArea to, PixelSource from, PixelSource rule, const uint8_t* levels) {
  auto blend = [=](uint32_t s, uint32_t r, uint32_t d) { return lerpColor(s, d, AlphaScale(levels[r])); };
  if (rule.pixels) {
    blendMaskedRows(to, from, rule, blend);
  } else {
    // A pixel's alpha is its fourth byte in memory and the next one lies 4 bytes on. Taking over
    // the source's pitch keeps both in step when the source is flipped.
    blendMaskedRows<4>(to, from, {from.pixels + 3, from.pitch}, blend);  // the alpha bytes
  }
}

KERNEL void MaskedAlphaBlendRows32(PixelArea to, PixelSource from, PixelSource rule, const uint8_t* levels) {
  blendMaskedRows(to, from, rule, [=](uint32_t s, uint32_t r, uint32_t d) {
    return lerpColor(s, d, AlphaScale(blendProduct(levels[r], alphaOf(s))));
  });
}

KERNEL void OpacityBlendRows32(PixelArea to, PixelSource from, uint8_t opacity, uint32_t key, bool fast) {
  if (fast) {
    const uint32_t weight = AlphaScale(opacity);
    blendRows(to, from, key, [=](uint32_t s, uint32_t d) { return lerpColor(s, d, weight); });
  } else {
    blendRows(to, from, key, [=](uint32_t s, uint32_t d) {
      return keepAlpha(d, blendProductPixel(255 - opacity, d) + blendProductPixel(opacity, s));
    });
  }
}

KERNEL void WeightedBlendRows32(PixelArea to, PixelSource from, uint32_t toWeights, uint32_t fromWeights, uint32_t key,
                                bool fast) {
  if (fast) {
    const auto scales = [](uint32_t weights) {
      return std::array{AlphaScale(weights & 255), AlphaScale(weights >> 8 & 255), AlphaScale(weights >> 16 & 255), 0u};
    };
    const auto fromScales = scales(fromWeights), toScales = scales(toWeights);
    blendRows(to, from, key, [=](uint32_t s, uint32_t d) {
      const uint32_t sum = joinChannels([=](int shift) {
        const int i = shift / 8;
        // Both products are added before the shift, so a fraction is lost only once: weights of
        // 128 scale to 129, and s = d = 1 gives 258 >> 8 = 1, not 0 + 0.
        return std::min(channelOf(s, shift) * fromScales[i] + channelOf(d, shift) * toScales[i], 0xFFFFu) >> 8;
      });
      return keepAlpha(d, sum);
    });
  } else {
    blendRows(to, from, key, [=](uint32_t s, uint32_t d) {
      uint32_t sum = joinChannels([=](int shift) {
        return std::min(blendProduct(channelOf(fromWeights, shift), channelOf(s, shift)) +
                            blendProduct(channelOf(toWeights, shift), channelOf(d, shift)),
                        255u);
      });
      return keepAlpha(d, sum);
    });
  }
}

KERNEL void FadeRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) {
    uint32_t faded = blendProductPixel(255 - opacity, d) + blendProductPixel(opacity, s);
    // Where one pixel is transparent, the other's colour is taken unmixed and only the alpha
    // fades: s transparent, d opaque and opacity 64 give d's colour with alpha 191.
    uint32_t color = alphaOf(s) == 0 ? d : alphaOf(d) == 0 ? s : faded;
    return keepAlpha(faded, color);
  });
}

KERNEL void AddScaledRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  const uint32_t weight = AlphaScale(opacity);
  blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) { return addColor(scaleColor(s, weight), d); });
}

KERNEL void SubScaledRows32(PixelArea to, PixelSource from, uint8_t opacity) {
  const uint32_t weight = AlphaScale(opacity);
  blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) { return subtractColor(scaleColor(s, weight), d); });
}

KERNEL void HalfBlendRows32(PixelArea to, PixelSource from, uint32_t key) {
  // The shared bits plus half of the differing ones need no ninth bit: 200 and 101 give 64 + 86 =
  // 150. The mask drops bits shifted in from the next channel, and the whole top byte.
  blendRows(to, from, key, [](uint32_t s, uint32_t d) { return (s & d) + (((s ^ d) >> 1) & 0x007F7F7F); });
}

KERNEL void SatAddRows32(PixelArea to, PixelSource from, uint32_t key, bool fast) {
  if (fast) {
    blendRows(to, from, key, [](uint32_t s, uint32_t d) {
      return std::min(alphaOf(s) + alphaOf(d), 255u) << 24 | (addColor(s, d) & ColorBits);
    });
  } else {
    blendRows(to, from, key, [](uint32_t s, uint32_t d) { return addColor(s, d); });
  }
}

KERNEL void SatSubRows32(PixelArea to, PixelSource from, uint32_t key, bool fast) {
  if (fast) {
    blendRows(to, from, key, [](uint32_t s, uint32_t d) {
      // Takes off no more than d has, since an unsigned difference below 0 would wrap.
      uint32_t alpha = alphaOf(d) - std::min(alphaOf(s), alphaOf(d));
      return alpha << 24 | (subtractColor(s, d) & ColorBits);
    });
  } else {
    blendRows(to, from, key, [](uint32_t s, uint32_t d) { return subtractColor(s, d); });
  }
}

}  // namespace vn
