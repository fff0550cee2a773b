#include "objects/text/text_painter.h"

#include <algorithm>

#include "display/kernels/mask_rows.h"

namespace vn {

void TextPainter::grow(const Rect& written) {
  if (written.empty()) return;
  bounds = {std::min(bounds.left, written.left), std::min(bounds.top, written.top),
            std::max(bounds.right, written.right), std::max(bounds.bottom, written.bottom)};
}

void TextPainter::draw(const Glyph& glyph, const Glyph* outline, Point pen, const GlyphInk& ink) {
  if (target == TextTarget::kPicture) return drawPicture(glyph, outline, pen, ink);
  const auto put = target == TextTarget::kOver ? BlendGlyphOver : hard ? BlitGlyphMask : BlendGlyphCoverage;
  const Point place = moved(pen, glyph.origin);
  if (outline) grow(put(image, *outline, moved(pen, outline->origin), {edgeColor}));
  if (edgeMode == kShadowEdge) grow(put(image, glyph, moved(place, shadow), {edgeColor}));
  grow(put(image, glyph, place, ink));
}

void TextPainter::drawPicture(const Glyph& glyph, const Glyph* outline, Point pen, const GlyphInk& ink) {
  if (glyph.empty()) return;
  const Point place = moved(pen, glyph.origin), shadowPlace = moved(place, shadow);
  if (edgeMode == kNoEdge) {
    FillGlyphBox(image, glyph, place, ink);
    return grow(MergeGlyphAlpha(image, glyph, place));
  }
  // What shows around an outlined glyph is what the image was filled with before.
  if (!outline) {
    DrawMaskColor32(PixelArea::of(image.GetPixels(), image.GetPitch(), 4, image.GetFullRect()), shadowPlace,
                    {glyph.coverage.data(), glyph.width}, {glyph.width, glyph.height}, edgeColor);
  }
  (hard ? BlitGlyphMask : BlendGlyphCoverage)(image, glyph, place, ink);
  if (outline) return grow(MergeGlyphAlpha(image, *outline, moved(pen, outline->origin)));
  if (edgeMode == kShadowEdge) grow(MergeGlyphAlpha(image, glyph, shadowPlace));
  grow(MergeGlyphAlpha(image, glyph, place));
}

}  // namespace vn
