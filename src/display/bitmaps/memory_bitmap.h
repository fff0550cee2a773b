// A plain pixel block of 8, 16 or 32 bits that two threads share: one fills it (a movie's decoder), the other draws
// from it. Both hold the lock while they use the pixels; making, resizing and freeing take it by themselves.
#pragma once

#include "display/bitmaps/stored_bitmap.h"
#include "platform/threads.h"

namespace vn {

class MemoryBitmap : public StoredBitmap {
 public:
  ~MemoryBitmap() override { Free(); }

  // Results as in StoredBitmap.
  int Create(int32_t width, int32_t height, int bits);
  int Resize(int32_t width, int32_t height);
  void Free();
  Lock& lock() { return lock_; }

  BitmapKind GetKind() const override { return BitmapKind::kMemoryBitmap; }
  uint32_t GetPixel(int32_t x, int32_t y) const { return pixelAt(x, y); }
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override;  // 8 bits: the index `r`; 16 bits: the 5-6-5 value
  int SetColorKeyAt(int32_t x, int32_t y) override { return keySet(GetPixel(x, y)); }

 private:
  Lock lock_;
};

}  // namespace vn
