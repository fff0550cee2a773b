// Small pictures for the kernel tests: rows lie further apart than they are wide, and what lies between must stay.
#pragma once

#include <random>
#include <vector>

#include "display/kernels/area.h"

namespace vn {

// One generator with a fixed seed serves the whole program, so a run can be repeated, but what a
// test draws depends on the tests that ran before it.
inline std::mt19937 random(1);

// The limit must be above 0; results go from 0 to limit - 1.
inline int32_t randomBelow(int32_t limit) { return static_cast<int32_t>(random() % static_cast<uint32_t>(limit)); }

template <class Pixel>
struct Picture {
  int32_t width, height, rowPixels;
  std::vector<Pixel> pixels;

  Picture(int32_t width, int32_t height) : width(width), height(height), rowPixels(width + randomBelow(5)) {
    // Extreme channel values are what rounding and saturation stumble over.
    for (int32_t i = 0; i < rowPixels * height; ++i) {
      uint32_t pixel = random();
      for (int shift = 0; shift < 32; shift += 8) {
        uint32_t kind = random() % 8;
        // Kind 0 makes the channel 0 and kind 1 makes it 255, so a quarter of the channels get an
        // extreme value.
        if (kind < 2) pixel = (pixel & ~(255u << shift)) | (kind * 255) << shift;
      }
      pixels.push_back(static_cast<Pixel>(pixel));
    }
  }

  // The vector checks the index, but an x between width and rowPixels passes and reads the gap.
  Pixel& at(int64_t x, int64_t y) { return pixels.at(static_cast<size_t>(y * rowPixels + x)); }
  uint8_t* bytes() { return reinterpret_cast<uint8_t*>(pixels.data()); }
  ptrdiff_t pitch() const { return rowPixels * ptrdiff_t{sizeof(Pixel)}; }
  Rect all() const { return {0, 0, width, height}; }

  PixelArea area(const Rect& part) { return PixelArea::of(bytes(), pitch(), sizeof(Pixel), part); }
  PixelArea area() { return area(all()); }
  PixelSource source(const Rect& part, bool mirrored = false, bool flipped = false,
                     const StretchSteps* steps = nullptr) {
    return PixelSource::of(bytes(), pitch(), sizeof(Pixel), part, mirrored, flipped, steps);
  }
  PixelSource source() { return source(all()); }
};

// The part is never empty and assumes that the whole starts at 0, 0. With a right edge of 10 and
// left = 9, right can only become 10.
inline Rect randomPart(const Rect& all) {
  Rect part;
  part.left = randomBelow(all.right);
  part.top = randomBelow(all.bottom);
  part.right = part.left + 1 + randomBelow(all.right - part.left);
  part.bottom = part.top + 1 + randomBelow(all.bottom - part.top);
  return part;
}

}  // namespace vn
