// Fills of an area, or of its colour or alpha alone.
#include "pixelops/operations.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// Runs row(first pixel, count) over the visible part of the area.
template <class Pixel = uint32_t, class Row>
Drawn<bool> fill(EngineBitmap& bitmap, const Rect* area, Row row) {
  // The pixel type fixes the depth the bitmap must have, 32 bits for words and 8 for FillRect8; at
  // another depth pixelsOf gives no pixels.
  const PixelArea picture = pixelsOf(bitmap, sizeof(Pixel) * 8);
  const Rect part = clippedArea(bitmap, area);
  // False means that nothing was drawn: wrong depth, no pixels, or an area wholly outside the clip
  // rectangle. Past this line the part lies inside the bitmap, so the rows need no checks of their
  // own.
  if (!picture.pixels || part.empty()) return {false, {}};
  for (int32_t y = part.top; y < part.bottom; ++y) {
    row(pixelAt<Pixel>(picture, part.left, y), static_cast<int32_t>(part.width()));
  }
  return {true, part};
}

Drawn<bool> fillWith(row::Fill* row, EngineBitmap& bitmap, uint32_t value, const Rect* area) {
  return fill(bitmap, area, [=](uint32_t* pixels, int32_t count) { row(pixels, count, value); });
}
Drawn<bool> paintWith(row::Color* row, EngineBitmap& bitmap, uint32_t color, uint8_t opacity, const Rect* area) {
  return fill(bitmap, area, [=](uint32_t* pixels, int32_t count) { row(pixels, count, color, opacity); });
}

Drawn<bool> FillRect(EngineBitmap& bitmap, uint32_t value, const Rect* area) {
  return fillWith(fillRow, bitmap, value, area);
}

Drawn<bool> FillRect8(EngineBitmap& bitmap, uint8_t value, const Rect* area) {
  // A pixel is one byte here, so the pixel count serves as memset's byte count.
  return fill<uint8_t>(bitmap, area, [=](uint8_t* pixels, int32_t count) { std::memset(pixels, value, count); });
}

Drawn<bool> FillColorRect(EngineBitmap& bitmap, uint32_t color, uint8_t opacity, const Rect* area) {
  // Opacity 0 counts as done, with an empty changed rectangle. The bitmap is not looked at, so
  // this succeeds even at a depth for which fill returns false.
  if (opacity == 0) return {true, {}};
  if (opacity == 255) return fillWith(fillColorRow, bitmap, color, area);
  return paintWith(paintRow, bitmap, color, opacity, area);
}

Drawn<bool> FillColorOnAlphaRect(EngineBitmap& bitmap, uint32_t color, uint8_t opacity, const Rect* area,
                                 bool additive) {
  if (opacity == 0) return {true, {}};
  // At full opacity a colour multiplied by its alpha is the colour itself, so straight and
  // additive alpha take the same word and `additive` has no say.
  if (opacity == 255) return fillWith(fillRow, bitmap, color | 0xFF000000, area);
  return paintWith(additive ? paintOntoAddAlphaRow : paintOntoAlphaRow, bitmap, color, opacity, area);
}

Drawn<bool> LowerAlphaRect(EngineBitmap& bitmap, uint8_t level, const Rect* area) {
  if (level == 0) return {true, {}};
  // Level 255 leaves no alpha whatever a pixel had, so 0 is simply written; the colour stays.
  return level == 255 ? fillWith(fillAlphaRow, bitmap, 0, area) : fillWith(lowerAlphaRow, bitmap, level, area);
}

Drawn<bool> FillMaskRect(EngineBitmap& bitmap, uint8_t alpha, const Rect* area) {
  return fillWith(fillAlphaRow, bitmap, alpha, area);
}

}  // namespace

void addFills(GraphicsLibrary& library) {
  library.FillRect = FillRect;
  library.FillRect8 = FillRect8;
  library.FillColorRect = FillColorRect;
  library.FillColorOnAlphaRect = FillColorOnAlphaRect;
  library.LowerAlphaRect = LowerAlphaRect;
  library.FillMaskRect = FillMaskRect;
}

}  // namespace vn
