/*
 * Checks drawing one picture onto another, unscaled and stretched. expectBlend() compares one
 * result with expectedPixel() for the same source, target, opacity and hold, so the tests differ
 * mainly in how they choose the source pixel. For stretching, smoothPosition() and smoothPixel()
 * work out that pixel in fixed point, and the weighted filters are summed again in doubles. Other
 * tests cover clipping, overlapping copies, separate planes and the result codes.
 */
#include "pixelops/picture.h"
#include "pixelops/reference.h"

namespace vn {
namespace {

// The methods the stretching tests draw with. kAdd is not among them: stretching with it succeeds
// but draws nothing.
constexpr BlendMethod kStretched[] = {BlendMethod::kCopy,
                                      BlendMethod::kCopyOntoAlpha,
                                      BlendMethod::kAlpha,
                                      BlendMethod::kAlphaOntoAlpha,
                                      BlendMethod::kAddAlpha,
                                      BlendMethod::kAddAlphaOntoAddAlpha,
                                      BlendMethod::kAlphaOntoAddAlpha,
                                      BlendMethod::kCopyOntoAddAlpha};

// Allows the tolerance that the reference gives for this case. A failed assertion leaves only this
// function, so loops that should stop at the first bad pixel ask HasFatalFailure() after the call.
void expectBlend(BlendMethod method, uint32_t s, uint32_t d, int opacity, bool hold, uint32_t result) {
  const Expected expected = expectedPixel(method, s, d, opacity, hold);
  ASSERT_LE(difference(result, expected.pixel), expected.tolerance)
      << std::hex << "source " << s << " onto " << d << " gives " << result << ", not " << expected.pixel << std::dec
      << ": method " << int(method) << ", opacity " << opacity << ", hold " << hold;
}

TEST(Blend, EveryMethodAtEveryOpacityMeetsItsFormula) {
  Picture source(151, 4);
  // Methods are walked by number, so this range has to follow the enumeration when it changes.
  for (int method = 0; method < 34; ++method) {
    for (int opacity = 0; opacity < 256; ++opacity) {
      for (const bool hold : {false, true}) {
        const Picture before(151, 4);
        Picture after = before;
        const auto drawn = library().BltRect(after, source, 0, 0, nullptr, BlendMethod(method), opacity, hold);
        ASSERT_EQ(drawn.result, 0);
        // The index passes over row ends, so one loop covers all 604 pixels.
        for (int32_t i = 0; i < 151 * 4; ++i) {
          expectBlend(BlendMethod(method), source.at(i, 0), before.at(i, 0), opacity, hold, after.at(i, 0));
          if (HasFatalFailure()) return;
        }
      }
    }
  }
}

// All pairs of channel values and alphas, where the formula fixes the result.
TEST(Blend, AlphaRulesAreExactForAllAlphas) {
  Picture source(256, 256), before(256, 256);
  for (const uint32_t opacity : {255, 200, 1}) {
    // Source alpha is the column and target alpha the row, so each of the 65536 pairs occurs once.
    // Green is 255 onto 0, which lays bare the weight of the source, and blue runs against a
    // target of 255.
    source.fill([](int32_t x, int32_t y) { return uint32_t(x) << 24 | (y * 255 + x) % 256 << 16 | 0xFF00 | y; });
    before.fill([](int32_t x, int32_t y) { return uint32_t(y) << 24 | (x * 7 + y) % 256 << 16 | 0xFF; });
    for (const BlendMethod method : kStretched) {
      Picture after = before;
      library().BltRect(after, source, 0, 0, nullptr, method, opacity, false);
      for (int32_t i = 0; i < 256 * 256; ++i) {
        expectBlend(method, source.at(i, 0), before.at(i, 0), opacity, false, after.at(i, 0));
        if (HasFatalFailure()) return;
      }
    }
  }
}

TEST(Blend, ClipsSourceAndDestinationAndSaysWhatChanged) {
  Picture source(20, 10);
  const Picture before(30, 15);
  struct Case {
    int32_t x, y;
    Rect part, changed;
  };
  // Cutting one side must shift the other. With x = -5, source columns 5 to 19 land on target
  // columns 0 to 14. In the second case the part begins at -3, so its first real column appears at
  // 4 + 3 = 7.
  const Case cases[] = {
      {-5, 2, {0, 0, 20, 10}, {0, 2, 15, 12}},     // cut on the left
      {4, 4, {-3, -2, 10, 5}, {7, 6, 17, 11}},     // begins before the source
      {25, 12, {5, 5, 40, 40}, {25, 12, 30, 15}},  // ends behind both
      {30, 0, {0, 0, 20, 10}, {}},                 // beside the destination
      {INT32_MAX, INT32_MIN, {0, 0, 20, 10}, {}},
      {5, 5, {10, 5, 3, 2}, {}},  // no source
  };
  for (const Case& c : cases) {
    for (const BlendMethod method : {BlendMethod::kCopy, BlendMethod::kAlpha}) {
      Picture after = before;
      const auto drawn = library().BltRect(after, source, c.x, c.y, &c.part, method, 255, false);
      EXPECT_EQ(drawn.changed, c.changed);
      // When nothing is drawn the code depends on the method: -2 for a plain copy, -1 for alpha
      // blending.
      EXPECT_EQ(drawn.result, !c.changed.empty() ? 0 : method == BlendMethod::kCopy ? -2 : -1);
      expectUntouchedOutside(before, after, drawn.changed);
      for (int32_t y = c.changed.top; y < c.changed.bottom; ++y) {
        for (int32_t x = c.changed.left; x < c.changed.right; ++x) {
          expectBlend(method, source.at(x - c.x + c.part.left, y - c.y + c.part.top), before.at(x, y), 255, false,
                      after.at(x, y));
        }
      }
    }
  }
}

TEST(Blend, DrawsAPictureOntoAnotherPartOfItself) {
  // The part begins at 3, 3, so these targets shift it by one pixel up, left, right and down, and
  // then further along both diagonals. Each overlap needs its own order of rows and pixels.
  for (const Point to : {Point{3, 2}, Point{2, 3}, Point{4, 3}, Point{3, 4}, Point{0, 0}, Point{9, 6}}) {
    for (const BlendMethod method : {BlendMethod::kCopy, BlendMethod::kAlpha}) {
      for (const bool hold : {false, true}) {
        const Picture before(50, 20);
        Picture after = before;
        const Rect part{3, 3, 45, 17};
        const auto drawn = library().BltRect(after, after, to.x, to.y, &part, method, 255, hold);
        for (int32_t y = drawn.changed.top; y < drawn.changed.bottom; ++y) {
          for (int32_t x = drawn.changed.left; x < drawn.changed.right; ++x) {
            // The source is taken from the picture as it was before. A pass in the wrong direction
            // would read pixels it had already written and smear them.
            expectBlend(method, before.at(x - to.x + 3, y - to.y + 3), before.at(x, y), 255, hold, after.at(x, y));
            if (HasFatalFailure()) return;
          }
        }
      }
    }
  }
}

TEST(Blend, CopiesOnePlaneOrBoth) {
  Picture source(9, 3);
  const Picture before(9, 3);
  for (const auto& [plane, mask] : {std::pair{Plane::kColor, 0x00FFFFFFu},
                                    {Plane::kAlpha, 0xFF000000u},
                                    {Plane::kAll, 0xFFFFFFFFu},
                                    {Plane(4), 0u}}) {
    Picture after = before;
    EXPECT_EQ(library().CopyRect(after, source, 0, 0, nullptr, plane).result, 0);
    for (int32_t i = 0; i < 27; ++i) {
      EXPECT_EQ(after.at(i, 0), (source.at(i, 0) & mask) | (before.at(i, 0) & ~mask));
    }
  }
}

TEST(Blend, RefusesPicturesOfAnotherDepth) {
  Picture color(16, 16), gray(16, 16, 8);
  const auto before = gray.bytes();
  // Both directions must fail, and the 8-bit target must keep its bytes.
  for (const BlendMethod method : {BlendMethod::kCopy, BlendMethod::kAlpha}) {
    EXPECT_LT(library().BltRect(gray, color, 0, 0, nullptr, method, 255, false).result, 0);
    EXPECT_LT(library().BltRect(color, gray, 0, 0, nullptr, method, 255, false).result, 0);
  }
  EXPECT_EQ(gray.bytes(), before);
}

// --- Stretched: the same rules over pixels that are found as written here.

struct Position {
  int64_t x, y;  // 16.16
};

// Of `length` pixels that show `extent` source pixels from `low` on.
int64_t smoothPosition(int64_t i, int64_t length, int64_t low, int64_t extent, bool mirrored) {
  const int64_t step = extent * 65536 / length;
  return low * 65536 + (extent * 65536 - step * (length - 1) - 65536) / 2 + (mirrored ? length - 1 - i : i) * step;
}

uint32_t smoothPixel(const Picture& source, const Rect& part, Position at) {
  // Neighbours outside the part repeat its border pixel, so nothing from the rest of the source
  // mixes in.
  const auto pixel = [&](int64_t x, int64_t y) {
    return source.at(std::clamp<int64_t>(x, part.left, part.right - 1),
                     std::clamp<int64_t>(y, part.top, part.bottom - 1));
  };
  // The shift rounds down for negative positions too: -0.25 becomes pixel -1 with fraction 192 of
  // 256.
  const int64_t x = at.x >> 16, y = at.y >> 16;
  uint32_t result = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    const auto channel = [&](int64_t x, int64_t y) { return int(pixel(x, y) >> shift & 255); };
    // Only the upper eight bits of the fraction serve as weight. Each mix yields a whole number,
    // so doing rows before columns is part of the expected result.
    const int upper = reference::mix(channel(x, y), channel(x + 1, y), at.x >> 8 & 255);
    const int lower = reference::mix(channel(x, y + 1), channel(x + 1, y + 1), at.x >> 8 & 255);
    result |= uint32_t(reference::mix(upper, lower, at.y >> 8 & 255)) << shift;
  }
  return result;
}

TEST(Stretch, EveryMethodDrawsTheRightSourcePixels) {
  Picture source(70, 40);
  const Rect part{3, 2, 68, 35};
  // A negative size mirrors along that axis.
  const Size sizes[] = {{130, 66}, {31, 20}, {65, 80}, {-130, 20}, {65, -33}, {-200, -99}};
  const Rect clip{5, 4, 140, 71};
  for (const Size& size : sizes) {
    for (const BlendMethod method : kStretched) {
      for (const int opacity : {255, 130}) {
        for (const bool hold : {false, true}) {
          for (const bool smooth : {false, true}) {
            const Picture before(150, 75);
            Picture after = before;
            after.SetClipRect(&clip);
            // A mirrored picture extends left or up from its anchor, so the anchor is then the
            // exclusive right or bottom edge: 140 with width -130 covers columns 10 to 139.
            const int32_t x0 = size.width < 0 ? 140 : 2, y0 = size.height < 0 ? 73 : 1;
            const auto drawn =
                library().StretchBltRect(after, source, &size, x0, y0, &part, method, smooth, opacity, hold);
            ASSERT_EQ(drawn.result, 0);
            const int width = std::abs(size.width), height = std::abs(size.height);
            const Rect placed = Rect::at(std::min(x0, x0 + size.width), std::min(y0, y0 + size.height), width, height);
            ASSERT_EQ(drawn.changed, placed.intersected(clip));
            expectUntouchedOutside(before, after, drawn.changed);
            // Smooth sampling takes effect only for these two methods, and only without hold.
            // Other combinations must fall back to nearest pixels even when it is requested.
            const bool samples = smooth && !hold && (method == BlendMethod::kCopy || method == BlendMethod::kAddAlpha);
            const auto position = [&](int i, int length, int low, int extent, bool mirrored) -> int64_t {
              if (samples) return smoothPosition(i, length, low, extent, mirrored);
              const int64_t step = extent * 65536 / length;
              // Mirrored sampling starts one 65536th before the end of the part; without the -1,
              // the first pixel would read column 68, just outside it.
              return mirrored ? (low + extent) * 65536 - 1 - i * step : low * 65536 + i * step;
            };
            for (int32_t y = drawn.changed.top; y < drawn.changed.bottom; ++y) {
              for (int32_t x = drawn.changed.left; x < drawn.changed.right; ++x) {
                const Position at{position(x - placed.left, width, part.left, 65, size.width < 0),
                                  position(y - placed.top, height, part.top, 33, size.height < 0)};
                const uint32_t s = samples ? smoothPixel(source, part, at) : source.at(at.x >> 16, at.y >> 16);
                expectBlend(method, s, before.at(x, y), opacity, hold, after.at(x, y));
                if (HasFatalFailure()) return;
              }
            }
          }
        }
      }
    }
  }
}

TEST(Stretch, SamplesPicturesOfAllSizesSmoothly) {
  const Picture source(1500, 40);
  const auto number = [](int low, int high) { return low + static_cast<int>(random() % (high - low + 1)); };
  for (int round = 0; round < 60; ++round) {
    // Odd rounds show at most 4 source columns, and every third round at most 2 rows, so that tiny
    // parts occur often enough.
    const Size shown{number(1, round % 2 ? 4 : 1500), number(1, round % 3 ? 40 : 2)},
        size{number(1, 2600), number(1, 60)};
    // Equal sizes need no scaling and are left out.
    if (shown == size) continue;
    const Rect part = Rect::at(number(0, 1500 - shown.width), number(0, 40 - shown.height), shown.width, shown.height);
    const bool mirrored = number(0, 1), flipped = number(0, 1);
    // The size carries the mirroring as its sign, and the anchor passed below moves to the
    // opposite edge to keep the picture inside the target.
    const Size drawn{mirrored ? -size.width : size.width, flipped ? -size.height : size.height};
    Picture after(size.width, size.height), from = source;
    library().StretchBltRect(after, from, &drawn, mirrored ? size.width : 0, flipped ? size.height : 0, &part,
                             BlendMethod::kCopy, kSampleBilinear, 255, false);
    for (int32_t y = 0; y < size.height; ++y) {
      for (int32_t x = 0; x < size.width; ++x) {
        const Position at{smoothPosition(x, size.width, part.left, shown.width, mirrored),
                          smoothPosition(y, size.height, part.top, shown.height, flipped)};
        ASSERT_EQ(after.at(x, y), smoothPixel(source, part, at)) << round << ": " << x << ", " << y;
      }
    }
  }
}

// Smooth sampling meets the source at (i + 1/2) * w / W - 1/2, mirrored or not.
TEST(Stretch, KeepsSmoothPicturesInPlace) {
  Picture source(100, 50), target(237, 119);
  source.fill([](int32_t x, int32_t y) { return uint32_t(2 * x + 20) << 16 | uint32_t(4 * y + 20) << 8; });
  for (const int32_t sign : {1, -1}) {
    const Size size{sign * 237, sign * 119};
    library().StretchBltRect(target, source, &size, sign < 0 ? 237 : 0, sign < 0 ? 119 : 0, nullptr, BlendMethod::kCopy,
                             kSampleBilinear, 255, false);
    // One index walks down the diagonal for both axes and stays clear of the ends, where the
    // clamped border would flatten the ramps.
    for (int32_t i = 3; i < 116; ++i) {
      // The mirrored target shows at 236 - i what the plain one shows at i, so both signs share
      // the same expected values.
      const int32_t x = sign < 0 ? 236 - i : i, y = sign < 0 ? 118 - i : i;
      EXPECT_NEAR(target.at(x, y) >> 16 & 255, 2 * ((i + 0.5) * 100 / 237 - 0.5) + 20, 1) << sign;
      EXPECT_NEAR(target.at(x, y) >> 8 & 255, 4 * ((i + 0.5) * 50 / 119 - 0.5) + 20, 1) << sign;
    }
  }
}

TEST(Stretch, SaysWhyNothingWasDrawn) {
  Picture source(20, 10), target(30, 30);
  const auto before = target.bytes();
  struct Case {
    Size size;
    int32_t x;
    Rect part;
    uint32_t mode;
    int result;
  };
  // -1 means that no pixel is left to draw: no size, an empty part, or a target beside the
  // picture, as with width -5 from x = 0. 2 means that the part leaves the source, and this wins
  // even when the part is also inverted.
  const Case cases[] = {
      {{0, 5}, 0, {0, 0, 20, 10}, 0, -1},  {{5, 5}, 0, {4, 0, 4, 10}, 0, -1}, {{5, 5}, 30, {0, 0, 20, 10}, 0, -1},
      {{-5, 5}, 0, {0, 0, 20, 10}, 0, -1}, {{5, 5}, 0, {0, 0, 21, 10}, 0, 2}, {{5, 5}, 0, {20, 10, -1, 0}, 1, 2},
      {{5, 5}, 0, {0, 5, 1000, 9}, 2, 2},
  };
  for (const Case& c : cases) {
    const auto drawn =
        library().StretchBltRect(target, source, &c.size, c.x, 0, &c.part, BlendMethod::kCopy, c.mode, 255, false);
    EXPECT_EQ(drawn.result, c.result);
    EXPECT_EQ(drawn.changed, Rect{});
  }
  const Size size{5, 5};
  const auto drawn = library().StretchBltRect(target, source, &size, 0, 0, nullptr, BlendMethod::kAdd, 0, 255, false);
  EXPECT_EQ(drawn.result, 0) << "a method that cannot be stretched";
  EXPECT_EQ(target.bytes(), before);
}

// A roll that is taller than 32767 pixels.
TEST(Stretch, ReachesTheEndOfTallPictures) {
  Picture source(2, 70000), target(4, 4);
  // The picture is doubled and moved up so that only its last four rows show. Row 3 is row 139999
  // of the enlargement and so source row 69999. In 16.16 such a position needs more than 32 bits.
  const Size size{4, 140000};
  const auto drawn =
      library().StretchBltRect(target, source, &size, 0, 4 - 140000, nullptr, BlendMethod::kCopy, 0, 255, false);
  EXPECT_EQ(drawn.changed, (Rect{0, 0, 4, 4}));
  EXPECT_EQ(target.at(0, 3), source.at(0, 69999));
  EXPECT_EQ(target.at(3, 0), source.at(1, 69998));
}

// --- The filter that looks at every source pixel, against the same sums in doubles.

TEST(Resample, MeetsTheWeightedSums) {
  // The linear filter is a tent that reaches one pixel; the quadratic one is a smooth bump that
  // reaches one and a half. Its two pieces meet at 0.5 with the value 0.5.
  const auto weight = [](int kind, double x) {
    x = std::fabs(x);
    if (kind == kSampleLinearFilter) return std::max(0.0, 1 - x);
    return x < 0.5 ? 0.75 - x * x : x < 1.5 ? (x - 1.5) * (x - 1.5) / 2 : 0;
  };
  Picture source(40, 23);
  const Rect part{2, 1, 39, 22};
  for (const uint32_t kind : {kSampleLinearFilter, kSampleQuadraticFilter}) {
    for (const Size size : {Size{90, 50}, Size{9, 4}, Size{37, 4}, Size{100, 21}, Size{1, 1}}) {
      Picture target(100, 50);
      const auto drawn =
          library().StretchBltRect(target, source, &size, 0, 0, &part, BlendMethod::kCopy, kind, 255, false);
      ASSERT_EQ(drawn.result, 0);
      ASSERT_EQ(drawn.changed, (Rect{0, 0, size.width, size.height}));
      // One channel along one axis.
      const auto filtered = [&](int i, int n, int length, auto sample) {
        // Shrinking widens the filter by the same factor so that every source pixel counts, while
        // enlarging leaves it at its own width. From 37 to 9 pixels the linear radius is 37 / 9,
        // about 4.1. Pixel i is centred on i / scale, with no shift by half a pixel.
        const double scale = double(length) / n, shrink = std::min(1.0, scale), centre = i / scale;
        const double radius = (kind == kSampleLinearFilter ? 1 : 1.5) / shrink;
        double sum = 0, weights = 0;
        for (int j = std::ceil(centre - radius); j <= std::floor(centre + radius); ++j) {
          const double w = weight(kind, (centre - j) * shrink);
          // Positions beyond the ends are reflected, differently on each side: -1 reads pixel 1,
          // but n reads n - 1. The clamp catches a very wide filter: shrinking 37 pixels to one,
          // the quadratic filter starts at -55, and 55 is cut to 36.
          sum += w * sample(std::clamp(j < 0 ? -j : j >= n ? 2 * n - j - 1 : j, 0, n - 1));
          weights += w;
        }
        // Dividing by the sum of the weights keeps even areas at their value, whatever weights the
        // filter happened to meet.
        return std::round(sum / weights);
      };
      for (int trial = 0; trial < 400; ++trial) {
        const int x = randomBelow(size.width), y = randomBelow(size.height), shift = 8 * randomBelow(4);
        // Each row is filtered and rounded first, then the rounded values are filtered down the
        // column. The offsets 2 and 1 are the corner of the part.
        const double value = filtered(y, 21, size.height, [&](int row) {
          return filtered(x, 37, size.width, [&](int column) { return source.at(2 + column, 1 + row) >> shift & 255; });
        });
        ASSERT_NEAR(target.at(x, y) >> shift & 255, value, 1) << x << ", " << y << " of " << size.width;
      }
    }
  }
}

}  // namespace
}  // namespace vn
