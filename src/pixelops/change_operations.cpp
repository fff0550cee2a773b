// Operations that change one bitmap in place: mirroring, colours, kinds of alpha.
#include <algorithm>

#include "pixelops/operations.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// --- Mirroring takes no notice of the clip rectangle.

struct Part {
  PixelArea picture;  // no pixels: the area leaves the bitmap
  Rect area;
};
// Without an area the whole bitmap is taken. An area that reaches outside is refused, not clipped,
// and the flips then return false. An empty area inside keeps the pixels but yields an empty part,
// so the flips succeed without changing anything.
template <class Pixel>
Part partOf(EngineBitmap& bitmap, const Rect* area) {
  const PixelArea picture = pixelsOf(bitmap, sizeof(Pixel) * 8);
  const Rect all = boundsOf(picture);
  if (!area) return {picture, all};
  if (!all.contains(*area)) return {};
  return {picture, area->empty() ? Rect{} : *area};
}

template <class Pixel>
Drawn<bool> flipVertical(EngineBitmap& bitmap, const Rect* area) {
  const auto [picture, part] = partOf<Pixel>(bitmap, area);
  if (!picture.pixels) return {false, {}};
  // Works from the outside in: of five rows, 0 and 4 are swapped, then 1 and 3, and the middle one
  // stays. As `upper` is less than `lower`, the two ranges never overlap.
  for (int32_t upper = part.top, lower = part.bottom - 1; upper < lower; ++upper, --lower) {
    Pixel* const row = pixelAt<Pixel>(picture, part.left, upper);
    std::swap_ranges(row, row + part.width(), pixelAt<Pixel>(picture, part.left, lower));
  }
  return {true, part};
}

template <class Pixel>
Drawn<bool> flipHorizontal(EngineBitmap& bitmap, const Rect* area) {
  const auto [picture, part] = partOf<Pixel>(bitmap, area);
  if (!picture.pixels) return {false, {}};
  for (int32_t y = part.top; y < part.bottom; ++y) {
    Pixel* const row = pixelAt<Pixel>(picture, part.left, y);
    // Reverses whole pixels, so the channels inside a 32-bit pixel keep their order.
    std::reverse(row, row + part.width());
  }
  return {true, part};
}

// --- The others run change(row, count).

template <class Change>
Drawn<bool> changeRows(EngineBitmap& bitmap, const Rect& part, Change change) {
  const PixelArea picture = pixelsOf(bitmap, 32);
  // Unlike the flips, an empty part counts as failure here.
  if (!picture.pixels || part.empty()) return {false, {}};
  for (int32_t y = part.top; y < part.bottom; ++y) {
    change(pixelAt(picture, part.left, y), part.right - part.left);
  }
  return {true, part};
}

// clippedArea settles which pixels may change, as it does for the gamma operations.
Drawn<bool> GrayScaleRect(EngineBitmap& bitmap, const Rect* area) {
  return changeRows(bitmap, clippedArea(bitmap, area), grayRow);
}

template <row::Gamma change>
Drawn<bool> adjustGamma(EngineBitmap& bitmap, const GammaData& gamma, const Rect* area) {
  const Rect part = clippedArea(bitmap, area);
  // Default gamma data means no change: the call succeeds with an empty rectangle and no tables
  // are built. An empty part still returns false.
  if (gamma == GammaData{}) return {!part.empty(), {}};
  GammaTables tables;
  makeGamma(tables, gamma);
  // The tables are built once for all rows; capturing them by reference is fine because changeRows
  // has finished with them when it returns.
  return changeRows(bitmap, part, [&](uint32_t* pixels, int32_t count) { change(pixels, count, tables); });
}

// Takes the full bitmap instead of clippedArea, since converting only a part would leave two kinds
// of alpha side by side in one bitmap.
template <row::InPlace change>
Drawn<bool> convert(EngineBitmap& bitmap) {
  return changeRows(bitmap, bitmap.GetFullRect(), change);
}

Drawn<bool> MatteOverColor(EngineBitmap& bitmap, uint32_t color) {
  return changeRows(bitmap, bitmap.GetFullRect(),
                    [=](uint32_t* pixels, int32_t count) { matteRow(pixels, color, count); });
}

Drawn<bool> MakeAlphaFromKey(EngineBitmap& bitmap, uint32_t key) {
  return changeRows(bitmap, bitmap.GetFullRect(),
                    [=](uint32_t* pixels, int32_t count) { alphaFromKeyRow(pixels, count, key); });
}

}  // namespace

void addChanges(GraphicsLibrary& library) {
  // The pixel type also sets the depth that partOf asks for: 32 bits here, 8 bits for the names
  // ending in 8.
  library.FlipVertical = flipVertical<uint32_t>;
  library.FlipVertical8 = flipVertical<uint8_t>;
  library.FlipHorizontal = flipHorizontal<uint32_t>;
  library.FlipHorizontal8 = flipHorizontal<uint8_t>;
  library.GrayScaleRect = GrayScaleRect;
  library.AdjustGammaRect = adjustGamma<gammaRow>;
  library.AdjustGammaAddAlphaRect = adjustGamma<gammaAddAlphaRow>;
  library.ConvertAlphaToAddAlpha = convert<toAddAlphaRow>;
  library.ConvertAddAlphaToAlpha = convert<toStraightAlphaRow>;
  library.MatteOverColor = MatteOverColor;
  library.MakeAlphaFromKey = MakeAlphaFromKey;
}

}  // namespace vn
