// A picture whose pixels lie in a surface of the display: 32 bits without alpha. Scripts make them for the display
// primitives; surfaces can be drawn from them too. The surface is never lost, so there is nothing to restore.
#pragma once

#include <string_view>

#include "base/bytes.h"
#include "display/bitmaps/bitmap_base.h"
#include "display/screen/pixel_surface.h"

namespace vn {

class DibSurface;
class YgpPluginHost;

class SurfaceImage : public BitmapBase, public PixelSurfaceHolder {
 public:
  // 0; 1: a side below 1; 3: no memory. It is black then.
  int Create(int32_t width, int32_t height);
  void Release();
  // 0; 1: no such file or no data; 2: it cannot be decoded; 3: as above. After a failure the image is empty.
  int Load(YgpPluginHost& host, std::string_view name);
  int Load(YgpPluginHost& host, ByteView data);

  int Fill(uint8_t red, uint8_t green, uint8_t blue);  // 0; 1: there is no surface
  uint32_t GetPixel(int32_t x, int32_t y);             // 0x00RRGGBB; 0xFFFFFFFF outside

  BitmapKind GetKind() const override { return BitmapKind::kSurfaceImage; }
  int32_t GetBits() const override { return surface_.masks().bits; }
  uint8_t* GetPixels() override { return nullptr; }  // not addressed directly
  PixelSurface* GetSurface() override { return surface_.pixels() ? &surface_ : nullptr; }
  // 0; 1: no surface, or no pixel there.
  int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) override;
  int SetColorKeyAt(int32_t x, int32_t y) override;
  int ClearColorKey() override;

 protected:
  int take(DibSurface& picture);  // becomes a copy of it; as Create

 private:
  PixelSurface surface_;
};

}  // namespace vn
