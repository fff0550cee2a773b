// Blends of a 32-bit source into a 32-bit destination. The source may be stretched, mirrored and flipped, but only
// flipped where a rule image goes with it. s and d are a colour channel of source and destination; the destination's
// alpha stays unless a line says otherwise. weight(a) is AlphaScale(a) / 256, and products are rounded down. A key
// leaves the destination alone where the source has it. `fast` chooses between the two results of the old machines.
#pragma once

#include "display/kernels/area.h"

namespace vn {

// By the source's alpha onto a picture without alpha: the result's alpha is 0.
void AlphaBlendRows(PixelArea to, PixelSource from, bool fast = fastRules);

// By the source's alpha, scaled by an opacity: a = BlendProduct[opacity][source alpha].
void AlphaBlendRows32(PixelArea to, PixelSource from, uint8_t opacity);  // d + (s - d) * weight(a)
void AlphaAddRows32(PixelArea to, PixelSource from, uint8_t opacity);    // d + s * weight(a), at most 255
void AlphaSubRows32(PixelArea to, PixelSource from, uint8_t opacity);    // d - s * weight(a), at least 0
// The same onto a picture with alpha of its own, which becomes that of both together.
void CompositeRows32(PixelArea to, PixelSource from, uint8_t opacity);

// By a rule image, 8-bit and walked beside the source: d + (s - d) * weight(levels[rule]). Without one (no pixels) the
// source's alpha is the rule. `levels` has 256 entries.
void RuleBlendRows32(PixelArea to, PixelSource from, PixelSource rule, const uint8_t* levels);
// The same, scaled by the source's alpha.
void MaskedAlphaBlendRows32(PixelArea to, PixelSource from, PixelSource rule, const uint8_t* levels);

// A cross-fade at one opacity.
void OpacityBlendRows32(PixelArea to, PixelSource from, uint8_t opacity, uint32_t key = kNoColorKey,
                        bool fast = fastRules);
// d and s times the weights of their channels, from two words that are packed like pixels; at most 255.
void WeightedBlendRows32(PixelArea to, PixelSource from, uint32_t toWeights, uint32_t fromWeights,
                         uint32_t key = kNoColorKey, bool fast = fastRules);
// A cross-fade of pictures with alpha: a transparent pixel adds no colour. Opacity 1 to 254.
void FadeRows32(PixelArea to, PixelSource from, uint8_t opacity);
void AddScaledRows32(PixelArea to, PixelSource from, uint8_t opacity);  // d + s * weight(opacity), at most 255
void SubScaledRows32(PixelArea to, PixelSource from, uint8_t opacity);  // d - s * weight(opacity), at least 0

// The mean; the alpha becomes the bits that both have.
void HalfBlendRows32(PixelArea to, PixelSource from, uint32_t key = kNoColorKey);
// Saturated, the alpha byte too; without `fast` the alpha byte wraps.
void SatAddRows32(PixelArea to, PixelSource from, uint32_t key = kNoColorKey, bool fast = fastRules);
void SatSubRows32(PixelArea to, PixelSource from, uint32_t key = kNoColorKey, bool fast = fastRules);  // d - s

}  // namespace vn
