#include "objects/windows/tinted_picture.h"

#include <utility>

namespace vn {

namespace {

// Loads a picture when it has a name; false when it cannot be.
bool load(YgpPluginHost& host, std::string_view name, bool eightBit, std::unique_ptr<DibSurface>& own,
          DibSurface*& surface) {
  if (name.empty()) return true;
  own = std::make_unique<DibSurface>();
  surface = own.get();
  return (eightBit ? own->LoadImage8(host, name, kPlainSurface) : own->LoadImage(host, name, kPlainSurface)) == 0;
}

}  // namespace

int TintedPicture::Load(YgpPluginHost& host, const TintLayers<std::string_view>& names) {
  TintedPicture loaded;
  TintLayers<DibSurface*> layers;
  layers.apart = names.apart;
  if (!load(host, names.shape, true, loaded.ownShape_, layers.shape)) return 2;
  if (!load(host, names.plain, true, loaded.ownPlain_, layers.plain)) return 4;
  if (!load(host, names.picture, false, loaded.ownPicture_, layers.picture)) {
    return layers.shape || layers.plain || layers.apart ? 6 : 8;
  }
  const int result = loaded.take(layers);
  if (result == 0) *this = std::move(loaded);
  return result;
}

int TintedPicture::Use(const TintLayers<DibSurface*>& surfaces) {
  const auto withPixels = [](DibSurface* surface) { return surface && surface->GetPixels() ? surface : nullptr; };
  TintedPicture borrowed;
  const int result = borrowed.take(
      {withPixels(surfaces.picture), withPixels(surfaces.shape), withPixels(surfaces.plain), surfaces.apart});
  if (result == 0) *this = std::move(borrowed);
  return result;
}

int TintedPicture::take(const TintLayers<DibSurface*>& layers) {
  DibSurface* const first = layers.shape ? layers.shape : layers.plain ? layers.plain : layers.picture;
  if (!first) return 1;
  shape_ = layers.shape;
  plain_ = layers.plain;
  layered_ = layers.shape || layers.plain || layers.apart;
  if (!layered_) {
    result_ = layers.picture;
    return 0;
  }
  picture_ = layers.picture;
  ownResult_ = std::make_unique<DibSurface>();
  if (ownResult_->Create(first->GetWidth(), first->GetHeight(), 32, kPlainSurface) != 0) {
    return layers.shape ? 3 : layers.plain ? 5 : 7;
  }
  ownResult_->setHasAlpha(true);
  result_ = ownResult_.get();
  return 0;
}

void TintedPicture::Compose(uint8_t tint, uint32_t color, uint8_t alpha) {
  if (!layered_ || !result_) return;
  DibSurface* shape = tint ? shape_.get() : plain_.get();
  DibSurface* picture = tint ? picture_.get() : nullptr;
  DibSurface opaque;
  if (picture && picture->LacksAlpha() && opaque.CreateLike(picture, kPlainSurface) == 0) {
    opaque.GiveAlpha();
    picture = &opaque;
  }
  if (shape) {
    result_->FillArgb(color & 0xFFFFFF);
    result_->BltAlphaChannel(shape, 0, 0);
  } else if (picture) {
    result_->FillArgb(0);
    result_->Blt(picture, 0, 0);
  }
  if (shape || tint) result_->BrightnessValues(alpha);
  if (shape && picture) result_->BlendBlt3(picture, 255, 0, 0);
}

}  // namespace vn
