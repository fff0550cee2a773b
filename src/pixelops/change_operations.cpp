// Operations that change one bitmap in place: mirroring, colours, kinds of alpha.
#include "pixelops/operations.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// --- Mirroring takes no notice of the clip rectangle.

struct Part {
  PixelArea picture;  // no pixels: the area leaves the bitmap
  Rect area;
};
template <class Pixel>
Part partOf(EngineBitmap& bitmap, const Rect* area) {
  const PixelArea picture = pixelsOf(bitmap, sizeof(Pixel) * 8);
  const Rect all = boundsOf(picture);
  if (!area) return {picture, all};
  if (!all.contains(*area)) return {};
  return {picture, area->empty() ? Rect{} : *area};
}

template <class Pixel, int slot>
Drawn<bool> flipVertical(EngineBitmap& bitmap, const Rect* area) {
  const auto [picture, part] = partOf<Pixel>(bitmap, area);
  if (!picture.pixels) return {false, {}};
  const auto swap = rowOperations.get<row::Swap<Pixel>>(slot);
  for (int32_t upper = part.top, lower = part.bottom - 1; upper < lower; ++upper, --lower) {
    swap(pixelAt<Pixel>(picture, part.left, upper), pixelAt<Pixel>(picture, part.left, lower), part.right - part.left);
  }
  return {true, part};
}

template <class Pixel, int slot>
Drawn<bool> flipHorizontal(EngineBitmap& bitmap, const Rect* area) {
  const auto [picture, part] = partOf<Pixel>(bitmap, area);
  if (!picture.pixels) return {false, {}};
  const auto reverse = rowOperations.get<row::Reverse<Pixel>>(slot);
  for (int32_t y = part.top; y < part.bottom; ++y) {
    reverse(pixelAt<Pixel>(picture, part.left, y), part.right - part.left);
  }
  return {true, part};
}

// --- The others run change(row, count).

template <class Change>
Drawn<bool> changeRows(EngineBitmap& bitmap, const Rect& part, Change change) {
  const PixelArea picture = pixelsOf(bitmap, 32);
  if (!picture.pixels || part.empty()) return {false, {}};
  for (int32_t y = part.top; y < part.bottom; ++y) {
    change(pixelAt(picture, part.left, y), part.right - part.left);
  }
  return {true, part};
}

Drawn<bool> GrayScaleRect(EngineBitmap& bitmap, const Rect* area) {
  return changeRows(bitmap, clippedArea(bitmap, area), rowOperations.get<row::InPlace>(166));
}

template <int slot>
Drawn<bool> adjustGamma(EngineBitmap& bitmap, const GammaData& gamma, const Rect* area) {
  const Rect part = clippedArea(bitmap, area);
  if (gamma == GammaData{}) return {!part.empty(), {}};
  GammaTables tables;
  rowOperations.get<row::MakeGamma>(167)(tables, gamma);
  return changeRows(bitmap, part, [&, row = rowOperations.get<row::Gamma>(slot)](uint32_t* pixels, int32_t count) {
    row(pixels, count, tables);
  });
}

template <int slot>
Drawn<bool> convert(EngineBitmap& bitmap) {
  return changeRows(bitmap, bitmap.GetFullRect(), rowOperations.get<row::InPlace>(slot));
}

Drawn<bool> MatteOverColor(EngineBitmap& bitmap, uint32_t color) {
  return changeRows(bitmap, bitmap.GetFullRect(),
                    [=](uint32_t* pixels, int32_t count) { rowOperations.get<row::Matte>(35)(pixels, color, count); });
}

Drawn<bool> MakeAlphaFromKey(EngineBitmap& bitmap, uint32_t key) {
  return changeRows(bitmap, bitmap.GetFullRect(),
                    [=](uint32_t* pixels, int32_t count) { rowOperations.get<row::Fill>(146)(pixels, count, key); });
}

}  // namespace

void addChanges(GraphicsLibrary& library) {
  library.FlipVertical = flipVertical<uint32_t, 163>;
  library.FlipVertical8 = flipVertical<uint8_t, 162>;
  library.FlipHorizontal = flipHorizontal<uint32_t, 165>;
  library.FlipHorizontal8 = flipHorizontal<uint8_t, 164>;
  library.GrayScaleRect = GrayScaleRect;
  library.AdjustGammaRect = adjustGamma<169>;
  library.AdjustGammaAddAlphaRect = adjustGamma<170>;
  library.ConvertAlphaToAddAlpha = convert<42>;
  library.ConvertAddAlphaToAlpha = convert<43>;
  library.MatteOverColor = MatteOverColor;
  library.MakeAlphaFromKey = MakeAlphaFromKey;
}

}  // namespace vn
