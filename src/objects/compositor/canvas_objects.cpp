#include "objects/compositor/canvas_objects.h"

namespace vn {

int CanvasImage::SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) {
  if (!GetPixels()) return 1;
  key_ = rgb(r, g, b);
  return 0;
}

int CanvasImage::SetColorKeyAt(int32_t x, int32_t y) {
  DibSurface& picture = *GetSurface();
  if (!picture.GetPixels() || !GetFullRect().contains(Point{x, y})) return 1;
  const uint32_t pixel = picture.GetPixel(x, y);
  key_ = (GetBits() == 8 ? picture.paletteForReading()[pixel & 0xFF] : pixel) & 0xFFFFFF;
  return 0;
}

int CanvasImage::ClearColorKey() {
  key_ = kNoColorKey;
  return GetPixels() ? 0 : 1;
}

}  // namespace vn
