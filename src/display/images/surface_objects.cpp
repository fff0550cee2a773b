// Drawing from pictures that are no images in memory.
#include <algorithm>
#include <array>

#include "display/images/dib_surface.h"
#include "display/screen/pixel_surface.h"

namespace vn {

namespace {

// The entries of a palette that come nearest to colours. Pictures have most colours many times.
class NearestEntries {
 public:
  explicit NearestEntries(const Palette& palette) : palette_(palette) {}

  uint8_t of(uint32_t color) {
    Known& known = known_[(color ^ color >> 9) % known_.size()];
    if (known.color != color) known = {color, search(color)};
    return known.entry;
  }

 private:
  uint8_t search(uint32_t color) const {
    const auto distance = [&](uint32_t entry) {
      int sum = 0;
      for (int shift = 0; shift < 24; shift += 8) {
        const int apart = static_cast<int>(color >> shift & 0xFF) - static_cast<int>(entry >> shift & 0xFF);
        sum += apart * apart;
      }
      return sum;
    };
    const auto nearest = std::min_element(palette_.begin(), palette_.end(),
                                          [&](uint32_t a, uint32_t b) { return distance(a) < distance(b); });
    return static_cast<uint8_t>(nearest - palette_.begin());
  }

  struct Known {
    uint32_t color = 0xFFFFFFFF;  // none: colours have no fourth byte
    uint8_t entry = 0;
  };
  const Palette& palette_;
  std::array<Known, 4096> known_;
};

// What can be drawn of an object: its own pixels, those of the canvas that it shows, or a copy of the display
// surface's, which gets the colours of `to`.
DibImage* drawable(DibSurface& to, EngineBitmap* object, DibSurface& copy) {
  if (auto* image = dynamic_cast<DibImage*>(object)) return image;
  if (auto* holder = dynamic_cast<DibSurfaceHolder*>(object)) return holder->GetSurface();
  auto* holder = dynamic_cast<PixelSurfaceHolder*>(object);
  PixelSurface* surface = holder ? holder->GetSurface() : nullptr;
  DibSurface room;
  const bool indexed = to.GetBits() == 8;
  DibSurface& colors = indexed ? room : copy;
  if (!surface || colors.Create(surface->width(), surface->height(), 32, kPlainSurface)) return nullptr;
  surface->Read32(surface->bounds(), PixelArea::of(colors.GetPixels(), colors.GetPitch(), 4, colors.GetFullRect()));
  if (!indexed) return &copy;
  if (copy.Create(surface->width(), surface->height(), 8, kPlainSurface)) return nullptr;
  NearestEntries nearest(to.paletteForReading());
  for (int32_t y = 0; y < copy.GetHeight(); ++y) {
    const auto* from = reinterpret_cast<const uint32_t*>(colors.GetRowPointer(y));
    std::transform(from, from + copy.GetWidth(), copy.GetRowPointer(y), [&](uint32_t c) { return nearest.of(c); });
  }
  return &copy;
}

}  // namespace

int DibSurface::BltFromObject(EngineBitmap* object, int32_t x, int32_t y, const Rect* rect) {
  DibSurface copy;
  DibImage* source = pixels() && hasContext() ? drawable(*this, object, copy) : nullptr;
  return source ? Blt(source, x, y, rect) : 1;
}

int DibSurface::StretchBltFromObject(EngineBitmap* object, const Size* size, int32_t x, int32_t y, const Rect* rect) {
  DibSurface copy;
  DibImage* source = pixels() && hasContext() ? drawable(*this, object, copy) : nullptr;
  return source ? BltScaled(source, size, x, y, rect) : 1;
}

}  // namespace vn
