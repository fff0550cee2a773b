// Rows of the blend methods: one loop for each pixel rule.
#include <array>
#include <cmath>

#include "display/kernels/row_loops.h"
#include "pixelops/pixel_rules.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// The one mode that needs a root is looked up.
const auto softLightTable = [] {
  std::array<std::array<uint8_t, 256>, 256> table;
  for (int i = 0; i < 256 * 256; ++i) {
    const double s = (i >> 8) / 255.0, d = (i & 255) / 255.0;
    const double light = d <= 0.25 ? ((16 * d - 12) * d + 4) * d : std::sqrt(d);
    const double mixed = s <= 0.5 ? d - (1 - 2 * s) * d * (1 - d) : d + (2 * s - 1) * (light - d);
    table[i >> 8][i & 255] = static_cast<uint8_t>(mixed * 255 + 0.5);
  }
  return table;
}();
uint32_t softLight(uint32_t s, uint32_t d) { return softLightTable[s][d]; }

// --- Rules with a blend mode. The destination's alpha stays.

using Mode = uint32_t(uint32_t s, uint32_t d);

template <Mode mode>
constexpr uint32_t modeColor(uint32_t s, uint32_t d) {
  return mode(s & 255, d & 255) | mode(s >> 8 & 255, d >> 8 & 255) << 8 | mode(s >> 16 & 255, d >> 16 & 255) << 16;
}

template <Mode mode, bool scaled>
constexpr uint32_t modeBlend(uint32_t s, uint32_t d, uint32_t o) {
  const uint32_t color = modeColor<mode>(s, d);
  return scaled ? lerpColor(color, d, AlphaScale(o)) : keepAlpha(d, color);
}
template <bool scaled>
constexpr uint32_t addBlend(uint32_t s, uint32_t d, uint32_t o) {
  return addColor(scaled ? scaleColor(s, AlphaScale(o)) : s & ColorBits, d);
}
template <bool scaled>
constexpr uint32_t subtractBlend(uint32_t s, uint32_t d, uint32_t o) {
  return subtractColor(scaled ? scaleColor(s, AlphaScale(o)) : s & ColorBits, d);
}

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

// For rules that leave the destination alone where the source has none of the bits `seen`, and that come down to
// `full` where its alpha is 255. Most of a sprite is either, so whole blocks are settled by one look.
template <Rule rule, uint32_t seen, Rule full = rule>
KERNEL void blendSpriteRow(uint32_t* to, const uint32_t* from, int32_t count, int32_t opacity) {
  constexpr int32_t Block = 32;
  int32_t done = 0;
  for (; done + Block <= count; done += Block) {
    const uint32_t* s = from + done;
    uint32_t* d = to + done;
    uint32_t any = 0, all = ~0u;
    for (int32_t i = 0; i < Block; ++i) {
      any |= s[i];
      all &= s[i];
    }
    if ((any & seen) == 0) continue;
    if (all >= AlphaBits) {
#pragma GCC ivdep
      for (int32_t i = 0; i < Block; ++i) d[i] = full(s[i], d[i], opacity);
    } else {
#pragma GCC ivdep
      for (int32_t i = 0; i < Block; ++i) d[i] = rule(s[i], d[i], opacity);
    }
  }
#pragma GCC ivdep
  for (int32_t i = done; i < count; ++i) to[i] = rule(from[i], to[i], opacity);
}

uint32_t copyAll(uint32_t s, uint32_t, uint32_t) { return s; }

// A solid colour as the source of a rule.
template <Rule rule>
KERNEL void colorRow(uint32_t* row, int32_t count, uint32_t color, int32_t opacity) {
  for (int32_t i = 0; i < count; ++i) row[i] = rule(color, row[i], opacity);
}

constexpr uint32_t paint(uint32_t color, uint32_t d, uint32_t o) {
  const auto mixed = [=](uint32_t channels) { return (color & channels) * o + (d & channels) * (255 - o); };
  return keepAlpha(d, (mixed(RedBlueBits) >> 8 & RedBlueBits) | (mixed(GreenBits) >> 8 & GreenBits));
}

KERNEL void lowerAlphaRow(uint32_t* row, int32_t count, uint32_t level) {
  for (int32_t i = 0; i < count; ++i) row[i] = withAlpha(row[i], alphaOf(row[i]) * (255 - level) >> 8);
}

KERNEL void matteRow(uint32_t* row, uint32_t color, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = lerpPixel(row[i], color, alphaOf(row[i])) | AlphaBits;
}

template <uint32_t change(uint32_t pixel)>
KERNEL void changeRow(uint32_t* row, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = change(row[i]);
}

// From `slot` on; answers the next slot.
int add(RowOperations& rows, int slot, std::initializer_list<row::Plain*> members) {
  for (row::Plain* member : members) rows.set(slot++, member);
  return slot;
}

// Where the destination's alpha stays, members with and without hold are the same function. They stand in the order
// plain, hold, opacity, both; those of the layer modes in the order plain, opacity, hold, both.
int addPair(RowOperations& rows, int slot, row::Plain* full, row::Plain* scaled) {
  return add(rows, slot, {full, full, scaled, scaled});
}
template <Mode... mode>
void addModes(RowOperations& rows, int slot) {
  ((slot = addPair(rows, slot, blendRow<modeBlend<mode, false>>, blendRow<modeBlend<mode, true>>)), ...);
}
template <Mode mode>
int addLayer(RowOperations& rows, int slot) {
  row::Plain* const full = blendSpriteRow<layerBlend<mode, false>, AlphaBits>;
  row::Plain* const scaled = blendSpriteRow<layerBlend<mode, true>, AlphaBits>;
  return add(rows, slot, {full, scaled, full, scaled});
}
template <Mode... mode>
void addLayers(RowOperations& rows, int slot) {
  ((slot = addLayer<mode>(rows, slot)), ...);
}

}  // namespace

void addBlendRows(RowOperations& rows) {
  addPair(rows, 27, blendSpriteRow<alphaBlend<false>, AlphaBits, copyColor>,
          blendSpriteRow<alphaBlend<true>, AlphaBits>);
  add(rows, 31,
      {blendRow<alphaOntoAlpha<false>>, blendSpriteRow<alphaOntoAddAlpha<false>, AlphaBits, copyAll>,
       blendRow<alphaOntoAlpha<true>>, blendSpriteRow<alphaOntoAddAlpha<true>, AlphaBits>});
  rows.set(35, matteRow);
  add(rows, 36,
      {blendSpriteRow<addAlphaBlend, ~0u, copyAll>, blendSpriteRow<addAlphaHold, ~0u, copyColor>,
       blendSpriteRow<addAlphaBlendScaled, ~0u>, blendSpriteRow<addAlphaHoldScaled, ~0u>,
       blendSpriteRow<addAlphaOntoAddAlpha, ~0u, copyAll>, blendSpriteRow<addAlphaOntoAddAlphaScaled, ~0u>});
  rows.set(42, changeRow<toAddAlpha>);
  rows.set(43, changeRow<toStraightAlpha>);
  add(rows, 76,
      {blendRow<opaqueCopy>, blendRow<opacityBlend>, blendRow<opacityHold>, blendRow<opacityOntoAlpha>,
       blendRow<opacityOntoAddAlpha>});
  rows.set(105, colorRow<paint>);
  rows.set(106, colorRow<opacityOntoAlpha>);
  rows.set(107, colorRow<opacityOntoAddAlpha>);
  rows.set(108, lowerAlphaRow);

  addPair(rows, 109, blendRow<addBlend<false>>, blendRow<addBlend<true>>);
  addPair(rows, 113, blendRow<subtractBlend<false>>, blendRow<subtractBlend<true>>);
  using namespace modes;
  addModes<multiply, colorDodge, darken, lighten, screen>(rows, 117);
  addLayers<normal, plus, minus, multiply, screen, overlay, hardLight, softLight, colorDodge, colorDodge, colorBurn,
            lighten, darken, difference, difference, exclusion>(rows, 171);
}

}  // namespace vn
