/*
 * Draws small pictures into four-cornered areas and compares single pixels or the bounds of the
 * marked region with values worked out by hand. A quad lists its corners as upper left, upper
 * right, lower left, lower right. Rotation is tested twice, as drawn pixels and as the bare
 * corners that ComputeRotatedQuad returns.
 */
#include "display/images/quad.h"

#include <gtest/gtest.h>

#include "display/images/dib_surface.h"
#include "display/pictures.h"

namespace vn {
namespace {

TEST(Quads, MapTheirCorners) {
  DibSurface surface, source;
  surface.Create(8, 8, 32, kWithRegion);
  source.Create(4, 4, 32, 0);
  // Row and column can be read from the value: 0x24 is row 2, column 3.
  for (int32_t i = 0; i < 16; ++i) reinterpret_cast<uint32_t*>(source.GetPixels())[i] = 0x10 * (i / 4) + i % 4 + 1;
  const Quad to{Point{2, 2}, {5, 2}, {2, 5}, {5, 5}}, from{Point{0, 0}, {3, 0}, {0, 3}, {3, 3}};
  const auto row = [&](int32_t y) {
    return std::vector<uint32_t>{surface.GetPixel(2, y), surface.GetPixel(3, y), surface.GetPixel(4, y)};
  };
  ASSERT_EQ(surface.BltQuad(&source, to, from, nullptr, false), 0);
  // Three target columns span the source corners 0 to 3, so column 2 is passed over; with the last
  // argument true, the call below takes columns 0, 1 and 2.
  EXPECT_EQ(row(2), (std::vector<uint32_t>{0x11, 0x12, 0x14}));
  EXPECT_EQ(row(4), (std::vector<uint32_t>{0x31, 0x32, 0x34}));
  EXPECT_EQ(surface.region()->bounds(), (Rect{2, 2, 5, 5}));
  ASSERT_EQ(surface.BltQuad(&source, to, from, nullptr, true), 0);
  EXPECT_EQ(row(3), (std::vector<uint32_t>{0x21, 0x22, 0x23}));
}

TEST(Quads, AClipRectangleOnlyNarrows) {
  DibSurface surface, source;
  surface.Create(8, 8, 32, kWithRegion);
  source.Create(4, 4, 32, 0);
  source.FillArgb(7);
  const Rect own{0, 0, 4, 8}, given{-100, 3, 100, 100};
  surface.SetClipRect(&own);
  ASSERT_EQ(surface.BltToQuad(&source, {Point{0, 0}, {8, 0}, {0, 8}, {8, 8}}, nullptr, &given), 0);
  // Both clips together leave (0, 3) to (4, 8); the two pixels tested next each fail one of them.
  EXPECT_EQ(surface.GetPixel(3, 3), 7u);
  EXPECT_EQ(surface.GetPixel(4, 3), 0u);
  EXPECT_EQ(surface.GetPixel(3, 2), 0u);
}

TEST(Quads, RotationTurnsAboutItsAnchor) {
  DibSurface source;
  source.Create(6, 4, 32, 0);
  source.FillArgb(0xFF000001);
  const auto drawn = [&](uint8_t anchor, int32_t x, int32_t y, int32_t angle, int32_t scale) {
    DibSurface surface;
    surface.Create(40, 40, 32, kWithRegion);
    EXPECT_EQ(surface.BltRotated(&source, anchor, x, y, angle, scale), 0);
    return surface.region()->bounds();
  };
  EXPECT_EQ(drawn(0, 10, 10, 0, 65536), (Rect{10, 10, 16, 14}));
  EXPECT_EQ(drawn(0, 10, 10, 128, 65536), (Rect{10, 4, 14, 10}));  // a quarter to the left
  // The position is that of the unturned picture, whose lower right corner lies at (16, 14); half
  // a turn about it leads to (16, 14, 22, 18).
  EXPECT_EQ(drawn(3, 10, 10, 256, 65536), (Rect{16, 14, 22, 18}));
  EXPECT_EQ(drawn(4, 10, 10, 0, 131072), (Rect{10, 10, 22, 18}));
  EXPECT_EQ(drawn(200, 10, 10, 0, 131072), (Rect{10, 10, 22, 18}));
}

TEST(Quads, RotatedCorners) {
  EXPECT_FALSE(ComputeRotatedQuad(0, 0, 512, 1, {10, 20}, {5, 5}));
  EXPECT_FALSE(ComputeRotatedQuad(3, 4, 7, 0, {10, 20}, {5, 5}));
  const auto moved = ComputeRotatedQuad(3, 4, 0, 1, {10, 20}, {5, 5});
  ASSERT_TRUE(moved);
  EXPECT_EQ(moved->left, 3);
  EXPECT_EQ(moved->top, 4);
  EXPECT_EQ(moved->width, 10);
  const auto quarter = ComputeRotatedQuad(0, 0, 128, 2, {10, 20}, {0, 0});
  ASSERT_TRUE(quarter);
  EXPECT_NEAR(quarter->width, 40, 1);
  EXPECT_NEAR(quarter->height, 20, 1);
  EXPECT_NEAR(quarter->top, -20, 1);
  EXPECT_NEAR(quarter->placed()[1].y, -20, 1);  // the right end points upwards
}

}  // namespace
}  // namespace vn
