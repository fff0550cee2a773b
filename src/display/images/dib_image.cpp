/*
 * Keeps the storage side of an in-memory picture: making and releasing it, reading pixels, its
 * palette and plain fills. The palette exists only once something sets it or asks to read through
 * it. Both fills narrow their rectangle with `clipped`, write through `area` and hand back the
 * part they touched, which a derived surface uses to record changes.
 */
#include "display/images/dib_image.h"

#include <algorithm>

#include "display/kernels/copy_rows.h"

namespace vn {

const Palette& grayRamp() {
  static const Palette ramp = [] {
    Palette colors;
    for (uint32_t i = 0; i < colors.size(); ++i) colors[i] = i * 0x010101;
    return colors;
  }();
  return ramp;
}

int DibImage::Create(int32_t width, int32_t height, int bits, bool withContext) {
  // Naming the class bypasses the virtual call, so a derived surface's own Release does not run
  // from here.
  DibImage::Release();
  const int result = createPixels(width, height, bits);
  hasContext_ = result == 0 && withContext;
  return result;
}

void DibImage::Release() {
  releasePixels();
  palette_.reset();
  hasContext_ = false;
}

int DibImage::Resize(int32_t width, int32_t height) { return resizePixels(width, height, !hasContext_); }

uint32_t DibImage::GetPixel(int32_t x, int32_t y) const { return GetBits() == 16 ? kNoColorKey : pixelAt(x, y); }

int DibImage::SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) {
  // A colour missing from the palette gives -1, which reaches keySet as 0xFFFFFFFF.
  return keySet(GetBits() == 8 ? static_cast<uint32_t>(FindPaletteIndex(r, g, b)) : rgb(r, g, b));
}

const Palette& DibImage::paletteForReading() {
  if (!palette_) makePalette() = grayRamp();
  return *palette_;
}

Palette& DibImage::makePalette() {
  // A new palette starts with every entry zero, so setting only a part leaves the rest black.
  if (!palette_) palette_ = std::make_unique<Palette>();
  return *palette_;
}

int DibImage::SetPalette(const uint32_t* entries, int32_t count, int32_t first) {
  if (GetBits() != 8) return 1;
  Palette& colors = makePalette();
  if (!entries) {
    colors = grayRamp();
  } else if (first >= 0 && first < 256) {
    // The count is cut to the room left: 10 entries from index 250 copy only 6. With `first`
    // outside 0 to 255 nothing is copied, yet the answer is still 0.
    std::copy_n(entries, std::clamp(count, 0, 256 - first), colors.begin() + first);
  }
  return 0;
}

bool DibImage::SetPaletteEntry(uint8_t index, uint32_t color) {
  if (palette_) (*palette_)[index] = color;
  return palette_ != nullptr;
}

bool DibImage::FillPalette(uint32_t color) {
  if (palette_) palette_->fill(color);
  return palette_ != nullptr;
}

int DibImage::FindPaletteIndex(uint8_t r, uint8_t g, uint8_t b) const {
  if (!palette_) return -1;
  // The stored top byte is masked off before comparing; among equal colours the lowest index wins.
  const auto found = std::find_if(palette_->begin(), palette_->end(),
                                  [&](uint32_t color) { return (color & 0xFFFFFF) == rgb(r, g, b); });
  return found == palette_->end() ? -1 : static_cast<int>(found - palette_->begin());
}

bool DibImage::clipped(const Rect* rect, Rect& out) const {
  out = rect ? *rect : GetClipRect();
  return rect ? ClipToClip(out) : !out.empty();
}

bool DibImage::Fill(uint8_t r, uint8_t g, uint8_t b, const Rect* rect, Rect* filled) {
  if (GetBits() != 8) return FillArgb(rgb(r, g, b), rect, filled);
  Rect part;
  if (!pixels() || !clipped(rect, part)) return false;
  FillRows8(area(part), r);
  if (filled) *filled = part;
  return true;
}

bool DibImage::FillArgb(uint32_t argb, const Rect* rect, Rect* filled) {
  Rect part;
  if (!pixels() || GetBits() != 32 || !clipped(rect, part)) return false;
  FillRows32(area(part), argb);
  if (filled) *filled = part;
  return true;
}

}  // namespace vn
