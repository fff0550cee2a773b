/*
 * Checks the operations that work on one picture in place: fills, gray and gamma, alpha
 * conversions, flips and box blur. Most tests pass an operation and a per-pixel formula to
 * expectPixels(), which runs the operation under a clip rectangle and compares the result with the
 * formula applied to an untouched copy. Whole-picture conversions, flips and blurs have their own
 * loops, because they ignore the clip, move pixels or read neighbours. The remaining tests fix
 * what is reported when there is nothing to do or the request is refused.
 */
#include <cmath>

#include "pixelops/picture.h"
#include "pixelops/reference.h"

namespace vn {
namespace {

using reference::mix;
using reference::pixelOf;

// Runs an operation on a picture with a clip rectangle and compares every pixel of the area with expected(old pixel).
template <class Operation, class Expected>
void expectPixels(Operation operation, Expected expected) {
  const Picture before(40, 30);
  // The area leaves the picture on the left and at the bottom, so clipping has work on those
  // sides: {-5, 9, 20, 99} cut by the clip is {3, 9, 20, 27}.
  const Rect clip{3, 2, 36, 27}, area{-5, 9, 20, 99};
  Picture after = before;
  after.SetClipRect(&clip);
  const auto drawn = operation(after, &area);
  EXPECT_TRUE(drawn.result);
  EXPECT_EQ(drawn.changed, (Rect{3, 9, 20, 27}));
  expectUntouchedOutside(before, after, drawn.changed);
  for (int32_t y = 9; y < 27; ++y) {
    for (int32_t x = 3; x < 20; ++x) {
      const uint32_t pixel = expected(before.at(x, y));
      ASSERT_EQ(after.at(x, y), pixel) << std::hex << before.at(x, y);
    }
  }
  // Starts at column 36, the first one right of the clip, since right edges are exclusive. Nothing
  // remains to be drawn, and that counts as failure here.
  const Rect beside{36, 0, 40, 30};
  EXPECT_FALSE(operation(after, &beside).result);
  // A null area stands for the whole clip. This second run works on pixels already changed, so
  // only the rectangle is compared, and the operation must be one that has something to do.
  EXPECT_EQ(operation(after, nullptr).changed, clip);
}

TEST(Fill, MeetsTheFormulas) {
  // The alpha byte is zero, so the tests below can add 0xFF000000 with a plain or.
  constexpr uint32_t color = 0x0080FF03;
  const auto alphaOf = [](uint32_t p) { return int(p >> 24); };
  expectPixels([](auto& b, auto r) { return library().FillRect(b, 0x12345678, r); },
               [](uint32_t) { return 0x12345678u; });
  expectPixels([](auto& b, auto r) { return library().FillMaskRect(b, 200, r); },
               [](uint32_t p) { return (p & 0xFFFFFF) | 200u << 24; });
  for (const int o : {1, 128, 254, 255}) {
    expectPixels([=](auto& b, auto r) { return library().FillColorRect(b, color, o, r); },
                 [=](uint32_t p) {
                   // Full opacity needs its own case: 255 * 255 >> 8 is 254, so the general
                   // formula would darken the colour.
                   return pixelOf(color, p, alphaOf(p),
                                  [=](int s, int d) { return o == 255 ? s : (s * o + d * (255 - o)) >> 8; });
                 });
    expectPixels([=](auto& b, auto r) { return library().FillColorOnAlphaRect(b, color, o, r, false); },
                 [=](uint32_t p) { return o == 255 ? color | 0xFF000000 : reference::composite(color, p, o); });
    expectPixels([=](auto& b, auto r) { return library().FillColorOnAlphaRect(b, color, o, r, true); },
                 [=](uint32_t p) {
                   if (o == 255) return color | 0xFF000000;
                   // The target's alpha moves towards 255 by the same share as its colours move
                   // towards the fill.
                   return pixelOf(color, p, mix(alphaOf(p), 255, o), [=](int s, int d) { return mix(d, s, o); });
                 });
    // The shift divides by 256, not 255, so even opacity 1 takes two steps from an opaque pixel:
    // 255 * 254 >> 8 = 253.
    expectPixels([=](auto& b, auto r) { return library().LowerAlphaRect(b, o, r); },
                 [=](uint32_t p) { return (p & 0xFFFFFF) | uint32_t(alphaOf(p) * (255 - o) >> 8) << 24; });
  }
}

TEST(Fill, NoOpacityMeansNothingToDo) {
  Picture picture(8, 8);
  const auto before = picture.bytes();
  const Rect none{3, 3, 3, 3};
  // The area is empty as well, which fails in expectPixels(). With opacity 0 the call succeeds all
  // the same and reports an empty change.
  for (const auto& drawn : {library().FillColorRect(picture, 5, 0, &none), library().LowerAlphaRect(picture, 0, &none),
                            library().FillColorOnAlphaRect(picture, 5, 0, &none, true)}) {
    EXPECT_TRUE(drawn.result);
    EXPECT_EQ(drawn.changed, Rect{});
  }
  EXPECT_EQ(picture.bytes(), before);
}

TEST(Fill, EightBitPicturesHaveTheirOwn) {
  Picture picture(11, 5, 8);
  const Rect area{2, 1, 9, 4};
  EXPECT_EQ(library().FillRect8(picture, 77, &area).changed, area);
  // Column 8 and row 3 are the last ones inside the area, as its right and bottom edges are
  // exclusive.
  EXPECT_EQ(picture.at8(8, 3), 77);
  EXPECT_FALSE(library().FillRect(picture, 77, &area).result) << "32-bit pixels do not fit";
}

TEST(Change, GrayAndGammaMeetTheFormulas) {
  expectPixels([](auto& b, auto r) { return library().GrayScaleRect(b, r); },
               [](uint32_t p) {
                 // The weights add up to 256, so white stays white: 255 * 256 >> 8 = 255.
                 const int gray = (19 * (p & 255) + 183 * (p >> 8 & 255) + 54 * (p >> 16 & 255)) >> 8;
                 return pixelOf(p, p, p >> 24, [=](int, int) { return gray; });
               });
  // The last channel falls from 200 to -100, which makes the clamp at zero matter.
  const GammaData data{{1.7f, 10, 240}, {0.6f, 0, 255}, {1, 200, -100}};
  const auto mapped = [=](uint32_t p) {
    const auto channel = [](const GammaChannel& c, int value) {
      // Adding 0.5 before the cast rounds to the nearest value. With gamma 1, floor 200 and
      // ceiling -100, value 128 gives 49.4 and then 49.
      return std::clamp(int(c.floor + (c.ceiling - c.floor) * std::pow(value / 255.0, 1.0 / c.gamma) + 0.5), 0, 255);
    };
    return (p & 0xFF000000) | channel(data.red, p >> 16 & 255) << 16 | channel(data.green, p >> 8 & 255) << 8 |
           channel(data.blue, p & 255);
  };
  // Pixels with alpha 0 keep their colour unchanged.
  expectPixels([=](auto& b, auto r) { return library().AdjustGammaRect(b, data, r); },
               [=](uint32_t p) { return p >> 24 ? mapped(p) : p; });
  expectPixels([=](auto& b, auto r) { return library().AdjustGammaAddAlphaRect(b, data, r); },
               [=](uint32_t p) {
                 const int a = p >> 24;
                 if (p == 0) return p;
                 // The colours are divided by alpha, mapped, and multiplied by alpha again,
                 // because the curve is meant for the full colour. A pixel with alpha 0 but some
                 // colour ends as 0.
                 p = mapped(pixelOf(p, p, a, [=](int c, int) { return a ? std::min(255, c * 255 / a) : 0; }));
                 return pixelOf(p, p, a, [=](int c, int) { return c * (a + (a >> 7)) >> 8; });
               });
}

TEST(Change, GammaThatChangesNothingOrCannotBeComputed) {
  Picture picture(8, 8);
  const auto before = picture.bytes();
  EXPECT_EQ(library().AdjustGammaRect(picture, {}, nullptr).changed, Rect{});
  EXPECT_EQ(picture.bytes(), before);
  // Gamma 0 makes the exponent infinite, the limits lie further apart than an int can hold, and
  // NaN compares with nothing. The call only has to succeed; no pixel values are prescribed.
  const GammaChannel odd{0, INT32_MIN, INT32_MAX}, none{std::nanf(""), 0, 255};
  EXPECT_TRUE(library().AdjustGammaRect(picture, {odd, none, odd}, nullptr).result);
}

TEST(Change, WholePicturesChangeTheirAlpha) {
  // Deliberately tiny: these conversions take no area and must reach the whole picture in spite of
  // the clip.
  const Rect clip{1, 1, 2, 2};
  const auto expectAll = [&](auto operation, auto expected) {
    const Picture before(64, 64);
    Picture after = before;
    after.SetClipRect(&clip);
    const Drawn<bool> drawn = operation(after);
    EXPECT_TRUE(drawn.result);
    EXPECT_EQ(drawn.changed, after.GetFullRect());
    // The index runs on past the first row, which works because rows follow each other without
    // gaps.
    for (int32_t i = 0; i < 64 * 64; ++i) {
      const uint32_t pixel = expected(before.at(i, 0), int(before.at(i, 0) >> 24));
      ASSERT_EQ(after.at(i, 0), pixel) << std::hex << before.at(i, 0);
    }
  };
  // a + (a >> 7) stretches 0..255 to 0..256, so alpha 255 multiplies by 256 and leaves the colour
  // exactly as it was.
  expectAll([](auto& b) { return library().ConvertAlphaToAddAlpha(b); },
            [](uint32_t p, int a) { return pixelOf(p, p, a, [=](int c, int) { return c * (a + (a >> 7)) >> 8; }); });
  expectAll([](auto& b) { return library().ConvertAddAlphaToAlpha(b); },
            [](uint32_t p, int a) {
              // The colour is capped because it may exceed its alpha, and alpha 0 gives black
              // instead of a division by zero.
              return pixelOf(p, p, a, [=](int c, int) { return a ? std::min(255, c * 255 / a) : 0; });
            });
  expectAll([](auto& b) { return library().MatteOverColor(b, 0x40FF80); },
            [](uint32_t p, int a) { return pixelOf(p, 0x40FF80, 255, [=](int s, int d) { return mix(d, s, a); }); });
  Picture picture(4, 4);
  // The key is compared without the alpha byte. A match gets alpha 0 and any other pixel 255,
  // whatever alpha it had; the colours stay.
  picture.at(1, 1) = 0x33FF00FF;
  picture.at(2, 1) = 0x33FF00FE;
  library().MakeAlphaFromKey(picture, 0xFF00FF);
  EXPECT_EQ(picture.at(1, 1), 0x00FF00FFu);
  EXPECT_EQ(picture.at(2, 1), 0xFFFF00FEu);
}

TEST(Flip, MirrorsAnAreaOfEitherDepth) {
  const Rect area{2, 1, 9, 6};
  // Each of these leaves the 11 by 8 picture on one side. Flips refuse such areas instead of
  // clipping them, while an inverted area inside the picture succeeds and does nothing.
  const Rect bad[] = {{-1, 0, 5, 5}, {0, 0, 5, 9}, {0, -1, 5, 5}, {0, 0, 12, 5}};
  const Rect inverted{5, 5, 2, 1};
  for (const int bits : {8, 32}) {
    const Picture before(11, 8, bits);
    // Compares one byte per pixel, the first one when pixels have 32 bits.
    const auto byteAt = [&](const Picture& p, int x, int y) { return p.bytes()[(y * 11 + x) * bits / 8]; };
    const auto vertical = bits == 8 ? library().FlipVertical8 : library().FlipVertical;
    const auto horizontal = bits == 8 ? library().FlipHorizontal8 : library().FlipHorizontal;
    Picture flipped = before, mirrored = before;
    EXPECT_EQ(vertical(flipped, &area).changed, area);
    EXPECT_EQ(horizontal(mirrored, &area).changed, area);
    for (int y = 0; y < 8; ++y) {
      for (int x = 0; x < 11; ++x) {
        const bool inside = area.contains(Point{x, y});
        // Rows 1 to 5 swap around their middle, so y comes from 1 + 5 - y; columns 2 to 8 likewise
        // give 10 - x.
        EXPECT_EQ(byteAt(flipped, x, y), byteAt(before, x, inside ? 6 - y : y));
        EXPECT_EQ(byteAt(mirrored, x, y), byteAt(before, inside ? 10 - x : x, y));
      }
    }
    for (const auto flip : {vertical, horizontal}) {
      Picture picture = before;
      for (const Rect& rect : bad) EXPECT_FALSE(flip(picture, &rect).result);
      EXPECT_TRUE(flip(picture, &inverted).result);
      EXPECT_EQ(picture.bytes(), before.bytes());
    }
  }
}

TEST(Blur, IsTheMeanOfTheBoxCutByTheBitmap) {
  struct Case {
    int32_t x, y;
    Rect area;
  };
  // Negative extents count by their size, and extents beyond the picture take in all of it along
  // that axis.
  const Case cases[] = {{1, 0, {0, 0, 50, 40}},    {-2, 3, {5, 4, 33, 30}}, {7, 8, {0, 0, 50, 40}},
                        {0, 60, {3, 0, 9, 40}},    {80, 1, {0, 7, 50, 9}},  {24, 24, {10, 10, 45, 39}},
                        {100, 100, {0, 0, 50, 40}}};
  for (const Case& c : cases) {
    for (const bool weighted : {false, true}) {
      const Picture before(50, 40);
      Picture after = before;
      const auto drawn = library().BoxBlurRect(after, c.x, c.y, &c.area, weighted);
      ASSERT_EQ(drawn.changed, c.area);
      expectUntouchedOutside(before, after, c.area);
      const int reachX = std::abs(c.x), reachY = std::abs(c.y);
      for (int32_t y = c.area.top; y < c.area.bottom; ++y) {
        for (int32_t x = c.area.left; x < c.area.right; ++x) {
          uint32_t sums[4] = {}, count = 0;
          // The box is cut by the bitmap, not by the area, so pixels beside the area still count.
          // At the corner with extents 1 and 0, only two pixels are averaged.
          for (int v = std::max(y - reachY, 0); v <= std::min(y + reachY, 39); ++v) {
            for (int u = std::max(x - reachX, 0); u <= std::min(x + reachX, 49); ++u, ++count) {
              const uint32_t p = before.at(u, v), a = p >> 24;
              for (int i = 0; i < 3; ++i)
                sums[i] += weighted ? (p >> 8 * i & 255) * (a + (a >> 7)) >> 8 : p >> 8 * i & 255;
              sums[3] += a;
            }
          }
          uint32_t expected = 0;
          const uint32_t alpha = (sums[3] + count / 2) / count;
          for (int i = 0; i < 4; ++i) {
            // Half the count is added so that the division rounds to the nearest value.
            uint32_t value = (sums[i] + count / 2) / count;
            if (weighted && i < 3) value = alpha ? std::min(255u, value * 255 / alpha) : 0;
            expected |= value << 8 * i;
          }
          ASSERT_EQ(after.at(x, y), expected) << x << ", " << y << " blurred by " << c.x << ", " << c.y;
        }
      }
    }
  }
}

TEST(Blur, KeepsUniformPicturesAndRefusesGiantBoxes) {
  Picture picture(600, 300);
  for (const int32_t extent : {1, 7, 120, 2000}) {
    picture.fill([](int32_t, int32_t) { return 0xFFFFFFFF; });
    EXPECT_TRUE(library().BoxBlurRect(picture, extent, 0, nullptr, false).result);
    EXPECT_TRUE(library().BoxBlurRect(picture, extent, extent, nullptr, true).result);
    EXPECT_EQ(picture.at(0, 0), 0xFFFFFFFF);
    EXPECT_EQ(picture.at(300, 150), 0xFFFFFFFF);
  }
  EXPECT_EQ(library().BoxBlurRect(picture, 0, 0, nullptr, false).changed, Rect{});
  // A box of 6001 by 6001 holds about 36 million pixels, and that many values of 255 no longer fit
  // a 32-bit sum. The 4001 by 4001 box above, about 16 million, still does.
  EXPECT_FALSE(library().BoxBlurRect(picture, 3000, 3000, nullptr, false).result);
  // INT32_MIN has no positive counterpart in 32 bits, so its size cannot simply be taken.
  EXPECT_FALSE(library().BoxBlurRect(picture, INT32_MIN, INT32_MIN, nullptr, false).result);
  EXPECT_TRUE(library().BoxBlurRect(picture, 0, 8000000, nullptr, false).result) << "no more memory than the area has";
}

}  // namespace
}  // namespace vn
