/*
 * Checks the memory behind pictures: which sizes are accepted, how rows are laid out, and when
 * pixels, clip rectangle and colour key outlive a change of size. Create() starts afresh and
 * releases the pixels if it fails, while Resize() works on an existing picture and keeps its block
 * if it can. Clipping governs what the fills may touch, so those tests set a clip rectangle first.
 * The results are numbers: 0 for done, 1 for a wrong argument or state, 2 for too much memory.
 */
#include "display/images/dib_image.h"

#include <gtest/gtest.h>

#include "display/bitmaps/memory_bitmap.h"

namespace vn {
namespace {

TEST(DibImage, RefusesWhatCannotBe) {
  struct Case {
    int32_t width, height;
    int bits, result;
  };
  // The products need more than 32 bits, and the last large one nearly fills 64: (2^31 - 1)^2 x 4
  // is just under 2^64, too much for a signed number.
  for (const Case& c : {Case{0, 10, 32, 1},
                        {10, -1, 32, 1},
                        {10, 10, 4, 1},
                        {10, 10, 200, 1},
                        {INT32_MAX, 1, 32, 2},
                        {65535, 65535, 32, 2},
                        {INT32_MAX, INT32_MAX, 8, 2},
                        {INT32_MAX, INT32_MAX, 32, 2},
                        {3, 2, 8, 0}}) {
    DibImage image;
    // A picture exists beforehand, so a refused Create() must also give up the old pixels.
    image.Create(4, 4, 32);
    EXPECT_EQ(image.Create(c.width, c.height, c.bits), c.result) << c.width << " x " << c.height;
    EXPECT_EQ(image.GetPixels() != nullptr, c.result == 0);
  }
}

TEST(DibImage, AllTogetherHaveALimit) {
  // Each picture takes 11000 x 11000 x 4 = 484 million bytes. Four come to 1.94 billion and pass;
  // a fifth would make 2.42 billion.
  constexpr int32_t kSide = 11000;
  std::vector<std::unique_ptr<DibImage>> images;
  const auto another = [&] {
    images.push_back(std::make_unique<DibImage>());
    return images.back()->Create(kSide, kSide, 32);
  };
  for (int i = 0; i < 4; ++i) EXPECT_EQ(another(), 0);
  EXPECT_EQ(another(), 2);
  // Destroying a picture must give its share back, or the next one would be refused too.
  images.erase(images.begin());
  EXPECT_EQ(another(), 0);
}

TEST(DibImage, RowsAreMultiplesOfFourBytes) {
  DibImage image;
  ASSERT_EQ(image.Create(3, 2, 8), 0);
  EXPECT_EQ(image.GetPitch(), 4);
  ASSERT_EQ(image.Create(3, 2, 32), 0);
  EXPECT_EQ(image.GetPitch(), 12);
  EXPECT_EQ(reinterpret_cast<uintptr_t>(image.GetPixels()) % 8, 0u);
  EXPECT_EQ(image.GetRowPointer(1), image.GetPixels() + 12);
  // Rows run from 0 to 1 here; one past the end already has no address.
  EXPECT_EQ(image.GetRowPointer(2), nullptr);
  EXPECT_EQ(image.GetRowPointer(-1), nullptr);
}

TEST(DibImage, KeepsItsMemoryWhileTheNewSizeFits) {
  DibImage image;
  EXPECT_EQ(image.Resize(5, 5), 1);
  ASSERT_EQ(image.Create(100, 100, 32), 0);
  image.SetRawColorKey(7);
  const uint8_t* pixels = image.GetPixels();
  // The block has 40000 bytes and 4000 are needed, so the address stays. The clip rectangle
  // becomes the whole new picture.
  EXPECT_EQ(image.Resize(50, 20), 0);
  EXPECT_EQ(image.GetPixels(), pixels);
  EXPECT_EQ(image.GetClipRect(), (Rect{0, 0, 50, 20}));
  // 80000 bytes no longer fit, yet the colour key must survive the larger block.
  EXPECT_EQ(image.Resize(200, 100), 0);
  EXPECT_EQ(image.GetPitch(), 800);
  EXPECT_EQ(image.GetColorKey(), 7u);
  EXPECT_EQ(image.Resize(0, 100), 1);
}

TEST(DibImage, ClipsToItself) {
  DibImage image;
  image.Create(10, 10, 32);
  const Rect outside{-5, -5, 20, 20}, empty{3, 3, 3, 8}, part{2, 2, 6, 6};
  EXPECT_TRUE(image.SetClipRect(&outside));
  EXPECT_EQ(image.GetClipRect(), (Rect{0, 0, 10, 10}));
  EXPECT_TRUE(image.SetClipRect(&part));
  // A refused rectangle leaves the previous one in force.
  EXPECT_FALSE(image.SetClipRect(&empty));
  EXPECT_EQ(image.GetClipRect(), part);
  // The first lies right of the clip rectangle and stays unchanged, so its top is still 1 and not
  // 2. The second is cut to the common part.
  Rect beside{8, 1, 12, 5}, across{0, 4, 4, 12};
  EXPECT_FALSE(image.ClipToClip(beside));
  EXPECT_EQ(beside.top, 1);
  EXPECT_TRUE(image.ClipToClip(across));
  EXPECT_EQ(across, (Rect{2, 4, 4, 6}));
}

TEST(DibImage, TakesColorKeysFromPaletteAndPixels) {
  DibImage image;
  image.Create(4, 4, 8);
  EXPECT_EQ(image.SetColorKeyRGB(9, 9, 9), 1);  // no palette
  // Without colours the palette becomes greys, entry i being i * 0x010101, so 9, 9, 9 is found at
  // index 9 and 9, 9, 8 nowhere.
  ASSERT_EQ(image.SetPalette(nullptr, 256, 0), 0);
  EXPECT_EQ(image.SetColorKeyRGB(9, 9, 9), 0);
  EXPECT_EQ(image.GetColorKey(), 9u);
  EXPECT_EQ(image.SetColorKeyRGB(9, 9, 8), 1);
  EXPECT_EQ(image.SetColorKeyAt(1, 1), 0);
  // A place outside the picture also removes the key that was set before.
  EXPECT_EQ(image.SetColorKeyAt(4, 1), 1);
  EXPECT_EQ(image.GetColorKey(), kNoColorKey);

  const uint32_t colors[10] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
  // Only entries 250 to 255 exist for the ten colours, so the last one used is colors[5], which is
  // 6.
  EXPECT_EQ(image.SetPalette(colors, 10, 250), 0);
  EXPECT_EQ((*image.palette())[255], 6u);
  EXPECT_EQ((*image.palette())[249], 249 * 0x010101u);
  // A negative start or count reports success, but entry 3 keeps its grey.
  EXPECT_EQ(image.SetPalette(colors, 10, -3), 0);
  EXPECT_EQ(image.SetPalette(colors, -10, 3), 0);
  EXPECT_EQ((*image.palette())[3], 0x030303u);
}

TEST(DibImage, FillsInsideTheClipRectangle) {
  DibImage image;
  image.Create(4, 3, 32);
  const Rect clip{1, 0, 4, 2}, outside{0, 2, 4, 3}, part{0, 1, 3, 3};
  image.SetClipRect(&clip);
  Rect filled{7, 7, 7, 7};
  // Row 2 lies below the clip rectangle. Nothing is filled, and the caller's rectangle keeps its
  // old value.
  EXPECT_FALSE(image.Fill(1, 2, 3, &outside, &filled));
  EXPECT_EQ(filled, (Rect{7, 7, 7, 7}));
  EXPECT_TRUE(image.FillArgb(0x80402010, &part, &filled));
  EXPECT_EQ(filled, (Rect{1, 1, 3, 2}));
  EXPECT_EQ(image.GetPixel(2, 1), 0x80402010u);
  EXPECT_EQ(image.GetPixel(0, 1), 0u);
  EXPECT_TRUE(image.Fill(1, 2, 3));
  EXPECT_EQ(image.GetPixel(2, 1), 0x010203u);

  // Create() also resets the clip rectangle: the old one ended at x = 4 and would leave out the
  // pixel checked here. In 8 bits the first argument is the index itself.
  image.Create(5, 1, 8);
  EXPECT_TRUE(image.Fill(200, 1, 1));
  EXPECT_EQ(image.GetPixel(4, 0), 200u);
  EXPECT_FALSE(image.FillArgb(1));
}

TEST(MemoryBitmap, HoldsAnyDepthAndReusesItsBlock) {
  MemoryBitmap bitmap;
  ASSERT_EQ(bitmap.Create(10, 2, 24), 0);
  // Ten pixels take 30 bytes, rounded up to 32.
  EXPECT_EQ(bitmap.GetPitch(), 32);
  EXPECT_EQ(bitmap.GetPixel(0, 0), kNoColorKey);
  ASSERT_EQ(bitmap.Create(100, 100, 16), 0);
  EXPECT_EQ(bitmap.SetColorKeyRGB(255, 255, 255), 0);
  EXPECT_EQ(bitmap.GetColorKey(), 0xFFFFu);
  const uint8_t* pixels = bitmap.GetPixels();
  EXPECT_EQ(bitmap.Resize(50, 50), 0);
  // Growing back to the first size needs no new block, since the smaller size did not give up the
  // room.
  EXPECT_EQ(bitmap.Resize(100, 100), 0);
  EXPECT_EQ(bitmap.GetPixels(), pixels);
  EXPECT_EQ(bitmap.SetColorKeyAt(1, 1), 0);
  EXPECT_EQ(bitmap.GetColorKey(), 0u);
  EXPECT_EQ(bitmap.Create(100, 100, 7), 1);
  EXPECT_EQ(bitmap.GetPixels(), nullptr);
}

}  // namespace
}  // namespace vn
