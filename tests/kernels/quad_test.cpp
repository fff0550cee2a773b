/*
 * Tests the mapping of a four-cornered piece of one picture onto four corners of another. Small
 * numbered pictures fix exactly which source pixel lands where. Random corners then compare
 * clipped, keyed and blended drawing with an unclipped drawing of the same mapping, and extreme
 * corners are run without comparing pixels.
 */
#include "display/kernels/quad_rows.h"

#include <gtest/gtest.h>

#include "channels.h"
#include "pictures.h"

namespace vn {
namespace {

// The order is top left, top right, bottom left, bottom right, and a corner in one quad belongs to
// the one at the same place in the other.
Quad cornersOf(const Rect& r) {
  return {Point{r.left, r.top}, {r.right, r.top}, {r.left, r.bottom}, {r.right, r.bottom}};
}

// A picture whose pixels tell where they lie: 0x00RRCC.
Picture<uint32_t> numbered(int32_t width, int32_t height) {
  Picture<uint32_t> picture(width, height);
  for (int32_t y = 0; y < height; ++y) {
    for (int32_t x = 0; x < width; ++x) picture.at(x, y) = static_cast<uint32_t>(y << 8 | x);
  }
  return picture;
}

TEST(Quad, ReadsTheDocumentedPixels) {
  Picture<uint32_t> source = numbered(10, 10);
  for (bool perPixel : {false, true}) {
    Picture<uint32_t> picture(10, 10), expected = picture;
    MapQuad32(picture.area(), source.source(),
              {cornersOf({2, 2, 5, 5}), cornersOf({0, 0, 3, 3}), picture.all(), source.all(), perPixel});
    for (int32_t y = 0; y < 3; ++y) {  // row y shows the positions of y + 1
      for (int32_t x = 0; x < 3; ++x) {
        // The target corners 2 and 5 cover the pixels 2 to 4. Without perPixel the last of the
        // three columns reads source column 3 and column 2 is left out.
        expected.at(2 + x, 2 + y) = static_cast<uint32_t>((y + 1) << 8 | (x == 2 && !perPixel ? 3 : x));
      }
    }
    EXPECT_EQ(picture.pixels, expected.pixels);
  }
}

TEST(Quad, CrossedAndFlatOutlinesDrawNothing) {
  Picture<uint32_t> source = numbered(10, 10), picture(10, 10), before = picture;
  const Quad from = cornersOf({0, 0, 9, 9});
  const Quad outlines[] = {{Point{0, 0}, {9, 9}, {1, 8}, {9, 0}},   // the opposite corner is the second highest
                           {Point{0, 3}, {9, 3}, {0, 3}, {9, 3}},   // no height
                           {Point{4, 0}, {4, 0}, {4, 9}, {4, 9}}};  // no width
  for (const Quad& to : outlines) {
    MapQuad32(picture.area(), source.source(), {to, from, picture.all(), source.all()});
    EXPECT_EQ(picture.pixels, before.pixels);
  }
}

TEST(Quad, TurnsAPicture) {
  Picture<uint32_t> source = numbered(5, 5), picture(5, 5), expected = picture;
  // The source's top left goes to the bottom left and its top right to the top left, a quarter
  // turn to the left.
  const Quad upwards = {Point{0, 4}, {0, 0}, {4, 4}, {4, 0}};
  MapQuad32(picture.area(), source.source(), {upwards, cornersOf({0, 0, 4, 4}), picture.all(), source.all(), true});
  for (int32_t y = 0; y < 4; ++y) {
    // Rows show the position of y + 1 here too, so the column is 4 - (y + 1) = 3 - y. The pixel at
    // 0, 0 gets source column 3 of row 0.
    for (int32_t x = 0; x < 4; ++x) expected.at(x, y) = source.at(3 - y, x);
  }
  EXPECT_EQ(picture.pixels, expected.pixels);
}

// Clipping changes no pixel that is still drawn.
TEST(Quad, ClippedPartsMatchTheWhole) {
  Picture<uint32_t> source(20, 16);
  int drawn = 0;
  for (int round = 0; round < 400; ++round) {
    QuadMapping mapping;
    for (Point& corner : mapping.to) corner = {randomBelow(60) - 10, randomBelow(50) - 10};
    // Some source corners lie outside the 20 by 16 picture.
    for (Point& corner : mapping.from) corner = {randomBelow(24) - 2, randomBelow(20) - 2};
    mapping.perPixel = round % 2;
    mapping.sourceClip = round % 4 ? source.all() : randomPart(source.all());
    Picture<uint32_t> whole(40, 30), before = whole, part = whole, expected = whole, blended = whole;
    // This clip is wider than the picture, so the first drawing is cut only by the picture itself.
    mapping.clip = {-100, -100, 200, 200};
    // The key is a colour that really occurs in the permitted part of the source.
    const uint32_t key = source.at(mapping.sourceClip.left, mapping.sourceClip.top);
    MapQuad32(whole.area(), source.source(), mapping);
    mapping.clip = randomPart(whole.all());
    MapQuad32(part.area(), source.source(), mapping, key);
    MapQuadAlpha32(blended.area(), source.source(), mapping, 200);
    for (int32_t y = mapping.clip.top; y < mapping.clip.bottom; ++y) {
      for (int32_t x = mapping.clip.left; x < mapping.clip.right; ++x) {
        const uint32_t s = whole.at(x, y), d = before.at(x, y);
        // An unchanged pixel was either not drawn or got the value it had, so it can tell nothing
        // about blending.
        if (s == d) continue;
        ++drawn;
        if (s != key) expected.at(x, y) = s;
        const int a = product(200, s >> 24);
        ASSERT_EQ(blended.at(x, y), colors(s, d, [=](int s, int d, int) { return lerp(s, d, a); }));
      }
    }
    ASSERT_EQ(part.pixels, expected.pixels);
  }
  // Random corners often draw little; without this count the test could pass with nothing drawn.
  EXPECT_GT(drawn, 1000);
}

TEST(Quad, AnyCornersStayInside) {
  Picture<uint32_t> source(5, 5), picture(9, 9);
  for (int round = 0; round < 3000; ++round) {
    QuadMapping mapping;
    for (Quad* quad : {&mapping.to, &mapping.from}) {
      for (Point& corner : *quad) {
        for (int32_t* value : {&corner.x, &corner.y}) {
          // A coordinate is an end of the int32_t range, a value near the picture or any number,
          // chosen anew for each.
          const int32_t extremes[] = {INT32_MIN, INT32_MAX, randomBelow(12) - 2, static_cast<int32_t>(random())};
          *value = extremes[random() % 4];
        }
      }
    }
    mapping.clip = {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX};
    mapping.sourceClip = source.all();
    MapQuad32(picture.area(), source.source(), mapping);
  }
}

}  // namespace
}  // namespace vn
