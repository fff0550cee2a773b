/*
 * Builds YMG streams and files by hand and checks what the decoder makes of them. The stream tests
 * put one code behind a run of literals and compare the unpacked units with a plain copy loop. The
 * file tests assemble header, palette or colours and alpha with picture, then decode them through
 * YmgLoaderObject, either into a DecodedImage or into memory that a DecodeTarget hands out.
 * Damaged input must end in an error code or a failed unpack.
 */
#include "display/images/ymg.h"

#include <gtest/gtest.h>

#include <array>
#include <numeric>

#include "display/images/ymg_loader.h"
#include "display/pictures.h"

namespace vn {
namespace {

using Units = std::vector<uint32_t>;

Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// Units of 1 or 3 bytes as literal codes.
Bytes literals(const Units& units, int unitBytes) {
  // Up to 32 units share one leading byte that holds their number less one, and units are written
  // low byte first. 40 units become 0x1F, 32 units, 0x07, 8 units.
  Bytes codes;
  for (size_t i = 0; i < units.size(); ++i) {
    if (i % 32 == 0) codes.push_back(static_cast<uint8_t>(std::min<size_t>(32, units.size() - i) - 1));
    for (int byte = 0; byte < unitBytes; ++byte) codes.push_back(static_cast<uint8_t>(units[i] >> 8 * byte));
  }
  return codes;
}

// Unpacks the codes and an end mark; empty when that fails. A width of 0 means a stream of bytes.
Units unpacked(const Bytes& codes, size_t count, size_t width) {
  // 0xFF ends the stream; 0xAB stands for whatever follows and must be left in the view.
  const Bytes stream = codes + Bytes{0xFF, 0xAB};
  ByteView data = stream;
  Units units(count);
  Bytes bytes(count);
  const bool whole =
      width ? unpackYmgColors(data, units.data(), count, width) : unpackYmgBytes(data, bytes.data(), count);
  if (!whole) return {};
  EXPECT_EQ(data.size(), 1u) << "the next stream begins behind the end mark";
  if (!width) units.assign(bytes.begin(), bytes.end());
  return units;
}

// What a code appends: `length` units copied from `distance` back, or (distance 0) the value 77.
struct Code {
  Bytes code;
  size_t length, distance;
};

void check(const Code& code, const Units& before, int unitBytes, size_t width) {
  Units expected = before;
  for (size_t i = 0; i < code.length; ++i) {
    // Counts back from the growing end, so a distance shorter than the length repeats units just
    // added: length 17 at distance 2 repeats the last pair.
    expected.push_back(code.distance ? expected[expected.size() - code.distance] : 77);
  }
  EXPECT_TRUE(unpacked(literals(before, unitBytes) + code.code, expected.size(), width) == expected)
      << std::hex << int{code.code[0]};
}

TEST(Ymg, ByteCodes) {
  Units before(5000);
  // 31 is odd, so a block of 256 holds each byte value once, and i / 256 shifts the next block by
  // one. A distance that is wrong by 256 therefore shows as well.
  for (size_t i = 0; i < before.size(); ++i) before[i] = (i * 31 + i / 256) & 0xFF;
  // The entries sit mostly at the ends of a code's range. 0x7F 0xFF carries 13 bits, 8191 + 35 =
  // 8226; 0x83 0xFF means length 3 + 2 and distance 255 + 2. The last code is 0xFE because 0xFF is
  // the end mark.
  for (const Code& code : {
           Code{{0x40, 77}, 3, 0},
           Code{{0x5F, 77}, 34, 0},
           Code{{0x60, 0x00, 77}, 35, 0},
           Code{{0x7F, 0xFF, 77}, 8226, 0},
           Code{{0x80, 0x00}, 2, 2},
           Code{{0x8F, 0x00}, 17, 2},
           Code{{0x83, 0xFF}, 5, 257},
           Code{{0x90, 0x00, 0x00}, 4, 3},
           Code{{0x9F, 0xFF, 0xFF}, 259, 4098},
           Code{{0xA1, 0x09}, 3, 268},
           Code{{0xBF, 0xFF}, 4, 4098},
           Code{{0xC0}, 1, 1},
           Code{{0xDF}, 1, 32},
           Code{{0xE0}, 2, 2},
           Code{{0xFE}, 2, 32},
       }) {
    check(code, before, 1, 0);
  }
}

TEST(Ymg, ColourCodes) {
  // 6000 different units reach beyond the longest distance below, 1039 * 5 - 1 = 5194, so a wrong
  // distance cannot yield the right colour.
  Units before(6000);
  std::iota(before.begin(), before.end(), 100);
  // The width is 5, so distances may be given as rows. 0xC5 0x02 carries 0x102 = 258, plus 16 is
  // 274 rows, and one more unit to the left. 0xF0 to 0xFE reach 1 to 15 rows up and one to the
  // right.
  for (const Code& code : {
           Code{{0x40, 77, 0, 0}, 2, 0},
           Code{{0x5F, 77, 0, 0}, 33, 0},
           Code{{0x60, 0x00, 77, 0, 0}, 34, 0},
           Code{{0x7F, 0xFF, 77, 0, 0}, 8225, 0},
           Code{{0x80, 0x00}, 1, 2},
           Code{{0x8F, 0xFF}, 16, 257},
           Code{{0x9F, 0xFF, 0xFF}, 256, 4097},
           Code{{0xA0, 0x00, 0x00, 0xFF}, 256, 4098},
           Code{{0xA0, 0x01, 0x02, 0x00}, 1, 4356},
           Code{{0xB0}, 1, 2},
           Code{{0xB7}, 1, 9},
           Code{{0xB8, 0x00}, 1, 10},
           Code{{0xBF, 0xFF}, 1, 2057},
           Code{{0xC1, 0x02}, 1, 274 * 5},  // rows above: the same column, one to the left, one to the right
           Code{{0xC5, 0x02}, 1, 274 * 5 + 1},
           Code{{0xCB, 0xFF}, 1, 1039 * 5 - 1},
           Code{{0xCC, 0x00}, 1, 2058},
           Code{{0xCF, 0xFF}, 1, 3081},
           Code{{0xD0}, 1, 5},
           Code{{0xDF}, 1, 80},
           Code{{0xE0}, 1, 6},
           Code{{0xEF}, 1, 81},
           Code{{0xF0}, 1, 4},
           Code{{0xFE}, 1, 74},
       }) {
    check(code, before, 3, 5);
  }
}

TEST(Ymg, LongLiteralRuns) {
  for (const size_t count : {33, 288, 8224}) {
    // 13 bits hold the count less 33, high bits first: 8224 gives 8191, the bytes 0x3F 0xFF. One
    // byte code carries on where the short literals stop at 32.
    const Bytes head = {static_cast<uint8_t>(0x20 | (count - 33) >> 8), static_cast<uint8_t>(count - 33)};
    EXPECT_EQ(unpacked(head + Bytes(count, 9), count, 0), Units(count, 9));
    EXPECT_EQ(unpacked(head + Bytes(count * 3, 9), count, 7), Units(count, 0x090909));
  }
}

TEST(Ymg, DamagedStreamsFail) {
  struct Case {
    const char* what;
    Bytes codes;
    size_t count;
  };
  // These streams skip the helper unpacked because some must lack the end mark it adds. The output
  // has exactly count bytes, so the run of 8226 has to be refused at 10.
  for (const Case& c : {
           Case{"ends early", {0x00, 1, 0xFF}, 2},
           Case{"holds too much", {0x01, 1, 2, 0xFF}, 1},
           Case{"has no end mark", {0x00, 1}, 1},
           Case{"is cut inside literals", {0x05, 1, 2}, 6},
           Case{"refers to before the beginning", {0x00, 1, 0xC1, 0xFF}, 2},
           Case{"repeats beyond the end", {0x7F, 0xFF, 1, 0xFF}, 10},
           Case{"is empty", {}, 1},
       }) {
    ByteView data = c.codes;
    Bytes out(c.count);
    EXPECT_FALSE(unpackYmgBytes(data, out.data(), c.count)) << c.what;
  }
  // In a picture of one column, the pixel above and to the right is the pixel itself.
  EXPECT_TRUE(unpacked({0x00, 1, 2, 3, 0xF0}, 2, 1).empty());
  // With a width of 1 the pixel straight above is one unit back, which exists.
  EXPECT_FALSE(unpacked({0x00, 1, 2, 3, 0xD0}, 2, 1).empty());
}

// A picture of 3 x 2 pixels: the colours 1 to 6, alpha or index 10 to 15.
Bytes picture(int form, int depth, const Bytes& extra = {0}) {
  // Form 0 has no form byte and no offsets, form 1 puts the offsets before the size, and form 2
  // puts them after it, followed by the extra data. A depth other than 8 and 24 is written like
  // 32, which lets a test pass 16.
  ByteWriter file;
  file.text("YMG");
  const auto offset = [&] {
    file.write<int16_t>(-5);
    file.write<int16_t>(7);
  };
  if (form) file.u8(static_cast<uint8_t>(form));
  file.u8(static_cast<uint8_t>(depth));
  if (form == 1) offset();
  file.u16(3);
  file.u16(2);
  if (form == 2) offset();
  if (form == 2) file.bytes(extra);
  if (depth == 8) {
    Bytes palette(1024);
    for (int i = 0; i < 6; ++i) palette[(10 + i) * 4] = static_cast<uint8_t>(1 + i);
    // The fourth byte of a palette entry must not reach the pixels: the 32-bit output of pixel 0
    // is expected to be plain 1.
    palette[10 * 4 + 3] = 0x99;
    file.bytes(literals(Units(palette.begin(), palette.end()), 1));
  } else {
    file.bytes(literals({1, 2, 3, 4, 5, 6}, 3));
  }
  file.u8(0xFF);
  // The second stream holds indices at 8 bits and alpha at 32; at 24 bits the file ends after the
  // colours.
  if (depth != 24) file.bytes(literals({10, 11, 12, 13, 14, 15}, 1));
  if (depth != 24) file.u8(0xFF);
  return file.take();
}

// Hands the decoder rows of a pitch chosen by the test and records what was asked for. The pitch
// must hold a full row at the requested depth, since the size is pitch times height.
struct MemoryTarget : DecodeTarget {
  explicit MemoryTarget(int32_t pitch) : pitch(pitch) {}
  Room Allocate(int32_t width, int32_t height, int bits, bool alpha, bool withPalette) override {
    asked = {width, height};
    pixelBits = bits;
    hasAlpha = alpha;
    // Filled with 0xCC so that bytes the decoder leaves out do not pass for zeros.
    pixels.assign(size_t(pitch) * height, 0xCC);
    return {pixels.data(), pitch, withPalette ? palette.data() : nullptr};
  }
  void Release() override { pixels.clear(); }

  Size asked;
  int pixelBits = 0;
  bool hasAlpha = false;
  int32_t pitch;
  Bytes pixels;
  Palette palette{};
};

TEST(Ymg, HeaderFormsAndDepths) {
  const YmgLoaderObject loader;
  for (const int form : {0, 1, 2}) {
    for (const int depth : {8, 24, 32}) {
      DecodedImage image;
      ASSERT_EQ(loader.Decode(picture(form, depth), image), kYgpDone) << form << " " << depth;
      EXPECT_EQ(image.notes.offsetX, form ? -5 : 0);
      EXPECT_EQ(image.notes.offsetY, form ? 7 : 0);
      uint32_t shown[6];
      ASSERT_TRUE(ConvertDibRectTo32({reinterpret_cast<uint8_t*>(shown), 12, 3, 2}, image.view(), {0, 0}));
      // Index 4 is the middle of the second row: colour 5, with alpha 14 at depth 32 and opaque
      // otherwise.
      EXPECT_EQ(shown[4], (depth == 32 ? 14u << 24 : 0xFF000000) | 5);

      PictureNotes notes;
      // 12 and 3 bytes fit three pixels exactly at 32 and 8 bits; 16 and 4 leave a gap after each
      // row, so the pixel at index 4 moves to index 5.
      MemoryTarget tight(12), wide(16), eight(3), padded(4);
      ASSERT_EQ(loader.DecodeInto(picture(form, depth), tight, false, notes), kYgpDone);
      EXPECT_EQ(notes.offsetX, form ? -5 : 0);
      EXPECT_EQ(tight.asked, (Size{3, 2}));
      EXPECT_EQ(tight.hasAlpha, depth == 32);
      const auto* pixels = reinterpret_cast<const uint32_t*>(tight.pixels.data());
      EXPECT_EQ(pixels[0], depth == 32 ? 10u << 24 | 1 : 1u);
      ASSERT_EQ(loader.DecodeInto(picture(form, depth), wide, false, notes), kYgpDone);
      EXPECT_EQ(reinterpret_cast<const uint32_t*>(wide.pixels.data())[5], pixels[4]);
      ASSERT_EQ(loader.DecodeInto(picture(form, depth), eight, true, notes), kYgpDone);
      // A picture without indices is turned to grey: blue 5 has the weight 29, and 145 >> 8 is 0.
      // Its palette stays untouched.
      EXPECT_EQ(eight.pixels[4], depth == 8 ? 14 : 29 * 5 >> 8);
      EXPECT_EQ(eight.palette[14], depth == 8 ? 5u : 0u);
      ASSERT_EQ(loader.DecodeInto(picture(form, depth), padded, true, notes), kYgpDone);
      EXPECT_EQ(padded.pixels[5], eight.pixels[4]);
      EXPECT_EQ(padded.pixelBits, 8);
    }
  }
}

TEST(Ymg, ExtraDataIsAChainOfBlocks) {
  const YmgLoaderObject loader;
  // A block is the byte 1, a 32-bit length that counts its own four bytes, and the data: 6 covers
  // 'a' and 'b'. A 0 ends the chain and is not kept.
  const Bytes chain = {1, 6, 0, 0, 0, 'a', 'b', 1, 5, 0, 0, 0, 'c', 0};
  DecodedImage image;
  ASSERT_EQ(loader.Decode(picture(2, 24, chain), image), kYgpDone);
  EXPECT_EQ(image.notes.extra, Bytes(chain.begin(), chain.end() - 1));
  // Lengths 3 and 0 are smaller than the length field itself, and 0xFFFFFFFF runs past the file.
  for (const Bytes& bad : {Bytes{1, 3, 0, 0, 0, 0}, Bytes{1, 0xFF, 0xFF, 0xFF, 0xFF, 0}, Bytes{1, 0, 0, 0, 0}}) {
    EXPECT_EQ(loader.Decode(picture(2, 24, bad), image), kYgpMalformed);
  }
}

TEST(Ymg, Codes) {
  const YmgLoaderObject loader;
  DecodedImage image;
  EXPECT_FALSE(loader.IsSupported(asBytes("YMG"), ""));
  EXPECT_EQ(loader.Decode({}, image), kYgpInvalid);
  EXPECT_EQ(loader.Decode(asBytes("BMxxxxxxxxxx"), image), kYgpOtherFormat);
  EXPECT_EQ(loader.Decode(picture(0, 16), image), kYgpInvalid);
  Bytes cut = picture(0, 32);
  // Removes the last end mark and two alpha values.
  cut.erase(cut.end() - 3, cut.end());
  EXPECT_EQ(loader.Decode(cut, image), kYgpMalformed);
  // Claims 65535 x 65535 pixels, but its stream holds a single run of two.
  const Bytes huge = {'Y', 'M', 'G', 32, 0xFF, 0xFF, 0xFF, 0xFF, 0x40, 1, 2, 3, 0xFF};
  EXPECT_EQ(loader.Decode(huge, image), kYgpMalformed);

  std::vector<std::pair<int, int>> steps;
  // Returning 1 asks for a stop, yet both calls are expected, at 0 and at 2 of 2.
  const ImageProgress stop = [&](int done, int total) {
    steps.emplace_back(done, total);
    return 1;
  };
  EXPECT_EQ(loader.Decode(picture(0, 24), image, stop), kYgpStopped);
  EXPECT_EQ(steps, (std::vector<std::pair<int, int>>{{0, 2}, {2, 2}}));
}

// Sound pictures with random damage; the sanitizers watch.
TEST(Ymg, SurvivesDamage) {
  Dice dice(31);
  const YmgLoaderObject loader;
  int whole = 0;
  for (int round = 0; round < 15000; ++round) {
    Bytes file = picture(dice.number(0, 2), std::array{8, 24, 32}[dice.number(0, 2)]);
    const size_t streams = file.size() / 3;
    for (int i = dice.number(1, 6); i > 0; --i)
      file[dice.number(3, static_cast<int32_t>(file.size()) - 1)] = static_cast<uint8_t>(dice.word());
    for (int i = dice.number(0, 60); i > 0; --i) {  // codes of all kinds
      file.insert(file.begin() + streams, static_cast<uint8_t>(dice.word()));
    }
    DecodedImage image;
    whole += loader.Decode(file, image) == kYgpDone;
    PictureNotes notes;
    MemoryTarget target(12);
    // The target's rows fit three 32-bit pixels, so DecodeInto runs only if the damaged header
    // still says 3 x 2; the height is held as -2.
    if (image.header.width == 3 && image.header.height == -2) loader.DecodeInto(file, target, dice.chance(50), notes);
  }
  // More than half of the files must fail, which shows that the damage reaches the decoder.
  EXPECT_LT(whole, 7500);
}

}  // namespace
}  // namespace vn
