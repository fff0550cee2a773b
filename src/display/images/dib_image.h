// A picture in memory: 32-bit pixels, or 8-bit indices with a palette of 256 colours. DibSurface adds what drawing
// needs; whoever made an image owns it.
#pragma once

#include <array>
#include <memory>

#include "display/bitmaps/stored_bitmap.h"
#include "display/kernels/area.h"

namespace vn {

using Palette = std::array<uint32_t, 256>;  // 0xRRGGBB, the top byte kept as it was stored

constexpr uint32_t rgb(uint8_t r, uint8_t g, uint8_t b) { return uint32_t{r} << 16 | uint32_t{g} << 8 | b; }
const Palette& grayRamp();  // entry i is i * 0x010101

class DibImage : public StoredBitmap {
 public:
  DibImage() = default;
  DibImage(const DibImage&) = delete;
  DibImage& operator=(const DibImage&) = delete;

  // 0; 1: a side below 1 or fewer than 8 bits; 2: no memory. After a failure the image is empty. New pixels are zero.
  // `withContext` marks an image that system text can be drawn into; some operations ask for it.
  int Create(int32_t width, int32_t height, int bits, bool withContext = false);
  virtual void Release();
  // 0; 1: no pixels yet or a side below 1; 2: no memory. The pixels are undefined afterwards, key and palette stay. An
  // image without context keeps its memory while the new size fits.
  virtual int Resize(int32_t width, int32_t height);

  BitmapKind GetKind() const override { return BitmapKind::kDib; }
  bool hasContext() const { return hasContext_; }
  uint32_t GetPixel(int32_t x, int32_t y) const;  // 0xFFFFFFFF outside

  // The key of an 8-bit image is the palette's entry of exactly that colour.
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override;
  int SetColorKeyAt(int32_t x, int32_t y) override { return keySet(GetPixel(x, y)); }

  const Palette* palette() const { return palette_.get(); }  // null until one is set
  // The palette to read the pixels through; an image without one gets the grey ramp and keeps it.
  const Palette& paletteForReading();
  // Without entries: the grey ramp. 0; 1: not an 8-bit image.
  int SetPalette(const uint32_t* entries, int32_t count, int32_t first);
  bool SetPaletteEntry(uint8_t index, uint32_t color);  // false without a palette
  bool FillPalette(uint32_t color);
  int FindPaletteIndex(uint8_t r, uint8_t g, uint8_t b) const;  // -1: none

  // Fills a rectangle, or without one the clip rectangle, with a colour of alpha 0; an 8-bit image with the index `r`.
  // False when there was nothing to fill; `filled` gets what was.
  bool Fill(uint8_t r, uint8_t g, uint8_t b, const Rect* rect = nullptr, Rect* filled = nullptr);
  bool FillArgb(uint32_t argb, const Rect* rect = nullptr, Rect* filled = nullptr);  // 32-bit images

 protected:
  Palette& makePalette();
  // The part of `rect` (null: everything) that drawing may touch; false when nothing is left.
  bool clipped(const Rect* rect, Rect& out) const;
  PixelArea area(const Rect& part) { return PixelArea::of(GetPixels(), GetPitch(), GetBits() / 8, part); }

  std::unique_ptr<Palette> palette_;

 private:
  bool hasContext_ = false;
};

}  // namespace vn
