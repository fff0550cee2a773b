#include "gamekit/picture.h"

#include <gtest/gtest.h>

#include <random>

#include "display/images/ymg.h"
#include "display/images/ymg_loader.h"
#include "gamekit/picture_packer.h"

namespace vn::gamekit {
namespace {

// Pictures with flat parts, patterns, gradients and noise, so that every code pays somewhere; some with long runs.
Picture sample(int32_t width, int32_t height, uint32_t seed, uint32_t mask, uint32_t colors) {
  std::mt19937 dice(seed);
  const int32_t part = seed % 4 == 3 ? 80 : 16;
  Picture picture{width, height, {}};
  for (int32_t i = 0; i < width * height; ++i) {
    const int32_t x = i % width, y = i / width;
    uint32_t pixel = 0;
    switch ((x / part + y / 16 * 3 + seed) % 6) {
      case 0:
        pixel = 0xFF8040;
        break;
      case 1:
        pixel = (x % 3 + y % 5) * 0x102030;
        break;
      case 2:
        pixel = (x * 0x020100 + y * 0x03) & 0xFFFFFF;
        break;
      case 3:
        pixel = i > 5000 ? picture.pixels[i - dice() % 3 * width - 4100] : dice();
        break;
      case 4:
        pixel = y > 2 ? picture.pixels[i - width * (1 + dice() % 2) + 1 - dice() % 3] : dice();
        break;
      default:
        pixel = dice() % colors * 0x010307;
        break;
    }
    picture.pixels.push_back((pixel & mask) | ~mask);
  }
  return picture;
}

TEST(GamekitPicture, StreamsUnpackToWhatWasPacked) {
  for (uint32_t seed = 0; seed < 40; ++seed) {
    const int32_t width = 1 + static_cast<int32_t>(seed * 37 % 150), height = 1 + static_cast<int32_t>(seed * 11 % 90);
    const Picture picture = sample(width, height, seed, 0xFFFFFF, 1 + seed * 9);
    const size_t count = picture.pixels.size();
    const Bytes colors = packColors(picture.pixels, width);
    std::vector<uint32_t> pixels(count);
    ByteView data = colors;
    ASSERT_TRUE(unpackYmgColors(data, pixels.data(), count, width)) << seed;
    EXPECT_TRUE(data.empty());
    for (uint32_t& pixel : pixels) pixel |= 0xFF000000;
    ASSERT_EQ(pixels, picture.pixels) << seed;

    Bytes values(count), unpacked(count);
    for (size_t i = 0; i < count; ++i) values[i] = static_cast<uint8_t>(picture.pixels[i]);
    const Bytes packed = packBytes(values);
    data = packed;
    ASSERT_TRUE(unpackYmgBytes(data, unpacked.data(), count)) << seed;
    ASSERT_EQ(unpacked, values) << seed;
  }
}

TEST(GamekitPicture, StreamsAreAsSmallAsCanBe) {
  const auto colors = [](std::vector<uint32_t> pixels, size_t width) { return packColors(pixels, width).size(); };
  EXPECT_EQ(colors(std::vector<uint32_t>(8225, 7), 5), 6u);    // one run
  EXPECT_EQ(colors(std::vector<uint32_t>(16450, 7), 5), 11u);  // the second run is longer than any copy
  EXPECT_EQ(colors({1, 2, 3, 1, 2, 3}, 3), 13u);               // three literals, then a copy
  EXPECT_EQ(colors({1, 2, 3, 9, 2, 8}, 3), 19u);
  const auto bytes = [](const Bytes& values) { return packBytes(values).size(); };
  EXPECT_EQ(bytes(Bytes(8226, 7)), 4u);
  EXPECT_EQ(bytes({1, 2, 1, 2}), 5u);
  EXPECT_EQ(bytes({1, 2, 3, 4, 5, 1, 2, 3}), 9u);
  EXPECT_EQ(bytes({}), 1u);
}

TEST(GamekitPicture, DepthFollowsTheColours) {
  const YmgLoaderObject loader;
  struct Case {
    Picture picture;
    int depth;
  };
  Picture gray = sample(40, 30, 1, 0xFF, 200), few = sample(40, 30, 2, 0xFFFFFF, 4), clear = few;
  for (uint32_t& pixel : gray.pixels) pixel = 0xFF000000 | (pixel & 0xFF) * 0x010101;
  for (uint32_t& pixel : few.pixels) pixel = 0xFF000000 | (pixel % 7 * 0x112200);
  clear.pixels[5] = 0x12345678;
  for (const Case& c : {Case{gray, 8}, {few, 8}, {clear, 32}, {sample(90, 90, 2, 0xFFFFFF, 1000), 24}}) {
    const Bytes file = packPicture(c.picture, {-3, 400});
    YmgHeader header;
    ASSERT_EQ(readYmgHeader(file, header), kYgpDone);
    EXPECT_EQ(header.depth, c.depth);
    EXPECT_EQ(header.offsetX, -3);
    EXPECT_EQ(header.offsetY, 400);
    DecodedImage image;
    ASSERT_EQ(loader.Decode(file, image), kYgpDone);
    std::vector<uint32_t> pixels(c.picture.pixels.size());
    ASSERT_TRUE(ConvertDibRectTo32(
        {reinterpret_cast<uint8_t*>(pixels.data()), c.picture.width * 4, c.picture.width, c.picture.height},
        image.view(), {0, 0}));
    EXPECT_EQ(pixels, c.picture.pixels);
    if (c.depth == 8 && c.picture.pixels == gray.pixels) {
      EXPECT_EQ(image.bits[77], gray.pixels[77] & 0xFF);  // a mask's indices are its levels
    }
  }
}

}  // namespace
}  // namespace vn::gamekit
