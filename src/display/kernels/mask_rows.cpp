/*
 * Paints a single colour, or one for each row or column, into 32-bit pixels, with an 8-bit mask
 * deciding how much of it arrives. The blending entries merge opacity and mask value into one
 * weight and hand a pixel rule to the shared row loops. The by-row entries call such a kernel once
 * for each row, and the two drawing functions at the end first clip a whole mask to the picture.
 */
#include "display/kernels/mask_rows.h"

#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

// A kernel takes one colour per call, so the area is cut into areas one row high; `colors` needs
// to.height entries.
template <class Draw>
void drawByRow(const PixelArea& to, const PixelSource& mask, const uint32_t* colors, uint8_t opacity, Draw draw) {
  for (int32_t y = 0; y < to.height; ++y) {
    draw(PixelArea{to.pixels + y * to.pitch, to.pitch, to.width, 1},
         PixelSource{mask.pixels + y * mask.pitch, mask.pitch}, colors[y], opacity);
  }
}

// Pitch 0 makes blendMaskedRows read the same colours again for each row, so to.width entries are
// enough.
PixelSource oneRow(const uint32_t* colors) { return {reinterpret_cast<const uint8_t*>(colors), 0}; }

// Draws the visible part of a mask laid onto a picture.
template <class Draw>
bool drawClipped(const PixelArea& picture, Point place, const PixelSource& mask, Size size, Draw draw) {
  Rect whole = Rect::at(place.x, place.y, size.width, size.height);
  Rect part = whole.intersected({0, 0, picture.width, picture.height});
  if (part.empty()) return false;
  // Taking the place away turns picture coordinates into mask coordinates. A mask 10 wide at x =
  // -3 shows in picture columns 0 to 6, which read mask columns 3 to 9. The 64-bit negation also
  // holds for the lowest int.
  draw(PixelArea::of(picture.pixels, picture.pitch, 4, part),
       PixelSource::of(mask.pixels, mask.pitch, 1, part.moved(-int64_t{place.x}, -int64_t{place.y})));
  return true;
}

}  // namespace

KERNEL void MaskColorLerpRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity) {
  blendRows<uint32_t, uint8_t>(to, mask, kNoColorKey, [=](uint32_t m, uint32_t d) {
    return lerpColor(color, d, AlphaScale(blendProduct(opacity, m)));
  });
}

KERNEL void MaskColorAddRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity) {
  blendRows<uint32_t, uint8_t>(to, mask, kNoColorKey, [=](uint32_t m, uint32_t d) {
    // scaleColor clears the alpha of its result, so the sum leaves the alpha of d alone.
    return addColor(scaleColor(color, AlphaScale(blendProduct(opacity, m))), d);
  });
}

KERNEL void MaskColorSubRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity) {
  blendRows<uint32_t, uint8_t>(to, mask, kNoColorKey, [=](uint32_t m, uint32_t d) {
    // The first argument is what is taken away from d; channels stop at 0.
    return subtractColor(scaleColor(color, AlphaScale(blendProduct(opacity, m))), d);
  });
}

KERNEL void MaskColorCompositeRows32(PixelArea to, PixelSource mask, uint32_t color, uint8_t opacity) {
  blendRows<uint32_t, uint8_t>(to, mask, kNoColorKey, [=](uint32_t m, uint32_t d) {
    // Mask 128 at opacity 255 over an alpha of 128 gives the colour a share of 8323200 / 48896 =
    // 170 and the pixel an alpha of 192.
    return compositePixel(color, blendProduct(opacity, m), d);
  });
}

KERNEL void BlendCoverageByColumn(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity) {
  blendMaskedRows(to, oneRow(colors), mask, [=](uint32_t s, uint32_t m, uint32_t d) {
    return lerpColor(s, d, AlphaScale(blendProduct(opacity, m)));
  });
}

KERNEL void BlendCoverageByColumnOver(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity) {
  blendMaskedRows(to, oneRow(colors), mask,
                  [=](uint32_t s, uint32_t m, uint32_t d) { return compositePixel(s, blendProduct(opacity, m), d); });
}

void BlendCoverageByRow(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity) {
  drawByRow(to, mask, colors, opacity, MaskColorLerpRows32);
}

void BlendCoverageByRowOver(PixelArea to, PixelSource mask, const uint32_t* colors, uint8_t opacity) {
  drawByRow(to, mask, colors, opacity, MaskColorCompositeRows32);
}

bool DrawMaskColor32(PixelArea picture, Point place, PixelSource mask, Size size, uint32_t color) {
  return drawClipped(picture, place, mask, size, [=](const PixelArea& to, const PixelSource& from) {
    blendRows<uint32_t, uint8_t>(to, from, kNoColorKey,
                                 [=](uint32_t m, uint32_t d) { return m ? keepAlpha(d, color) : d; });
  });
}

bool DrawMaskBlend32(PixelArea picture, Point place, PixelSource mask, Size size, uint32_t color, bool fast) {
  return drawClipped(picture, place, mask, size, [=](const PixelArea& to, const PixelSource& from) {
    if (fast) return MaskColorLerpRows32(to, from, color, 255);
    blendRows<uint32_t, uint8_t>(to, from, kNoColorKey, [=](uint32_t m, uint32_t d) {
      // The two products add up to at most m + (255 - m) = 255, so no channel carries into the
      // next. With m = 128, colour 200 over 100 gives 100 + 50 = 150.
      return keepAlpha(d, blendProductPixel(m, color) + blendProductPixel(255 - m, d));
    });
  });
}

}  // namespace vn
