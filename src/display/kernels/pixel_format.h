// Pixel formats of surfaces other than the engine's own, and pixels written into them. Channels are cut, not rounded.
#pragma once

#include <bit>

#include "display/kernels/area.h"

namespace vn {

// Powers of two, so that one mask tests a set of them.
enum PixelFormat : uint32_t {
  FormatUnknown = 0,
  FormatOther = 1,
  FormatPalette8 = 2,
  FormatRgb555 = 4,
  FormatRgb565 = 8,
  FormatRgb888 = 16,
  FormatXrgb8888 = 32,
  FormatArgb1555 = 64,
  FormatArgb4444 = 128,
  FormatArgb8888 = 256,
};

// What a surface says about its pixels.
struct PixelFormatInfo {
  uint8_t bits = 0;
  uint32_t red = 0, green = 0, blue = 0, alpha = 0;
};
PixelFormat ClassifyPixelFormat(const PixelFormatInfo& info);

// The channel of a pixel that `mask` covers, stretched or cut to 8 bits.
constexpr uint32_t maskedChannel(uint32_t pixel, uint32_t mask) {
  if (mask == 0) return 0;
  const int bits = std::popcount(mask);
  const uint32_t value = (pixel & mask) >> std::countr_zero(mask);
  return bits > 8 ? value >> (bits - 8) : value << (8 - bits);
}

// A colour in such a format; in an 8-bit one the red byte is the index.
uint32_t packColor(const PixelFormatInfo& info, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha);
// Fills with a packed colour; false for a depth other than 8, 16, 24 and 32 bits.
bool FillPackedRows(PixelArea area, uint8_t bits, uint32_t packed);

// False when the format takes no such pixels. A palette has 256 entries 0x00RRGGBB.
bool WritePixels8ToSurface(PixelFormat format, PixelArea to, PixelSource from, const uint32_t* palette);
bool WritePixels32ToSurface(PixelFormat format, PixelArea to, PixelSource from);
// For the three formats with alpha.
bool ConvertRows32ToFormat(PixelFormat format, PixelArea to, PixelSource from);
bool CopyAlphaPlane(PixelFormat format, PixelArea to, PixelSource from);  // 8-bit values into the alpha bits

// Text drawn at four times its size: every 4 x 4 block of levels becomes one byte, in place. `area` is the result.
void DownsampleCoverage4x4(PixelArea area);

}  // namespace vn
