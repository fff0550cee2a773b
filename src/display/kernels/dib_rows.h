// Windows bitmaps turned into the engine's pixels. They come from files and plug-ins, so nothing outside the given
// blocks is read: missing rows and palette entries are black.
#pragma once

#include <span>

#include "display/kernels/area.h"

namespace vn {

// As in memory and in files, little-endian; the palette follows it.
struct DibHeader {
  uint32_t size = 40;
  int32_t width = 0;
  int32_t height = 0;  // positive: the last row comes first
  uint16_t planes = 1;
  uint16_t bitCount = 0;
  uint32_t compression = 0;
  uint32_t imageSize = 0;
  int32_t xPelsPerMeter = 0, yPelsPerMeter = 0;
  uint32_t colorsUsed = 0, colorsImportant = 0;
};
static_assert(sizeof(DibHeader) == 40);

struct DibView {
  DibHeader header;
  std::span<const uint32_t> palette;  // blue in the lowest byte, then green, red, reserved
  std::span<const uint8_t> bits;
  size_t rowSize = 0;  // bytes of one row, rounded up to 4
};

// The part whose top left pixel is `from`, as large as the area. False, and nothing written, for a bitmap that is
// compressed or has another depth than 1, 4, 8, 16, 24 or 32 bits.
bool ConvertDibTo32(PixelArea to, const DibView& dib, Point from);      // alpha 0 or the palette entry's fourth byte
bool ConvertDibRectTo32(PixelArea to, const DibView& dib, Point from);  // alpha 255, or the bitmap's own at 32 bits
bool ConvertDibTo8(PixelArea to, const DibView& dib, Point from);       // palette indices, or grey

}  // namespace vn
