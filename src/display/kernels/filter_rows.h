// Filters that look at neighbouring pixels: smoothing, mosaic and box blur.
#pragma once

#include "display/kernels/area.h"

namespace vn {

// 3 x 3 smoothing in place. 0 done; 1 narrower or lower than 4 pixels; 2 out of memory. The 32-bit result has alpha 0.
// Modes 0 and 1 drop the low three bits of every channel, mode 1 brightens by 7, others are exact.
int SmoothRows32(PixelArea area, uint8_t mode);
int Smooth3x3_8(PixelArea area);

// Blocks in the colour of their top left pixel. The grid begins at the top left (anchor 1), top right (2), bottom left
// (3) or bottom right (4), or is centred. Nothing happens below 3 x 3 pixels or with blocks of less than 2 x 2.
void MosaicRows32(PixelArea area, Size block, uint8_t anchor);
void Mosaic8(PixelArea area, Size block, uint8_t anchor);

// A horizontal blur over 2 * radius + 1 pixels, radius 1 to 127. The source is plain; `left` and `right` tell how many
// pixels its rows have before and after the first one; beyond them the outermost pixel repeats.
struct BlurSpan {
  int32_t left = 0, right = 0, radius = 1;
};
void BoxBlurRow32(PixelArea to, PixelSource from, BlurSpan span);                        // copied, alpha included
void BoxBlurBlendRow32(PixelArea to, PixelSource from, BlurSpan span, uint8_t opacity);  // at an opacity
void BoxBlurAlphaRow32(PixelArea to, PixelSource from, BlurSpan span, uint8_t opacity);  // by the blurred alpha

}  // namespace vn
