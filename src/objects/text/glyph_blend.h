// Puts a glyph's coverage into an image, its left top corner at a place, clipped to the image. All answer what they
// wrote, an empty rectangle when that is nothing. 8-bit images take the red byte of a colour as their value.
#pragma once

#include <span>

#include "display/images/dib_image.h"
#include "objects/text/glyph.h"

namespace vn {

// What a glyph is drawn with: one colour 0x00RRGGBB, or one for each of its rows or columns, on 32-bit images. A glyph
// is cut to the colours there are.
struct GlyphInk {
  uint32_t color = 0;
  std::span<const uint32_t> colors = {};
  bool byColumn = false;
};

// Where the coverage is 128 and more: hard edges. The alpha becomes 0.
Rect BlitGlyphMask(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink);
// By the coverage; keeps the alpha.
Rect BlendGlyphCoverage(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink);

// These are for 32-bit images.
Rect BlendGlyphOver(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink);  // whose alpha counts
Rect FillGlyphBox(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink);  // all of it; keeps the alpha
Rect MergeGlyphAlpha(DibImage& image, const Glyph& glyph, Point place);  // the alpha alone: that of both together

}  // namespace vn
