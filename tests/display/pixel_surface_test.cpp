/*
 * Fills surfaces with known colours, copies them to a display or a DibSurface and reads pixels
 * back. The expected numbers are worked out by hand from the bits that a format keeps of a colour,
 * from the clipping, and from the whole-number scaling that leads from a target pixel to its
 * source. Pictures come as a SurfaceImage or as a bare holder of a surface, and the target has 32
 * bits or a palette.
 */
#include "display/screen/pixel_surface.h"

#include <gtest/gtest.h>

#include "display/images/dib_surface.h"
#include "display/screen/blit_primitive.h"
#include "display/screen/surface_image.h"

namespace vn {
namespace {

constexpr PixelFormatInfo k565{16, 0xF800, 0x07E0, 0x001F, 0};

TEST(PixelSurface, FillsInItsFormatAndInsideItself) {
  PixelSurface surface;
  EXPECT_FALSE(surface.Fill(1, 2, 3));
  EXPECT_FALSE(surface.Create(0, 5));
  EXPECT_FALSE(surface.Create(5, 5, {12}));
  ASSERT_TRUE(surface.Create(5, 4, k565));
  EXPECT_EQ(surface.format(), FormatRgb565);
  // part is cut to columns 3 and 4 of rows 0 and 1; outside starts at x = 5, just past the last
  // column, and leaves nothing to fill.
  const Rect part{3, -7, 90, 2}, outside{5, 0, 9, 4};
  EXPECT_TRUE(surface.Fill(255, 0, 255, 0, &part));
  EXPECT_FALSE(surface.Fill(255, 0, 255, 0, &outside));
  uint32_t read[2];
  surface.Read32({2, 1, 4, 2}, {reinterpret_cast<uint8_t*>(read), 8, 2, 1});
  EXPECT_EQ(read[0], 0u);
  // Five bits hold 255 as 31, which is read back as 31 * 8 = 248, or 0xF8; the low bits are not
  // filled up.
  EXPECT_EQ(read[1], 0xF800F8u);
}

TEST(PixelSurface, ClipsTransfers) {
  const Rect screen{0, 0, 640, 480};
  const auto plain = ClipBlitRect(-10, 0, {0, 0, 100, 50}, screen);
  ASSERT_TRUE(plain);
  EXPECT_EQ(plain->to, (Rect{0, 0, 90, 50}));
  EXPECT_EQ(plain->from, (Rect{10, 0, 100, 50}));
  const Size twice{200, 100};
  const auto scaled = ClipBlitRect(-20, 470, {0, 0, 100, 50}, screen, &twice);
  ASSERT_TRUE(scaled);
  // At twice the size 20 hidden target columns are 10 source columns, and the 10 visible rows need
  // 5 source rows.
  EXPECT_EQ(scaled->to, (Rect{0, 470, 180, 480}));
  EXPECT_EQ(scaled->from, (Rect{10, 0, 100, 5}));
  EXPECT_FALSE(ClipBlitRect(640, 0, {0, 0, 100, 50}, screen));
  // The width from INT32_MIN to INT32_MAX does not fit into 32 bits; the answer must be a refusal,
  // not a wrapped number.
  EXPECT_FALSE(ClipBlitRect(INT32_MIN, INT32_MAX, {INT32_MIN, 0, INT32_MAX, 50}, screen));
}

// Every pixel of an enlarged picture is as large as the others, also when only a part of the display is drawn anew.
TEST(PixelSurface, PicturesAreEnlargedEvenly) {
  SurfaceImage picture;
  picture.Create(5, 5);
  for (int32_t i = 0; i < 25; ++i) {
    const Rect pixel = Rect::at(i % 5, i / 5, 1, 1);
    picture.GetSurface()->Fill(static_cast<uint8_t>(i + 1), 0, 0, 0, &pixel);
  }
  SurfaceBlitPrimitive shown;
  ASSERT_EQ(shown.Init(&picture, nullptr, 0, 0), 0);
  const auto expectPart = [&](const Rect& area, Size size, const Rect& part) {
    PixelSurface display;
    display.Create(20, 20);
    EXPECT_EQ(shown.Draw(display, area), 0);
    for (int32_t y = 0; y < 20; ++y) {
      uint32_t row[20];
      display.Read32({0, y, 20, y + 1}, {reinterpret_cast<uint8_t*>(row), 80, 20, 1});
      for (int32_t x = 0; x < 20; ++x) {
        const bool seen = area.contains(Point{x, y}) && x < size.width && y < size.height;
        // Counted from the start of the whole picture and not of the drawn area, or parts would
        // not meet. At width 17, x = 10 shows column 10 * 5 / 17 = 2.
        const auto column = part.left + x * part.width() / size.width,
                   line = part.top + y * part.height() / size.height;
        ASSERT_EQ(row[x] >> 16, seen ? line * 5 + column + 1 : 0) << size.width << ": " << x << ", " << y;
      }
    }
  };
  const Rect whole{0, 0, 5, 5};
  for (const Size size : {Size{10, 10}, {7, 13}, {17, 5}, {3, 4}}) {
    shown.SetSize(size.width, size.height);
    expectPart({0, 0, 20, 20}, size, whole);
    expectPart({2, 3, 9, 4}, size, whole);
  }
  // Cut to the picture, larger is 3 by 4 pixels, and the move by -2, -1 brings it to the corner;
  // moved first, it would cover all 25.
  const Rect larger{2, 1, 90, 90}, outside{5, 0, 9, 9};
  shown.SetSourceRect(0, 0, &larger);
  shown.SetSize(0, 0);
  shown.SetSourceRect(-2, -1, nullptr);  // the rectangle was cut before it is moved
  expectPart({0, 0, 20, 20}, {3, 4}, {0, 0, 3, 4});
  shown.SetSourceRect(0, 0, &outside);
  Rect bounds;
  EXPECT_FALSE(shown.GetBounds(bounds));
}

// Scripts draw from whatever they hold.
TEST(PixelSurface, IsDrawnFromLikeAnyPicture) {
  // Has no pixels of its own to hand out, so drawing has to go through GetSurface.
  struct Picture : BitmapBase, PixelSurfaceHolder {
    BitmapKind GetKind() const override { return BitmapKind::kSurfaceImage; }
    int32_t GetBits() const override { return 16; }
    uint8_t* GetPixels() override { return nullptr; }
    int SetColorKeyRGB(uint8_t, uint8_t, uint8_t) override { return 1; }
    int SetColorKeyAt(int32_t, int32_t) override { return 1; }
    PixelSurface* GetSurface() override { return &surface; }
    PixelSurface surface;
  } picture;
  picture.surface.Create(4, 4, k565);
  picture.surface.Fill(0, 255, 0);
  DibSurface target;
  target.Create(8, 8, 32, kWithRegion);
  EXPECT_EQ(target.BltFromObject(&picture, 2, 2), 1);  // no context
  target.Create(8, 8, 32, kWithRegion | kWithContext);
  EXPECT_EQ(target.BltFromObject(nullptr, 2, 2), 1);
  EXPECT_EQ(target.BltFromObject(&picture, 6, 2), 0);
  // Six bits of green hold 255 as 63, and 63 * 4 = 0xFC.
  EXPECT_EQ(target.GetPixel(7, 5), 0x00FC00u);
  EXPECT_EQ(target.region()->bounds(), (Rect{6, 2, 8, 6}));
  EXPECT_EQ(target.StretchBltFromObject(&picture, nullptr, 0, 0), 0);
  EXPECT_EQ(target.GetPixel(0, 0), 0x00FC00u);
}

TEST(SurfaceImage, IsDrawnInTheNearestColoursOfAPalette) {
  SurfaceImage picture;
  picture.Create(8, 6);
  picture.Fill(250, 10, 0);
  const Rect corner{0, 0, 2, 2};
  picture.GetSurface()->Fill(0, 200, 0, 0, &corner);
  DibSurface target;
  target.Create(20, 6, 8, kWithContext);
  constexpr uint32_t kColors[] = {0, 0x00FF00, 0xFF0000};
  target.SetPalette(kColors, 3, 0);
  EXPECT_EQ(target.BltFromObject(&picture, 4, 0), 0);
  EXPECT_EQ(target.GetPixel(3, 0), 0u);
  EXPECT_EQ(target.GetPixel(5, 1), 1u);
  EXPECT_EQ(target.GetPixel(6, 1), 2u);
  EXPECT_EQ(target.StretchBltFromObject(&picture, nullptr, 0, 0), 0);
  // Without a size the picture fills the target: x = 3 shows column 3 * 8 / 20 = 1, still in the
  // green corner.
  EXPECT_EQ(target.GetPixel(3, 0), 1u);
  EXPECT_EQ(target.GetPixel(19, 5), 2u);
}

}  // namespace
}  // namespace vn
