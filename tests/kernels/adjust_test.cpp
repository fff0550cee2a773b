/*
 * Runs the kernels that change pixels in place on random parts of random pictures and compares the
 * result with a formula for a single pixel. A table pairs each 32-bit kernel with its formula, and
 * one loop applies both to copies of the same picture, so a new kernel needs just a new entry.
 * Whole pictures are compared, which also catches writes outside the part. Byte kernels and the
 * two functions that shade a colour are checked with fixed numbers after that.
 */
#include "display/kernels/adjust_rows.h"

#include <gtest/gtest.h>

#include <functional>

#include "channels.h"
#include "display/kernels/copy_rows.h"
#include "pictures.h"

namespace vn {
namespace {

int clamped(int value) { return std::clamp(value, 0, 255); }

TEST(Adjust, EveryPixelButTheKeyFollowsTheFormula) {
  struct Case {
    const char* name;
    // Kernels without a colour key ignore the argument, so with false the loop must not pick a
    // key: the formula would then skip pixels that the kernel changes.
    bool keyed;
    std::function<void(PixelArea, uint32_t key)> kernel;
    std::function<uint32_t(uint32_t)> formula;
  };
  const Case cases[] = {
      {"darken", false, [](auto area, auto) { DarkenRows32(area, 77); },
       [](uint32_t d) { return colors(0, d, [](int, int d, int) { return product(77, d); }); }},
      {"fill at an opacity", true, [](auto area, auto key) { FillColorRows32(area, 0x00C80A64, 90, key); },
       [](uint32_t d) {
         // 165 is 255 - 90, the share that stays. Both products are rounded on their own before
         // they are added, so a single rounding at the end could differ by one.
         return colors(0x00C80A64, d, [](int c, int d, int) { return product(165, d) + product(c, 90); });
       }},
      {"add", true, [](auto area, auto key) { AddColorRows32(area, 0x00C80A64, key); },
       [](uint32_t d) { return colors(0x00C80A64, d, [](int c, int d, int) { return clamped(d + c); }); }},
      {"subtract", true, [](auto area, auto key) { SubColorRows32(area, 0x00C80A64, key); },
       [](uint32_t d) { return colors(0x00C80A64, d, [](int c, int d, int) { return clamped(d - c); }); }},
      {"grey", true, [](auto area, auto key) { GreyRows32(area, key); },
       [](uint32_t d) {
         const Channels c = split(d);
         // Index 0 is blue and 2 is red. The weights add up to 256, so white stays 255.
         const int grey = (77 * c[2] + 150 * c[1] + 29 * c[0]) >> 8;
         return colors(0, d, [=](int, int, int) { return grey; });
       }},
      {"balance", true,
       [](auto area, auto key) {
         // Gains for red, green and blue come first, then the offsets in the same order.
         ColorBalanceRows32(area, {256, 0, 100, -255, 30, 17}, key);
       },
       [](uint32_t d) {
         return colors(0, d, [](int, int d, int i) {
           // Indexed from blue to red, the reverse of the call above. A gain of 128 would change
           // nothing: red with 256 is doubled and lowered by 255, so 200 gives 145 and 127 is
           // clamped to 0, while green is 30 whatever it was.
           const int gains[] = {100, 0, 256}, offsets[] = {17, 30, -255};
           return clamped((d * gains[i] >> 7) + offsets[i]);
         });
       }},
      {"invert the colour", true, [](auto area, auto key) { InvertRows32(area, 0, key); },
       [](uint32_t d) { return d ^ 0x00FFFFFF; }},
      {"invert all", true, [](auto area, auto key) { InvertRows32(area, 1, key); }, [](uint32_t d) { return ~d; }},
      {"invert the alpha", true, [](auto area, auto key) { InvertRows32(area, 9, key); },
       [](uint32_t d) { return d ^ 0xFF000000; }},
      {"alpha through a table", false, [](auto area, auto) { MapAlphaRows32(area, BlendProduct[50]); },
       [](uint32_t d) { return (d & 0xFFFFFF) | uint32_t{BlendProduct[50][d >> 24]} << 24; }},
      {"fill", false, [](auto area, auto) { FillRows32(area, 0x12345678); }, [](uint32_t) { return 0x12345678; }},
      {"fill the colour", false, [](auto area, auto) { FillRowsKeepAlpha32(area, 0x345678); },
       [](uint32_t d) { return (d & 0xFF000000) | 0x345678; }},
  };
  for (const Case& c : cases) {
    for (int round = 0; round < 30; ++round) {
      Picture<uint32_t> picture(1 + randomBelow(50), 1 + randomBelow(10));
      const Rect part = randomPart(picture.all());
      // Odd rounds take the key from the part's first pixel, so at least one pixel matches; a
      // random 32-bit key would hardly ever do so.
      const uint32_t key = c.keyed && round % 2 ? picture.at(part.left, part.top) : kNoColorKey;
      Picture<uint32_t> expected = picture;
      c.kernel(picture.area(part), key);
      for (int32_t y = part.top; y < part.bottom; ++y) {
        for (int32_t x = part.left; x < part.right; ++x) {
          uint32_t& d = expected.at(x, y);
          // The key is compared with the whole pixel, alpha included.
          if (key == kNoColorKey || d != key) d = c.formula(d);
        }
      }
      ASSERT_EQ(picture.pixels, expected.pixels) << c.name;
    }
  }
}

TEST(Adjust, BytesGoThroughATable) {
  Picture<uint8_t> picture(33, 3), expected = picture;
  // The part leaves a border on the left, the right and the top, which has to keep its bytes.
  MapRows8(picture.area({1, 1, 30, 3}), BlendProduct[99]);
  for (int32_t y = 1; y < 3; ++y) {
    for (int32_t x = 1; x < 30; ++x) expected.at(x, y) = BlendProduct[99][expected.at(x, y)];
  }
  EXPECT_EQ(picture.pixels, expected.pixels);
  FillRows8(picture.area({0, 0, 33, 1}), 7);
  EXPECT_EQ(picture.at(32, 0), 7);
  // The row below the filled one must be untouched, right from its first pixel.
  EXPECT_EQ(picture.at(0, 1), expected.at(0, 1));
}

TEST(Adjust, ShadesOfAColor) {
  EXPECT_EQ(ScaleColorBrightness(0x00804020, 0), 0x00804020u);
  EXPECT_EQ(ScaleColorBrightness(0x00804020, -1), 0x00402010u);
  // The numbers fit the smaller of two values: the channel doubled, or its distance to 255 halved.
  // 0x40 becomes 0x80, while 0x80 would overflow and becomes 255 - 127 / 2, cut to 191 or 0xBF.
  EXPECT_EQ(ScaleColorBrightness(0x00804020, 1), 0x00BF8040u);
  EXPECT_EQ(ScaleColorBrightness(0x00C8C8C8, 2), 0x00F1F1EFu);  // blue rounds before it multiplies
  // INT32_MIN has no positive counterpart in 32 bits, so simply negating it would overflow.
  EXPECT_EQ(ScaleColorBrightness(0x00804020, INT32_MIN), 0u);
  EXPECT_EQ(ScaleColorBrightness(0x00FF0000, INT32_MAX), 0x00FF0000u);
  // Green and blue are tripled; red would be 384 and gets 255 - 127 / 3, cut to 212 or 0xD4.
  EXPECT_EQ(ScaleColorByFactor(0x00804020, 3), 0x00D4C060u);
  EXPECT_EQ(ScaleColorByFactor(0x00804020, -2), 0x00402010u);
  // A factor of 1 gives black and not the same colour.
  EXPECT_EQ(ScaleColorByFactor(0x00804020, 1), 0u);
  EXPECT_EQ(ScaleColorByFactor(0x00804020, INT32_MIN), 0u);
}

}  // namespace
}  // namespace vn
