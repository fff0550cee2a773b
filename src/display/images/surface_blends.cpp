// Blends of another surface into this one: by opacity, alpha, mask, rule image or blur.
#include <algorithm>
#include <array>

#include "display/images/surface_blit.h"
#include "display/kernels/blend_rows.h"
#include "display/kernels/blend_tables.h"
#include "display/kernels/filter_rows.h"
#include "display/kernels/mask_rows.h"

namespace vn {

namespace {

// `draw` does the pixel work on the clipped blit; `method` is the library's way to do the same, if it has one.
template <class Draw>
int blend(DibSurface& surface, DibImage* source, uint8_t opacity, const Placement& place,
          std::optional<BlendMethod> method, Draw draw, int32_t reach = 0) {
  // The pair is checked first, so a wrong one is reported even at opacity 0. An empty `method`
  // keeps the work on the kernels although a library is active; otherwise the library path clips
  // and marks by itself and `draw` is not called.
  if (const int code = checkPair32(surface, source)) return code;
  if (opacity == 0) return 0;
  if (method && activeGraphicsLibrary()) return drawByLibrary(surface, *source, place, *method, opacity);
  SurfaceBlit blit(surface, *source, place, reach);
  if (!blit) return 0;
  draw(blit);
  return blit.done();
}

// Modes 1 and 2 get no library method here, so the kernels draw them in any case.
int blendAlpha(DibSurface& surface, uint8_t mode, DibImage* source, uint8_t opacity, const Placement& place) {
  const auto method = mode == 0 ? std::optional(BlendMethod::kAlpha) : std::nullopt;
  return blend(surface, source, opacity, place, method, [&](const SurfaceBlit& blit) {
    if (mode == 0) AlphaBlendRows32(blit.to(), blit.from(), opacity);
    if (mode == 1) AlphaAddRows32(blit.to(), blit.from(), opacity);
    if (mode == 2) AlphaSubRows32(blit.to(), blit.from(), opacity);
  });
}

int blendOntoAlpha(DibSurface& surface, DibImage* source, uint8_t opacity, const Placement& place) {
  return blend(surface, source, opacity, place, BlendMethod::kAlphaOntoAlpha,
               [&](const SurfaceBlit& blit) { CompositeRows32(blit.to(), blit.from(), opacity); });
}

// How far the source has come for every value of the rule image: those below the soft edge all the way, those above it
// not at all. The second half of the phases runs the picture out again.
std::array<uint8_t, 256> ruleLevels(uint32_t phase, int32_t vagueness, uint8_t opacity) {
  // Phases 1 to 255 bring the source in, 257 to 511 take it out again by turning `come` into 255 -
  // come. Phase 256, whose low byte is 0, does not get here: RuleBlend and RuleBlendAlpha draw it
  // as a plain blend.
  const int inverted = phase > 256 ? 255 : 0;
  const int edge = static_cast<int>(phase & 0xFF) - 1;
  std::array<uint8_t, 256> levels;
  for (int value = 0; value < 256; ++value) {
    // Phase 101 with vagueness 50 gives edge 100: values up to 100 yield 255, 125 yields 255 -
    // 6375 / 50 = 128, and from 150 on it is 0. At phase 357 the same values yield 0, 127 and 255.
    const int come = value < edge ? 255 : value < edge + vagueness ? 255 - (value - edge) * 255 / vagueness : 0;
    levels[value] = BlendProduct[opacity][come ^ inverted];
  }
  return levels;
}

// Repeats one weight in three bytes: opacity 100 gives 0x9B9B9B for what is there and 0x646464 for
// the source.
constexpr uint32_t sameWeights(uint32_t weight) { return weight * 0x010101; }

using RuleKernel = void (*)(PixelArea, PixelSource, PixelSource, const uint8_t*);

// Callers must have checked `source`, which is dereferenced here untested, and the ranges of phase
// and vagueness. At phase 0 and 512 nothing of the source shows, so the surface stays unmarked.
int blendByRule(DibSurface& surface, DibImage* source, DibImage* rule, uint8_t opacity, int32_t phase,
                int32_t vagueness, const Placement& place, RuleKernel kernel) {
  if (phase == 0 || phase == 512 || opacity == 0) return 0;
  SurfaceBlit blit(surface, *source, place);
  if (!blit) return 0;
  const Rect& part = blit.readPart();
  PixelSource ruleRows;
  if (rule) {
    // The rule image is read at the coordinates of the source, not those of the surface. It may be
    // smaller than the source as long as it covers the visible part; otherwise nothing is drawn.
    if (!rule->pixels() || rule->GetBits() != 8 || !rule->GetFullRect().contains(part)) return 4;
    ruleRows = PixelSource::of(rule->pixels(), rule->GetPitch(), 1, part);
  }
  kernel(blit.to(), blit.from(), ruleRows, ruleLevels(phase, vagueness, opacity).data());
  return blit.done();
}

bool badRule(int32_t phase, int32_t vagueness) { return phase < 0 || phase > 512 || vagueness < 1 || vagueness > 511; }

// Counts the source pixels on both sides of the part's first column, so that the blur can take in
// neighbours outside the part: with a width of 100 and left 10 these are 10 and 89.
BlurSpan blurSpan(const DibImage& source, const Rect& part, int32_t radius) {
  return {part.left, source.GetWidth() - part.left - 1, std::min(radius, 127)};
}

}  // namespace

int DibSurface::AddBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect) {
  return blend(*this, source, opacity, {x, y, rect}, BlendMethod::kAdd,
               [&](const SurfaceBlit& blit) { AddScaledRows32(blit.to(), blit.from(), opacity); });
}

int DibSurface::SubBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect) {
  return blend(*this, source, opacity, {x, y, rect}, {},
               [&](const SurfaceBlit& blit) { SubScaledRows32(blit.to(), blit.from(), opacity); });
}

int DibSurface::AlphaBltOpacity(uint8_t mode, DibImage* source, uint8_t opacity, int32_t x, int32_t y,
                                const Rect* rect) {
  return blendAlpha(*this, mode, source, opacity, {x, y, rect});
}

int DibSurface::AlphaBltOpacityScaled(uint8_t mode, DibImage* source, uint8_t opacity, const Size* size, int32_t x,
                                      int32_t y, const Rect* rect) {
  // A null size stretches to the measures of the whole surface.
  return blendAlpha(*this, mode, source, opacity, {x, y, rect, sizeOr(size, *this)});
}

int DibSurface::BlendBlt3(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect) {
  return blendOntoAlpha(*this, source, opacity, {x, y, rect});
}

int DibSurface::BlendBlt3Scaled(DibImage* source, uint8_t opacity, const Size* size, int32_t x, int32_t y,
                                const Rect* rect) {
  return blendOntoAlpha(*this, source, opacity, {x, y, rect, sizeOr(size, *this)});
}

int DibSurface::BlendColorByMask(uint8_t mode, DibImage* mask, uint8_t opacity, uint8_t r, uint8_t g, uint8_t b,
                                 int32_t x, int32_t y, const Rect* rect) {
  if (!pixels() || !mask || !mask->pixels()) return 1;
  // The mask takes the place of the source and has 8 bits, which checkPair32 would refuse.
  if (GetBits() != 32 || mask->GetBits() != 8) return 2;
  if (opacity == 0) return 0;
  SurfaceBlit blit(*this, *mask, {x, y, rect});
  if (!blit) return 0;
  const uint32_t color = rgb(r, g, b);
  if (mode == 0) MaskColorLerpRows32(blit.to(), blit.from(), color, opacity);
  if (mode == 1) MaskColorAddRows32(blit.to(), blit.from(), color, opacity);
  if (mode == 2) MaskColorSubRows32(blit.to(), blit.from(), color, opacity);
  return blit.done();
}

int DibSurface::RuleBlend(DibImage* source, DibImage* rule, uint8_t opacity, int32_t phase, int32_t vagueness,
                          int32_t x, int32_t y, const Rect* rect) {
  if (const int code = checkPair32(*this, source)) return code;
  if (badRule(phase, vagueness)) return 3;
  // At the middle phase the whole source has come, so the rule image is not looked at and opacity
  // alone sets the weights.
  if (phase == 256) return WeightedBlt(source, sameWeights(255 - opacity), sameWeights(opacity), x, y, rect);
  return blendByRule(*this, source, rule, opacity, phase, vagueness, {x, y, rect}, RuleBlendRows32);
}

int DibSurface::RuleBlendAlpha(DibImage* source, DibImage* rule, uint8_t opacity, int32_t phase, int32_t vagueness,
                               int32_t x, int32_t y, const Rect* rect) {
  if (const int code = checkPair32(*this, source)) return code;
  // Here the rule image is required, even at phase 256, which does not read it; RuleBlend also
  // takes null.
  if (!rule || !rule->pixels() || rule->GetBits() != 8) return 2;
  if (badRule(phase, vagueness)) return 3;
  if (phase == 256) return AlphaBltOpacity(0, source, opacity, x, y, rect);
  return blendByRule(*this, source, rule, opacity, phase, vagueness, {x, y, rect}, MaskedAlphaBlendRows32);
}

int DibSurface::BlurBlt(DibImage* source, int32_t radius, uint8_t opacity, int32_t x, int32_t y, const Rect* rect) {
  if (radius <= 0) return WeightedBlt(source, sameWeights(255 - opacity), sameWeights(opacity), x, y, rect);
  // blend calls this after checkPair32 has passed, so `source` is not null when it is
  // dereferenced.
  const auto draw = [&](const SurfaceBlit& blit) {
    const BlurSpan span = blurSpan(*source, blit.readPart(), radius);
    if (opacity == 255)
      BoxBlurRow32(blit.to(), blit.from(), span);
    else
      BoxBlurBlendRow32(blit.to(), blit.from(), span, opacity);
  };
  // Passing the radius as reach makes the overlap test count the neighbours too; otherwise a
  // picture blurred onto itself could read pixels already overwritten.
  return blend(*this, source, opacity, {x, y, rect}, {}, draw, radius);
}

int DibSurface::BlurAlphaBlt(DibImage* source, int32_t radius, uint8_t opacity, int32_t x, int32_t y,
                             const Rect* rect) {
  if (radius <= 0) return AlphaBltOpacity(0, source, opacity, x, y, rect);
  const auto draw = [&](const SurfaceBlit& blit) {
    BoxBlurAlphaRow32(blit.to(), blit.from(), blurSpan(*source, blit.readPart(), radius), opacity);
  };
  return blend(*this, source, opacity, {x, y, rect}, {}, draw, radius);
}

}  // namespace vn
