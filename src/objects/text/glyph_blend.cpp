/*
 * Every function here goes through drawClipped, which cuts the glyph to the image and to the
 * colours there are, then hands the matching parts of image, coverage and colours to a drawing
 * step. That step is either a row kernel or a rule that forPixels applies pixel by pixel. A
 * function that needs 32 bits answers an empty rectangle for other images and leaves them alone.
 */
#include "objects/text/glyph_blend.h"

#include <algorithm>

#include "display/kernels/blend_tables.h"
#include "display/kernels/copy_rows.h"
#include "display/kernels/mask_rows.h"

namespace vn {

namespace {

// Calls draw(area, coverage, colours) with what is visible; the colours begin at the first visible row or column.
template <class Draw>
Rect drawClipped(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink, Draw draw) {
  int32_t width = glyph.width, height = glyph.height;
  if (!ink.colors.empty()) {
    int32_t& side = ink.byColumn ? width : height;
    // Cut before clipping, so that no row reads behind the colours: 20 rows with 12 colours draw
    // 12.
    side = std::min(side, static_cast<int32_t>(ink.colors.size()));
  }
  const Rect part = Rect::at(place.x, place.y, width, height).intersected(image.GetFullRect());
  if (glyph.empty() || part.empty()) return {};
  // The same part seen from the glyph: at place.x = -3 it begins at column 3. The colours begin
  // there too, so a gradient does not shift when the glyph is partly outside.
  const Rect source = part.moved(-int64_t{place.x}, -int64_t{place.y});
  // The coverage keeps the glyph's full width as its pitch, even when there are fewer colours than
  // columns.
  draw(PixelArea::of(image.GetPixels(), image.GetPitch(), image.GetBits() / 8, part),
       PixelSource::of(glyph.coverage.data(), glyph.width, 1, source),
       ink.colors.empty() ? nullptr : ink.colors.data() + (ink.byColumn ? source.left : source.top));
  return part;
}

// Calls set(pixel, coverage, colour) for every pixel.
template <class Pixel, class Set>
void forPixels(const PixelArea& to, const PixelSource& from, const GlyphInk& ink, const uint32_t* colors, Set set) {
  // x and y count from the visible corner, which fits as drawClipped has moved the colours
  // forward. Pixel must be as wide as a pixel of the image.
  for (int32_t y = 0; y < to.height; ++y) {
    Pixel* row = reinterpret_cast<Pixel*>(to.pixels + y * to.pitch);
    const uint8_t* coverage = from.pixels + y * from.pitch;
    for (int32_t x = 0; x < to.width; ++x) {
      set(row[x], coverage[x], colors ? colors[ink.byColumn ? x : y] : ink.color);
    }
  }
}

using OneColor = void (*)(PixelArea, PixelSource, uint32_t, uint8_t);
using ManyColors = void (*)(PixelArea, PixelSource, const uint32_t*, uint8_t);

Rect blend(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink, OneColor plain, ManyColors byRow,
           ManyColors byColumn) {
  return drawClipped(image, glyph, place, ink,
                     [&](const PixelArea& to, const PixelSource& from, const uint32_t* colors) {
                       if (!colors) return plain(to, from, ink.color, 255);
                       (ink.byColumn ? byColumn : byRow)(to, from, colors, 255);
                     });
}

}  // namespace

Rect BlitGlyphMask(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink) {
  return drawClipped(image, glyph, place, ink,
                     [&](const PixelArea& to, const PixelSource& from, const uint32_t* colors) {
                       if (image.GetBits() == 8) {
                         forPixels<uint8_t>(to, from, ink, colors, [](uint8_t& d, uint8_t c, uint32_t color) {
                           if (c >= 128) d = static_cast<uint8_t>(color >> 16);
                         });
                       } else {
                         // The whole word is written, the colour's empty top byte included; that
                         // clears the alpha.
                         forPixels<uint32_t>(to, from, ink, colors, [](uint32_t& d, uint8_t c, uint32_t color) {
                           if (c >= 128) d = color;
                         });
                       }
                     });
}

Rect BlendGlyphCoverage(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink) {
  if (image.GetBits() != 8) {
    return blend(image, glyph, place, ink, MaskColorLerpRows32, BlendCoverageByRow, BlendCoverageByColumn);
  }
  return drawClipped(image, glyph, place, ink,
                     [&](const PixelArea& to, const PixelSource& from, const uint32_t* colors) {
                       // The two weights sum to 255: coverage 0 keeps the pixel, 255 replaces it
                       // by the red byte.
                       forPixels<uint8_t>(to, from, ink, colors, [](uint8_t& d, uint8_t c, uint32_t color) {
                         d = BlendProduct[d][255 - c] + BlendProduct[color >> 16 & 0xFF][c];
                       });
                     });
}

Rect BlendGlyphOver(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink) {
  if (image.GetBits() != 32) return {};
  return blend(image, glyph, place, ink, MaskColorCompositeRows32, BlendCoverageByRowOver, BlendCoverageByColumnOver);
}

Rect FillGlyphBox(DibImage& image, const Glyph& glyph, Point place, const GlyphInk& ink) {
  if (image.GetBits() != 32) return {};
  // The coverage is not looked at, yet a blank glyph gets no box, as drawClipped stops without
  // coverage.
  return drawClipped(
      image, glyph, place, ink, [&](const PixelArea& to, const PixelSource& from, const uint32_t* colors) {
        forPixels<uint32_t>(to, from, ink, colors,
                            [](uint32_t& d, uint8_t, uint32_t color) { d = (d & 0xFF000000) | (color & 0xFFFFFF); });
      });
}

Rect MergeGlyphAlpha(DibImage& image, const Glyph& glyph, Point place) {
  if (image.GetBits() != 32) return {};
  // An ink without colours, so the glyph is cut by the image alone.
  return drawClipped(image, glyph, place, {}, [&](const PixelArea& to, const PixelSource& from, const uint32_t*) {
    MergeRows8IntoAlpha(to, from);
  });
}

}  // namespace vn
