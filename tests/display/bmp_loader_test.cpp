/*
 * Builds bitmap files in memory, decodes them with the loader and compares single pixels and
 * result codes. BitmapFile holds the header fields, table and pixel bytes that a test may change,
 * decode() runs them through a new loader, and pixelOf() reads the outcome whatever its depth. Run
 * lengths, bit masks, refusals and the way from saving back to loading are each checked against
 * known values. The last test feeds random files, where only the return itself and the conversion
 * of accepted pictures count.
 */
#include "display/images/bmp_loader.h"

#include <gtest/gtest.h>

#include "display/pictures.h"

namespace vn {
namespace {

// The order of the fields matters, as the tests fill them by position. The defaults describe 3 x 2
// pixels of 24 bits, whose rows take 9 bytes and 3 of filling.
struct BitmapFile {
  int32_t width = 3, height = 2;
  int bits = 24;
  uint32_t compression = 0, colors = 0;
  std::vector<uint32_t> table;  // colours or masks
  Bytes pixels;
  uint32_t headerSize = 40;

  Bytes bytes() const {
    ByteWriter file;
    file.text("BM");
    file.u32(0);
    file.u32(0);
    // The pixels start behind 14 bytes of file header, 40 of picture header and the table: with
    // four colours at 54 + 16 = 70.
    file.u32(static_cast<uint32_t>(54 + table.size() * 4));
    DibHeader header;
    // Changes only the size that the header claims; the bytes written stay the same.
    header.size = headerSize;
    header.width = width;
    header.height = height;
    header.bitCount = static_cast<uint16_t>(bits);
    header.compression = compression;
    header.colorsUsed = colors;
    file.write(header);
    for (const uint32_t entry : table) file.u32(entry);
    file.bytes(pixels);
    return file.take();
  }
};

int decode(const BitmapFile& file, DecodedImage& image) { return BmpLoaderObject().Decode(file.bytes(), image); }

// Rows count from the top here, so the bottom row of a picture three high is y = 2. A failed
// conversion fails the calling test.
uint32_t pixelOf(const DecodedImage& image, int32_t x, int32_t y) {
  uint32_t pixel = 0;
  EXPECT_TRUE(ConvertDibTo32({reinterpret_cast<uint8_t*>(&pixel), 4, 1, 1}, image.view(), {x, y}));
  return pixel;
}

TEST(Bitmaps, RunLengths) {
  BitmapFile file{5, 3, 8, 1, 4, {0, 0x11, 0x22, 0x33}, {}, 40};
  // Bottom row: three times 1, then the literals 2, 3, 1 of which the last lies outside; middle row: nothing; top: 2.
  file.pixels = {3, 1, 0, 3, 2, 3, 1, 0, 0, 0, 0, 0, 1, 2, 0, 1};
  // The three literals carry a zero to reach an even length. Each 0, 0 ends a row and 0, 1 ends
  // the picture.
  DecodedImage image;
  ASSERT_EQ(decode(file, image), kYgpDone);
  EXPECT_EQ(pixelOf(image, 2, 2), 0x11u);
  EXPECT_EQ(pixelOf(image, 3, 2), 0x22u);
  EXPECT_EQ(pixelOf(image, 4, 2), 0x33u);
  EXPECT_EQ(pixelOf(image, 1, 1), 0u);
  EXPECT_EQ(pixelOf(image, 0, 0), 0x22u);

  file.bits = 4;
  file.compression = 2;
  // Each byte now holds two pixels. The run of five alternates 1, 2, 1, 2, 1, so x = 3 is colour
  // 2. The five literals are 1, 2, 3, 1, 2, with half a byte unused and a zero that makes the byte
  // count even.
  file.pixels = {5, 0x12, 0, 0, 0, 5, 0x12, 0x31, 0x20, 0, 0, 1};
  ASSERT_EQ(decode(file, image), kYgpDone);
  EXPECT_EQ(pixelOf(image, 3, 2), 0x22u);
  EXPECT_EQ(pixelOf(image, 4, 2), 0x11u);
  EXPECT_EQ(pixelOf(image, 2, 1), 0x33u);
  EXPECT_EQ(pixelOf(image, 4, 1), 0x22u);

  // In turn: a delta and a run after which the data stops without an end mark, nine literals of
  // which one byte is there, and a pixel after three row ends, above the top row.
  for (const Bytes& bad : {Bytes{0, 2, 1, 1}, Bytes{3, 1}, Bytes{0, 9, 1}, Bytes{0, 0, 0, 0, 0, 0, 1, 1, 0, 1}}) {
    file.pixels = bad;
    EXPECT_EQ(decode(file, image), kYgpMalformed);
  }
}

TEST(Bitmaps, BitFieldsBecomeColours) {
  BitmapFile file{1, 1, 16, 3, 0, {0xF800, 0x07E0, 0x001F}, {0xFF, 0xFF, 0, 0}, 40};
  DecodedImage image;
  ASSERT_EQ(decode(file, image), kYgpDone);
  EXPECT_EQ(image.header.bitCount, 24);
  // The bits are shifted up, not stretched to 255: 31 << 3 is 0xF8 for red and blue, 63 << 2 is
  // 0xFC for green.
  EXPECT_EQ(pixelOf(image, 0, 0), 0xF8FCF8u);
  file.bits = 32;
  file.table = {0xFFC00000, 0, 0xFF};  // ten bits of red, no green
  // Read as 0x80403412. The red mask leaves 0x80400000, of which the upper eight bits are 0x80;
  // blue is the lowest byte, 0x12.
  file.pixels = {0x12, 0x34, 0x40, 0x80};
  ASSERT_EQ(decode(file, image), kYgpDone);
  EXPECT_EQ(pixelOf(image, 0, 0), 0x800012u);
}

TEST(Bitmaps, Codes) {
  DecodedImage image;
  BitmapFile file;
  file.pixels = Bytes(24, 7);
  ASSERT_EQ(decode(file, image), kYgpDone);
  // 12 bytes for the first row and 9 for the last are enough; with 20 a colour byte is lacking.
  file.pixels.resize(21);  // without the last row's filling
  EXPECT_EQ(decode(file, image), kYgpDone);
  file.pixels.resize(20);
  EXPECT_EQ(decode(file, image), kYgpMalformed);

  // Each change is made to a new file that would otherwise decode, so the code belongs to that
  // change alone.
  const auto with = [&](auto change) {
    BitmapFile other;
    other.pixels = Bytes(24, 7);
    change(other);
    return decode(other, image);
  };
  EXPECT_EQ(with([](auto& f) { f.headerSize = 108; }), kYgpOtherFormat);
  EXPECT_EQ(with([](auto& f) { f.width = 0; }), kYgpMalformed);
  // This height cannot be negated in 32 bits, so it has no number of rows.
  EXPECT_EQ(with([](auto& f) { f.height = INT32_MIN; }), kYgpMalformed);
  // 60000 x 60000 x 3 bytes are 10.8 billion. The size is refused before the 24 bytes of pixels
  // are found too few.
  EXPECT_EQ(with([](auto& f) { f.width = f.height = 60000; }), kYgpNoMemory);
  EXPECT_EQ(with([](auto& f) { f.bits = 2; }), kYgpInvalid);
  EXPECT_EQ(with([](auto& f) { f.compression = 1; }), kYgpInvalid);
  // Four bytes for each colour make 2^32, which would wrap to 0 in 32 bits.
  EXPECT_EQ(with([](auto& f) { f.bits = 8, f.colors = 0x40000000; }), kYgpMalformed);
  EXPECT_EQ(BmpLoaderObject().Decode({}, image), kYgpInvalid);
}

// What is saved comes back, whatever the depth, the format and the order of the rows.
TEST(Bitmaps, SaveAndLoad) {
  const BmpLoaderObject loader;
  Dice dice(41);
  DibSurface surface;
  for (const int bits : {8, 32}) {
    for (const int format : {0, 1, 2}) {
      makeRandom(surface, 5, 3, bits, dice);
      // A negative height turns the rows round: what loads as the top row was row 2 of the
      // surface, hence the choice of row below.
      for (const int32_t height : {3, -3}) {
        ByteWriter file;
        const auto write = [&](ByteView part) { return file.bytes(part), true; };
        const int result = loader.Save(format, {surface.GetPixels(), 5, height, bits, surface.GetPitch()}, write);
        ASSERT_EQ(result, format && bits == 8 ? kYgpMalformed : kYgpDone);
        if (result) continue;
        DecodedImage image;
        ASSERT_EQ(loader.Decode(file.data(), image), kYgpDone);
        const uint32_t saved = surface.GetPixel(4, height > 0 ? 0 : 2);
        uint32_t loaded = 0;
        // Format 2 stores the alpha as grey: an alpha of 0x80 comes back as 0x808080. An 8-bit
        // index likewise returns as the grey of its number.
        if (bits == 8 || format == 2) {
          EXPECT_EQ(pixelOf(image, 4, 0), (bits == 8 ? saved : saved >> 24) * 0x010101);
        } else {
          // Unlike pixelOf(), this conversion keeps the top byte, which tells format 1, with its
          // alpha, from format 0, which reads as opaque.
          ConvertDibRectTo32({reinterpret_cast<uint8_t*>(&loaded), 4, 1, 1}, image.view(), {4, 0});
          EXPECT_EQ(loaded, format == 1 ? saved : saved | 0xFF000000);
        }
      }
    }
  }
  const PictureToSave picture{surface.GetPixels(), 5, 3, 32, surface.GetPitch()};
  EXPECT_EQ(loader.Save(0, picture, [](ByteView) { return false; }), kYgpInvalid);  // the disk is full
  // A pitch of 10 fits five pixels of 16 bits, so it is the depth that is refused; in the next
  // case 19 bytes are one short of a row.
  EXPECT_EQ(loader.Save(0, {surface.GetPixels(), 5, 3, 16, 10}, [](ByteView) { return true; }), kYgpInvalid);
  EXPECT_EQ(loader.Save(0, {surface.GetPixels(), 5, 3, 32, 19}, [](ByteView) { return true; }), kYgpInvalid);
  EXPECT_EQ(loader.Save(3, picture, [](ByteView) { return true; }), kYgpMalformed);
}

TEST(Bitmaps, SurviveDamage) {
  Dice dice(42);
  const BmpLoaderObject loader;
  for (int round = 0; round < 40000; ++round) {
    // Braces evaluate from left to right, so the fixed seed gives the same files on each run.
    BitmapFile file{dice.number(-2, 20), dice.number(-9, 9), std::array{1, 4, 8, 16, 24, 32}[dice.number(0, 5)]};
    file.compression = static_cast<uint32_t>(dice.number(0, 3));
    file.colors = static_cast<uint32_t>(dice.number(0, 20));
    for (int i = dice.number(0, 20); i > 0; --i) file.table.push_back(dice.word());
    for (int i = dice.number(0, 400); i > 0; --i) {
      // Small values are frequent because 0, 1 and 2 are the escape codes of run lengths.
      file.pixels.push_back(static_cast<uint8_t>(dice.chance(60) ? dice.number(0, 4) : dice.word()));
    }
    Bytes bytes = file.bytes();
    // Damages the header behind width and height, which end at byte 25.
    if (dice.chance(30)) bytes[dice.number(26, 53)] = static_cast<uint8_t>(dice.word());
    DecodedImage image;
    if (loader.Decode(bytes, image) == kYgpDone && image.header.width < 100) pixelOf(image, 0, 0);
  }
}

}  // namespace
}  // namespace vn
