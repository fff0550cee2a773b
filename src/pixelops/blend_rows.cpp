// Rows of the blend methods: one loop for each pixel rule.
#include <array>
#include <cmath>

#include "display/kernels/alpha_row.h"
#include "display/kernels/row_loops.h"
#include "pixelops/pixel_rules.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// The one mode that needs a root is looked up.
const auto softLightTable = [] {
  // Indexed by source first, then destination, 65536 bytes in all. It is filled once, when the
  // program's statics are set up, so a pixel costs three lookups and no floating point.
  std::array<std::array<uint8_t, 256>, 256> table;
  for (int i = 0; i < 256 * 256; ++i) {
    // The high byte of i is the source, the low byte the destination: i = 0x8040 stands for source
    // 128 on destination 64.
    const double s = (i >> 8) / 255.0, d = (i & 255) / 255.0;
    // Both branches give 0.5 at d = 0.25, so the curve has no jump where the root takes over.
    const double light = d <= 0.25 ? ((16 * d - 12) * d + 4) * d : std::sqrt(d);
    // A source of 0 squares the destination and a source of 255 yields `light`; halfway between,
    // the destination hardly changes. Source 0 on destination 128 gives 64.
    const double mixed = s <= 0.5 ? d - (1 - 2 * s) * d * (1 - d) : d + (2 * s - 1) * (light - d);
    // `mixed` stays between 0 and 1, so adding 0.5 rounds to the nearest value and cannot pass
    // 255.
    table[i >> 8][i & 255] = static_cast<uint8_t>(mixed * 255 + 0.5);
  }
  return table;
}();
uint32_t softLight(uint32_t s, uint32_t d) { return softLightTable[s][d]; }

// --- Rules with a blend mode. The destination's alpha stays.

using Mode = uint32_t(uint32_t s, uint32_t d);

// Runs a rule for one channel on the three colour bytes and leaves the alpha byte 0. The mode must
// return at most 255, or its carry would spill into the next channel.
template <Mode mode>
constexpr uint32_t modeColor(uint32_t s, uint32_t d) {
  return mode(s & 255, d & 255) | mode(s >> 8 & 255, d >> 8 & 255) << 8 | mode(s >> 16 & 255, d >> 16 & 255) << 16;
}

// The opacity acts after the mode: its result is mixed with the old pixel. Unscaled rows ignore
// `o` and so save the mixing.
template <Mode mode, bool scaled>
constexpr uint32_t modeBlend(uint32_t s, uint32_t d, uint32_t o) {
  const uint32_t color = modeColor<mode>(s, d);
  return scaled ? lerpColor(color, d, AlphaScale(o)) : keepAlpha(d, color);
}
// Here the opacity shrinks the source before the sum instead of mixing afterwards. The unscaled
// form strips the source's alpha so that it cannot get into the result; subtractBlend prepares its
// source the same way.
template <bool scaled>
constexpr uint32_t addBlend(uint32_t s, uint32_t d, uint32_t o) {
  return addColor(scaled ? scaleColor(s, AlphaScale(o)) : s & ColorBits, d);
}
template <bool scaled>
constexpr uint32_t subtractBlend(uint32_t s, uint32_t d, uint32_t o) {
  return subtractColor(scaled ? scaleColor(s, AlphaScale(o)) : s & ColorBits, d);
}

// The source's own alpha, lowered by the opacity if scaled, decides how much of the mode's result
// shows. A source alpha of 0 has to leave the destination as it is, because layerRows lets such
// blocks be skipped.
template <Mode mode, bool scaled>
constexpr uint32_t layerBlend(uint32_t s, uint32_t d, uint32_t o) {
  return lerpColor(modeColor<mode>(s, d), d, AlphaScale(sourceAlpha<scaled>(s, o)));
}

// --- Loops.

using Rule = uint32_t(uint32_t s, uint32_t d, uint32_t o);

template <Rule rule>
KERNEL void blendRow(uint32_t* to, const uint32_t* from, int32_t count, int32_t opacity) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) to[i] = rule(from[i], to[i], opacity);
}

// For rules that leave the destination alone where the source has none of the bits `seen` and the destination is at
// least `kept`, and that come down to `full` where the source's alpha is 255. Most of a sprite is either, so whole
// blocks are settled by one look.
template <Rule rule, uint32_t seen, Rule full = rule, uint32_t kept = 0>
KERNEL void blendSpriteRow(uint32_t* to, const uint32_t* from, int32_t count, int32_t opacity) {
  // A row of 70 pixels is two blocks and a rest of 6.
  constexpr int32_t Block = 32;
  int32_t done = 0;
  for (; done + Block <= count; done += Block) {
    const uint32_t* s = from + done;
    uint32_t* d = to + done;
    // Start values that change nothing in an OR, an AND and a minimum.
    uint32_t any = 0, all = ~0u, least = ~0u;
    for (int32_t i = 0; i < Block; ++i) {
      any |= s[i];
      all &= s[i];
      // Rules without a `kept` never read the destination here; `least` stays at its highest value
      // and passes the test below.
      if constexpr (kept > 0) least = std::min(least, d[i]);
    }
    // With `kept` at ColorBits + 1, the smallest pixel value whose alpha is 1, a single
    // destination pixel with alpha 0 is enough to have the block drawn.
    if ((any & seen) == 0 && least >= kept) continue;
    // The AND reaches AlphaBits only if all 32 alphas are 255; one alpha of 254 clears a bit and
    // sends the block to the general rule.
    if (all >= AlphaBits) {
#pragma GCC ivdep
      for (int32_t i = 0; i < Block; ++i) d[i] = full(s[i], d[i], opacity);
    } else {
#pragma GCC ivdep
      for (int32_t i = 0; i < Block; ++i) d[i] = rule(s[i], d[i], opacity);
    }
  }
#pragma GCC ivdep
  // The rest gets no shortcut, so `rule` must give the same as skipping or `full` would. Otherwise
  // a pixel's result would depend on its place in the row.
  for (int32_t i = done; i < count; ++i) to[i] = rule(from[i], to[i], opacity);
}

// Where both are empty the source's colour counts.
template <bool scaled>
constexpr row::Plain* alphaOntoAlphaRow =
    blendSpriteRow<alphaOntoAlpha<scaled>, AlphaBits, alphaOntoAlpha<scaled>, ColorBits + 1>;

// The unscaled row passes 255 whatever opacity the caller hands over.
template <bool scaled>
KERNEL void alphaRow(uint32_t* to, const uint32_t* from, int32_t count, int32_t opacity) {
  blendRowByAlpha(to, from, count, scaled ? opacity : 255);
}

// Serves as `full` for rules in which an opaque source replaces the whole pixel, alpha included.
uint32_t copyAll(uint32_t s, uint32_t, uint32_t) { return s; }

// Red and blue share one multiplication: each sum is at most 255 * 255 = 65025, which fits the 16
// bits up to the next channel. The weights add up to 255 while the shift divides by 256, so 255
// painted onto 255 gives 254.
constexpr uint32_t paint(uint32_t color, uint32_t d, uint32_t o) {
  const auto mixed = [=](uint32_t channels) { return (color & channels) * o + (d & channels) * (255 - o); };
  return keepAlpha(d, (mixed(RedBlueBits) >> 8 & RedBlueBits) | (mixed(GreenBits) >> 8 & GreenBits));
}

// Where the destination's alpha stays anyway, rows with and without hold are the same.
constexpr BlendRows pairOf(row::Plain* full, row::Plain* scaled) { return {full, full, scaled, scaled}; }

template <Mode mode>
constexpr BlendRows modeRows() {
  return pairOf(blendRow<modeBlend<mode, false>>, blendRow<modeBlend<mode, true>>);
}
// Layers are weighted by the source's alpha, so blocks without any can be skipped. The rows of
// modeRows do not look at that alpha and must visit each pixel.
template <Mode mode>
constexpr BlendRows layerRows() {
  return pairOf(blendSpriteRow<layerBlend<mode, false>, AlphaBits>, blendSpriteRow<layerBlend<mode, true>, AlphaBits>);
}

}  // namespace

// The method is the index and is not checked here; blendOf turns away kNone and whatever lies
// beyond kLayerExclusion before it calls.
const BlendRows& blendRowsOf(BlendMethod method) {
  using namespace modes;
  // The order must follow the numbers of BlendMethod. The first entry has no `full` row because
  // BltRect hands that case to CopyRect, and the empty entry holds the place of a method without
  // rows.
  static const BlendRows all[] = {
      {nullptr, copyColorRow, blendRow<opacityBlend>, blendRow<opacityHold>},
      pairOf(blendRow<opaqueCopy>, blendRow<opacityOntoAlpha>),
      pairOf(alphaRow<false>, alphaRow<true>),
      pairOf(alphaOntoAlphaRow<false>, alphaOntoAlphaRow<true>),
      pairOf(blendRow<addBlend<false>>, blendRow<addBlend<true>>),
      pairOf(blendRow<subtractBlend<false>>, blendRow<subtractBlend<true>>),
      modeRows<multiply>(),
      modeRows<colorDodge>(),
      modeRows<darken>(),
      modeRows<lighten>(),
      modeRows<screen>(),
      {blendSpriteRow<addAlphaBlend, ~0u, copyAll>, blendSpriteRow<addAlphaHold, ~0u, copyColor>,
       blendSpriteRow<addAlphaBlendScaled, ~0u>, blendSpriteRow<addAlphaHoldScaled, ~0u>},
      pairOf(blendSpriteRow<addAlphaOntoAddAlpha, ~0u, copyAll>, blendSpriteRow<addAlphaOntoAddAlphaScaled, ~0u>),
      {},
      pairOf(blendSpriteRow<alphaOntoAddAlpha<false>, AlphaBits, copyAll>,
             blendSpriteRow<alphaOntoAddAlpha<true>, AlphaBits>),
      pairOf(blendRow<opaqueCopy>, blendRow<opacityOntoAddAlpha>),
      layerRows<normal>(),
      layerRows<plus>(),
      layerRows<minus>(),
      layerRows<multiply>(),
      layerRows<screen>(),
      layerRows<overlay>(),
      layerRows<hardLight>(),
      layerRows<softLight>(),
      layerRows<colorDodge>(),
      layerRows<colorDodge>(),
      layerRows<colorBurn>(),
      layerRows<lighten>(),
      layerRows<darken>(),
      layerRows<difference>(),
      layerRows<difference>(),
      layerRows<exclusion>(),
  };
  return all[static_cast<int>(method)];
}

// Only the alpha changes. Level 128 turns an alpha of 200 into 200 * 127 >> 8 = 99, and level 0
// still turns 255 into 254. The level must not exceed 255, or the subtraction wraps.
KERNEL void lowerAlphaRow(uint32_t* row, int32_t count, uint32_t level) {
  for (int32_t i = 0; i < count; ++i) row[i] = withAlpha(row[i], alphaOf(row[i]) * (255 - level) >> 8);
}

// Mixes each pixel with the colour by the pixel's own alpha, then makes it opaque.
KERNEL void matteRow(uint32_t* row, uint32_t color, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = lerpPixel(row[i], color, alphaOf(row[i])) | AlphaBits;
}

KERNEL void paintRow(uint32_t* row, int32_t count, uint32_t color, int32_t opacity) {
  for (int32_t i = 0; i < count; ++i) row[i] = paint(color, row[i], opacity);
}
// The colour stands in for the source pixel in the rule that kCopyOntoAlpha uses for its scaled
// rows, so painting matches blending a picture of one colour.
KERNEL void paintOntoAlphaRow(uint32_t* row, int32_t count, uint32_t color, int32_t opacity) {
  for (int32_t i = 0; i < count; ++i) row[i] = opacityOntoAlpha(color, row[i], opacity);
}
KERNEL void paintOntoAddAlphaRow(uint32_t* row, int32_t count, uint32_t color, int32_t opacity) {
  for (int32_t i = 0; i < count; ++i) row[i] = opacityOntoAddAlpha(color, row[i], opacity);
}

KERNEL void toAddAlphaRow(uint32_t* row, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = toAddAlpha(row[i]);
}
KERNEL void toStraightAlphaRow(uint32_t* row, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = toStraightAlpha(row[i]);
}

// Puts the rows that the drawing operations use into numbered slots. The numbers are what callers
// of the table go by, so a row must keep its slot.
void addBlendRows(RowOperations& rows) {
  // `slot` is a copy that counts up, so the members land in consecutive slots from the given one.
  const auto add = [&](int slot, std::initializer_list<row::Plain*> members) {
    for (row::Plain* member : members) rows.set(slot++, member);
  };
  using enum BlendMethod;
  const auto addAll = [&](int slot, BlendMethod method) {
    const BlendRows& of = blendRowsOf(method);
    add(slot, {of.full, of.fullHold, of.scaled, of.scaledHold});
  };
  addAll(27, kAlpha);
  add(31, {blendRowsOf(kAlphaOntoAlpha).full, blendRowsOf(kAlphaOntoAddAlpha).full, blendRowsOf(kAlphaOntoAlpha).scaled,
           blendRowsOf(kAlphaOntoAddAlpha).scaled});
  rows.set(35, matteRow);
  addAll(36, kAddAlpha);
  add(40, {blendRowsOf(kAddAlphaOntoAddAlpha).full, blendRowsOf(kAddAlphaOntoAddAlpha).scaled});
  rows.set(42, toAddAlphaRow);
  rows.set(43, toStraightAlphaRow);
  add(76, {blendRowsOf(kCopyOntoAlpha).full, blendRowsOf(kCopy).scaled, blendRowsOf(kCopy).scaledHold,
           blendRowsOf(kCopyOntoAlpha).scaled, blendRowsOf(kCopyOntoAddAlpha).scaled});
  rows.set(105, paintRow);
  rows.set(106, paintOntoAlphaRow);
  rows.set(107, paintOntoAddAlphaRow);
  rows.set(108, lowerAlphaRow);
  // Four slots for each method: method 4 starts at 109, method 10 at 133.
  for (int method = 4; method <= 10; ++method) addAll(109 + 4 * (method - 4), static_cast<BlendMethod>(method));
  // Not addAll, because in these slots the scaled row comes before the one with hold. Method 16
  // fills 171 to 174, method 31 fills 231 to 234.
  for (int method = 16; method <= 31; ++method) {
    const BlendRows& of = blendRowsOf(static_cast<BlendMethod>(method));
    add(171 + 4 * (method - 16), {of.full, of.scaled, of.fullHold, of.scaledHold});
  }
}

}  // namespace vn
