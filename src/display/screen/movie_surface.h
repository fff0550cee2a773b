// The picture of a movie that the display draws by itself. The movie writes each of its frames into the same pixels,
// whose address stays while the surface lives; whoever writes or reads them holds the lock. Always opaque.
#pragma once

#include "display/bitmaps/bitmap_base.h"
#include "display/screen/pixel_surface.h"

namespace vn {

class MovieSurface : public BitmapBase, public PixelSurfaceHolder {
 public:
  ~MovieSurface() override { Release(); }

  int Create(int32_t width, int32_t height);  // black. 0; 1: a side below 1; 3: no memory
  void Release();

  BitmapKind GetKind() const override { return BitmapKind::kMovieFrame; }
  int32_t GetBits() const override { return surface_.masks().bits; }
  uint8_t* GetPixels() override { return nullptr; }  // not addressed as a picture
  PixelSurface* GetSurface() override { return surface_.pixels() ? &surface_ : nullptr; }
  Lock* GetLock() override { return &lock_; }
  int SetColorKeyRGB(uint8_t, uint8_t, uint8_t) override { return 0; }  // taken, and without effect
  int SetColorKeyAt(int32_t, int32_t) override { return 0; }

 private:
  Lock lock_;
  PixelSurface surface_;
};

}  // namespace vn
