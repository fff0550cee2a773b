/*
 * Adds change tracking and alpha state to the plain image. Operations that alter pixels or colours
 * let the base class or a row kernel do the work, then pass the clipped rectangle to MarkChanged,
 * which feeds the dirty region and sets the changed flag. Create starts from a full Release, so
 * flags, saved palette and extra data never carry over from an earlier picture. Alpha counts as
 * meaningful once hasAlpha_ is set; until then LacksAlpha judges by the load flag or the pixels.
 */
#include "display/images/dib_surface.h"

#include <algorithm>
#include <cstring>

#include "display/kernels/copy_rows.h"

namespace vn {

int DibSurface::Create(int32_t width, int32_t height, int bits, uint8_t flags) {
  // Comes before the depth check, so a refused depth also leaves the surface empty.
  Release();
  if (bits != 8 && bits != 32) return 1;
  if (DibImage::Create(width, height, bits, flags & kWithContext)) return 2;
  if (flags & kWithRegion) region_ = std::make_unique<DirtyRegion>();
  return 0;
}

void DibSurface::Release() {
  DibImage::Release();
  region_.reset();
  savedPalette_.reset();
  extraData_.clear();
  hasAlpha_ = loadedOpaque_ = changed_ = false;
  recording_ = true;
}

int DibSurface::Resize(int32_t width, int32_t height) {
  const Size old{GetWidth(), GetHeight()};
  const int result = DibImage::Resize(width, height);
  // Recorded rectangles belong to the old bounds. Asking region_ rather than region() clears them
  // even while recording is off.
  if (region_ && old != Size{GetWidth(), GetHeight()}) region_->Clear();
  return result;
}

int DibSurface::CreateLike(DibSurface* source, uint8_t flags) {
  if (!source || !source->GetPixels()) return 1;
  // Must come before Create, which would release the very pixels that are to be copied.
  if (source == this) return 0;
  // Here 2 means "as the source" and not kWithRegion. Other values lose the region bit, so 3 gives
  // a surface with context but no region.
  if (flags == 2) {
    flags = (source->region_ ? kWithRegion : 0) | (source->hasContext() ? kWithContext : 0);
  } else {
    flags &= kWithContext;
  }
  if (Create(source->GetWidth(), source->GetHeight(), source->GetBits(), flags)) return 2;
  if (source->palette()) makePalette() = *source->palette();
  std::memcpy(GetPixels(), source->GetPixels(), static_cast<size_t>(GetPitch()) * GetHeight());
  SetRawColorKey(source->GetColorKey());
  SetOffsetX(source->GetOffsetX());
  SetOffsetY(source->GetOffsetY());
  hasAlpha_ = source->hasAlpha_;
  loadedOpaque_ = source->loadedOpaque_;
  return 0;
}

bool DibSurface::LacksAlpha() const {
  if (hasAlpha_ || GetBits() != 32) return false;
  if (loadedOpaque_) return true;
  // Reads every pixel in the worst case; a single non-zero alpha byte settles that the surface has
  // alpha.
  for (int32_t y = 0; y < GetHeight(); ++y) {
    const auto* row = reinterpret_cast<const uint32_t*>(const_cast<DibSurface*>(this)->GetRowPointer(y));
    if (std::any_of(row, row + GetWidth(), [](uint32_t pixel) { return pixel >> 24 != 0; })) return false;
  }
  return true;
}

void DibSurface::GiveAlpha() {
  // Inverting turns alpha 0 into 255. The test must run before hasAlpha_ is set, since LacksAlpha
  // is false from then on; a second call therefore inverts nothing.
  if (LacksAlpha()) Invert(kAlphaOnly);
  hasAlpha_ = true;
}

int DibSurface::ConvertDepth(int bits) {
  if (!pixels()) return 1;
  if (bits != 8 && bits != 32) return 2;
  if (bits == GetBits()) return 0;
  // The result is built in a separate surface, so a failed Create leaves this one untouched.
  DibSurface made;
  if (made.Create(GetWidth(), GetHeight(), bits, kPlainSurface)) return 3;
  const PixelSource from = PixelSource::of(pixels(), GetPitch(), GetBits() / 8, GetFullRect());
  const PixelArea to = made.area(GetFullRect());
  if (bits == 32) {
    const uint32_t key = GetColorKey();
    CopyRows8To32(to, from, paletteForReading().data());
    // The key was an index and becomes the colour behind it: with the grey ramp, key 5 turns into
    // 0x050505.
    if (key != kNoColorKey) SetRawColorKey(paletteForReading()[key & 255]);
  } else {
    CopyRows32ToGrey(to, from);
    ClearColorKey();
  }
  // Only now may the palette go, because the copy to 32 bits reads through it. An image reduced to
  // 8 bits is left without one and gets the grey ramp when first read.
  swapPixels(made);
  palette_.reset();
  savedPalette_.reset();
  hasAlpha_ = loadedOpaque_ = false;
  if (region_) region_->Clear();
  MarkAllChanged();
  return 0;
}

void DibSurface::MarkChanged(const Rect& rect) {
  // region() is null while recording is off, but the changed flag is set regardless.
  if (DirtyRegion* changes = region()) changes->AddRect(rect);
  changed_ = true;
}

bool DibSurface::Fill(uint8_t r, uint8_t g, uint8_t b, const Rect* rect) {
  Rect filled;
  // Marks the clipped part and not the requested rectangle, so the region holds only what was
  // really written.
  if (!DibImage::Fill(r, g, b, rect, &filled)) return false;
  MarkChanged(filled);
  return true;
}

bool DibSurface::FillXYWH(int32_t x, int32_t y, int32_t width, int32_t height, uint8_t r, uint8_t g, uint8_t b) {
  const Rect rect = Rect::at(x, y, width, height);
  return Fill(r, g, b, &rect);
}

bool DibSurface::FillArgb(uint32_t argb, const Rect* rect) {
  Rect filled;
  if (!DibImage::FillArgb(argb, rect, &filled)) return false;
  MarkChanged(filled);
  return true;
}

bool DibSurface::FillArgbXYWH(int32_t x, int32_t y, int32_t width, int32_t height, uint32_t argb) {
  const Rect rect = Rect::at(x, y, width, height);
  return FillArgb(argb, &rect);
}

bool DibSurface::FillColorKeepAlpha(uint8_t r, uint8_t g, uint8_t b, const Rect* rect) {
  Rect part;
  if (!pixels() || GetBits() != 32 || !clipped(rect, part)) return false;
  FillRowsKeepAlpha32(area(part), rgb(r, g, b));
  MarkChanged(part);
  return true;
}

bool DibSurface::SetPixel(int32_t x, int32_t y, uint32_t value) {
  // Checked against the full picture, not the clip rectangle, so this can write where the fills
  // would not.
  if (!pixels() || !GetFullRect().contains(Point{x, y})) return false;
  const Rect pixel = Rect::at(x, y, 1, 1);
  // With 8 bits only the low byte counts: 0x1234 stores index 0x34. With 32 bits the value goes in
  // whole, alpha included.
  if (GetBits() == 8)
    FillRows8(area(pixel), static_cast<uint8_t>(value));
  else
    FillRows32(area(pixel), value);
  MarkChanged(pixel);
  return true;
}

int DibSurface::SetPalette(const uint32_t* entries, int32_t count, int32_t first) {
  const int result = DibImage::SetPalette(entries, count, first);
  // One palette entry can show anywhere in the picture, so the whole surface counts as changed.
  if (result == 0) MarkAllChanged();
  return result;
}

bool DibSurface::SetPaletteEntry(uint8_t index, uint32_t color, bool show) {
  if (!DibImage::SetPaletteEntry(index, color)) return false;
  // Without `show` the new colour is stored but not recorded, which lets a caller set several
  // entries and mark once with the last.
  if (show) MarkAllChanged();
  return true;
}

bool DibSurface::FillPalette(uint32_t color, bool show) {
  if (!DibImage::FillPalette(color)) return false;
  if (show) MarkAllChanged();
  return true;
}

bool DibSurface::CopyPalette(DibSurface& source) {
  if (GetBits() > 8 || source.GetBits() > 8) return false;
  // A source without a palette counts as success and leaves this surface's own colours alone.
  if (!source.palette()) return true;
  makePalette() = *source.palette();
  MarkAllChanged();
  return true;
}

}  // namespace vn
