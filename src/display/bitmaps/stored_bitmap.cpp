/*
 * Manages a picture's own pixel block: creation releases the old block before asking for the new
 * one, and resizing reuses the block where it can and else creates anew. On success both go
 * through takeSize, which keeps size, pitch and clip rectangle in step.
 */
#include "display/bitmaps/stored_bitmap.h"

#include <cstring>
#include <utility>

namespace vn {

int StoredBitmap::createPixels(int32_t width, int32_t height, int bits) {
  releasePixels();
  if (width < 1 || height < 1 || bits < 8 || bits > 32) return 1;
  const int64_t pitch = pitchFor(width, bits);
  if (!store_.allocate(pitch, height)) return 2;
  bits_ = static_cast<uint8_t>(bits);
  takeSize(width, height, pitch);
  return 0;
}

int StoredBitmap::resizePixels(int32_t width, int32_t height, bool mayKeep) {
  if (!store_.data() || width < 1 || height < 1) return 1;
  if (width == width_ && height == height_) return 0;
  const int64_t pitch = pitchFor(width, bits_);
  // The block must hold pitch * height bytes: 40000 bytes made for 100 x 100 at 32 bits also take
  // 50 x 200. Rows are not rearranged for the new pitch.
  if (mayKeep && pitch <= store_.size() / height) {
    takeSize(width, height, pitch);
    return 0;
  }
  // createPixels clears the key through releasePixels, even when it fails; it is put back on
  // success alone.
  const uint32_t key = colorKey_;
  const int result = createPixels(width, height, bits_);
  if (result == 0) colorKey_ = key;
  return result;
}

void StoredBitmap::takeSize(int32_t width, int32_t height, int64_t pitch) {
  width_ = width;
  height_ = height;
  pitch_ = static_cast<int32_t>(pitch);
  SetClipRect(nullptr);
}

void StoredBitmap::releasePixels() {
  store_.release();
  width_ = 0;
  colorKey_ = kNoColorKey;
}

// Colour key, offsets and user word stay with their objects.
void StoredBitmap::swapPixels(StoredBitmap& other) {
  std::swap(store_, other.store_);
  std::swap(bits_, other.bits_);
  std::swap(width_, other.width_);
  std::swap(height_, other.height_);
  std::swap(pitch_, other.pitch_);
  std::swap(clip_, other.clip_);
}

uint32_t StoredBitmap::pixelAt(int32_t x, int32_t y) const {
  if (!store_.data() || !GetFullRect().contains(Point{x, y})) return kNoColorKey;
  if (bits_ != 8 && bits_ != 16 && bits_ != 32) return kNoColorKey;
  uint32_t value = 0;
  std::memcpy(&value, store_.data() + int64_t{y} * pitch_ + int64_t{x} * (bits_ / 8), bits_ / 8);
  return value;
}

}  // namespace vn
