// Pictures for the tests of the graphics library: random pixels, exactly as much memory as they need, so that the
// sanitizers see every step outside. And the library itself, linked directly.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <vector>

#include "display/bitmaps/bitmap_base.h"
#include "display/images/pixelops.h"

namespace vn {

inline std::mt19937 random(1);
inline int32_t randomBelow(int32_t limit) { return static_cast<int32_t>(random() % static_cast<uint32_t>(limit)); }

class Picture : public BitmapBase {
 public:
  Picture(int32_t width, int32_t height, int bits = 32) : bits_(bits), bytes_(size_t(width) * height * bits / 8) {
    width_ = width;
    height_ = height;
    pitch_ = width * bits / 8;
    clip_ = GetFullRect();
    // Sprites are transparent or opaque for long stretches; extreme values are what rounding stumbles over.
    uint32_t alpha = 0;
    for (size_t i = 0; i < bytes_.size(); ++i) {
      if (i % 256 == 0) alpha = random() % 4;
      const bool opaque = alpha == 1, empty = alpha == 2;
      const uint32_t value = random() % 10;
      bytes_[i] = value == 0 ? 0 : value == 1 ? 255 : random();
      if (i % 4 == 3 && (opaque || empty)) bytes_[i] = opaque ? 255 : 0;
    }
  }

  uint32_t& at(int32_t x, int32_t y) { return reinterpret_cast<uint32_t*>(bytes_.data())[y * width_ + x]; }
  uint32_t at(int32_t x, int32_t y) const { return const_cast<Picture*>(this)->at(x, y); }
  uint8_t& at8(int32_t x, int32_t y) { return bytes_[y * width_ + x]; }
  template <class Pixel>
  void fill(Pixel pixel) {  // pixel(x, y)
    for (int32_t y = 0; y < height_; ++y) {
      for (int32_t x = 0; x < width_; ++x) at(x, y) = pixel(x, y);
    }
  }
  const std::vector<uint8_t>& bytes() const { return bytes_; }

  BitmapKind GetKind() const override { return BitmapKind::kMemoryBitmap; }
  int32_t GetBits() const override { return bits_; }
  uint8_t* GetPixels() override { return bytes_.empty() ? nullptr : bytes_.data(); }
  int SetColorKeyRGB(uint8_t, uint8_t, uint8_t) override { return 1; }
  int SetColorKeyAt(int32_t, int32_t) override { return 1; }

 private:
  int32_t bits_;
  std::vector<uint8_t> bytes_;
};

inline const GraphicsLibrary& library() {
  static const std::unique_ptr<GraphicsLibrary> table(GetLibrary());
  return *table;
}

// The greatest difference between two pixels in any channel.
inline int difference(uint32_t a, uint32_t b) {
  int greatest = 0;
  for (int shift = 0; shift < 32; shift += 8) {
    greatest = std::max(greatest, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
  }
  return greatest;
}

// Everything outside of what an operation says that it changed must be as before.
inline void expectUntouchedOutside(const Picture& before, const Picture& after, const Rect& changed) {
  for (int32_t y = 0; y < before.GetHeight(); ++y) {
    for (int32_t x = 0; x < before.GetWidth(); ++x) {
      if (!changed.contains(Point{x, y})) {
        ASSERT_EQ(before.at(x, y), after.at(x, y)) << "at " << x << ", " << y;
      }
    }
  }
}

}  // namespace vn
