/*
 * Checks the operations that change a DibSurface in place by comparing pixels read before a call
 * with those read after it. The first test pairs drawing calls with per-pixel formulas and runs
 * them on random surfaces, rectangles and colour keys. The others pin return codes, the change
 * mark, palette handling, alpha levels and gradients with fixed numbers. The palette test depends
 * on its order of calls, because one surface carries its state from step to step.
 */
#include <gtest/gtest.h>

#include <functional>

#include "display/images/dib_surface.h"
#include "display/images/gradient_table.h"
#include "display/kernels/blend_tables.h"
#include "display/pictures.h"

namespace vn {
namespace {

// Applies the rule to blue, green and red (shifts 0, 8 and 16) and clamps afterwards, so a rule
// may return values outside 0 to 255. The alpha byte is kept.
uint32_t channels(uint32_t pixel, const std::function<int(int value, int shift)>& rule) {
  uint32_t result = pixel & 0xFF000000;
  for (int shift = 0; shift < 24; shift += 8) {
    result |= static_cast<uint32_t>(std::clamp(rule(pixel >> shift & 0xFF, shift), 0, 255)) << shift;
  }
  return result;
}

// The weights add up to 256, so white stays 255 after the shift; the factor 0x010101 repeats the
// level in the three colour bytes.
uint32_t gray(uint32_t pixel) {
  const uint32_t level = (77 * (pixel >> 16 & 0xFF) + 150 * (pixel >> 8 & 0xFF) + 29 * (pixel & 0xFF)) >> 8;
  return (pixel & 0xFF000000) | level * 0x010101;
}

// Rounds to the nearest integer: product(178, 100) is 17927 / 255 = 70.
int product(int a, int b) { return (a * b + 127) / 255; }

// Every operation on a random rectangle against its formula. Key pixels and all outside stay as they are.
TEST(SurfaceColors, FollowTheirFormulas) {
  // Factors for red, green and blue in 128ths, then their offsets: green is doubled and lowered by
  // 20.
  const ColorBalance balance{100, 256, 0, 5, -20, 255};
  struct Case {
    const char* name;
    std::function<void(DibSurface&, const Rect*)> draw;
    std::function<uint32_t(uint32_t)> rule;
    // Cases with false run without a colour key, so they say nothing about key pixels.
    bool keyed = true;
  };
  // In the brightness cases a level above 255 blends towards white: 300 gives the factor 510 - 300
  // = 210 and the addend 300 - 255 = 45, which leaves white at 255.
  const Case cases[] = {
      {"FillColor", [](auto& s, auto* r) { EXPECT_EQ(s.FillColor(10, 200, 30, 77, r), 0); },
       [](uint32_t p) {
         // 178 is 255 - 77. The products are rounded separately: red 100 under 200 becomes 70 + 60
         // = 130.
         return channels(p, [](int c, int shift) { return product(178, c) + product(0x0AC81E >> shift & 0xFF, 77); });
       }},
      {"FillColor opaque", [](auto& s, auto* r) { s.FillColor(10, 200, 30, 255, r); },
       [](uint32_t p) { return (p & 0xFF000000) | 0x0AC81E; }},
      {"FillColorKeepAlpha", [](auto& s, auto* r) { s.FillColorKeepAlpha(1, 2, 3, r); },
       [](uint32_t p) { return (p & 0xFF000000) | 0x010203; }, false},
      {"AddColor", [](auto& s, auto* r) { EXPECT_EQ(s.AddColor(200, 0, 7, r), 0); },
       [](uint32_t p) { return channels(p, [](int c, int shift) { return c + (0xC80007 >> shift & 0xFF); }); }},
      {"SubColor", [](auto& s, auto* r) { EXPECT_EQ(s.SubColor(200, 0, 7, r), 0); },
       [](uint32_t p) { return channels(p, [](int c, int shift) { return c - (0xC80007 >> shift & 0xFF); }); }},
      {"Grayscale", [](auto& s, auto* r) { EXPECT_EQ(s.Grayscale(r), 0); }, gray},
      {"ColorBalance", [&](auto& s, auto* r) { EXPECT_EQ(s.ColorBalance(balance, r), 0); },
       [](uint32_t p) {
         return channels(p, [](int c, int shift) {
           return shift == 16 ? (c * 100 >> 7) + 5 : shift == 8 ? c * 2 - 20 : 255;
         });
       }},
      {"Invert colours", [](auto& s, auto* r) { EXPECT_EQ(s.Invert(0, r), 0); },
       [](uint32_t p) { return p ^ 0xFFFFFF; }},
      {"Invert all", [](auto& s, auto* r) { s.Invert(1, r); }, [](uint32_t p) { return ~p; }},
      {"Invert alpha", [](auto& s, auto* r) { s.Invert(2, r); }, [](uint32_t p) { return p ^ 0xFF000000; }},
      {"darker", [](auto& s, auto* r) { s.Brightness(100, r); },
       [](uint32_t p) { return channels(p, [](int c, int) { return product(100, c); }); }, false},
      {"brighter", [](auto& s, auto* r) { s.Brightness(300, r); },
       [](uint32_t p) { return channels(p, [](int c, int) { return product(210, c) + 45; }); }, false},
  };
  Dice dice(11);
  for (const Case& c : cases) {
    for (int round = 0; round < 60; ++round) {
      DibSurface surface;
      makeRandom(surface, dice.number(1, 40), dice.number(1, 9), 32, dice);
      if (c.keyed && round % 2) surface.SetColorKeyAt(0, 0);
      const Rect rect = dice.rect(40, 9);
      const std::vector<uint32_t> before = pixelsOf(surface);
      c.draw(surface, &rect);
      for (int32_t y = 0; y < surface.GetHeight(); ++y) {
        for (int32_t x = 0; x < surface.GetWidth(); ++x) {
          const uint32_t old = before[static_cast<size_t>(y) * surface.GetWidth() + x];
          // The key is compared with the whole 32-bit pixel from before the call, alpha included.
          const bool drawn = !rect.empty() && rect.contains(Point{x, y}) && old != surface.GetColorKey();
          ASSERT_EQ(surface.GetPixel(x, y), drawn ? c.rule(old) : old) << c.name << " at " << x << ", " << y;
        }
      }
      ASSERT_TRUE(changesAreMarked(surface, before)) << c.name;
    }
  }
}

// Neutral and refused calls, and calls that miss the surface, must leave changed() false. The
// outside rectangle starts at column 8, one past the last column.
TEST(SurfaceColors, MarkNothingWhenNothingIsToDo) {
  DibSurface surface;
  surface.Create(8, 8, 32, kWithRegion);
  const Rect outside{8, 0, 12, 4};
  EXPECT_EQ(surface.FillColor(1, 2, 3, 0), 0);
  EXPECT_EQ(surface.AddColor(0, 0, 0), 0);
  EXPECT_EQ(surface.Mosaic(1, 0), 0);
  EXPECT_TRUE(surface.Brightness(255));
  EXPECT_FALSE(surface.Brightness(511));
  EXPECT_FALSE(surface.Fill(1, 2, 3, &outside));
  EXPECT_EQ(surface.Grayscale(&outside), 0);
  EXPECT_EQ(surface.ColorBalance({257}), 3);
  EXPECT_EQ(surface.ColorBalance({128, 128, 128, 0, 256}), 3);
  EXPECT_EQ(surface.FillGradient(2, 0, 1), 3);
  EXPECT_FALSE(surface.changed());
  const Rect small{0, 0, 3, 8};
  EXPECT_EQ(surface.Smooth(0, &small), 2);
  EXPECT_FALSE(surface.changed());
}

// Brightness, ColorBalance, Grayscale and Invert(0) work through the palette, which the whole
// surface shares, so they refuse a rectangle.
TEST(SurfaceColors, ChangeEightBitsThroughThePalette) {
  DibSurface surface;
  surface.Create(4, 4, 8, kWithRegion);
  const Rect rect{0, 0, 2, 2};
  EXPECT_FALSE(surface.Brightness(100));  // no palette
  EXPECT_EQ(surface.ColorBalance({}), 1);
  EXPECT_EQ(surface.Invert(0), 1);
  Palette colors{};
  colors[1] = 0x7F204060;
  surface.SetPalette(colors.data(), 256, 0);
  EXPECT_FALSE(surface.Brightness(100, &rect));
  EXPECT_EQ(surface.Grayscale(&rect), 3);
  EXPECT_EQ(surface.ColorBalance({}, &rect), 2);
  EXPECT_EQ(surface.Invert(0, &rect), 2);

  // Brightness always starts from the colours before the first change.
  EXPECT_TRUE(surface.Brightness(0));
  EXPECT_EQ((*surface.palette())[1], 0x7F000000u);
  EXPECT_TRUE(surface.Brightness(510));
  EXPECT_EQ((*surface.palette())[1], 0x7FFFFFFFu);
  EXPECT_TRUE(surface.Brightness(255));
  EXPECT_EQ((*surface.palette())[1], 0x7F204060u);

  EXPECT_EQ(surface.Invert(0), 0);
  EXPECT_EQ((*surface.palette())[1], 0x7FDFBF9Fu);
  EXPECT_TRUE(surface.Fill(1, 0, 0));
  // Index 1 becomes the grey level of its colour, 197, and the palette becomes a ramp. Mode 1 of
  // Invert then changes the pixel values themselves, 197 to 58, and so accepts a rectangle.
  EXPECT_EQ(surface.Grayscale(), 0);
  EXPECT_EQ(surface.GetPixel(0, 0), gray(0xDFBF9F) & 0xFF);
  EXPECT_EQ(*surface.palette(), grayRamp());
  EXPECT_EQ(surface.Invert(1, &rect), 0);
  EXPECT_EQ(surface.GetPixel(1, 1), 255 - (gray(0xDFBF9F) & 0xFF));

  surface.clearChanged();
  EXPECT_TRUE(surface.SetPaletteEntry(3, 1, false));
  EXPECT_FALSE(surface.changed());
}

TEST(SurfaceColors, AlphaLevels) {
  DibSurface surface;
  surface.Create(1, 1, 32, 0);
  // Refills the pixel with alpha 100 (0x64) first, so the expected numbers do not build on one
  // another.
  const auto alphaAfter = [&](auto change) {
    surface.FillArgb(0x64102030);
    EXPECT_TRUE(change());
    EXPECT_EQ(surface.GetPixel(0, 0) & 0xFFFFFF, 0x102030u);
    return surface.GetPixel(0, 0) >> 24;
  };
  struct Level {
    uint16_t level;
    uint32_t alpha;
  };
  // Levels 255 and 256 both leave alpha alone. Above them it moves towards 255: 384 lies 128 into
  // the upper half, so 100 * 127 / 255 + 128 gives 178.
  for (const Level& l : {Level{0, 0}, {128, 50}, {255, 100}, {256, 100}, {384, 178}, {511, 255}}) {
    EXPECT_EQ(alphaAfter([&] { return surface.BrightnessValues(l.level); }), l.alpha) << l.level;
  }
  EXPECT_FALSE(surface.BrightnessValues(512));
  // 100 * 64 / 128 + 10 = 60; the next call reaches 300 and is clamped.
  EXPECT_EQ(alphaAfter([&] { return surface.AlphaBalance(64, 10); }), 60u);
  EXPECT_EQ(alphaAfter([&] { return surface.AlphaBalance(256, 100); }), 255u);
  EXPECT_FALSE(surface.AlphaBalance(257, 0));
  EXPECT_FALSE(surface.AlphaBalance(128, -256));
}

TEST(SurfaceColors, GradientsRunFromTheFirstToTheLastColour) {
  GlyphGradientTable table;
  EXPECT_EQ(table.Build(1, 0, 1, 32), 1);
  EXPECT_EQ(table.Build(16, 0, 1, 16), 3);
  ASSERT_EQ(table.Build(16, 0xFF0000, 0x0000FF, 32), 0);
  EXPECT_EQ(table.entries()[0], 0xFF0000u);
  EXPECT_EQ(table.entries()[8], 126u << 16 | 128);

  DibSurface surface;
  surface.Create(16, 3, 32, kWithRegion);
  ASSERT_EQ(surface.FillGradient(0, 0xFF0000, 0x0000FF), 0);
  EXPECT_EQ(surface.GetPixel(8, 2), 126u << 16 | 128);
  surface.Create(2, 4, 8, 0);
  // The range is divided by the number of rows, not by the gaps between them, so four rows from 0
  // to 255 step by 64 and end at 192.
  ASSERT_EQ(surface.FillGradient(1, 0, 255), 0);
  EXPECT_EQ(pixelsOf(surface), (std::vector<uint32_t>{0, 0, 64, 64, 128, 128, 192, 192}));
}

}  // namespace
}  // namespace vn
