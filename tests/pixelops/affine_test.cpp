/*
 * Holds affine drawing against a plain model: inverse() carries a target pixel back into the
 * source, and the tests compare what the library drew with the source pixel found there. turned()
 * makes the destination corners from an angle, two scales and a shear. Both helpers put pixel
 * centres at whole coordinates, so a pixel reaches half a unit to either side. Further tests cover
 * smooth sampling, quarter turns, the border of the source rectangle, the result codes and very
 * large enlargements.
 */
#include <cmath>

#include "pixelops/picture.h"
#include "pixelops/reference.h"

namespace vn {
namespace {

struct Mapped {
  double u, v;  // in source pixels from the source rectangle's corner, so that pixel i reaches from i to i + 1
  // nearEdge means that u or v lies within 0.02 of a whole number, a border between source pixels,
  // where rounding decides which neighbour is taken.
  bool inside, nearEdge;
};

// The plain inverse of the map for one pixel centre.
Mapped inverse(const Corners& c, const Rect& part, int32_t x, int32_t y) {
  const double rx = c.topRight.x - c.topLeft.x, ry = c.topRight.y - c.topLeft.y;
  const double dx = c.bottomLeft.x - c.topLeft.x, dy = c.bottomLeft.y - c.topLeft.y;
  // Solves p = a * r + b * d for the two edge vectors r and d; size is the determinant. It is zero
  // when the three corners lie on one line, so callers must pass a shape with some area.
  const double px = x - c.topLeft.x, py = y - c.topLeft.y, size = rx * dy - ry * dx;
  const double u = (px * dy - py * dx) / size * part.width(), v = (py * rx - px * ry) / size * part.height();
  const auto near = [](double value) { return std::fabs(value - std::round(value)) < 0.02; };
  return {u, v, u >= 0 && v >= 0 && u < part.width() && v < part.height(), near(u) || near(v)};
}

// Scales and shears the rectangle first, then turns it around centre. A negative scale mirrors it.
// Three corners are enough because the fourth follows from the parallelogram.
Corners turned(double angle, double xScale, double yScale, double shear, PointF centre, const Rect& part) {
  const double c = std::cos(angle), s = std::sin(angle);
  const auto corner = [&](double x, double y) {
    // x has to come first: the shear uses y as measured from the top of the part, before the next
    // line centres and scales it.
    x = (x - part.width() / 2.0) * xScale + shear * y;
    y = (y - part.height() / 2.0) * yScale;
    return PointF{centre.x + c * x - s * y, centre.y + s * x + c * y};
  };
  const double width = part.width(), height = part.height();
  return {corner(0, 0), corner(width, 0), corner(0, height)};
}

const BlendMethod kMethods[] = {BlendMethod::kCopy,
                                BlendMethod::kCopyOntoAlpha,
                                BlendMethod::kAlpha,
                                BlendMethod::kAlphaOntoAlpha,
                                BlendMethod::kAddAlpha,
                                BlendMethod::kAddAlphaOntoAddAlpha,
                                BlendMethod::kAlphaOntoAddAlpha,
                                BlendMethod::kCopyOntoAddAlpha};

TEST(Affine, EveryMethodMeetsThePlainInverse) {
  Picture source(60, 45);
  const Rect part{4, 3, 55, 40}, clip{6, 5, 85, 72};
  for (int trial = 0; trial < 60; ++trial) {
    // The remainders by 7, 3, 4, 5 and 6 run out of step, so the trials mix scales, shears and
    // centres; every third trial is mirrored by the negative y scale.
    const Corners corners = turned(trial * 0.37, 0.4 + trial % 7 * 0.3, trial % 3 ? 1.1 : -0.8, trial % 4 * 0.2,
                                   {45 + trial % 5 * 7.3, 38 - trial % 6 * 3.1}, part);
    const BlendMethod method = kMethods[trial % 8];
    for (const int opacity : {255, 77}) {
      for (const bool hold : {false, true}) {
        for (const bool clear : {false, true}) {
          const Picture before(90, 80);
          Picture after = before;
          const auto drawn = library().AffineBltRect(after, source, corners, &part, method, kSampleNearest, opacity,
                                                     hold, clear, 0x11223344, &clip);
          ASSERT_EQ(drawn.result, 0);
          // Clearing may write anywhere in the clip, since pixels beside the shape take the clear
          // colour. Without it nothing outside the reported rectangle may differ.
          expectUntouchedOutside(before, after, clear ? clip : drawn.changed);
          for (int32_t y = clip.top; y < clip.bottom; ++y) {
            for (int32_t x = clip.left; x < clip.right; ++x) {
              const Mapped at = inverse(corners, part, x, y);
              if (at.nearEdge) continue;  // either pixel will do
              const uint32_t d = before.at(x, y);
              uint32_t expected = d;
              if (at.inside) {
                // u and v are not negative here, so the casts round down: u = 7.9 is pixel 7 of
                // the part and column 4 + 7 = 11 of the source.
                const uint32_t s = source.at(part.left + int(at.u), part.top + int(at.v));
                expected = expectedPixel(method, s, d, opacity, hold).pixel;
              } else if (clear) {
                // hold keeps the target's own alpha even where the area is cleared, so only the
                // colour 0x223344 arrives.
                expected = hold ? 0x00223344 | (d & 0xFF000000) : 0x11223344;
              }
              ASSERT_EQ(after.at(x, y), expected) << "trial " << trial << " at " << x << ", " << y;
            }
          }
        }
      }
    }
  }
}

// A picture in which neighbours hardly differ shows where smooth sampling lands, to a small part of a pixel.
TEST(Affine, SmoothSamplingMeetsThePlainInverse) {
  Picture source(100, 60), target(120, 100);
  // Red tells the column and green the row. The largest values are 2 * 99 + 20 = 218 and 4 * 59 +
  // 10 = 246, so neither channel wraps.
  source.fill([](int32_t x, int32_t y) { return uint32_t(2 * x + 20) << 16 | uint32_t(4 * y + 10) << 8 | 0xFF000000; });
  const Rect part = source.GetFullRect();
  for (int trial = 0; trial < 40; ++trial) {
    const Corners corners = turned(trial * 0.41, 0.7 + trial % 5 * 0.4, 0.9, trial % 3 * 0.15, {60, 50}, part);
    for (const BlendMethod method : {BlendMethod::kCopy, BlendMethod::kAddAlpha}) {
      // The target is reused by all trials, so clearing removes what the last one left.
      library().AffineBltRect(target, source, corners, nullptr, method, kSampleBilinear, 255, false, true, 0, nullptr);
      for (int32_t y = 0; y < 100; ++y) {
        for (int32_t x = 0; x < 120; ++x) {
          const Mapped at = inverse(corners, part, x, y);
          // Beyond these limits the sample lies outside the source or so near its border that the
          // ramp may no longer hold.
          if (at.u < 1 || at.v < 1 || at.u > 99 || at.v > 59) continue;
          // u counts from the pixel's left edge but the colour belongs to its centre, hence the
          // half: u = 10.5 is the middle of column 10 and gives 2 * 10 + 20 = 40.
          ASSERT_NEAR(target.at(x, y) >> 16 & 255, std::floor(2 * (at.u - 0.5) + 20), 1)
              << trial << " at " << x << ", " << y;
          ASSERT_NEAR(target.at(x, y) >> 8 & 255, std::floor(4 * (at.v - 0.5) + 10), 1)
              << trial << " at " << x << ", " << y;
        }
      }
    }
  }
}

TEST(Affine, UnturnedAndRightAnglesTakeExactPixels) {
  Picture source(37, 23);
  for (const uint32_t mode : {kSampleNearest, kSampleBilinear}) {
    for (int quarter = 0; quarter < 4; ++quarter) {
      const double angle = quarter * std::acos(0.0), c = std::cos(angle), s = std::sin(angle);
      // Source pixel (u, v) lands on x = c * u - s * v + 50, y = s * u + c * v + 40, centre on
      // centre. The offset 50, 40 keeps all four turns within the 100 by 80 target.
      const AffineMatrix matrix{c, s, -s, c, 50, 40};
      Picture target(100, 80);
      const auto drawn = library().AffineBltMatrixRect(target, source, matrix, nullptr, BlendMethod::kCopy, mode, 255,
                                                       false, false, 0, nullptr);
      ASSERT_EQ(drawn.result, 0);
      ASSERT_EQ(drawn.changed.width() * drawn.changed.height(), 37 * 23);
      for (int32_t v = 0; v < 23; ++v) {
        for (int32_t u = 0; u < 37; ++u) {
          // The cosine of a right angle is not exactly zero in doubles, so the position is
          // rounded, not cut off.
          const int x = int(std::lround(c * u - s * v + 50)), y = int(std::lround(s * u + c * v + 40));
          ASSERT_EQ(target.at(x, y), source.at(u, v)) << quarter << ": " << u << ", " << v;
        }
      }
    }
  }
}

TEST(Affine, SmoothEdgesStayInsideTheSourceRectangleUnlessAsked) {
  Picture source(30, 10), target(60, 20);
  source.fill([](int32_t x, int32_t) { return x < 10 || x >= 20 ? 0xFFFFFFFF : 0xFF000000; });
  const Rect part{10, 0, 20, 10};
  // Ten source pixels become twenty. Target column 0 falls a quarter of a pixel to the left of the
  // centre of source column 10, so a quarter of the white neighbour may mix in: 255 / 4 gives
  // 0x3F. Column 19 is the same case on the right.
  const Corners twice{{-0.5, -0.5}, {19.5, -0.5}, {-0.5, 19.5}};
  for (const auto& [mode, edge] :
       {std::pair{kSampleBilinear, 0xFF000000}, {kSampleBilinear | kSampleWholeSource, 0xFF3F3F3F}}) {
    library().AffineBltRect(target, source, twice, &part, BlendMethod::kCopy, mode, 255, false, false, 0, nullptr);
    EXPECT_LE(difference(target.at(0, 5), edge), 1);
    EXPECT_LE(difference(target.at(19, 5), edge), 1);
    EXPECT_EQ(target.at(10, 5), 0xFF000000);
  }
}

TEST(Affine, SaysWhyNothingWasDrawn) {
  const double nan = std::nan("");
  const Corners fits{{0, 0}, {10, 0}, {0, 10}}, flat{{1, 1}, {5, 5}, {9, 9}}, point{{3, 3}, {3, 3}, {3, 8}};
  const Rect wide{0, 0, 11, 10}, none{5, 5, 5, 9}, outside{90, 0, 99, 9}, all{0, 0, 10, 10};
  struct Case {
    Corners corners;
    const Rect *part, *clip;
    int result;
  };
  // 3 stands for a part that is empty or leaves the source, -1 for a clip beside the target, 4 for
  // a shape beside the target, and -2 for corners that span no usable area. The corners at 1e300
  // are finite, but their product overflows.
  const Case cases[] = {
      {fits, &wide, nullptr, 3},
      {fits, &none, nullptr, 3},
      {fits, &all, &outside, -1},
      {{{0, -20}, {10, -20}, {0, -10}}, &all, nullptr, 4},
      {{{-20, 0}, {-10, 0}, {-20, 10}}, &all, nullptr, 4},
      {flat, &all, nullptr, -2},
      {point, &all, nullptr, -2},
      {{{nan, 0}, {10, 0}, {0, 10}}, &all, nullptr, -2},
      {{{0, 0}, {INFINITY, 0}, {0, 10}}, &all, nullptr, -2},
      {{{0, 0}, {1e300, 0}, {0, -1e300}}, &all, nullptr, -2},
  };
  Picture source(10, 10);
  const Picture before(30, 30);
  for (const Case& c : cases) {
    Picture after = before;
    auto drawn = library().AffineBltRect(after, source, c.corners, c.part, BlendMethod::kCopy, kSampleBilinear, 255,
                                         false, false, 0, c.clip);
    EXPECT_EQ(drawn.result, c.result);
    EXPECT_EQ(drawn.changed, Rect{});
    EXPECT_EQ(after.bytes(), before.bytes());
    if (c.result != -2) continue;
    // Corners without a usable shape still leave the clearing to be done, so the call succeeds and
    // reports the whole target.
    drawn =
        library().AffineBltRect(after, source, c.corners, c.part, BlendMethod::kCopy, 0, 255, false, true, 7, nullptr);
    EXPECT_EQ(drawn.result, 0) << "clearing is something to do";
    EXPECT_EQ(drawn.changed, after.GetFullRect());
    EXPECT_EQ(after.at(29, 29), 7u);
  }
}

// Zoomed backgrounds reach far beyond the screen.
TEST(Affine, ShowsTheRightPartOfHugeEnlargements) {
  Picture source(1000, 1000), target(10, 10);
  const double scale = 1000;
  // Pixel 700 has its centre at 700 * 1000 - 700200 = -200 and reaches 500 to either side, so it
  // covers all ten target columns; row 300 does the same.
  const AffineMatrix matrix{scale, 0, 0, scale, -700.2 * scale, -300.2 * scale};
  EXPECT_EQ(
      library()
          .AffineBltMatrixRect(target, source, matrix, nullptr, BlendMethod::kCopy, 0, 255, false, false, 0, nullptr)
          .result,
      0);
  EXPECT_EQ(target.at(5, 5), source.at(700, 300));
}

}  // namespace
}  // namespace vn
