// Drawing from pictures that are no images in memory.
#include "display/images/dib_surface.h"
#include "display/screen/pixel_surface.h"

namespace vn {

namespace {

// What can be drawn of an object: its own pixels, those of the canvas that it shows, or a copy of the display
// surface's.
DibImage* drawable(EngineBitmap* object, DibSurface& copy) {
  if (auto* image = dynamic_cast<DibImage*>(object)) return image;
  if (auto* holder = dynamic_cast<DibSurfaceHolder*>(object)) return holder->GetSurface();
  auto* holder = dynamic_cast<PixelSurfaceHolder*>(object);
  PixelSurface* surface = holder ? holder->GetSurface() : nullptr;
  if (!surface || copy.Create(surface->width(), surface->height(), 32, kPlainSurface)) return nullptr;
  surface->Read32(surface->bounds(), PixelArea::of(copy.GetPixels(), copy.GetPitch(), 4, copy.GetFullRect()));
  return &copy;
}

}  // namespace

int DibSurface::BltFromObject(EngineBitmap* object, int32_t x, int32_t y, const Rect* rect) {
  DibSurface copy;
  DibImage* source = pixels() && hasContext() ? drawable(object, copy) : nullptr;
  return source ? Blt(source, x, y, rect) : 1;
}

int DibSurface::StretchBltFromObject(EngineBitmap* object, const Size* size, int32_t x, int32_t y, const Rect* rect) {
  DibSurface copy;
  DibImage* source = pixels() && hasContext() ? drawable(object, copy) : nullptr;
  return source ? BltScaled(source, size, x, y, rect) : 1;
}

}  // namespace vn
