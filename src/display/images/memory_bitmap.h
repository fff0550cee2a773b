// A plain pixel block of 8, 16 or 32 bits that two threads share: one fills it (a movie's decoder), the other draws
// from it. Both hold the lock while they use the pixels; making, resizing and freeing take it by themselves.
#pragma once

#include "display/images/bitmap_base.h"
#include "display/images/pixel_store.h"
#include "platform/threads.h"

namespace vn {

class MemoryBitmap : public BitmapBase {
 public:
  ~MemoryBitmap() override { Free(); }

  // 0; 1: a side below 1 or fewer than 8 bits; 2: no memory. New pixels are zero.
  int Create(int32_t width, int32_t height, int bits);
  // 0; 1: no pixels yet or a side below 1; 2: no memory. Memory that is large enough is kept.
  int Resize(int32_t width, int32_t height);
  void Free();
  Lock& lock() { return lock_; }

  BitmapKind GetKind() const override { return BitmapKind::kMemoryBitmap; }
  int32_t GetBits() const override { return bits_; }
  uint8_t* GetPixels() override { return pixels_.data(); }
  uint32_t GetPixel(int32_t x, int32_t y) const;                 // 0xFFFFFFFF outside and at other depths
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override;  // 8 bits: the index `r`; 16 bits: the 5-6-5 value
  int SetColorKeyAt(int32_t x, int32_t y) override { return keySet(GetPixel(x, y)); }

 private:
  PixelStore pixels_;
  uint8_t bits_ = 0;
  Lock lock_;
};

}  // namespace vn
