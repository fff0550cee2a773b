// The pixels of a picture with an alpha that tells all that is seen of it: colour keys and palettes turn into alpha,
// and what is copied as it stands is opaque. Effects that blend pictures by themselves read them so.
#pragma once

#include "display/images/dib_surface.h"

namespace vn {

class SeenPixels {
 public:
  SeenPixels(DibSurface& picture, bool byAlpha)
      : picture_(picture),
        palette_(picture.GetBits() == 8 ? &picture.paletteForReading() : nullptr),
        keyed_(picture.GetColorKey() != kNoColorKey),
        key_(palette_ ? picture.GetColorKey() & 0xFF : picture.GetColorKey()),
        opaque_(byAlpha && !palette_ ? 0 : 0xFF000000) {}

  // They are the picture's own.
  bool plain() const { return !palette_ && !keyed_ && opaque_ == 0; }

  // Of one row: pixel `x` as 0xAARRGGBB.
  auto row(int32_t y) const {
    return
        [row = picture_.GetRowPointer(y), palette = palette_, keyed = keyed_, key = key_, opaque = opaque_](int32_t x) {
          const uint32_t value = palette ? row[x] : reinterpret_cast<const uint32_t*>(row)[x];
          if (keyed && value == key) return 0u;
          return (palette ? (*palette)[value] : value) | opaque;
        };
  }

 private:
  DibSurface& picture_;
  const Palette* palette_;
  bool keyed_;
  uint32_t key_, opaque_;
};

// The picture itself when its pixels are plain, else a copy of what is seen of it at this opacity. Null: no memory.
DibSurface* withAlpha(DibSurface& picture, bool byAlpha, uint8_t opacity, DibSurface& copy);

}  // namespace vn
