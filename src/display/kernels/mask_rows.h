// Colour painted into a 32-bit picture through an 8-bit mask: text, shaped fills, stencils. Colours are 0x00RRGGBB.
// With a = BlendProduct[opacity][mask], the channels move towards the colour as in blend_rows.h.
#pragma once

#include "display/kernels/area.h"

namespace vn {

void MaskColorLerpRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity = 255);
void MaskColorAddRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity = 255);
void MaskColorSubRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity = 255);
// Onto a picture with alpha of its own, which becomes that of both together.
void MaskColorCompositeRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity = 255);

// The same with a colour for each column or each row of the area.
void BlendCoverageByColumn(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity = 255);
void BlendCoverageByRow(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity = 255);
void BlendCoverageByColumnOver(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity = 255);
void BlendCoverageByRowOver(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity = 255);

// Whole masks with their top left corner at a place in a picture, clipped to it; false when all of it lies outside. The
// alpha stays.
bool DrawMaskColor32(PixelArea picture, Point place, PixelSource mask, Size size, uint32_t color);  // where not 0
bool DrawMaskBlend32(PixelArea picture, Point place, PixelSource mask, Size size, uint32_t color,
                     bool fast = fastRules);

}  // namespace vn
