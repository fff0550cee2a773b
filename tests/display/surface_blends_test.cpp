/*
 * Compares the blending operations of DibSurface with results worked out by hand or by a plain
 * loop over the pixels. The functions product, weight and blend restate the arithmetic that the
 * surface is held to, rounding included, so a change of rounding there has to be made here too.
 * Other tests fix the return codes and what a blur sees beyond its part. The last one feeds random
 * numbers to many operations and checks that changes are marked.
 */
#include <gtest/gtest.h>

#include <functional>

#include "display/images/dib_surface.h"
#include "display/images/graphics_library.h"
#include "display/pictures.h"

namespace vn {
namespace {

// Divides by 255 and rounds to the nearest number, so 255 changes nothing: product(200, 255) =
// 200, product(200, 100) = 78.
int product(int a, int b) { return (a * b + 127) / 255; }
// Moves 1 to 255 up to 2 to 256, so that the shift by 8 in blend gives the full source at 255; 0
// has to stay 0, or a hidden pixel would still shine through.
int weight(int a) { return a ? a + 1 : 0; }

uint32_t blend(uint32_t d, uint32_t s, int a) {
  uint32_t result = d & 0xFF000000;
  for (int shift = 0; shift < 24; shift += 8) {
    const int from = d >> shift & 0xFF, to = s >> shift & 0xFF;
    // The shift rounds down for negative differences as well: from 0x40 to 0 at 128 it is -64 *
    // 129 >> 8 = -33, which leaves 0x1F.
    result |= static_cast<uint32_t>(from + ((to - from) * weight(a) >> 8)) << shift;
  }
  return result;
}

// One pixel on one pixel, worked out by hand.
TEST(SurfaceBlends, SinglePixels) {
  struct Case {
    const char* name;
    uint32_t target, source, result;
    std::function<int(DibSurface&, DibSurface&)> draw;
  };
  // In "add at half" 127 has the weight 128, so 0x80 adds 0x40 and 0x10 becomes 0x50. "subtract at
  // half" stops at 0 where 0x10 - 0x40 would go below, and "sum" stops at 0xFF for 0x90 + 0x80.
  const Case cases[] = {
      {"opaque source", 0x40102030, 0xFF8090A0, 0x408090A0,
       [](auto& d, auto& s) { return d.AlphaBltOpacity(0, &s, 255, 0, 0); }},
      {"alpha blend onto no alpha", 0x40102030, 0x00FFFFFF, 0x00102030,
       [](auto& d, auto& s) { return d.AlphaBlt(&s, 0, 0); }},
      {"half alpha, white on white", 0x00FFFFFF, 0x80FFFFFF, 0x00FEFEFE,
       [](auto& d, auto& s) { return d.AlphaBlt(&s, 0, 0); }},
      {"onto a transparent target", 0x00102030, 0x808090A0, 0x808090A0,
       [](auto& d, auto& s) { return d.BlendBlt3(&s, 255, 0, 0); }},
      {"add at half", 0x40102030, 0x00808080, 0x40506070, [](auto& d, auto& s) { return d.AddBlt(&s, 127, 0, 0); }},
      {"subtract at half", 0x40102080, 0x00808080, 0x40000040,
       [](auto& d, auto& s) { return d.SubBlt(&s, 127, 0, 0); }},
      {"mean", 0x40000000, 0x80FF0000, 0x007F0000, [](auto& d, auto& s) { return d.HalfBlendBlt(0, &s, 0, 0); }},
      {"sum", 0x80900000, 0xC0800000, 0xFFFF0000, [](auto& d, auto& s) { return d.HalfBlendBlt(1, &s, 0, 0); }},
      {"opacity 255", 0x40102030, 0x11223344, 0x40223344, [](auto& d, auto& s) { return d.OpacityBlt(&s, 255, 0, 0); }},
      {"fade from a transparent source", 0x80102030, 0x00FFFFFF, 0x40102030,
       [](auto& d, auto& s) { return d.FadeBlt(&s, 128, 0, 0); }},
      {"weights of 255 together", 0x80FFFFFF, 0x00FFFFFF, 0x80FFFFFF,
       [](auto& d, auto& s) { return d.WeightedBlt(&s, 0x7F7F7F, 0x808080, 0, 0); }},
      {"the same, stretched", 0x80FFFFFF, 0x00FFFFFF, 0x80FFFFFF,
       [](auto& d, auto& s) { return d.WeightedBltScaled(&s, 0x7F7F7F, 0x808080, nullptr, 0, 0); }},
      {"the middle of a rule", 0x80FFFFFF, 0x00FFFFFF, 0x80FFFFFF,
       [](auto& d, auto& s) { return d.RuleBlend(&s, nullptr, 200, 256, 64, 0, 0); }},
      {"no blur", 0x80102030, 0x00FFFFFF, 0x80FFFFFF, [](auto& d, auto& s) { return d.BlurBlt(&s, 0, 255, 0, 0); }},
  };
  for (const Case& c : cases) {
    DibSurface target, source;
    target.Create(1, 1, 32, 0);
    source.Create(1, 1, 32, 0);
    target.FillArgb(c.target);
    source.FillArgb(c.source);
    EXPECT_EQ(c.draw(target, source), 0) << c.name;
    EXPECT_EQ(target.GetPixel(0, 0), c.result) << c.name;
  }
}

// A rule image decides pixel by pixel; also when source, rule and target are clipped.
TEST(SurfaceBlends, RuleImageStepsAgainstAPlainLoop) {
  Dice dice(21);
  for (int round = 0; round < 2000; ++round) {
    DibSurface target, source, rule;
    makeRandom(target, 10, 8, 32, dice);
    makeRandom(source, 9, 9, 32, dice);
    makeRandom(rule, 9, 9, 8, dice);
    const Rect clip{1, 1, 9, 7};
    target.SetClipRect(&clip);
    const int opacity = dice.number(1, 255), phase = dice.number(1, 511), vagueness = dice.number(1, 511);
    const Point at{dice.number(-6, 6), dice.number(-6, 6)};
    // RuleBlendAlpha needs a rule image; RuleBlend can do without one and then takes the source's
    // alpha as the rule.
    const bool withAlpha = dice.chance(50), withRule = withAlpha || dice.chance(70);
    // Phase 256 lies between the two halves and is left out of the comparison; "the middle of a
    // rule" above draws it.
    if (phase == 256) continue;
    const std::vector<uint32_t> before = pixelsOf(target);
    ASSERT_EQ(withAlpha ? target.RuleBlendAlpha(&source, &rule, opacity, phase, vagueness, at.x, at.y)
                        : target.RuleBlend(&source, withRule ? &rule : nullptr, opacity, phase, vagueness, at.x, at.y),
              0);
    for (int32_t y = 0; y < 8; ++y) {
      for (int32_t x = 0; x < 10; ++x) {
        const uint32_t old = before[y * 10 + x];
        uint32_t expected = old;
        const Point from{x - at.x, y - at.y};
        if (clip.contains(Point{x, y}) && source.GetFullRect().contains(from)) {
          const uint32_t pixel = source.GetPixel(from.x, from.y);
          const int value = withRule ? rule.GetPixel(from.x, from.y) : pixel >> 24;
          // Each half counts anew, so 101 and 357 both give the edge 100.
          const int edge = (phase > 256 ? phase - 256 : phase) - 1;
          // With edge 100 and vagueness 50, value 99 gives 255, value 125 gives 255 - 127 = 128
          // and value 150 gives 0.
          int come = value < edge ? 255 : value < edge + vagueness ? 255 - (value - edge) * 255 / vagueness : 0;
          // In the second half the source goes first where it came first: the 128 for value 125
          // turns into 127.
          if (phase > 256) come = 255 - come;
          int a = product(opacity, come);
          if (withAlpha) a = product(a, pixel >> 24);
          expected = blend(old, pixel, a);
        }
        ASSERT_EQ(target.GetPixel(x, y), expected) << "round " << round << " phase " << phase;
      }
    }
  }
}

TEST(SurfaceBlends, RuleImageCodes) {
  DibSurface target, source, rule, small;
  target.Create(8, 8, 32, 0);
  source.Create(8, 8, 32, 0);
  rule.Create(8, 8, 8, 0);
  small.Create(8, 4, 8, 0);
  // Phases run from 0 to 512 and vagueness from 1 to 511; these four calls are one step outside
  // and get 3.
  EXPECT_EQ(target.RuleBlend(&source, &rule, 255, 513, 64, 0, 0), 3);
  EXPECT_EQ(target.RuleBlend(&source, &rule, 255, -1, 64, 0, 0), 3);
  EXPECT_EQ(target.RuleBlend(&source, &rule, 255, 10, 0, 0, 0), 3);
  EXPECT_EQ(target.RuleBlend(&source, &rule, 255, 10, 512, 0, 0), 3);
  // The rule image must have 8 bits for a pixel and cover the drawn part, or the answer is 4.
  EXPECT_EQ(target.RuleBlend(&source, &source, 255, 10, 64, 0, 0), 4);
  EXPECT_EQ(target.RuleBlend(&source, &small, 255, 10, 64, 0, 0), 4);
  EXPECT_EQ(target.RuleBlendAlpha(&source, &small, 255, 10, 64, 0, 0), 4);
  EXPECT_EQ(target.RuleBlendAlpha(&source, nullptr, 255, 10, 64, 0, 0), 2);
  EXPECT_EQ(target.RuleBlend(&source, &rule, 255, 0, 64, 0, 0), 0);
  EXPECT_EQ(target.RuleBlend(&source, &rule, 255, 512, 64, 0, 0), 0);
  // Phases 0 and 512 are valid but draw nothing, and the refused calls before them must not have
  // marked anything either.
  EXPECT_FALSE(target.changed());
  // Only the visible part needs the rule image.
  EXPECT_EQ(target.RuleBlend(&source, &small, 255, 10, 64, 0, 4), 0);
  // At y = 4 four rows are visible, as many as the small image has.
  EXPECT_TRUE(target.changed());
}

TEST(SurfaceBlends, ColourThroughAMask) {
  DibSurface target, mask;
  target.Create(3, 1, 32, 0);
  mask.Create(3, 1, 8, 0);
  const uint8_t levels[] = {0, 128, 255};
  std::copy(levels, levels + 3, mask.GetPixels());
  target.FillArgb(0x20404040);
  EXPECT_EQ(target.BlendColorByMask(0, &mask, 255, 255, 0, 0, 0, 0), 0);
  // Level 0 leaves the target, 255 gives the pure colour, and the target's alpha 0x20 stays; the
  // middle pixel is 0x20A01F1F.
  EXPECT_EQ(pixelsOf(target), (std::vector<uint32_t>{0x20404040, blend(0x20404040, 0xFF0000, 128), 0x20FF0000}));
  EXPECT_EQ(target.BlendColorByMask(0, &target, 255, 1, 1, 1, 0, 0), 2);
}

// A blur sees the pixels beside the drawn part, and stops at the picture's edges.
TEST(SurfaceBlends, BlurLooksBeyondTheDrawnPart) {
  DibSurface target, source;
  target.Create(8, 1, 32, 0);
  source.Create(8, 1, 32, 0);
  const Rect bright{0, 0, 4, 1}, part{4, 0, 8, 1};
  source.FillArgb(0xFF909090, &bright);
  EXPECT_EQ(target.BlurBlt(&source, 1, 255, 4, 0, &part), 0);
  // Pixel 4 is the mean of pixels 3, 4 and 5, of which the first alone is bright: 0x90 / 3 = 0x30
  // and 0xFF / 3 = 0x55.
  EXPECT_EQ(target.GetPixel(4, 0), 0x55303030u);
  EXPECT_EQ(target.GetPixel(5, 0), 0u);
  EXPECT_EQ(target.GetPixel(3, 0), 0u);

  // Drawn beside itself, it still sees the picture as it was.
  DibSurface copy;
  for (int32_t x = 0; x < 8; ++x) source.FillArgbXYWH(x, 0, 1, 1, 0xFF101010u * (x % 3));
  // Taken before source is overwritten: with radius 2 its pixel 3 is blurred from pixels 1 to 5,
  // and 4 and 5 are themselves drawn over.
  copy.CreateLike(&source, kPlainSurface);
  const Rect left{0, 0, 4, 1};
  target.BlurBlt(&copy, 2, 255, 4, 0, &left);
  source.BlurBlt(&source, 2, 255, 4, 0, &left);
  for (int32_t x = 4; x < 8; ++x) EXPECT_EQ(source.GetPixel(x, 0), target.GetPixel(x, 0)) << x;
}

// Numbers from scripts; the sanitizers watch.
TEST(SurfaceBlends, SurviveAnyNumbers) {
  Dice dice(22);
  for (int round = 0; round < 8000; ++round) {
    DibSurface surface, other, rule;
    makeRandom(surface, dice.number(1, 20), dice.number(1, 20), 32, dice);
    makeRandom(other, dice.number(1, 20), dice.number(1, 20), 32, dice);
    makeRandom(rule, dice.number(1, 20), dice.number(1, 20), 8, dice);
    DibSurface* source = dice.chance(30) ? &surface : &other;
    const Rect clip = dice.rect(20, 20), near = dice.rect(20, 20);
    surface.SetClipRect(&clip);
    // Left and right are any 32-bit numbers, so right minus left can overflow.
    const Rect wild{static_cast<int32_t>(dice.word()), dice.number(-9, 9), static_cast<int32_t>(dice.word()),
                    INT32_MAX};
    // About 30 rounds in 100 have no rectangle, 49 a near one and 21 a wild one.
    const Rect* rect = dice.chance(30) ? nullptr : dice.chance(70) ? &near : &wild;
    const int32_t x = dice.chance(80) ? dice.number(-25, 25) : static_cast<int32_t>(dice.word());
    const int32_t y = dice.chance(80) ? dice.number(-25, 25) : static_cast<int32_t>(dice.word());
    const int32_t number = dice.chance(80) ? dice.number(-1, 600) : static_cast<int32_t>(dice.word());
    const uint8_t mode = static_cast<uint8_t>(dice.number(0, 5)), opacity = static_cast<uint8_t>(dice.word());
    const std::vector<uint32_t> before = pixelsOf(surface);
    // Return codes are ignored, since numbers outside of the valid ranges may be refused; what
    // counts is that the calls come to an end and mark what they change.
    switch (round % 12) {
      case 0:
        surface.RuleBlend(source, &rule, opacity, number, number, x, y, rect);
        break;
      case 1:
        surface.RuleBlendAlpha(source, &rule, opacity, number, dice.number(1, 511), x, y, rect);
        break;
      case 2:
        surface.BlurBlt(source, number, opacity, x, y, rect);
        break;
      case 3:
        surface.BlurAlphaBlt(source, number, opacity, x, y, rect);
        break;
      case 4:
        surface.BlendColorByMask(mode, &rule, opacity, 1, 2, 3, x, y, rect);
        break;
      case 5:
        surface.Mosaic(number, mode, rect);
        break;
      case 6:
        surface.Smooth(mode, rect);
        break;
      case 7:
        surface.FillGradient(mode & 1, dice.word(), dice.word(), rect);
        break;
      case 8: {
        // Such quads can be folded, crossed or flat.
        const auto corner = [&] { return Point{dice.number(-30, 50), dice.number(-30, 50)}; };
        const Quad to{corner(), corner(), corner(), corner()}, from{corner(), corner(), corner(), corner()};
        surface.AlphaBltQuad(source, to, from, opacity, rect, mode & 1);
        surface.BltQuad(source, to, from, rect, mode & 1);
        break;
      }
      case 9: {
        // Corners come from the whole 32-bit range, so the distance between two of them can need
        // 33 bits.
        const auto corner = [&] { return Point{static_cast<int32_t>(dice.word()), static_cast<int32_t>(dice.word())}; };
        surface.BltToQuad(source, {corner(), corner(), corner(), corner()}, rect, &wild);
        surface.BltFromQuad(source, {corner(), corner(), corner(), corner()}, rect, &wild);
        break;
      }
      case 10:
        surface.BltRotated(source, mode, x, y, number, static_cast<int32_t>(dice.word()), rect, &wild);
        break;
      case 11:
        surface.BltRotatedInverse(source, mode, x, y, number, dice.number(0, 1 << 18), opacity, rect);
        break;
    }
    ASSERT_TRUE(changesAreMarked(surface, before)) << "round " << round;
  }
}

}  // namespace
}  // namespace vn
