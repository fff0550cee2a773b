#include "effects/sprite/seen_pixels.h"

namespace vn {

DibSurface* withAlpha(DibSurface& picture, bool byAlpha, DibSurface& copy) {
  const SeenPixels pixels(picture, byAlpha);
  if (pixels.plain()) return &picture;
  if (copy.Create(picture.GetWidth(), picture.GetHeight(), 32, kPlainSurface) != 0) return nullptr;
  copy.setHasAlpha(true);
  copy.SetOffsetX(picture.GetOffsetX());
  copy.SetOffsetY(picture.GetOffsetY());
  for (int32_t y = 0; y < copy.GetHeight(); ++y) {
    const auto seen = pixels.row(y);
    auto* to = reinterpret_cast<uint32_t*>(copy.GetRowPointer(y));
    for (int32_t x = 0; x < copy.GetWidth(); ++x) to[x] = seen(x);
  }
  return &copy;
}

}  // namespace vn
