/*
 * Wraps the pixel-block operations of StoredBitmap in the lock and builds colour keys in the
 * format of the pixels.
 */
#include "display/bitmaps/memory_bitmap.h"

#include <mutex>

namespace vn {

int MemoryBitmap::Create(int32_t width, int32_t height, int bits) {
  std::lock_guard guard(lock_);
  return createPixels(width, height, bits);
}

int MemoryBitmap::Resize(int32_t width, int32_t height) {
  std::lock_guard guard(lock_);
  return resizePixels(width, height, true);
}

void MemoryBitmap::Free() {
  std::lock_guard guard(lock_);
  releasePixels();
}

int MemoryBitmap::SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) {
  switch (GetBits()) {
    case 8:
      return keySet(r);
    case 16:
      // Keeps the upper 5, 6 and 5 bits: 255, 128, 0 gives 0xF800 | 0x0400 = 0xFC00.
      return keySet((r & 0xF8u) << 8 | (g & 0xFCu) << 3 | b >> 3);
    case 32:
      return keySet(uint32_t{r} << 16 | uint32_t{g} << 8 | b);
    default:
      return keySet(GetColorKey());
  }
}

}  // namespace vn
