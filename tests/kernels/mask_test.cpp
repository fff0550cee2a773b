/*
 * Compares the kernels that paint a colour through an 8-bit mask with formulas written per pixel.
 * The first test gives each kernel a random part of a picture and a mask that starts at the part's
 * corner, and multiplies the mask by a fixed opacity. The second places whole masks at positions
 * that may lie partly or fully outside and also checks the returned visibility. Both work out the
 * expected picture in a copy and compare whole buffers, so pixels outside the painted place must
 * stay unchanged.
 */
#include "display/kernels/mask_rows.h"

#include <gtest/gtest.h>

#include <functional>

#include "channels.h"
#include "pictures.h"

namespace vn {
namespace {

// The top byte has to be 0, since the hard mask below joins this colour with the old alpha by a
// plain OR.
constexpr uint32_t Color = 0x00C80A64;
constexpr int Opacity = 200;

// The colour moves by its share in the result, and the alpha is combined separately. Over an
// opaque pixel a = 100 gives a share of 100 and alpha 255. Over a fully transparent one the share
// is 255, so the colour is taken over completely even for a = 0, while the alpha becomes a.
uint32_t composite(uint32_t color, int a, uint32_t d) {
  const int factor = shareOver(d >> 24, a);
  return (colors(color, d, [=](int c, int d, int) { return lerp(c, d, factor); }) & 0xFFFFFF) |
         uint32_t(alphaOver(d >> 24, a)) << 24;
}

TEST(Mask, PaintsByTheFormula) {
  struct Case {
    const char* name;
    std::function<void(PixelArea, PixelSource, const uint32_t* colors)> kernel;
    std::function<uint32_t(int a, uint32_t d, uint32_t byColumn, uint32_t byRow)> formula;
  };
  const auto moved = [](uint32_t color, int a, uint32_t d) {
    return colors(color, d, [=](int c, int d, int) { return lerp(c, d, a); });
  };
  const Case cases[] = {
      {"lerp", [](auto to, auto mask, auto) { MaskColorLerpRows32(to, mask, Color, Opacity); },
       [=](int a, uint32_t d, uint32_t, uint32_t) { return moved(Color, a, d); }},
      {"add", [](auto to, auto mask, auto) { MaskColorAddRows32(to, mask, Color, Opacity); },
       [](int a, uint32_t d, uint32_t, uint32_t) {
         // Sums stop at 255 and, in the next case, differences stop at 0, so no channel wraps
         // round.
         return colors(Color, d, [=](int c, int d, int) { return std::min(255, d + scaled(c, a)); });
       }},
      {"subtract", [](auto to, auto mask, auto) { MaskColorSubRows32(to, mask, Color, Opacity); },
       [](int a, uint32_t d, uint32_t, uint32_t) {
         return colors(Color, d, [=](int c, int d, int) { return std::max(0, d - scaled(c, a)); });
       }},
      {"over", [](auto to, auto mask, auto) { MaskColorCompositeRows32(to, mask, Color, Opacity); },
       [](int a, uint32_t d, uint32_t, uint32_t) { return composite(Color, a, d); }},
      {"by column", [](auto to, auto mask, auto colors) { BlendCoverageByColumn(to, mask, colors, Opacity); },
       [=](int a, uint32_t d, uint32_t column, uint32_t) { return moved(column, a, d); }},
      {"by row", [](auto to, auto mask, auto colors) { BlendCoverageByRow(to, mask, colors, Opacity); },
       [=](int a, uint32_t d, uint32_t, uint32_t row) { return moved(row, a, d); }},
      {"by column over", [](auto to, auto mask, auto colors) { BlendCoverageByColumnOver(to, mask, colors, Opacity); },
       [](int a, uint32_t d, uint32_t column, uint32_t) { return composite(column, a, d); }},
      {"by row over", [](auto to, auto mask, auto colors) { BlendCoverageByRowOver(to, mask, colors, Opacity); },
       [](int a, uint32_t d, uint32_t, uint32_t row) { return composite(row, a, d); }},
  };
  for (const Case& c : cases) {
    for (int round = 0; round < 30; ++round) {
      Picture<uint32_t> picture(1 + randomBelow(50), 1 + randomBelow(10));
      const Rect part = randomPart(picture.all());
      Picture<uint8_t> mask(picture.width, picture.height);
      // One row of 50 colours serves both uses: by column for parts up to 50 wide, by row for up
      // to 10 rows.
      Picture<uint32_t> gradient(50, 1), expected = picture;
      c.kernel(picture.area(part), mask.source(), gradient.pixels.data());
      for (int32_t y = 0; y < part.height(); ++y) {
        for (int32_t x = 0; x < part.width(); ++x) {
          // d is a reference into the expected picture: the formula gets the old pixel and the
          // result replaces it.
          uint32_t& d = expected.at(part.left + x, part.top + y);
          // Mask and gradient are counted from the part's corner, not from that of the picture.
          d = c.formula(product(Opacity, mask.at(x, y)), d, gradient.at(x, 0), gradient.at(y, 0));
        }
      }
      ASSERT_EQ(picture.pixels, expected.pixels) << c.name;
    }
  }
}

// Whole masks anywhere around and on a picture, also at places that only a faulty script gives.
TEST(Mask, WholeMasksAreClipped) {
  for (int round = 0; round < 400; ++round) {
    Picture<uint32_t> picture(1 + randomBelow(12), 1 + randomBelow(12));
    Picture<uint8_t> mask(1 + randomBelow(12), 1 + randomBelow(12));
    Point place{randomBelow(40) - 20, randomBelow(40) - 20};
    // Each twentieth round puts the mask at one end of the int32_t range, by turns the lowest and
    // the highest.
    if (round % 20 == 0) place.x = round % 40 ? INT32_MAX : INT32_MIN;
    Picture<uint32_t> hard = picture, fast = picture, plain = picture;
    bool visible = false;
    Picture<uint32_t> expected[] = {picture, picture, picture};
    for (int32_t y = 0; y < mask.height; ++y) {
      for (int32_t x = 0; x < mask.width; ++x) {
        // The sum is taken in 64 bits, because INT32_MAX + x would overflow.
        const int64_t left = int64_t{place.x} + x, top = int64_t{place.y} + y;
        if (left < 0 || left >= picture.width || top < 0 || top >= picture.height) continue;
        // A mask counts as visible as soon as one of its pixels lies on the picture, even if the
        // mask is 0 there.
        visible = true;
        const int m = mask.at(x, y);
        const uint32_t d = picture.at(left, top);
        // The hard mask knows no levels: any value but 0 paints the full colour.
        if (m) expected[0].at(left, top) = Color | (d & 0xFF000000);
        expected[1].at(left, top) = colors(Color, d, [=](int c, int d, int) { return lerp(c, d, m); });
        // The slow form adds two separate products, which may round differently from the single
        // step of the fast form above.
        expected[2].at(left, top) =
            colors(Color, d, [=](int c, int d, int) { return product(c, m) + product(d, 255 - m); });
      }
    }
    const Size size{mask.width, mask.height};
    ASSERT_EQ(DrawMaskColor32(hard.area(), place, mask.source(), size, Color), visible);
    ASSERT_EQ(DrawMaskBlend32(fast.area(), place, mask.source(), size, Color, true), visible);
    ASSERT_EQ(DrawMaskBlend32(plain.area(), place, mask.source(), size, Color, false), visible);
    ASSERT_EQ(hard.pixels, expected[0].pixels);
    ASSERT_EQ(fast.pixels, expected[1].pixels);
    ASSERT_EQ(plain.pixels, expected[2].pixels);
  }
}

}  // namespace
}  // namespace vn
