// Surfaces that take, draw or save whole pictures.
#include <algorithm>
#include <cstdlib>

#include "display/images/blit_clip.h"
#include "display/images/dib_surface.h"
#include "display/images/ygp_plugin_host.h"

namespace vn {

// The surface becomes as large as the picture.
class DibSurface::PictureTarget : public DecodeTarget {
 public:
  // The flags are only stored, since the surface cannot be created before Allocate() brings the
  // size.
  PictureTarget(DibSurface& surface, uint8_t flags) : surface_(surface), flags_(flags) {}

  // An empty Room tells the caller that the surface could not be created. The palette pointer is
  // null unless a palette was asked for.
  Room Allocate(int32_t width, int32_t height, int bits, bool hasAlpha, bool withPalette) override {
    if (surface_.Create(width, height, bits, flags_)) return {};
    surface_.hasAlpha_ = hasAlpha;
    surface_.loadedOpaque_ = !hasAlpha;
    return {surface_.GetPixels(), surface_.GetPitch(), withPalette ? surface_.makePalette().data() : nullptr};
  }
  // YgpPluginHost::decodeInto() calls this after a failure, so that no half-filled surface
  // remains.
  void Release() override { surface_.Release(); }

 private:
  DibSurface& surface_;
  uint8_t flags_;
};

// The last step of every load. An error passes through with offsets and extra data left alone; on
// success notes.extra is moved away, so the notes must belong to the caller.
int DibSurface::takePicture(int result, PictureNotes& notes) {
  if (result != 0) return result;
  SetOffsetX(notes.offsetX);
  SetOffsetY(notes.offsetY);
  extraData_ = std::move(notes.extra);
  MarkAllChanged();
  return 0;
}

int DibSurface::loadFile(YgpPluginHost& host, std::string_view name, uint8_t flags, bool eightBit) {
  PictureTarget target(*this, flags);
  PictureNotes notes;
  std::optional<std::string> path;
  // The cache is keyed by path, so the name has to be resolved before the search. A name that
  // cannot be found gives 4.
  if (host.cacheOn()) {
    path = host.FindPicture(name);
    if (!path) return 4;
    if (const SharedImage cached = host.CollectCache().Find(*path)) {
      const int result = ConvertInto(*cached, target, eightBit);
      // ConvertInto() is called directly here, without the clean-up that decodeInto() does, so a
      // failed surface is released by hand.
      if (result != 0) Release();
      // Copied, because the cached picture is shared and takePicture() moves the extra data out.
      notes = cached->notes;
      return takePicture(result, notes);
    }
  }
  return takePicture(host.DecodeFileInto(path ? *path : name, target, eightBit, notes), notes);
}

int DibSurface::loadMemory(YgpPluginHost& host, ByteView data, uint8_t flags, bool eightBit) {
  PictureTarget target(*this, flags);
  PictureNotes notes;
  return takePicture(host.DecodeMemoryInto(data, target, eightBit, notes), notes);
}

int DibSurface::LoadImage(YgpPluginHost& host, std::string_view name, uint8_t flags) {
  return loadFile(host, name, flags, false);
}
int DibSurface::LoadImage(YgpPluginHost& host, ByteView data, uint8_t flags) {
  return loadMemory(host, data, flags, false);
}
int DibSurface::LoadImage8(YgpPluginHost& host, std::string_view name, uint8_t flags) {
  return loadFile(host, name, flags, true);
}
int DibSurface::LoadImage8(YgpPluginHost& host, ByteView data, uint8_t flags) {
  return loadMemory(host, data, flags, true);
}

// Draws onto the surface at its present size, unlike LoadImage(), which creates it anew. Returns 1
// without pixels and 2 for an unknown name; the other codes come from drawPicture().
int DibSurface::LoadImageFile(YgpPluginHost& host, std::string_view name, int32_t x, int32_t y, bool setPalette) {
  if (!pixels()) return 1;
  const std::optional<std::string> path = host.FindPicture(name);
  if (!path) return 2;
  // The temporary shared picture lives until the whole statement ends, so the raw pointer stays
  // valid during drawPicture().
  return drawPicture(host.LoadImage(*path).get(), x, y, setPalette);
}

int DibSurface::LoadImageFile(YgpPluginHost& host, ByteView data, int32_t x, int32_t y, bool setPalette) {
  if (!pixels()) return 1;
  if (data.empty()) return 2;
  return drawPicture(host.DecodeMemory(data).get(), x, y, setPalette);
}

int DibSurface::drawPicture(const DecodedImage* image, int32_t x, int32_t y, bool setPalette) {
  if (!image) return 3;
  const DibHeader& header = image->header;
  // A DIB stores a negative height when its rows run from top to bottom, hence the absolute value.
  const auto parts = ClipBlit(x, y, {0, 0, header.width, std::abs(header.height)}, GetClipRect());
  if (!parts) return -1;
  const Point from{parts->from.left, parts->from.top};
  const auto convert = GetBits() == 8 ? ConvertDibTo8 : header.bitCount == 32 ? ConvertDibRectTo32 : ConvertDibTo32;
  if (!convert(area(parts->to), image->view(), from)) return 4;
  // The palette is replaced only after the pixels were converted. A picture with 16 colours
  // overwrites the first 16 entries, and more than 256 are cut off. New colours alter the look of
  // every pixel, so the whole surface is marked and not just the drawn part.
  if (GetBits() == 8 && setPalette && !image->palette.empty()) {
    savedPalette_.reset();
    std::copy_n(image->palette.begin(), std::min<size_t>(image->palette.size(), 256), makePalette().begin());
    MarkAllChanged();
  }
  MarkChanged(parts->to);
  return 0;
}

int DibSurface::SaveImage(YgpPluginHost& host, std::string_view name, int format, uint32_t typeId) {
  if (!pixels()) return -4;
  // Holds bare pointers into the surface, which must keep its pixels and palette until the host
  // has saved them.
  const PictureToSave picture{pixels(),  GetWidth(), GetHeight(),
                              GetBits(), GetPitch(), palette() ? palette()->data() : nullptr};
  return host.SaveImage(name, format, picture, typeId);
}

}  // namespace vn
