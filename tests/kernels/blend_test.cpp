// Every copy and blend against its formula, channel by channel, over random pictures in every geometry.
#include <gtest/gtest.h>

#include <functional>

#include "channels.h"
#include "display/kernels/blend_rows.h"
#include "display/kernels/blend_tables.h"
#include "display/kernels/copy_rows.h"
#include "display/kernels/pixel_math.h"
#include "pictures.h"

namespace vn {
namespace {

// Kernels with different parameters are wrapped in one signature so that a single loop can run
// them. The formula gets the whole source and destination pixel and returns the whole new one,
// alpha included.
struct Operation {
  const char* name;
  // True only where the wrapper passes the key on; otherwise the comparison would skip pixels that
  // the kernel writes.
  bool keyed;
  std::function<void(PixelArea, PixelSource, uint32_t key)> kernel;
  std::function<uint32_t(uint32_t s, uint32_t d)> formula;
};

constexpr int Opacity = 100;
// One weight a channel, for the destination and for the source. Red adds up to 383 and blue to
// 272, so both can exceed 255 and test the limit, while green stays below it with 222.
constexpr uint32_t ToWeights = 0x40FF7F20, FromWeights = 0xF0805FF0;

// Where a kernel has a fast and a plain form, the two round differently. Each has its own formula,
// and neither can stand in for the other.
const Operation operations[] = {
    {"CopyRows32", true, [](auto to, auto from, auto key) { CopyRows32(to, from, key); },
     [](uint32_t s, uint32_t) { return s; }},
    {"CopyRowsColorOnly", true, [](auto to, auto from, auto key) { CopyRowsColorOnly(to, from, key); },
     [](uint32_t s, uint32_t d) { return (s & 0xFFFFFF) | (d & 0xFF000000); }},
    {"CopyRowsAlphaOnly", false, [](auto to, auto from, auto) { CopyRowsAlphaOnly(to, from); },
     [](uint32_t s, uint32_t d) { return (d & 0xFFFFFF) | (s & 0xFF000000); }},
    {"AlphaBlendRows fast", false, [](auto to, auto from, auto) { AlphaBlendRows(to, from, true); },
     [](uint32_t s, uint32_t d) {
       // Alpha 255 counts as 256, so an opaque pixel replaces the destination exactly. White at
       // alpha 128 on white gives 127 + 127 = 254, as both halves are cut before they are added.
       // The mask then clears the alpha.
       int a = s >> 24 == 255 ? 256 : s >> 24;
       return colors(s, d, [=](int s, int d, int) { return std::min(255, s * a / 256 + d * (256 - a) / 256); }) &
              0xFFFFFF;
     }},
    {"AlphaBlendRows plain", false, [](auto to, auto from, auto) { AlphaBlendRows(to, from, false); },
     [](uint32_t s, uint32_t d) {
       // The destination's share is 255 - a, so white at alpha 128 on white loses one more: 127 +
       // 126 = 253. Alpha 0 is set apart to leave the destination's colour as it is.
       int a = s >> 24, b = a == 0 ? 256 : 255 - a;
       // This has to come after b is taken: from an a of 256 it would become -1.
       a = a == 255 ? 256 : a;
       return colors(s, d, [=](int s, int d, int) { return std::min(255, s * a / 256 + d * b / 256); }) & 0xFFFFFF;
     }},
    {"AlphaBlendRows32", false, [](auto to, auto from, auto) { AlphaBlendRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       // The opacity first scales the source's alpha, and only the result weighs the colours. The
       // destination keeps its own alpha.
       return colors(s, d, [=](int c, int d, int) { return lerp(c, d, product(Opacity, s >> 24)); });
     }},
    {"AlphaAddRows32", false, [](auto to, auto from, auto) { AlphaAddRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       return colors(s, d, [=](int c, int d, int) { return std::min(255, d + scaled(c, product(Opacity, s >> 24))); });
     }},
    {"AlphaSubRows32", false, [](auto to, auto from, auto) { AlphaSubRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       return colors(s, d, [=](int c, int d, int) { return std::max(0, d - scaled(c, product(Opacity, s >> 24))); });
     }},
    {"CompositeRows32", false, [](auto to, auto from, auto) { CompositeRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       // The source's share in the colour depends on both alphas: over a transparent pixel it
       // counts in full, however faint it is. The resulting alpha is worked out separately from
       // the same two values.
       int a = product(Opacity, s >> 24), factor = shareOver(d >> 24, a);
       return (colors(s, d, [=](int s, int d, int) { return lerp(s, d, factor); }) & 0xFFFFFF) |
              uint32_t(alphaOver(d >> 24, a)) << 24;
     }},
    {"OpacityBlendRows32 fast", true,
     [](auto to, auto from, auto key) { OpacityBlendRows32(to, from, Opacity, key, true); },
     [](uint32_t s, uint32_t d) { return colors(s, d, [=](int s, int d, int) { return lerp(s, d, Opacity); }); }},
    {"OpacityBlendRows32 plain", true,
     [](auto to, auto from, auto key) { OpacityBlendRows32(to, from, Opacity, key, false); },
     [](uint32_t s, uint32_t d) {
       // Two products, each rounded, in place of one interpolation. That is why black at 128 over
       // white leaves 0x7F here and 0x7E in the fast form.
       return colors(s, d, [=](int s, int d, int) { return product(255 - Opacity, d) + product(Opacity, s); });
     }},
    {"WeightedBlendRows32 fast", true,
     [](auto to, auto from, auto key) { WeightedBlendRows32(to, from, ToWeights, FromWeights, key, true); },
     [](uint32_t s, uint32_t d) {
       return colors(s, d, [](int s, int d, int i) {
         // Weights above 0 are raised by one, so 255 becomes 256 and the shift by 8 gives the
         // channel back unchanged. 0 has to stay 0, or a source without weight would still shine
         // through.
         const auto weight = [i](uint32_t weights) { return split(weights)[i] ? split(weights)[i] + 1 : 0; };
         // The limit comes before the shift: 65535 >> 8 is 255. White on white in red gives 255 *
         // 129 + 255 * 256 = 98175, which is cut to it.
         return std::min(65535, s * weight(FromWeights) + d * weight(ToWeights)) >> 8;
       });
     }},
    {"WeightedBlendRows32 plain", true,
     [](auto to, auto from, auto key) { WeightedBlendRows32(to, from, ToWeights, FromWeights, key, false); },
     [](uint32_t s, uint32_t d) {
       return colors(s, d, [](int s, int d, int i) {
         return std::min(255, product(split(ToWeights)[i], d) + product(split(FromWeights)[i], s));
       });
     }},
    {"FadeRows32", false, [](auto to, auto from, auto) { FadeRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       // The unused third parameter has a default so that the same function serves colors(), which
       // passes an index, and the alpha below, which has none.
       auto mix = [](int s, int d, int = 0) { return product(255 - Opacity, d) + product(Opacity, s); };
       // A fully transparent pixel has no colour worth mixing, so the other one's colour is taken
       // whole; otherwise its hidden colour would tint the fade. The alpha is mixed in either
       // case.
       uint32_t color = s >> 24 == 0 ? d : d >> 24 == 0 ? s : colors(s, d, mix);
       return (color & 0xFFFFFF) | uint32_t(mix(s >> 24, d >> 24)) << 24;
     }},
    {"AddScaledRows32", false, [](auto to, auto from, auto) { AddScaledRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       return colors(s, d, [](int s, int d, int) { return std::min(255, d + scaled(s, Opacity)); });
     }},
    {"SubScaledRows32", false, [](auto to, auto from, auto) { SubScaledRows32(to, from, Opacity); },
     [](uint32_t s, uint32_t d) {
       return colors(s, d, [](int s, int d, int) { return std::max(0, d - scaled(s, Opacity)); });
     }},
    {"HalfBlendRows32", true, [](auto to, auto from, auto key) { HalfBlendRows32(to, from, key); },
     [](uint32_t s, uint32_t d) {
       // Alpha is not averaged: the bits of both are joined by "and", so 0xFF with 0x0F gives
       // 0x0F.
       return (colors(s, d, [](int s, int d, int) { return (s + d) / 2; }) & 0xFFFFFF) | (s & d & 0xFF000000);
     }},
    {"SatAddRows32 fast", true, [](auto to, auto from, auto key) { SatAddRows32(to, from, key, true); },
     [](uint32_t s, uint32_t d) {
       // In the fast form alpha stops at 255 like the colours.
       return (colors(s, d, [](int s, int d, int) { return std::min(255, s + d); }) & 0xFFFFFF) |
              std::min(255u, (s >> 24) + (d >> 24)) << 24;
     }},
    {"SatAddRows32 plain", true, [](auto to, auto from, auto key) { SatAddRows32(to, from, key, false); },
     [](uint32_t s, uint32_t d) {
       // In the plain form only the colours stop at 255. The alpha wraps around: 0x80 + 0x80 is
       // 0x100, whose top bit is shifted out, which leaves 0.
       return (colors(s, d, [](int s, int d, int) { return std::min(255, s + d); }) & 0xFFFFFF) |
              ((s >> 24) + (d >> 24)) << 24;
     }},
    {"SatSubRows32 fast", true, [](auto to, auto from, auto key) { SatSubRows32(to, from, key, true); },
     [](uint32_t s, uint32_t d) {
       // Alpha stops at 0 here, and the casts to int are needed, as an unsigned difference would
       // never be negative.
       return (colors(s, d, [](int s, int d, int) { return std::max(0, d - s); }) & 0xFFFFFF) |
              uint32_t(std::max(0, int(d >> 24) - int(s >> 24))) << 24;
     }},
    {"SatSubRows32 plain", true, [](auto to, auto from, auto key) { SatSubRows32(to, from, key, false); },
     [](uint32_t s, uint32_t d) {
       // The alpha wraps below 0: 0x05 - 0x10 leaves 0xF5.
       return (colors(s, d, [](int s, int d, int) { return std::max(0, d - s); }) & 0xFFFFFF) | ((d >> 24) - (s >> 24))
                                                                                                    << 24;
     }},
};

// The source position of each of `target` pixels drawn from `source` ones, the first `hidden` clipped away.
std::vector<int32_t> stretched(int32_t source, int32_t target, int32_t hidden) {
  std::vector<int32_t> positions;
  // `target` includes the hidden pixels, so target - hidden positions come out. With 64 bits the
  // product k * source cannot overflow.
  for (int64_t k = hidden; k < target; ++k) {
    // Apart from these two cases the position is the quotient rounded up, less one. From 2 to 5
    // pixels, k = 3 gives 6 / 5, rounded up to 2, less one is 1. For k = 0 that rule would give
    // -1.
    const bool whole = k == 0 || source % target == 0;
    positions.push_back(static_cast<int32_t>(whole ? k * source / target : (k * source + target - 1) / target - 1));
  }
  return positions;
}

// A source part drawn onto a random rectangle, with the source pixel that every destination pixel takes.
struct Blit {
  Rect to;
  PixelSource from;
  // Kept in here because source() is handed its address: the steps then live as long as the source
  // that the kernel reads.
  StretchSteps steps;
  // One entry for each destination column and row. They are positions in the whole source picture,
  // with mirroring, flipping and clipping already worked in.
  std::vector<int32_t> columns, rows;
};

// Describes the same drawing twice: as `from` and `steps` for the kernel, and as plain lists of
// positions for drawPlainly(). The two must agree in every branch, or a right kernel would fail.
template <class To, class From>
void randomBlit(Picture<To>& to, Picture<From>& from, Blit& blit) {
  bool mirrored = random() % 2, flipped = random() % 2, stretch = random() % 2;
  blit.to = randomPart(to.all());
  int32_t width = static_cast<int32_t>(blit.to.width()), height = static_cast<int32_t>(blit.to.height());
  Rect part = randomPart(from.all());
  if (stretch) {
    // Between 0 and 8 pixels of the stretched picture lie outside on its leading side, as when a
    // destination is clipped.
    int32_t hiddenX = randomBelow(40) % 9, hiddenY = randomBelow(40) % 9;
    // The visible size plus the hidden pixels is the full size that the part is stretched to.
    // StretchAxis below gets the same numbers, but the lists come from the formula above, so an
    // error in one shows against the other.
    blit.columns = stretched(static_cast<int32_t>(part.width()), width + hiddenX, hiddenX);
    blit.rows = stretched(static_cast<int32_t>(part.height()), height + hiddenY, hiddenY);
    int64_t skippedX, skippedY;
    blit.steps = {StretchAxis::between(static_cast<int32_t>(part.width()), width + hiddenX, hiddenX, &skippedX),
                  StretchAxis::between(static_cast<int32_t>(part.height()), height + hiddenY, hiddenY, &skippedY)};
    // The source has to start at the first pixel that is still visible. Mirrored or flipped
    // drawing begins at the far edge, so there the skipped pixels are taken off the right or the
    // bottom.
    Rect rest = part;
    (mirrored ? rest.right : rest.left) += static_cast<int32_t>(mirrored ? -skippedX : skippedX);
    (flipped ? rest.bottom : rest.top) += static_cast<int32_t>(flipped ? -skippedY : skippedY);
    blit.from = from.source(rest, mirrored, flipped, &blit.steps);
  } else {
    // Without stretching each pixel is drawn once, so the destination shrinks to the smaller of
    // both sizes.
    blit.to.right = blit.to.left + static_cast<int32_t>(std::min(part.width(), blit.to.width()));
    blit.to.bottom = blit.to.top + static_cast<int32_t>(std::min(part.height(), blit.to.height()));
    for (int32_t x = 0; x < blit.to.width(); ++x) blit.columns.push_back(x);
    for (int32_t y = 0; y < blit.to.height(); ++y) blit.rows.push_back(y);
    blit.from = from.source(part, mirrored, flipped);
  }
  // Until here the positions count from the start of the part. They are laid onto `part` and not
  // `rest`, since stretched() has already counted the hidden pixels. For a part from 10 to 20,
  // position 0 is column 10, or 19 when mirrored.
  for (int32_t& x : blit.columns) x = mirrored ? part.right - 1 - x : part.left + x;
  for (int32_t& y : blit.rows) y = flipped ? part.bottom - 1 - y : part.top + y;
}

// What a kernel must leave in `to`.
template <class To, class From, class Formula>
void drawPlainly(Picture<To>& to, Picture<From>& from, const Blit& blit, Formula formula, uint32_t key) {
  for (int32_t y = 0; y < blit.to.height(); ++y) {
    for (int32_t x = 0; x < blit.to.width(); ++x) {
      From s = from.at(blit.columns[x], blit.rows[y]);
      To& d = to.at(blit.to.left + x, blit.to.top + y);
      // kNoColorKey is tested before the cast: cut to a byte it would equal some pixels of an
      // 8-bit source, which would then be skipped.
      if (key == kNoColorKey || s != static_cast<From>(key)) d = static_cast<To>(formula(s, d));
    }
  }
}

// Copies the picture, draws into the copy by formula and into the original by kernel, and compares
// all pixels, so a write beside the rectangle fails as well. To and From are the pixel types and
// may differ in depth.
template <class To, class From, class Kernel, class Formula>
void compare(Kernel kernel, Formula formula, bool keyed) {
  for (int round = 0; round < 60; ++round) {
    // Now and then wider than the strips in which stretched rows are gathered.
    Picture<To> picture(1 + randomBelow(round % 10 ? 70 : 2300), 1 + randomBelow(12));
    // Wide pictures come in every tenth round. Those rounds are even, so they run without a key.
    Picture<From> source(1 + randomBelow(round % 10 ? 70 : 2300), 1 + randomBelow(12));
    Blit blit;
    randomBlit(picture, source, blit);
    // Taken from the source pixel that lands in the rectangle's first corner, after mirroring and
    // clipping, so at least one drawn pixel has to be skipped.
    uint32_t key = keyed && round % 2 ? source.at(blit.columns[0], blit.rows[0]) : kNoColorKey;
    Picture<To> expected = picture;
    drawPlainly(expected, source, blit, formula, key);
    kernel(picture.area(blit.to), blit.from, key);
    ASSERT_EQ(picture.pixels, expected.pixels) << "round " << round;
  }
}

TEST(Blend, EveryGeometryFollowsTheFormula) {
  for (const Operation& operation : operations) {
    // compare() reports only the round, so the name of the operation is added here.
    SCOPED_TRACE(operation.name);
    compare<uint32_t, uint32_t>(operation.kernel, operation.formula, operation.keyed);
  }
}

TEST(Blend, CopiesBetweenDepths) {
  std::array<uint32_t, 256> palette;
  for (uint32_t& color : palette) color = random();
  compare<uint8_t, uint8_t>([](auto to, auto from, auto key) { CopyRows8(to, from, key); },
                            [](uint8_t s, uint8_t) { return s; }, true);
  // The key is compared with the index in the source, not with the colour that the palette gives
  // for it.
  compare<uint32_t, uint8_t>([&](auto to, auto from, auto key) { CopyRows8To32(to, from, palette.data(), key); },
                             [&](uint8_t s, uint32_t) { return palette[s]; }, true);
  compare<uint32_t, uint8_t>([](auto to, auto from, auto) { CopyRows8ToAlpha(to, from); },
                             [](uint8_t s, uint32_t d) { return (d & 0xFFFFFF) | uint32_t{s} << 24; }, false);
  compare<uint8_t, uint32_t>([](auto to, auto from, auto) { CopyRowsAlphaTo8(to, from); },
                             [](uint32_t s, uint8_t) { return s >> 24; }, false);
  // The byte is laid over the alpha that is already there and does not replace it, unlike in
  // CopyRows8ToAlpha.
  compare<uint32_t, uint8_t>(
      [](auto to, auto from, auto) { MergeRows8IntoAlpha(to, from); },
      [](uint8_t s, uint32_t d) { return (d & 0xFFFFFF) | uint32_t(alphaOver(d >> 24, s)) << 24; }, false);
}

TEST(Blend, RuleImagesWeighEveryPixel) {
  std::array<uint8_t, 256> levels;
  // Random levels in no order, so a kernel that used the rule's byte itself instead of looking it
  // up would fail.
  for (uint8_t& level : levels) level = static_cast<uint8_t>(random());
  for (int round = 0; round < 40; ++round) {
    Picture<uint32_t> picture(1 + randomBelow(70), 1 + randomBelow(9));
    Picture<uint32_t> source(picture.width, picture.height);
    Picture<uint8_t> rule(picture.width, picture.height);
    // Three copies of one start, so each kernel blends onto the same pixels and `picture` keeps
    // them for the formulas.
    Picture<uint32_t> byRule = picture, byAlpha = picture, byBoth = picture;
    RuleBlendRows32(byRule.area(), source.source(), rule.source(), levels.data());
    // Without a rule image the source's own alpha is looked up in the levels.
    RuleBlendRows32(byAlpha.area(), source.source(), {}, levels.data());
    MaskedAlphaBlendRows32(byBoth.area(), source.source(), rule.source(), levels.data());
    for (int32_t y = 0; y < picture.height; ++y) {
      for (int32_t x = 0; x < picture.width; ++x) {
        uint32_t s = source.at(x, y), d = picture.at(x, y);
        int level = levels[rule.at(x, y)];
        auto blended = [&](int a) { return colors(s, d, [=](int s, int d, int) { return lerp(s, d, a); }); };
        ASSERT_EQ(byRule.at(x, y), blended(level));
        ASSERT_EQ(byAlpha.at(x, y), blended(levels[s >> 24]));
        // Here the rule and the source's alpha both count: the level found for the rule is
        // multiplied by the alpha, which itself is not looked up.
        ASSERT_EQ(byBoth.at(x, y), blended(product(level, s >> 24)));
      }
    }
  }
}

// Worked by hand.
TEST(Blend, KnownPixels) {
  struct Case {
    const char* name;
    // In the order source, destination, expected destination.
    uint32_t from, to, result;
    std::function<void(PixelArea, PixelSource)> kernel;
  };
  // Half over half: the source's share is 170 and the new alpha 192, so red is 255 * 171 / 256,
  // cut to 170, which makes 0xC0AA0000. In the last case the key lacks the pixel's alpha of 0xFF,
  // so it does not match and the pixel is copied.
  const Case cases[] = {
      {"white at half alpha on white, fast", 0x80FFFFFF, 0xFFFFFFFF, 0x00FEFEFE,
       [](auto to, auto from) { AlphaBlendRows(to, from, true); }},
      {"white at half alpha on white, plain", 0x80FFFFFF, 0xFFFFFFFF, 0x00FDFDFD,
       [](auto to, auto from) { AlphaBlendRows(to, from, false); }},
      {"alpha 1 moves by 2 / 256", 0x01FF0000, 0x40000000, 0x40010000,
       [](auto to, auto from) { AlphaBlendRows32(to, from, 255); }},
      {"opaque replaces the colour", 0xFF123456, 0x40FFFFFF, 0x40123456,
       [](auto to, auto from) { AlphaBlendRows32(to, from, 255); }},
      {"onto a transparent pixel", 0x80123456, 0x00FFFFFF, 0x80123456,
       [](auto to, auto from) { CompositeRows32(to, from, 255); }},
      {"half over half", 0x80FF0000, 0x80000000, 0xC0AA0000,
       [](auto to, auto from) { CompositeRows32(to, from, 255); }},
      {"cross-fade, fast", 0x00000000, 0x11FFFFFF, 0x117E7E7E,
       [](auto to, auto from) { OpacityBlendRows32(to, from, 128, kNoColorKey, true); }},
      {"cross-fade, plain", 0x00000000, 0x11FFFFFF, 0x117F7F7F,
       [](auto to, auto from) { OpacityBlendRows32(to, from, 128, kNoColorKey, false); }},
      {"weights of one, fast", 0x00000000, 0x55C8C8C8, 0x55C8C8C8,
       [](auto to, auto from) { WeightedBlendRows32(to, from, 0xFFFFFF, 0, kNoColorKey, true); }},
      {"weights of one, plain", 0x00000000, 0x55C8C8C8, 0x55C8C8C8,
       [](auto to, auto from) { WeightedBlendRows32(to, from, 0xFFFFFF, 0, kNoColorKey, false); }},
      {"mean", 0xFF102030, 0x0F305070, 0x0F203850, [](auto to, auto from) { HalfBlendRows32(to, from); }},
      {"sum, fast", 0x80F01020, 0x80204060, 0xFFFF5080,
       [](auto to, auto from) { SatAddRows32(to, from, kNoColorKey, true); }},
      {"sum, plain", 0x80F01020, 0x80204060, 0x00FF5080,
       [](auto to, auto from) { SatAddRows32(to, from, kNoColorKey, false); }},
      {"difference, fast", 0x10010203, 0x05FFFFFF, 0x00FEFDFC,
       [](auto to, auto from) { SatSubRows32(to, from, kNoColorKey, true); }},
      {"difference, plain", 0x10010203, 0x05FFFFFF, 0xF5FEFDFC,
       [](auto to, auto from) { SatSubRows32(to, from, kNoColorKey, false); }},
      {"a key is the whole pixel", 0xFF00FF00, 0x12345678, 0xFF00FF00,
       [](auto to, auto from) { CopyRows32(to, from, 0x0000FF00); }},
  };
  for (const Case& c : cases) {
    // More pixels than a vector holds, and an odd one.
    std::vector<uint32_t> from(21, c.from), to(21, c.to);
    // One row of 21 pixels; 84 is its length in bytes, at four a pixel.
    c.kernel({reinterpret_cast<uint8_t*>(to.data()), 84, 21, 1}, {reinterpret_cast<const uint8_t*>(from.data()), 84});
    EXPECT_EQ(to, std::vector<uint32_t>(21, c.result)) << c.name << std::hex << " gave " << to[0];
  }
}

TEST(Blend, TablesHoldTheRoundedProducts) {
  EXPECT_EQ(BlendProduct[255][77], 77);
  EXPECT_EQ(BlendProduct[128][255], 128);
  EXPECT_EQ(BlendProduct[100][100], 39);  // 39.2
  EXPECT_EQ(BlendProduct[10][13], 1);     // 0.51
  // The destination's alpha comes first, then the source's. 128 over 128 makes 128 + 128 - 64 =
  // 192, and the source's share in that is 128 * 255 / 192 = 170.
  EXPECT_EQ(CompositeFactor(128, 128), 170);
  // With both alphas 0 the share would be 0 / 0; it is set to 255, so the source's colour is
  // taken.
  EXPECT_EQ(CompositeFactor(0, 0), 255);
  EXPECT_EQ(CompositeAlpha(128, 128), 192);
  EXPECT_EQ(CompositeAlpha(0, 7), 7);
  // What the loops compute instead of looking it up.
  for (uint32_t a = 0; a < 256; ++a) {
    for (uint32_t b = 0; b < 256; ++b) {
      ASSERT_EQ(blendProduct(a, b), BlendProduct[a][b]);
      // Checked for all pairs of bytes, which also ties the helpers used by the formulas above to
      // the tables of the kernels.
      ASSERT_EQ(CompositeFactor(a, b), shareOver(a, b)) << a << ' ' << b;
      ASSERT_EQ(CompositeAlpha(a, b), alphaOver(a, b));
    }
  }
}

TEST(StretchAxis, TakesTheDocumentedPixels) {
  struct Case {
    int32_t source, target;
    std::vector<int32_t> taken;
  };
  // From 7 to 4 pixels the quotients 1.75, 3.5 and 5.25 round up to 2, 4 and 6, and less one they
  // are 1, 3 and 5. Doubling 2 to 4 gives 0, 0, 0, 1 and not even pairs, because only a source
  // divisible by the target is spread evenly.
  const Case cases[] = {{2, 5, {0, 0, 0, 1, 1}}, {5, 2, {0, 2}},       {3, 2, {0, 1}},      {7, 3, {0, 2, 4}},
                        {7, 4, {0, 1, 3, 5}},    {4, 4, {0, 1, 2, 3}}, {2, 4, {0, 0, 0, 1}}};
  for (const Case& c : cases) {
    Picture<uint8_t> source(c.source, 1), target(c.target, 1);
    StretchSteps steps{StretchAxis::between(c.source, c.target), StretchAxis::between(1, 1)};
    // Every source pixel holds its own position, so the copied row reads as the list of positions
    // taken.
    for (int32_t x = 0; x < c.source; ++x) source.at(x, 0) = static_cast<uint8_t>(x);
    CopyRows8(target.area(), source.source(source.all(), false, false, &steps));
    EXPECT_EQ(std::vector<int32_t>(target.pixels.begin(), target.pixels.begin() + c.target), c.taken);
  }
}

}  // namespace
}  // namespace vn
