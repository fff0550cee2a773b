// The fixed-point arithmetic that all blends share. What is no table here is quicker to compute.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace vn {

struct BlendTable {
  uint8_t values[256][256];
  constexpr const uint8_t* operator[](size_t row) const { return values[row]; }
};

// BlendProduct[a][b] is a * b / 255, rounded to the nearest. Row a maps any value to that value at the opacity a.
extern const BlendTable BlendProduct;

// The multiplier out of 256 that stands for a / 255: 255 gives 256, exactly one.
constexpr uint32_t AlphaScale(uint32_t a) { return a + (a != 0); }

constexpr int ClampByte(int value) { return std::clamp(value, 0, 255); }

// The grey of a colour, 0 to 255.
constexpr uint32_t greyOf(uint32_t red, uint32_t green, uint32_t blue) {
  return (77 * red + 150 * green + 29 * blue) >> 8;
}

}  // namespace vn
