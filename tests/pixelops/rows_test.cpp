/*
 * Checks single row functions, fetched from the library's table by slot number and function type.
 * Stretched and turned rows are compared with a plain row that draws pixels sampled beforehand, so
 * the blending itself is not judged here. The other rows are compared with the reference formulas
 * or with pixels written out by hand.
 */
#include "pixelops/picture.h"
#include "pixelops/reference.h"

namespace vn {
namespace {

const RowOperations& rows() { return library().rows; }

TEST(Rows, FadeTwoRowsAtOneOpacity) {
  const uint32_t first[] = {0xFF102030, 0x00FF00FF}, second[] = {0x80FF2000, 0x12345678};
  uint32_t to[2];
  rows().get<row::Fade>(kBlendTwoRowsConst)(to, first, second, 2, 100);
  for (int i = 0; i < 2; ++i) {
    // The row must write an alpha of 0 whatever both sources hold, and take the opacity as a
    // weight out of 256: red of the first pixel goes from 16 to 255 at 100, which is 109.
    EXPECT_EQ(to[i],
              reference::pixelOf(second[i], first[i], 0, [](int s, int d) { return reference::mix(d, s, 100); }));
  }
}

// Stretched and turned rows draw with the plain row of the same rule; 0 stands for the whole copy.
TEST(Rows, StretchedAndTurnedOnesUseTheirPlainRule) {
  // One drawing rule in three forms. The smooth ones mix neighbouring pixels, the others take the
  // pixel to the left of the position.
  struct Slots {
    int stretched, turned, plain;
    bool smooth = false;
  };
  const Slots all[] = {
      {44, 60, 27}, {45, 61, 28}, {46, 62, 29},       {47, 63, 30},        {48, 64, 31},
      {49, 65, 32}, {50, 66, 33}, {51, 67, 34},       {52, 68, 36},        {53, 69, 36, true},
      {54, 70, 37}, {55, 71, 38}, {56, 72, 38, true}, {57, 73, 39},        {58, 74, 40},
      {59, 75, 41}, {81, 87, 76}, {82, 88, 77},       {83, 89, 77, true},  {84, 90, 78},
      {85, 91, 79}, {86, 92, 80}, {137, 143, 0},      {138, 144, 0, true}, {142, 145, 148},
  };
  constexpr int32_t count = 300;
  // Positions have 16 fractional bits: the start is pixel 3 and each step is half a pixel. The
  // last sample, 299, lies at 152.5 and reads pixels 152 and 153, well inside the 200.
  constexpr int64_t x = 3 << 16, step = 1 << 15;  // every second sample lies between two pixels
  Picture source(200, 2);
  for (const Slots& slots : all) {
    const Picture before(count, 1);
    Picture expected = before, stretched = before, turned = before;
    Picture sampled(count, 1);
    for (int32_t i = 0; i < count; ++i) {
      const uint32_t left = source.at(3 + i / 2, 0), right = source.at(4 + i / 2, 0);
      sampled.at(i, 0) = left;
      if (slots.smooth && i % 2) {
        // Odd samples lie half-way, so all four channels are mixed at 128 of 256.
        sampled.at(i, 0) = reference::pixelOf(right, left, reference::mix(left >> 24, right >> 24, 128),
                                              [](int s, int d) { return reference::mix(d, s, 128); });
      }
    }
    if (slots.plain) {
      rows().get<row::Plain>(slots.plain)(&expected.at(0, 0), &sampled.at(0, 0), count, 90);
    } else {
      // Whole copies ignore the opacity of 90 that is passed below, so the samples themselves are
      // expected.
      expected = sampled;
    }
    const uint32_t *upper = &source.at(0, 0), *lower = &source.at(0, 1);
    const int32_t pitch = source.GetPitch();
    if (slots.smooth) {
      // The 0 after the two rows is the weight of the lower one. That row holds other random
      // pixels, so any share of it would show.
      rows().get<row::SmoothStretch>(slots.stretched)(&stretched.at(0, 0), count, upper, lower, 0, x, step, 90);
    } else {
      rows().get<row::Stretch>(slots.stretched)(&stretched.at(0, 0), count, upper, x, step, 90);
    }
    rows().get<row::Transform>(slots.turned)(&turned.at(0, 0), count, upper, x, 0, step, 0, pitch, 90);
    EXPECT_EQ(stretched.bytes(), expected.bytes()) << slots.stretched;
    // Half-way between two pixels the turned rows weigh with 129 / 256.
    for (int32_t i = 0; i < count; ++i) {
      EXPECT_LE(difference(turned.at(i, 0), expected.at(i, 0)), slots.smooth ? 2 : 0) << slots.turned;
    }
  }
}

TEST(Rows, HelpersOfPlainPictures) {
  const uint32_t from[] = {0x10204060, 0x30406080, 0x50505050};
  const uint32_t twice[] = {0x10204060, 0x20305070, 0x30406080, 0x40485868, 0x50505050, 0x50505050};
  uint32_t to[6];
  // Even pixels are copies, odd ones the average of their neighbours. The last has no right
  // neighbour and repeats the final pixel.
  rows().get<row::Double>(139)(to, 6, from);
  EXPECT_TRUE(std::equal(to, to + 6, twice));
  std::copy_n(from, 3, to);
  // Source and target are the same buffer, so the row must not overwrite pixels that it has yet to
  // read.
  rows().get<row::Double>(140)(to, 6, to);
  EXPECT_TRUE(std::equal(to, to + 6, twice)) << "where it lies";
  rows().get<row::Average>(141)(to, 1, from, from + 1);
  EXPECT_EQ(to[0], twice[1]);
  const uint8_t mask[] = {0xAB};
  // Only the alpha is replaced. The colour is still the average that the row above left in to[0].
  rows().get<row::BindMask>(149)(to, mask, 1);
  EXPECT_EQ(to[0], 0xAB305070u);
}

}  // namespace
}  // namespace vn
