// A picture with a pixel block of its own: the common part of DibImage and MemoryBitmap.
#pragma once

#include "display/bitmaps/bitmap_base.h"
#include "display/bitmaps/pixel_store.h"

namespace vn {

class StoredBitmap : public BitmapBase {
 public:
  int32_t GetBits() const override { return bits_; }
  uint8_t* GetPixels() override { return store_.data(); }
  const uint8_t* pixels() const { return store_.data(); }

 protected:
  // 0; 1: a side below 1 or fewer than 8 bits; 2: no memory. The old block is released first. New pixels are zero.
  int createPixels(int32_t width, int32_t height, int bits);
  // 0; 1: no pixels yet or a side below 1; 2: no memory. The colour key stays. A block that is large enough is kept,
  // with what it holds.
  int resizePixels(int32_t width, int32_t height, bool mayKeep);
  void releasePixels();
  void swapPixels(StoredBitmap& other);          // with size, depth and clip rectangle
  uint32_t pixelAt(int32_t x, int32_t y) const;  // 0xFFFFFFFF outside and at depths other than 8, 16 and 32

 private:
  void takeSize(int32_t width, int32_t height, int64_t pitch);

  PixelStore store_;
  uint8_t bits_ = 0;
};

}  // namespace vn
