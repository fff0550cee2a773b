/*
 * Runs the smoothing, mosaic, blur and bilinear kernels on random pictures and compares the
 * results with plain per-channel arithmetic or, for the mosaic, with a table of source positions.
 * Where a kernel writes over pixels that the expected values still depend on, the test copies the
 * picture first and reads the copy. Smoothing is compared over whole buffers, the gaps between
 * rows included, while the other comparisons go pixel by pixel.
 */
#include "display/kernels/filter_rows.h"

#include <gtest/gtest.h>

#include "channels.h"
#include "display/kernels/bilinear_rows.h"
#include "pictures.h"

namespace vn {
namespace {

// The smoothed value of one channel; `at` gives the old ones.
template <class At>
int smoothed(int32_t x, int32_t y, int32_t right, int32_t bottom, At at) {
  const int self = at(x, y);
  // A neighbour outside the picture counts as 0 and is not asked for, because x - 1 in column 0
  // would land in the row before.
  const int left = x > 0 ? at(x - 1, y) : 0, after = x < right ? at(x + 1, y) : 0;
  const int above = y > 0 ? at(x, y - 1) : 0, below = y < bottom ? at(x, y + 1) : 0;
  // The weights add up to the divisor in each case. Inside they are 1 + 1 + 2 * 3 = 8. On a side
  // three neighbours and the pixel make 4, and in a corner two neighbours and the pixel taken
  // twice make 4 as well.
  const bool side = x == 0 || x == right, end = y == 0 || y == bottom;
  if (!side && !end) return (above + below + 2 * (left + self + after)) / 8;
  return (left + after + above + below + (side && end ? 2 : 1) * self) / 4;
}

TEST(Filter, SmoothsFromTheOldPixels) {
  for (int round = 0; round < 60; ++round) {
    Picture<uint32_t> picture(4 + randomBelow(30), 4 + randomBelow(8)), expected = picture, old = picture;
    Picture<uint8_t> grey(4 + randomBelow(30), 4 + randomBelow(8)), expectedGrey = grey, oldGrey = grey;
    // Modes 0 and 1 drop the low three bits of each channel before summing, and mode 2 sums the
    // full bytes.
    const uint8_t mode = round % 3;
    for (int32_t y = 0; y < picture.height; ++y) {
      for (int32_t x = 0; x < picture.width; ++x) {
        Channels c{};
        for (int i = 0; i < 3; ++i) {
          c[i] = smoothed(x, y, picture.width - 1, picture.height - 1,
                          [&](int32_t x, int32_t y) { return split(old.at(x, y))[i] & (mode > 1 ? 0xFF : 0xF8); });
          // The mean of masked values is at most 248, so adding 7 gives at most 255 and cannot
          // spill into the next channel in join.
          if (mode == 1) c[i] += 7;
        }
        // The loop fills three channels only, so the expected alpha is 0 whatever the old pixel
        // had.
        expected.at(x, y) = join(c);
      }
    }
    for (int32_t y = 0; y < grey.height; ++y) {
      for (int32_t x = 0; x < grey.width; ++x) {
        expectedGrey.at(x, y) = static_cast<uint8_t>(
            smoothed(x, y, grey.width - 1, grey.height - 1, [&](int32_t x, int32_t y) { return oldGrey.at(x, y); }));
      }
    }
    ASSERT_EQ(SmoothRows32(picture.area(), mode), 0);
    ASSERT_EQ(picture.pixels, expected.pixels) << "mode " << int{mode};
    ASSERT_EQ(Smooth3x3_8(grey.area()), 0);
    ASSERT_EQ(grey.pixels, expectedGrey.pixels);
  }
  // Three columns are too few: the kernel must report 1 and leave the picture as it was.
  Picture<uint32_t> narrow(3, 10), before = narrow;
  EXPECT_EQ(SmoothRows32(narrow.area(), 0), 1);
  EXPECT_EQ(narrow.pixels, before.pixels);
}

TEST(Filter, MosaicAnchorsItsGrid) {
  struct Case {
    uint8_t anchor;
    const char *columns, *rows;  // the pixel whose colour each one of ten gets
  };
  // With ten pixels and cells of four, "0022226666" means a cut cell of two at the start and whole
  // cells up to the far end. "0000444488" has the cut cell at the end, and "0003333777" splits the
  // rest into three on both ends.
  const Case cases[] = {{1, "0000444488", "0000444488"},
                        {2, "0022226666", "0000444488"},
                        {3, "0000444488", "0022226666"},
                        {4, "0022226666", "0022226666"},
                        {0, "0003333777", "0003333777"}};
  for (const Case& c : cases) {
    Picture<uint32_t> picture(10, 10), old = picture;
    Picture<uint8_t> grey(10, 10), oldGrey = grey;
    MosaicRows32(picture.area(), {4, 4}, c.anchor);
    Mosaic8(grey.area(), {4, 4}, c.anchor);
    for (int32_t y = 0; y < 10; ++y) {
      for (int32_t x = 0; x < 10; ++x) {
        ASSERT_EQ(picture.at(x, y), old.at(c.columns[x] - '0', c.rows[y] - '0')) << int{c.anchor};
        ASSERT_EQ(grey.at(x, y), oldGrey.at(c.columns[x] - '0', c.rows[y] - '0')) << int{c.anchor};
      }
    }
  }
  for (int round = 0; round < 200; ++round) {  // any size stays inside
    Picture<uint32_t> picture(1 + randomBelow(9), 1 + randomBelow(9));
    // Sides run from -2 to 9, so zero and negative ones occur, and each tenth round asks for the
    // largest int32_t.
    const auto side = [&] { return round % 10 ? randomBelow(12) - 2 : INT32_MAX; };
    const int32_t width = side(), height = side();
    // The anchor goes up to 5, one more than the table above has.
    MosaicRows32(picture.area(), {width, height}, static_cast<uint8_t>(round % 6));
  }
}

TEST(Filter, BlursOverTheWholeRow) {
  for (int round = 0; round < 60; ++round) {
    Picture<uint32_t> source(1 + randomBelow(round % 5 ? 40 : 600), 1 + randomBelow(4));
    const Rect part = randomPart(source.all());
    Picture<uint32_t> copied(static_cast<int32_t>(part.width()), static_cast<int32_t>(part.height()));
    Picture<uint32_t> blended = copied, byAlpha = copied, before = copied;
    // Two rounds in three keep the radius at 9 or less; the others go up to 127, often wider than
    // the row itself.
    const int32_t radius = 1 + randomBelow(round % 3 ? 9 : 127);
    // The span says how many pixels lie before and after the part's first pixel in its row. For a
    // source 10 wide and a part starting at 3 it is 3 and 6, so the blur also reads pixels outside
    // the part.
    const BlurSpan span{part.left, source.width - 1 - part.left, radius};
    BoxBlurRow32(copied.area(), source.source(part), span);
    BoxBlurBlendRow32(blended.area(), source.source(part), span, 100);
    BoxBlurAlphaRow32(byAlpha.area(), source.source(part), span, 100);
    for (int32_t y = 0; y < copied.height; ++y) {
      for (int32_t x = 0; x < copied.width; ++x) {
        Channels sums{};
        for (int32_t i = -radius; i <= radius; ++i) {
          // Beyond either end of the row the outermost pixel is repeated, so the count of samples
          // stays 2 * radius + 1.
          const int32_t column = std::clamp(part.left + x + i, 0, source.width - 1);
          for (int c = 0; c < 4; ++c) sums[c] += split(source.at(column, part.top + y))[c];
        }
        // Division is done by a rounded-down 16-bit reciprocal with a half added. For radius 1 and
        // three samples of 255 this is (765 * 21845 + 32768) >> 16 = 255; an exact division could
        // round differently for other sums.
        for (int& sum : sums) sum = (sum * (65536 / (2 * radius + 1)) + 32768) >> 16;
        const uint32_t mean = join(sums), d = before.at(x, y);
        ASSERT_EQ(copied.at(x, y), mean);
        ASSERT_EQ(blended.at(x, y), colors(mean, d, [](int s, int d, int) { return lerp(s, d, 100); }));
        // By now sums holds the means, so the blurred alpha, not that of a single source pixel,
        // scales the opacity of 100.
        const int a = product(100, sums[3]);
        ASSERT_EQ(byAlpha.at(x, y), colors(mean, d, [=](int s, int d, int) { return lerp(s, d, a); }));
      }
    }
  }
}

TEST(Filter, BilinearStretchesFollowTheFormula) {
  std::array<uint32_t, 256> palette;
  for (uint32_t& color : palette) color = random();
  for (int round = 0; round < 60; ++round) {
    // Both sides are at least 2, because each sample also reads the next column and the next row.
    Picture<uint32_t> source(2 + randomBelow(30), 2 + randomBelow(30)),
        picture(1 + randomBelow(50), 1 + randomBelow(50));
    // The picture is replaced before grey and colored are made, as they take their size from it.
    if (round % 10 == 0) picture = Picture<uint32_t>(600 + randomBelow(600), 3);
    Picture<uint8_t> indices(source.width, source.height), grey(picture.width, picture.height);
    Picture<uint32_t> colored = picture;
    SmoothSteps steps{static_cast<uint32_t>(random()), static_cast<uint32_t>(random()), 0, 0};
    // Positions have 32 fraction bits. Dividing the way left after xStart by the full width keeps
    // the last position below source.width - 1, so column + 1 is still inside the source.
    steps.xStep = ((uint64_t(source.width - 1) << 32) - steps.xStart) / uint64_t(picture.width);
    steps.yStep = ((uint64_t(source.height - 1) << 32) - steps.yStart) / uint64_t(picture.height);
    BilinearRows32(picture.area(), source.source(), steps);
    BilinearRows8To32(colored.area(), indices.source(), palette.data(), steps);
    StretchBilinear8(grey.area(), indices.source(), steps);
    for (int32_t y = 0; y < picture.height; ++y) {
      for (int32_t x = 0; x < picture.width; ++x) {
        const uint64_t u = steps.xStart + x * steps.xStep, v = steps.yStart + y * steps.yStep;
        const int fx = u >> 24 & 255, fy = v >> 24 & 255;
        // Rounding goes down for falling values too: from 10 to 5 at 128 the step is floor(-640 /
        // 256) = -3, which gives 7, where truncation would give 8.
        const auto between = [](int a, int b, int f) { return a + floorDiv((b - a) * f, 256); };
        const auto value = [&](auto at) {
          const int32_t column = static_cast<int32_t>(u >> 32), row = static_cast<int32_t>(v >> 32);
          // The two rows are mixed across first and the results then mixed downwards. Each mix
          // rounds, so the other order could differ by one.
          return between(between(at(column, row), at(column + 1, row), fx),
                         between(at(column, row + 1), at(column + 1, row + 1), fx), fy);
        };
        Channels direct, byPalette;
        for (int i = 0; i < 4; ++i) {
          direct[i] = value([&](int32_t x, int32_t y) { return split(source.at(x, y))[i]; });
          byPalette[i] = value([&](int32_t x, int32_t y) { return split(palette[indices.at(x, y)])[i]; });
        }
        ASSERT_EQ(picture.at(x, y), join(direct));
        ASSERT_EQ(colored.at(x, y), join(byPalette));
        ASSERT_EQ(grey.at(x, y), value([&](int32_t x, int32_t y) { return indices.at(x, y); }));
      }
    }
  }
}

}  // namespace
}  // namespace vn
