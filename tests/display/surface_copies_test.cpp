/*
 * Checks the copying operations of DibSurface: plain, scaled, mirrored, blended and smooth. The
 * main test predicts each target pixel with sourceOf, which maps it back through position, scale
 * and turn to a source pixel, and compares that with what the surface shows. A second test feeds
 * extreme numbers to fourteen operations and looks at how changes are marked. The remaining tests
 * pin return codes, copies of a surface onto itself, clipping in the row kernel and the choices
 * made by the smooth stretch.
 */
#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "display/images/dib_surface.h"
#include "display/images/run_row_kernel.h"
#include "display/kernels/copy_rows.h"
#include "display/pictures.h"

namespace vn {
namespace {

// The column of a source of `source` pixels that a stretched copy shows at column `at` of `target`.
int64_t stretched(int64_t at, int64_t source, int64_t target) {
  // Splits source / target into a whole part and a remainder so that the remainder can round down
  // to the column before an exact hit. Stretching 4 columns to 8 shows 0, 0, 0, 1, 1, 2, 2, 3: at
  // column 2 the remainder product is 8, and (8 - 1) / 8 is 0 although 2 * 4 / 8 is 1.
  const int64_t moved = source % target * at;
  return source / target * at + (moved > 0 ? (moved - 1) / target : 0);
}

// Turns act on the part of the source that is copied: mirrored swaps left and right, flipped swaps
// top and bottom.
struct Turn {
  bool mirrored, flipped;
};

// What a copy must show at (x, y): the whole picture is laid out first, and only then clipped.
std::optional<Point> sourceOf(const DibImage& source, Point at, Point corner, const Rect& rect,
                              const std::optional<Size>& size, Turn turn) {
  // Without a size the picture is as large as the rectangle and stays unscaled.
  const int64_t width = size ? size->width : rect.width(), height = size ? size->height : rect.height();
  // Widened to 64 bits before subtracting, so the difference cannot overflow.
  int64_t x = int64_t{at.x} - corner.x, y = int64_t{at.y} - corner.y;
  // A size of 0 or -1 ends here for every position, so stretched is not called with a target of
  // zero.
  if (x < 0 || y < 0 || x >= width || y >= height) return {};
  if (size) {
    x = stretched(x, rect.width(), width);
    y = stretched(y, rect.height(), height);
  }
  // Turning comes after scaling and counts back from the far edge: for a rectangle from 2 to 6,
  // mirrored position 0 reads column 5.
  const Point pixel{static_cast<int32_t>(turn.mirrored ? rect.right - 1 - x : rect.left + x),
                    static_cast<int32_t>(turn.flipped ? rect.bottom - 1 - y : rect.top + y)};
  // The source clip comes last: it leaves pixels out but does not move the others.
  return source.GetClipRect().contains(pixel) ? std::optional(pixel) : std::nullopt;
}

// Random depths, keys, clips, rectangles and sizes against a plain loop.
TEST(SurfaceCopies, ShowWhatTheWholePictureWouldShow) {
  Dice dice(2);
  int drawn = 0;
  for (int round = 0; round < 20000; ++round) {
    // An 8-bit surface gets an 8-bit source here, because copying 32 bits onto 8 answers 2 and
    // every round expects 0.
    const int bits = dice.chance(60) ? 32 : 8, sourceBits = bits == 8 || dice.chance(30) ? 8 : 32;
    DibSurface surface, source;
    makeRandom(surface, dice.number(1, 20), dice.number(1, 20), bits, dice);
    makeRandom(source, dice.number(1, 16), dice.number(1, 16), sourceBits, dice);
    Rect clip = dice.rect(20, 20);
    surface.SetClipRect(&clip);
    if (sourceBits == 8) {
      Palette colors;
      for (uint32_t& color : colors) color = dice.word();
      source.SetPalette(colors.data(), 256, 0);
    }
    if (dice.chance(50)) source.SetColorKeyAt(0, 0);
    const bool scaled = dice.chance(50);
    Rect rect = source.GetFullRect();
    // An unscaled copy may have a rectangle that sticks out of the source and a source clip; a
    // scaled one gets the full source or a part cut to fit inside it, which may be empty.
    if (!scaled) {
      Rect sourceClip = dice.rect(16, 16);
      source.SetClipRect(&sourceClip);
      rect = dice.rect(16, 16);
    } else if (dice.chance(50)) {
      rect = dice.rect(16, 16).intersected(rect);
    }
    // Sizes of -1 and 0 are drawn on purpose: nothing may appear, yet the call still has to answer
    // 0.
    const Size size{dice.number(-1, 30), dice.number(-1, 30)};
    const Point corner{dice.number(-25, 22), dice.number(-25, 22)};
    const int mode = dice.number(0, 3);  // 3: unturned
    const bool flip = dice.chance(50);
    // A mode that is neither kFlip nor kMirror turns both ways.
    const Turn turn = mode == 3 ? Turn{false, flip} : Turn{mode != kFlip, mode != kMirror};

    const std::vector<uint32_t> before = pixelsOf(surface);
    const uint32_t key = source.GetColorKey();
    int result;
    if (mode == 3 && scaled)
      result = surface.BltScaled(&source, &size, corner.x, corner.y, &rect, flip);
    else if (mode == 3)
      result = surface.Blt(&source, corner.x, corner.y, &rect, flip);
    else if (scaled)
      result = surface.BltScaledMirror(mode, &source, &size, corner.x, corner.y, &rect);
    else
      result = surface.BltMirror(mode, &source, corner.x, corner.y, &rect);
    ASSERT_EQ(result, 0);

    bool visible = false;
    for (int32_t y = 0; y < surface.GetHeight(); ++y) {
      for (int32_t x = 0; x < surface.GetWidth(); ++x) {
        uint32_t expected = before[static_cast<size_t>(y) * surface.GetWidth() + x];
        // The empty rectangle is ruled out first, because with a positive size a width of 0 still
        // maps to column rect.left, which may lie inside the source.
        const auto from =
            rect.empty() || !surface.GetClipRect().contains(Point{x, y})
                ? std::nullopt
                : sourceOf(source, {x, y}, corner, rect, scaled ? std::optional(size) : std::nullopt, turn);
        if (from) {
          // Set before the key is looked at: a copy that covers target pixels counts as a change
          // even if all of its pixels match the key.
          visible = true;
          const uint32_t pixel = source.GetPixel(from->x, from->y);
          // The key is compared with the raw source value, which is the index at 8 bits; the
          // palette is applied afterwards.
          if (key == kNoColorKey || pixel != key) {
            expected = sourceBits == 8 && bits == 32 ? (*source.palette())[pixel] : pixel;
          }
        }
        ASSERT_EQ(surface.GetPixel(x, y), expected)
            << "round " << round << " at " << x << ", " << y << "; source " << source.GetWidth() << " x "
            << source.GetHeight() << " part " << rect.left << ", " << rect.top << ", " << rect.right << ", "
            << rect.bottom << " at " << corner.x << ", " << corner.y << " size " << size.width << " x " << size.height
            << " mode " << mode << " flip " << flip << " scaled " << scaled;
      }
    }
    EXPECT_EQ(surface.changed(), visible);
    EXPECT_TRUE(changesAreMarked(surface, before));
    drawn += visible;
  }
  // Guards against a run in which nearly all random copies miss the surface and the comparison
  // proves little.
  EXPECT_GT(drawn, 1000);
}

// Nothing that a script passes may read or write outside; the sanitizers watch.
TEST(SurfaceCopies, SurviveAnyNumbers) {
  Dice dice(3);
  // Mixes arbitrary words, values at both ends of the int32_t range, where adding a width or an
  // offset would overflow, and small values near the pictures. The default takes two of the five
  // draws.
  const auto wild = [&]() -> int32_t {
    switch (dice.number(0, 4)) {
      case 0:
        return static_cast<int32_t>(dice.word());
      case 1:
        return INT32_MIN + dice.number(0, 3);
      case 2:
        return INT32_MAX - dice.number(0, 3);
      default:
        return dice.number(-40, 60);
    }
  };
  for (int round = 0; round < 20000; ++round) {
    DibSurface surface, other;
    makeRandom(surface, dice.number(1, 24), dice.number(1, 24), dice.chance(70) ? 32 : 8, dice);
    makeRandom(other, dice.number(1, 24), dice.number(1, 24), dice.chance(70) ? 32 : 8, dice);
    // Source and target are sometimes the same surface, so overlapping reads and writes are
    // covered too.
    DibSurface* source = dice.chance(30) ? &surface : &other;
    if (dice.chance(30)) source->SetColorKeyAt(0, 0);
    const Rect rect{wild(), wild(), wild(), wild()}, near = dice.rect(24, 24), clip = dice.rect(24, 24);
    surface.SetClipRect(&clip);
    const Rect* part = dice.chance(20) ? nullptr : dice.chance(50) ? &rect : &near;
    const Size size{wild(), wild()};
    const Size* to = dice.chance(20) ? nullptr : &size;
    const int32_t x = wild(), y = wild();
    const uint8_t mode = static_cast<uint8_t>(dice.number(0, 4)), opacity = static_cast<uint8_t>(dice.word());
    const std::vector<uint32_t> before = pixelsOf(surface);
    // Takes the operations in turn, about 1428 rounds for each. Answers are ignored, since random
    // depths and modes can be refused.
    switch (round % 14) {
      case 0:
        surface.Blt(source, x, y, part, mode);
        break;
      case 1:
        surface.BltScaled(source, to, x, y, part, mode);
        break;
      case 2:
        surface.BltMirror(mode, source, x, y, part);
        break;
      case 3:
        surface.BltScaledMirror(mode, source, to, x, y, part);
        break;
      case 4:
        surface.BltScaledSmooth(source, to, x, y, part);
        break;
      case 5:
        surface.AlphaBltScaledMirror(mode, source, to, x, y, part);
        break;
      case 6:
        surface.BltAlphaChannelScaledMirror(mode, source, to, x, y, part);
        break;
      case 7:
        surface.BltColorOnlyScaled(source, to, x, y, part);
        break;
      case 8:
        surface.OpacityBltScaled(source, opacity, to, x, y, part);
        break;
      case 9:
        surface.WeightedBltScaled(source, dice.word(), dice.word(), to, x, y, part);
        break;
      case 10:
        surface.HalfBlendBltScaled(mode, source, to, x, y, part);
        break;
      case 11:
        surface.FadeBlt(source, opacity, x, y, part);
        break;
      case 12:
        surface.AlphaBltOpacityScaled(mode, source, opacity, to, x, y, part);
        break;
      case 13:
        surface.BlendBlt3Scaled(source, opacity, to, x, y, part);
        break;
    }
    ASSERT_TRUE(changesAreMarked(surface, before)) << "round " << round;
  }
}

// 1 stands for a missing or empty surface and 2 for depths that do not go together.
TEST(SurfaceCopies, AnswerTheirCodes) {
  DibSurface surface, source8, source32, empty;
  surface.Create(8, 8, 32, kWithRegion);
  source8.Create(4, 4, 8, 0);
  source32.Create(4, 4, 32, 0);
  DibSurface surface8;
  surface8.Create(8, 8, 8, 0);
  EXPECT_EQ(empty.Blt(&source32, 0, 0), 1);
  EXPECT_EQ(surface.Blt(nullptr, 0, 0), 1);
  EXPECT_EQ(surface.Blt(&empty, 0, 0), 1);
  EXPECT_EQ(surface8.Blt(&source32, 0, 0), 2);
  EXPECT_EQ(surface8.Blt(&source32, 50, 0), 0);  // nothing visible comes first
  // Here the depth is judged before visibility: the copy lies outside at column 50 and still
  // answers 2, unlike the Blt above.
  EXPECT_EQ(surface.AlphaBlt(&source8, 50, 0), 2);
  EXPECT_EQ(surface.BltAlphaChannel(&source32, 0, 0), 2);
  EXPECT_EQ(surface.BltAlphaChannel(&source8, 0, 0), 0);
  // The successful copy above may have left marks, so both the flag and the region are cleared
  // before the copies that must change nothing.
  surface.clearChanged();
  surface.region()->Clear();
  EXPECT_EQ(surface.OpacityBlt(&source32, 0, 0, 0), 0);
  EXPECT_EQ(surface.WeightedBlt(&source32, 0xFFFFFF, 0, 0, 0), 0);
  EXPECT_EQ(surface.FadeBlt(&source32, 0, 0, 0), 0);
  EXPECT_FALSE(surface.changed());
  EXPECT_EQ(surface.HalfBlendBlt(3, &source32, 6, 6), 0);
  // A 4 x 4 source at (6, 6) overhangs the 8 x 8 surface, so the region holds the visible 2 x 2
  // corner.
  EXPECT_EQ(surface.region()->bounds(), (Rect{6, 6, 8, 8}));
}

// One marked pixel starts at the top left. With mode 3 it lands at (1, 0) at 8 bits, mirrored, and
// at (1, 1) at 32 bits, mirrored and flipped.
TEST(SurfaceCopies, MirrorModesAboveTwoOnlyMirrorEightBits) {
  for (const int bits : {8, 32}) {
    DibSurface surface, source;
    surface.Create(2, 2, bits, 0);
    source.Create(2, 2, bits, 0);
    source.Fill(9, 0, 0);
    const Rect corner{0, 0, 1, 1};
    source.Fill(5, 0, 0, &corner);
    const uint32_t marked = source.GetPixel(0, 0);
    surface.BltMirror(3, &source, 0, 0);
    EXPECT_EQ(surface.GetPixel(1, bits == 8 ? 0 : 1), marked);
  }
}

// Drawn onto itself, a surface reads what it held before.
TEST(SurfaceCopies, ScrollThemselves) {
  Dice dice(4);
  DibSurface surface, copy;
  makeRandom(surface, 12, 12, 32, dice);
  copy.CreateLike(&surface, 0);
  // The offsets go both ways on both axes. Moving down by one, a loop from the top would overwrite
  // row 1 before reading it, so one fixed order does not suit every shift.
  for (const Point by : {Point{2, 3}, {-3, -1}, {0, 1}, {1, 0}}) {
    surface.Blt(&copy, 0, 0);
    surface.Blt(&surface, by.x, by.y);
    for (int32_t y = 0; y < 12; ++y) {
      for (int32_t x = 0; x < 12; ++x) {
        const Point from{x - by.x, y - by.y};
        // Pixels whose source would lie outside keep their old value.
        const Point seen = copy.GetFullRect().contains(from) ? from : Point{x, y};
        ASSERT_EQ(surface.GetPixel(x, y), copy.GetPixel(seen.x, seen.y));
      }
    }
  }
}

TEST(SurfaceCopies, KernelsRunInsideBothPictures) {
  DibSurface to, from;
  to.Create(4, 4, 32, 0);
  from.Create(4, 4, 32, 0);
  from.FillArgb(1);
  const auto copy = [](PixelArea area, PixelSource source) { CopyRows32(area, source); };
  // Source row 1 lands on row 3, the last of the target, so one row is written. The second call
  // starts at column 4, just past the right edge, and has nothing to draw.
  RunRowKernel(copy, to, -3, 3, from, {-2, 1, 9, 9});  // its columns 1 to 3 lie at 0 to 2
  EXPECT_EQ(pixelsOf(to), (std::vector<uint32_t>{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 0}));
  RunRowKernel(copy, to, 4, 0, from, from.GetFullRect());
}

TEST(SurfaceCopies, SmoothStretchChoosesItsWay) {
  DibSurface source;
  Dice dice(5);
  makeRandom(source, 100, 100, 32, dice);
  source.SetRawColorKey(source.GetPixel(3, 3));
  DibSurface same, half, smooth, nearest;
  same.Create(100, 100, 32, 0);
  EXPECT_EQ(same.BltScaledSmooth(&source, nullptr, 0, 0), 0);
  EXPECT_EQ(pixelsOf(same), pixelsOf(source));  // without the key
  EXPECT_EQ(source.GetColorKey(), source.GetPixel(3, 3));
  // BltScaled skips key pixels, so the key has to go before the two results can be equal.
  source.ClearColorKey();
  half.Create(50, 100, 32, 0);
  nearest.Create(50, 100, 32, 0);
  half.BltScaledSmooth(&source, nullptr, 0, 0);
  nearest.BltScaled(&source, nullptr, 0, 0);
  EXPECT_EQ(pixelsOf(half), pixelsOf(nearest));
  // 51 lies just above half of 100. At 50 the result equals the nearest-pixel copy; from here
  // neighbours are blended.
  const Size size{51, 100};
  smooth.Create(51, 100, 32, 0);
  smooth.BltScaledSmooth(&source, &size, 0, 0);
  // The second column lies at 99 / 51 = 1.94 in the first row.
  const uint32_t a = source.GetPixel(1, 0) & 0xFF, b = source.GetPixel(2, 0) & 0xFF;
  // The position has 32 fraction bits, of which the top 8 are kept: 0.941 * 256 gives 240.
  const int fraction = static_cast<int>(((uint64_t{99} << 32) / 51 >> 24) & 0xFF);
  // Subtracts as signed numbers because b may be smaller than a: from 200 to 100 the step is
  // -24000 >> 8 = -94, which gives 106.
  EXPECT_EQ(smooth.GetPixel(1, 0) & 0xFF, a + ((static_cast<int>(b) - static_cast<int>(a)) * fraction >> 8));
}

// What is seen of a smooth stretch does not depend on the clip rectangle.
TEST(SurfaceCopies, SmoothStretchDoesNotShiftWhenClipped) {
  Dice dice(6);
  for (int round = 0; round < 400; ++round) {
    DibSurface source, whole, parts;
    makeRandom(source, dice.number(4, 30), dice.number(4, 30), 32, dice);
    // At least 16 from at most 30 pixels stays above half size, on the side where the test before
    // found blending.
    const Size size{dice.number(16, 60), dice.number(16, 60)};
    const Point at{dice.number(-20, 20), dice.number(-20, 20)};
    whole.Create(40, 40, 32, 0);
    parts.Create(40, 40, 32, 0);
    whole.BltScaledSmooth(&source, &size, at.x, at.y);
    // Five bands of 8 rows rebuild the picture. They match the whole one if positions are counted
    // from the picture's corner and not from the clip's.
    for (int32_t top = 0; top < 40; top += 8) {
      const Rect band{0, top, 40, top + 8};
      parts.SetClipRect(&band);
      parts.BltScaledSmooth(&source, &size, at.x, at.y);
    }
    ASSERT_EQ(pixelsOf(whole), pixelsOf(parts)) << "round " << round;
  }
}

}  // namespace
}  // namespace vn
