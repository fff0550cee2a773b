/*
 * Checks how pixel formats are recognised, how 32-bit and palette pixels are written to surfaces
 * of each format, and how bitmaps of different depths are read. The expected values stand in
 * tables, and the helpers fill the target with a known pattern first so that a pixel left out or a
 * byte written too far shows up. The bitmap tests build a Bitmap, whose view is what the
 * converters get. Two of them then change the header in that view, so that it no longer fits the
 * data.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "display/kernels/dib_rows.h"
#include "display/kernels/pixel_format.h"
#include "pictures.h"

namespace vn {
namespace {

TEST(PixelFormat, IsReadFromTheMasks) {
  struct Case {
    PixelFormatInfo info;
    PixelFormat format;
  };
  // The fields are the depth and the masks of red, green, blue and alpha. Masks do not matter at 8
  // bits, nor does the alpha mask at 24. At 16 and 32 bits an unusual alpha mask or swapped red
  // and blue lead to FormatOther.
  const Case cases[] = {
      {{8, 1, 2, 3, 4}, FormatPalette8},
      {{16, 0x7C00, 0x03E0, 0x001F, 0}, FormatRgb555},
      {{16, 0x7C00, 0x03E0, 0x001F, 0x8000}, FormatArgb1555},
      {{16, 0xF800, 0x07E0, 0x001F, 0}, FormatRgb565},
      {{16, 0xF800, 0x07E0, 0x001F, 0x8000}, FormatOther},
      {{16, 0x0F00, 0x00F0, 0x000F, 0xF000}, FormatArgb4444},
      {{16, 0x0F00, 0x00F0, 0x000F, 0}, FormatOther},
      {{24, 0xFF0000, 0xFF00, 0xFF, 0x1234}, FormatRgb888},
      {{32, 0xFF0000, 0xFF00, 0xFF, 0}, FormatXrgb8888},
      {{32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}, FormatArgb8888},
      {{32, 0xFF0000, 0xFF00, 0xFF, 0x0F000000}, FormatOther},
      {{32, 0xFF, 0xFF00, 0xFF0000, 0}, FormatOther},
  };
  for (const Case& c : cases) EXPECT_EQ(ClassifyPixelFormat(c.info), c.format) << c.info.bits << ' ' << c.info.alpha;
  EXPECT_EQ(packColor({16, 0xF800, 0x07E0, 0x001F, 0}, 255, 255, 255, 255), 0xFFFFu);
  EXPECT_EQ(packColor({16, 0xF800, 0x07E0, 0x001F, 0}, 255, 0, 0, 0), 0xF800u);
  // There is no alpha mask here, so the fourth value, 4, leaves no trace in the result.
  EXPECT_EQ(packColor({32, 0xFF0000, 0xFF00, 0xFF, 0}, 1, 2, 3, 4), 0x010203u);
  // With 8 bits the first value comes back unchanged, as an index.
  EXPECT_EQ(packColor({8}, 7, 2, 3, 4), 7u);
}

TEST(PixelFormat, SurfacesGetTheirPixels) {
  struct Case {
    PixelFormat format;
    int bytes;
    uint32_t from32, to32;  // a pixel and what is written
    uint32_t to8;           // for the palette entry 0x00FF8040
    uint32_t withAlpha;     // where all bits were set, after an alpha of 0x5C
  };
  // For 0x80FF8040 in 565 the channels become 0xFF >> 3, 0x80 >> 2 and 0x40 >> 3, which gives
  // 0xF800 + 0x0400 + 0x0008 = 0xFC08. In 1555 an alpha of 0x7F or 0x5C gives a clear top bit.
  // Palette entries come out opaque although their top byte is 0.
  const Case cases[] = {
      {FormatRgb555, 2, 0x80FF8040, 0x7E08, 0x7E08, 0xFFFF},
      {FormatRgb565, 2, 0x80FF8040, 0xFC08, 0xFC08, 0xFFFF},
      {FormatRgb888, 3, 0x80FF8040, 0xFF8040, 0xFF8040, 0xFFFFFF},
      {FormatXrgb8888, 4, 0x80FF8040, 0x00FF8040, 0x00FF8040, ~0u},
      {FormatArgb1555, 2, 0x7FFFFFFF, 0x7FFF, 0xFE08, 0x7FFF},
      {FormatArgb4444, 2, 0x80FF8040, 0x8F84, 0xFF84, 0x5FFF},
      {FormatArgb8888, 4, 0x80FF8040, 0x80FF8040, 0xFFFF8040, 0x5CFFFFFF},
  };
  std::array<uint32_t, 256> palette{};
  palette[3] = 0x00FF8040;
  for (const Case& c : cases) {
    // 19 is no multiple of 2, 4, 8 or 16, so a kernel that takes pixels in groups has some left
    // over.
    constexpr int32_t Width = 19;
    const std::vector<uint32_t> from32(Width, c.from32);
    const std::vector<uint8_t> from8(Width, 3), alpha(Width, 0x5C);
    const auto written = [&](auto write, uint32_t expected) {
      // The row has room for four bytes a pixel. With narrower formats the bytes behind the last
      // pixel must keep their 0xFF, and the comparison covers them.
      std::vector<uint8_t> row(Width * 4, 0xFF), wanted = row;
      for (int32_t x = 0; x < Width; ++x) std::memcpy(&wanted[size_t(x * c.bytes)], &expected, size_t(c.bytes));
      write(PixelArea{row.data(), Width * 4, Width, 1});
      EXPECT_EQ(row, wanted) << "format " << c.format;
    };
    // The step between rows can be 0, as there is only one row.
    const PixelSource source32{reinterpret_cast<const uint8_t*>(from32.data()), 0};
    written([&](auto to) { EXPECT_TRUE(WritePixels32ToSurface(c.format, to, source32)); }, c.to32);
    written(
        [&](auto to) {
          EXPECT_TRUE(WritePixels8ToSurface(c.format, to, {from8.data(), 0}, palette.data()));
        },
        c.to8);
    // This relies on the formats with alpha being the last ones in the enumeration, from
    // FormatArgb1555 on.
    const bool hasAlpha = c.format >= FormatArgb1555;
    written([&](auto to) { EXPECT_EQ(CopyAlphaPlane(c.format, to, {alpha.data(), 0}), hasAlpha); }, c.withAlpha);
    // For a format without alpha the conversion must return false and leave the row at 0xFF.
    written([&](auto to) { EXPECT_EQ(ConvertRows32ToFormat(c.format, to, source32), hasAlpha); },
            hasAlpha ? c.to32 : ~0u);
    written([&](auto to) { EXPECT_TRUE(FillPackedRows(to, static_cast<uint8_t>(c.bytes * 8), c.to32)); }, c.to32);
  }
  EXPECT_FALSE(WritePixels32ToSurface(FormatPalette8, {}, {}));
}

TEST(PixelFormat, CoverageShrinksByFour) {
  for (auto [level, result] : {std::pair{0, 0}, {1, 18}, {15, 246}, {16, 255}, {255, 255}}) {
    std::vector<uint8_t> levels(12 * 8, static_cast<uint8_t>(level));
    // The 12 by 8 levels shrink to 3 by 2 in the same buffer, and the rows stay 12 bytes apart.
    // The indices 0, 2, 12 and 14 are therefore the first and last result of both rows.
    DownsampleCoverage4x4({levels.data(), 12, 3, 2});
    for (int i : {0, 2, 12, 14}) EXPECT_EQ(levels[size_t(i)], result) << level;
  }
}

struct Bitmap {
  std::vector<uint8_t> bits;
  std::vector<uint32_t> palette;
  DibView view;

  Bitmap(int32_t width, int32_t height, uint16_t bitCount, std::vector<uint8_t> bits,
         std::vector<uint32_t> palette = {})
      : bits(std::move(bits)), palette(std::move(palette)) {
    // The parameters have the members' names and are already moved from here, so this-> is needed
    // to reach the data.
    view = {{.width = width, .height = height, .bitCount = bitCount},
            this->palette,
            this->bits,
            static_cast<size_t>((width * bitCount + 31) / 32 * 4)};
  }
};

template <class Pixel, class Convert>
std::vector<Pixel> converted(Convert convert, const Bitmap& bitmap, Point from, int32_t count) {
  // The filler makes a pixel that the converter skips differ from the expected one.
  std::vector<Pixel> row(static_cast<size_t>(count), static_cast<Pixel>(0x99999999));
  EXPECT_TRUE(convert(PixelArea{reinterpret_cast<uint8_t*>(row.data()), 0, count, 1}, bitmap.view, from));
  return row;
}

TEST(Dib, EveryDepthBecomesPixels) {
  const std::vector<uint32_t> colors = {0x11000001, 0x22000002, 0x33000003};
  struct Case {
    const char* name;
    Bitmap bitmap;
    Point from;
    // In plain, palette entries keep their top byte and direct colours have 0 there. In opaque the
    // top byte is 0xFF, except that 32-bit pixels bring their own alpha.
    std::vector<uint32_t> plain, opaque;
    // Up to 8 bits these are the stored indices, even those the palette lacks, such as 15. For
    // deeper bitmaps they are grey levels, for instance 28 for full blue.
    std::vector<uint8_t> indices;
  };
  // A positive height means that the bottom row is stored first, so y = 1 of two rows reads the
  // first four bytes; with height -2 it reads the second four. In the last case the second pixel
  // has only two of its three bytes and becomes black as a whole.
  const Case cases[] = {
      {"1 bit from within a byte",
       {12, 1, 1, {0b10010000, 0b10000000, 0, 0}, colors},
       {3, 0},
       {colors[1], colors[0], colors[0], colors[0], colors[0], colors[1]},
       {0xFF000002, 0xFF000001, 0xFF000001, 0xFF000001, 0xFF000001, 0xFF000002},
       {1, 0, 0, 0, 0, 1}},
      {"4 bits from the low half, beyond the palette",
       {4, 1, 4, {0x12, 0x0F, 0, 0}, colors},
       {1, 0},
       {colors[2], colors[0], 0},
       {0xFF000003, 0xFF000001, 0xFF000000},
       {2, 0, 15}},
      {"8 bits, the last row first",
       {2, 2, 8, {2, 1, 0, 0, 0, 2, 0, 0}, colors},
       {0, 1},
       {colors[2], colors[1]},
       {0xFF000003, 0xFF000002},
       {2, 1}},
      {"8 bits, the first row first",
       {2, -2, 8, {2, 1, 0, 0, 0, 2, 0, 0}, colors},
       {0, 1},
       {colors[0], colors[2]},
       {0xFF000001, 0xFF000003},
       {0, 2}},
      {"16 bits",
       {2, 1, 16, {0xFF, 0x7F, 0x1F, 0x00}},
       {0, 0},
       {0x00F8F8F8, 0x000000F8},
       {0xFFF8F8F8, 0xFF0000F8},
       {248, 28}},
      {"24 bits", {1, 1, 24, {255, 0, 0, 0}}, {0, 0}, {0x000000FF}, {0xFF0000FF}, {28}},
      {"32 bits keep their alpha in one form", {1, 1, 32, {1, 2, 3, 0x80}}, {0, 0}, {0x00030201}, {0x80030201}, {2}},
      {"missing data are black",
       {3, 1, 24, {255, 255, 255, 1, 1}},
       {0, 0},
       {0x00FFFFFF, 0, 0},
       {0xFFFFFFFF, 0xFF000000, 0xFF000000},
       {255, 0, 0}},
  };
  for (const Case& c : cases) {
    const int32_t count = static_cast<int32_t>(c.plain.size());
    EXPECT_EQ(converted<uint32_t>(ConvertDibTo32, c.bitmap, c.from, count), c.plain) << c.name;
    EXPECT_EQ(converted<uint32_t>(ConvertDibRectTo32, c.bitmap, c.from, count), c.opaque) << c.name;
    EXPECT_EQ(converted<uint8_t>(ConvertDibTo8, c.bitmap, c.from, count), c.indices) << c.name;
  }
}

TEST(Dib, UnsupportedOnesWriteNothing) {
  for (auto [bits, compression] : {std::pair{8, 1}, {4, 2}, {2, 0}, {0, 0}, {64, 0}}) {
    // The bitmap starts as a valid one of 8 bits with enough data, so only the depth or the
    // compression set below can be the cause of a refusal.
    Bitmap bitmap(4, 4, 8, std::vector<uint8_t>(64));
    bitmap.view.header.bitCount = static_cast<uint16_t>(bits);
    bitmap.view.header.compression = static_cast<uint32_t>(compression);
    uint32_t pixel = 5;
    const PixelArea to{reinterpret_cast<uint8_t*>(&pixel), 4, 1, 1};
    // If a converter returned true the later ones would not run, but then the expectation has
    // already failed.
    EXPECT_FALSE(ConvertDibTo32(to, bitmap.view, {}) || ConvertDibRectTo32(to, bitmap.view, {}) ||
                 ConvertDibTo8(to, bitmap.view, {}));
    EXPECT_EQ(pixel, 5u);
  }
}

// Headers as a broken file may have them: nothing outside the blocks is read.
TEST(Dib, LyingHeadersStayInside) {
  for (int round = 0; round < 3000; ++round) {
    constexpr uint16_t depths[] = {1, 4, 8, 16, 24, 32};
    // Three values in four lie between -4 and 15, close to the real sizes, and the rest are any
    // 32-bit number.
    const auto wild = [] { return random() % 4 ? randomBelow(20) - 4 : static_cast<int32_t>(random()); };
    Bitmap bitmap(4, 4, depths[round % 6], std::vector<uint8_t>(static_cast<size_t>(randomBelow(60))),
                  std::vector<uint32_t>(static_cast<size_t>(randomBelow(300))));
    bitmap.view.header.width = wild();
    bitmap.view.header.height = wild();
    // A negative value turns into a huge row size here.
    bitmap.view.rowSize = static_cast<size_t>(wild());
    Picture<uint32_t> picture(6, 6);
    Picture<uint8_t> grey(6, 6);
    const Point from{wild(), wild()};
    ConvertDibTo32(picture.area(), bitmap.view, from);
    ConvertDibRectTo32(picture.area(), bitmap.view, from);
    ConvertDibTo8(grey.area(), bitmap.view, from);
  }
}

}  // namespace
}  // namespace vn
