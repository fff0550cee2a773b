// Colours of an area changed in place. A key leaves pixels that equal it alone. Colours are 0x00RRGGBB.
#pragma once

#include "display/kernels/area.h"

namespace vn {

void DarkenRows32(PixelArea area, uint8_t level);  // every channel at level / 255
void FillColorRows32(PixelArea area, uint32_t color, uint8_t opacity, uint32_t key = kNoColorKey);
void AddColorRows32(PixelArea area, uint32_t color, uint32_t key = kNoColorKey);
void SubColorRows32(PixelArea area, uint32_t color, uint32_t key = kNoColorKey);
void GreyRows32(PixelArea area, uint32_t key = kNoColorKey);

// Every channel becomes channel * gain / 128 + offset, clamped. Gains are 0 to 256, offsets -255 to 255.
struct ColorBalance {
  int32_t redGain = 128, greenGain = 128, blueGain = 128;
  int32_t redOffset = 0, greenOffset = 0, blueOffset = 0;
};
void ColorBalanceRows32(PixelArea area, const ColorBalance& balance, uint32_t key = kNoColorKey);

// Mode 0 inverts the colour, 1 all four bytes, any other the alpha.
void InvertRows32(PixelArea area, uint8_t mode, uint32_t key = kNoColorKey);

// Every byte, or every alpha byte, through a table of 256.
void MapRows8(PixelArea area, const uint8_t* table);
void MapAlphaRows32(PixelArea area, const uint8_t* table);

// Lighter and darker shades of one colour, for bevelled frames.
// A negative count halves every channel that many times, a positive one moves it towards 255 as often.
uint32_t ScaleColorBrightness(uint32_t color, int32_t count);
// A factor above 1 lightens, one below -1 divides; any other gives 0.
uint32_t ScaleColorByFactor(uint32_t color, int32_t factor);

}  // namespace vn
