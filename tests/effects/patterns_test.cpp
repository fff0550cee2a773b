/*
 * Draws frames of the transition patterns into pictures in memory and compares pixels. The sources
 * are either random or coloured by place, so that a pixel in the target tells which source pixel
 * came there. One test holds the two ends of the progress, up to 0 and from 256 on, a table pins
 * single pixels in between, and another draws the same frame by several ways that must agree. The
 * last ones try wild coordinates and wrong arguments. Random contents come from dice with a fixed
 * seed, so a failure comes again in the next run.
 */
#include "effects/patterns/transition_patterns.h"

#include <gtest/gtest.h>

#include "display/pictures.h"
#include "display/screen/surface_image.h"
#include "objects/graphics.h"

namespace vn {
namespace {

// Every pixel tells where it stands, and is never 0.
uint32_t pixelAt(int32_t x, int32_t y) { return static_cast<uint32_t>((y + 1) << 12 | (x + 1)); }

// The table test reads 0 where nothing was drawn, which no place can give. Twelve bits for x + 1
// allow widths up to 4095; x 39, y 4 becomes 0x5028.
void drawPlaces(DibSurface& picture, int32_t width, int32_t height) {
  picture.Create(width, height, 32, kPlainSurface);
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) reinterpret_cast<uint32_t*>(picture.GetRowPointer(y))[x] = pixelAt(x, y);
  }
}

// Left out where frames are compared, because two draws of one frame need not agree.
bool isRandom(int32_t pattern) { return (pattern >= 4 && pattern <= 10) || pattern == 20; }
// These skip the comparisons with a colour key, 8 bits and alpha; 53 skips the display surfaces as
// well.
bool changesColors(int32_t pattern) { return pattern == 53 || (pattern >= 68 && pattern <= 70); }

class Patterns : public testing::Test {
 protected:
  ActiveGraphics graphics;
  Dice dice{3};
};

TEST_F(Patterns, BeginWithNothingAndEndWithTheWholePicture) {
  DibSurface to, from;
  makeRandom(from, 40, 30, 32, dice);
  for (int32_t pattern = 0; pattern < kPatternCount; ++pattern) {
    SCOPED_TRACE(pattern);
    makeRandom(to, 60, 50, 32, dice);
    std::vector<uint32_t> expected = pixelsOf(to);
    // Progress 0 and below must not touch a pixel, and is still no error.
    for (int32_t progress : {-5, 0}) EXPECT_EQ(DrawTransitionFrame(pattern, &to, &from, progress, 5, 7, 0), 0);
    EXPECT_EQ(pixelsOf(to), expected);
    // Any progress from 256 on counts as complete: odd patterns get exactly 256, even ones 900.
    EXPECT_EQ(DrawTransitionFrame(pattern, &to, &from, pattern % 2 ? 256 : 900, 5, 7, 0), 0);
    const std::vector<uint32_t> whole = pixelsOf(from);
    // The source is expected unscaled at 5, 7: its first row begins at index 7 * 60 + 5 = 425.
    for (int32_t y = 0; y < 30; ++y) std::copy_n(&whole[y * 40], 40, &expected[(y + 7) * 60 + 5]);
    EXPECT_EQ(pixelsOf(to), expected);
  }
}

TEST_F(Patterns, ShowTheirPieces) {
  constexpr int32_t kOld = -1;
  // Rows often come in pairs that pin an edge from both sides: pattern 11 at 64 has opened 240 to
  // 399 across and 160 to 319 down, so 399, 319 shows itself while 400, 319 is still old. Where
  // the source place differs from the target place, the pattern moves or distorts the picture:
  // pattern 0 at 1 shows column 39 at column 0.
  const struct {
    int32_t pattern, progress, width, height, x, y;
    int32_t fromX, fromY;  // what is seen there
  } cases[] = {
      {0, 1, 40, 30, 0, 4, 39, 4},
      {0, 255, 40, 30, 30, 4, 9, 4},
      {1, 9, 40, 30, 7, 0, 7, 29},
      {2, 1, 32, 24, 0, 0, 0, 0},
      {3, 1, 32, 24, 0, 5, 0, 5},
      {4, 255, 40, 30, 12, 13, 12, 13},
      {11, 64, 640, 480, 240, 160, 240, 160},
      {11, 64, 640, 480, 239, 160, kOld, 0},
      {11, 64, 640, 480, 399, 319, 399, 319},
      {11, 64, 640, 480, 400, 319, kOld, 0},
      {13, 255, 640, 480, 3, 479, 3, 479},
      {13, 255, 640, 480, 2, 0, kOld, 0},
      {16, 32, 128, 20, 15, 2, 15, 2},
      {16, 32, 128, 20, 16, 2, kOld, 0},
      {16, 32, 128, 20, 111, 3, 111, 3},
      {16, 32, 128, 20, 110, 3, kOld, 0},
      {18, 129, 128, 96, 0, 1, 0, 1},
      {18, 129, 128, 96, 1, 1, kOld, 0},
      {18, 129, 128, 96, 126, 3, 126, 3},
      {19, 129, 96, 128, 3, 125, kOld, 0},
      {21, 128, 17, 40, 0, 20, 1, 20},
      {21, 128, 17, 40, 5, 25, 0, 25},
      {22, 128, 17, 40, 0, 19, 1, 19},
      {23, 32, 640, 40, 446, 0, 0, 0},
      {25, 32, 640, 40, 223, 0, 0, 0},
      {25, 32, 640, 40, 9, 32, 232, 32},
      {27, 128, 100, 60, 11, 0, 11, 0},
      {27, 128, 100, 60, 10, 0, kOld, 0},
      {27, 128, 100, 60, 89, 0, kOld, 0},
      {32, 64, 40, 30, 4, 8, 4, 8},
      {32, 64, 40, 30, 5, 8, kOld, 0},
      {35, 1, 32, 9, 8, 3, 8, 3},
      {35, 1, 32, 9, 9, 3, kOld, 0},
      {36, 1, 32, 9, 7, 3, 7, 3},
      {39, 223, 9, 32, 3, 7, kOld, 0},
      {41, 255, 9, 32, 3, 15, 3, 15},
      {43, 224, 32, 16, 6, 0, 6, 0},
      {43, 224, 32, 16, 7, 0, kOld, 0},
      {43, 224, 32, 16, 6, 1, kOld, 0},
      {45, 16, 32, 16, 5, 4, 5, 4},
      {45, 16, 32, 16, 6, 4, kOld, 0},
      {46, 16, 32, 16, 2, 1, 2, 1},
      {51, 1, 40, 40, 15, 39, kOld, 0},
      {59, 128, 64, 64, 32, 32, 32, 32},
      {60, 64, 64, 64, 42, 12, 52, 42},
      {61, 128, 64, 64, 28, 28, 36, 36},
      {64, 129, 64, 64, 1, 1, kOld, 0},
      {71, 64, 100, 9, 4, 0, 4, 0},
      {71, 64, 100, 9, 5, 0, kOld, 0},
      {71, 64, 100, 9, 34, 0, 34, 0},
      {72, 64, 100, 9, 95, 0, 95, 0},
      {72, 64, 100, 9, 94, 0, kOld, 0},
      {79, 128, 40, 30, 3, 4, 19, 4},
      {80, 64, 100, 40, 99, 4, 25, 4},
      {81, 128, 40, 30, 3, 4, 3, 14},
      {82, 128, 40, 30, 3, 29, 3, 15},
      {83, 128, 32, 24, 16, 12, 16, 12},
      {83, 128, 32, 24, 17, 11, kOld, 0},
      {83, 200, 32, 24, 31, 23, 31, 23},
      {84, 128, 32, 24, 17, 11, 17, 11},
      {85, 128, 100, 9, 0, 0, 25, 0},
      {85, 128, 100, 9, 75, 0, 50, 0},
      {86, 255, 9, 480, 0, 240, kOld, 0},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(std::to_string(each.pattern) + " at " + std::to_string(each.progress) + ", " + std::to_string(each.x) +
                 " " + std::to_string(each.y));
    DibSurface to, from;
    to.Create(each.width, each.height, 32, kPlainSurface);
    drawPlaces(from, each.width, each.height);
    EXPECT_EQ(DrawTransitionFrame(each.pattern, &to, &from, each.progress, 0, 0, 0), 0);
    const uint32_t shown = to.GetPixel(each.x, each.y);
    // On failure the message turns the pixel back into its place; an undrawn one reads -1 -1.
    EXPECT_EQ(shown, each.fromX == kOld ? 0 : pixelAt(each.fromX, each.fromY))
        << "shows " << static_cast<int32_t>(shown & 0xFFF) - 1 << " " << static_cast<int32_t>(shown >> 12) - 1;
  }
}

// The same frame by all ways: cut by a clip rectangle, with a colour key that no pixel has, by an alpha that hides
// everything, from 8 bits, and between surfaces of the display.
TEST_F(Patterns, LookTheSameHoweverTheyAreDrawn) {
  constexpr int32_t kWidth = 90, kHeight = 70;
  const Rect clip{9, 12, 71, 63};
  for (int32_t pattern = 0; pattern < kPatternCount; ++pattern) {
    if (isRandom(pattern)) continue;
    for (const int32_t progress : {1, 100, 128, 190, 255}) {
      SCOPED_TRACE(std::to_string(pattern) + " at " + std::to_string(progress));
      // The 53 by 41 picture may hang over each border of the 90 by 70 target: at -20 it is cut at
      // the left or top, at 40 it would reach to 93 or 81.
      const int32_t x = dice.number(-20, 40), y = dice.number(-20, 40);
      DibSurface indexed, from, to;
      makeRandom(indexed, 53, 41, 8, dice);
      from.Create(53, 41, 32, kPlainSurface);
      from.Blt(&indexed, 0, 0);
      // Byte 3 is the alpha of the first pixel. The draw from the 8-bit picture must still match,
      // so a plain copy may not leave out a pixel for its alpha.
      from.GetPixels()[3] = 0;
      // Each way starts from the same ground and the same clip, so that whole targets can be
      // compared.
      const auto draw = [&](DibImage& source, int32_t copy) {
        to.Create(kWidth, kHeight, 32, kPlainSurface);
        to.FillArgb(0x123456);
        to.SetClipRect(&clip);
        DrawTransitionFrame(pattern, &to, &source, progress, x, y, copy);
        return pixelsOf(to);
      };
      const std::vector<uint32_t> expected = draw(from, kPatternCopy);
      for (int32_t i = 0; i < kWidth * kHeight; ++i) {
        if (clip.contains(Point{i % kWidth, i / kWidth})) continue;
        ASSERT_EQ(expected[i], 0x123456u);
      }
      if (!changesColors(pattern)) {
        from.SetColorKeyRGB(1, 2, 3);
        EXPECT_EQ(draw(from, kPatternCopy), expected);
        // Without this the key would stay on for the alpha draw below.
        from.ClearColorKey();
        EXPECT_EQ(draw(indexed, kPatternCopy), expected);
        for (int32_t i = 0; i < 53 * 41; ++i) from.GetPixels()[4 * i + 3] = 255;
        EXPECT_EQ(draw(from, kPatternByAlpha), expected);
      }
      if (pattern == 53) continue;
      SurfaceImage shown;
      shown.Create(53, 41);
      WritePixels32ToSurface(shown.GetSurface()->format(), shown.GetSurface()->area({0, 0, 53, 41}),
                             PixelSource::of(from.GetPixels(), from.GetPitch(), 4, {0, 0, 53, 41}));
      PixelSurface screen;
      screen.Create(kWidth, kHeight);
      // The same ground as 0x123456 above, so that pixels left alone agree too.
      screen.Fill(0x12, 0x34, 0x56);
      DrawTransitionFrame(pattern, &screen, clip, &shown, progress, x, y);
      const auto* pixels = reinterpret_cast<const uint32_t*>(screen.pixels());
      for (int32_t i = 0; i < kWidth * kHeight; ++i) {
        // The top byte is no colour and may differ between the two kinds of surface.
        ASSERT_EQ(pixels[i] & 0xFFFFFF, expected[i] & 0xFFFFFF) << i % kWidth << " " << i / kWidth;
      }
    }
  }
}

// Nothing is compared here; the calls only have to come back. About one place in ten is a full
// 32-bit word, far outside both pictures, and now and then the target is its own source.
TEST_F(Patterns, TakeAnyNumbers) {
  DibSurface to, from;
  for (int round = 0; round < 3000; ++round) {
    if (round % 100 == 0) {
      makeRandom(from, dice.number(1, 70), dice.number(1, 70), 32, dice);
      makeRandom(to, dice.number(1, 70), dice.number(1, 70), 32, dice);
    }
    const auto place = [&] { return dice.chance(10) ? static_cast<int32_t>(dice.word()) : dice.number(-70, 70); };
    DrawTransitionFrame(dice.number(0, 86), &to, dice.chance(5) ? &to : &from, dice.number(1, 256), place(), place(),
                        dice.number(0, 1));
  }
}

// A missing picture is reported before a bad pattern number: 87 without a source gives 1, with one
// it gives -1. Copy mode 2 fails for pattern 53 at progress 9, but passes for pattern 3 at 256.
TEST_F(Patterns, SayWhatIsWrong) {
  DibSurface to, from, indexed;
  SurfaceImage shown;
  makeRandom(to, 9, 9, 32, dice);
  makeRandom(from, 9, 9, 32, dice);
  makeRandom(indexed, 9, 9, 8, dice);
  EXPECT_EQ(DrawTransitionFrame(87, &to, &from, 9, 0, 0, 0), -1);
  EXPECT_EQ(DrawTransitionFrame(-1, &to, &from, 9, 0, 0, 0), -1);
  EXPECT_EQ(DrawTransitionFrame(87, &to, nullptr, 9, 0, 0, 0), 1);
  EXPECT_EQ(DrawTransitionFrame(53, &to, &from, 9, 0, 0, 2), -1);
  EXPECT_EQ(DrawTransitionFrame(3, &to, &from, 256, 0, 0, 2), 0);
  EXPECT_EQ(DrawTransitionFrame(3, &indexed, &from, 99, 0, 0, 0), 0);
  EXPECT_EQ(DrawTransitionFrame(3, nullptr, {}, &shown, 9, 0, 0), 1);
}

}  // namespace
}  // namespace vn
