/*
 * Gives back the picture itself when its own alpha already tells all, and otherwise fills the
 * caller's copy with the seen pixels at the wanted opacity.
 */
#include "effects/sprite/seen_pixels.h"

#include <array>

namespace vn {

DibSurface* withAlpha(DibSurface& picture, bool byAlpha, uint8_t opacity, DibSurface& copy) {
  const SeenPixels pixels(picture, byAlpha);
  if (pixels.plain() && opacity == 255) return &picture;
  if (copy.Create(picture.GetWidth(), picture.GetHeight(), 32, kPlainSurface) != 0) return nullptr;
  copy.setHasAlpha(true);
  copy.SetOffsetX(picture.GetOffsetX());
  copy.SetOffsetY(picture.GetOffsetY());
  std::array<uint32_t, 256> alphas;
  // Rounded to the nearest, and worked out once for each alpha rather than for each pixel: at
  // opacity 128, 255 gives 128 and 128 gives 64.
  for (uint32_t alpha = 0; alpha < alphas.size(); ++alpha) alphas[alpha] = (alpha * opacity + 127) / 255 << 24;
  for (int32_t y = 0; y < copy.GetHeight(); ++y) {
    const auto seen = pixels.row(y);
    auto* to = reinterpret_cast<uint32_t*>(copy.GetRowPointer(y));
    for (int32_t x = 0; x < copy.GetWidth(); ++x) {
      const uint32_t pixel = seen(x);
      to[x] = (pixel & 0xFFFFFF) | alphas[pixel >> 24];
    }
  }
  return &copy;
}

}  // namespace vn
