// Random pictures and rectangles for the tests of surfaces.
#pragma once

#include <algorithm>
#include <cstring>
#include <random>
#include <vector>

#include "display/images/dib_surface.h"

namespace vn {

// The seed and the order of calls fix the numbers, so a failing round can be repeated; an added
// call shifts what comes after it.
class Dice {
 public:
  explicit Dice(uint32_t seed) : engine_(seed) {}
  int32_t number(int32_t low, int32_t high) { return std::uniform_int_distribution<int32_t>(low, high)(engine_); }
  bool chance(int percent) { return number(1, 100) <= percent; }
  uint32_t word() { return static_cast<uint32_t>(engine_()); }
  // Corners from well outside to inside a picture of this size.
  Rect rect(int32_t width, int32_t height) {
    // Left may lie beyond right, as with 15 and 3, so empty and reversed rectangles are among the
    // results.
    const Rect r{number(-9, width), number(-9, height), number(0, width + 9), number(0, height + 9)};
    return r;
  }

 private:
  std::mt19937 engine_;
};

inline void fillRandom(DibImage& image, Dice& dice) {
  for (int32_t y = 0; y < image.GetHeight(); ++y) {
    uint8_t* row = image.GetRowPointer(y);
    // Padding behind the last pixel of a row is left as it is.
    for (int32_t i = 0; i < image.GetWidth() * image.GetBits() / 8; ++i) row[i] = static_cast<uint8_t>(dice.word());
  }
}

inline void makeRandom(DibSurface& surface, int32_t width, int32_t height, int bits, Dice& dice) {
  // changesAreMarked looks into the region, so the surface has to be created with one.
  surface.Create(width, height, bits, kWithRegion);
  fillRandom(surface, dice);
}

inline std::vector<uint32_t> pixelsOf(const DibImage& image) {
  std::vector<uint32_t> pixels;
  for (int32_t y = 0; y < image.GetHeight(); ++y) {
    for (int32_t x = 0; x < image.GetWidth(); ++x) pixels.push_back(image.GetPixel(x, y));
  }
  return pixels;
}

// Whatever changed must be marked: pixels outside of the region must be as they were.
inline bool changesAreMarked(DibSurface& surface, const std::vector<uint32_t>& before) {
  // Marking too much passes: a pixel that kept its value is skipped before the region is asked.
  // The list must come from pixelsOf at the same size, as the index is y * width + x.
  for (int32_t y = 0; y < surface.GetHeight(); ++y) {
    for (int32_t x = 0; x < surface.GetWidth(); ++x) {
      if (surface.GetPixel(x, y) == before[static_cast<size_t>(y) * surface.GetWidth() + x]) continue;
      const auto& region = *surface.region();
      if (std::none_of(region.begin(), region.end(), [&](const Rect& r) { return r.contains(Point{x, y}); })) {
        return false;
      }
    }
  }
  return true;
}

}  // namespace vn
