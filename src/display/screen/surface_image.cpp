/*
 * Holds a picture in a display surface and fills it from a file, from memory or with one colour.
 * Both loads decode into a temporary DibSurface, and take() then makes a surface of its size and
 * converts the pixels into it. Creating or loading first releases what was there, colour key
 * included, so a key has to be set afterwards.
 */
#include "display/screen/surface_image.h"

#include "display/images/dib_surface.h"
#include "display/images/ygp_plugin_host.h"

namespace vn {

int SurfaceImage::Create(int32_t width, int32_t height) {
  Release();
  if (width < 1 || height < 1) return 1;
  if (!surface_.Create(width, height)) return 3;
  width_ = width;
  height_ = height;
  pitch_ = surface_.pitch();
  SetClipRect(nullptr);
  return 0;
}

void SurfaceImage::Release() {
  surface_ = {};
  width_ = height_ = pitch_ = 0;
  clip_ = {};
  SetRawColorKey(kNoColorKey);
}

int SurfaceImage::take(DibSurface& picture) {
  if (const int code = Create(picture.GetWidth(), picture.GetHeight())) return code;
  const Rect whole = GetFullRect();
  WritePixels32ToSurface(surface_.format(), surface_.area(whole),
                         PixelSource::of(picture.GetPixels(), picture.GetPitch(), 4, whole));
  // The picture may carry an offset of its own, which moves over only once the copy exists.
  offset_ = {picture.GetOffsetX(), picture.GetOffsetY()};
  return 0;
}

int SurfaceImage::Load(YgpPluginHost& host, std::string_view name) {
  Release();
  DibSurface picture;
  const int code = picture.LoadImage(host, name, kPlainSurface);
  // Only a missing file or name gives 1; every other failure of the decoder becomes 2.
  if (code) return code == kYgpNoFile || code == kYgpMissingArgument ? 1 : 2;
  return take(picture);
}

int SurfaceImage::Load(YgpPluginHost& host, ByteView data) {
  Release();
  DibSurface picture;
  if (data.empty()) return 1;
  return picture.LoadImage(host, data, kPlainSurface) ? 2 : take(picture);
}

int SurfaceImage::Fill(uint8_t red, uint8_t green, uint8_t blue) { return surface_.Fill(red, green, blue) ? 0 : 1; }

uint32_t SurfaceImage::GetPixel(int32_t x, int32_t y) {
  // After Release the sides are 0, so an empty image ends here and Read32 never meets missing
  // pixels.
  if (!GetFullRect().contains(Point{x, y})) return 0xFFFFFFFF;
  uint32_t pixel = 0;
  surface_.Read32(Rect::at(x, y, 1, 1), {reinterpret_cast<uint8_t*>(&pixel), 4, 1, 1});
  return pixel;
}

int SurfaceImage::SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) {
  if (!surface_.pixels()) return 1;
  SetRawColorKey(rgb(r, g, b));
  return 0;
}

int SurfaceImage::SetColorKeyAt(int32_t x, int32_t y) {
  const uint32_t pixel = GetPixel(x, y);
  if (pixel == kNoColorKey) return 1;
  SetRawColorKey(pixel);
  return 0;
}

int SurfaceImage::ClearColorKey() {
  // The key goes even when there is no surface; only the answer differs.
  SetRawColorKey(kNoColorKey);
  return surface_.pixels() ? 0 : 1;
}

}  // namespace vn
