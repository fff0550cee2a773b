// Copies, whole or by plane, and fills. The source of a copy may be stretched, mirrored and flipped. A key leaves
// the destination alone where the source has it.
#pragma once

#include "display/kernels/area.h"

namespace vn {

void CopyRows32(PixelArea to, PixelSource from, uint32_t key = kNoColorKey);
void CopyRows8(PixelArea to, PixelSource from, uint32_t key = kNoColorKey);
// An 8-bit source in its palette's colours: the fourth byte of an entry becomes the alpha.
void CopyRows8To32(PixelArea to, PixelSource from, const uint32_t* palette, uint32_t key = kNoColorKey);

// Onto a picture without alpha: whatever the source's alpha is, it becomes 0 and does not count for the key.
void CopyColors32(PixelArea to, PixelSource from, uint32_t key = kNoColorKey);
void CopyRows32ToGrey(PixelArea to, PixelSource from);  // a 32-bit source as levels of grey

void CopyRowsColorOnly(PixelArea to, PixelSource from, uint32_t key = kNoColorKey);  // keeps the destination's alpha
void CopyRowsAlphaOnly(PixelArea to, PixelSource from);                              // keeps the destination's colour
void CopyRows8ToAlpha(PixelArea to, PixelSource from);                               // 8-bit values become the alpha
void MergeRows8IntoAlpha(PixelArea to, PixelSource from);  // alpha = CompositeAlpha(alpha, value)
void CopyRowsAlphaTo8(PixelArea to, PixelSource from);     // the alpha becomes 8-bit values

void FillRows32(PixelArea area, uint32_t value);
void FillRowsKeepAlpha32(PixelArea area, uint32_t color);
void FillRows8(PixelArea area, uint8_t value);

}  // namespace vn
