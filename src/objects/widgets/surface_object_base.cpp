#include "objects/widgets/surface_object_base.h"

namespace vn {

bool loadPicture(DibSurface& surface, YgpPluginHost& host, std::string_view name, const PictureLook& look) {
  if (surface.LoadImage(host, name, kPlainSurface) != 0) return false;
  if (look.keyY >= 0) {
    surface.SetColorKeyAt(look.keyX, look.keyY);
  } else if (look.keyX != -1) {
    surface.SetRawColorKey(static_cast<uint32_t>(look.keyX));
  }
  if (look.blendMethod != 0) surface.GiveAlpha();
  return true;
}

int SurfaceObjectBase::showFile(const StagePlace& place, std::string_view name, int32_t frames,
                                const PictureLook& look) {
  const std::string file(name);  // may be the one that goes with the old picture
  startAnew(place);
  if (!loadPicture(surface_, pictures_, file, look)) return fail(2);
  const int code = showFrames(place, &surface_, frames, look);
  if (code == 0) imageName_ = file;
  return code;
}

int SurfaceObjectBase::showImage(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look) {
  startAnew(place);
  if (!image->GetPixels()) return fail(-1);  // it may have been the object's own
  PictureLook shown = look;
  if (look.blendMethod == static_cast<uint8_t>(BlendMethod::kAlpha) && image->LacksAlpha()) shown.blendMethod = 0;
  return showFrames(place, image, frames, shown);
}

int SurfaceObjectBase::showFrames(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look) {
  look_ = look;
  frame_ = {image->GetWidth() / frames, image->GetHeight()};
  const Rect first{0, 0, frame_.width, frame_.height};
  if (first.empty() || sprite_.SetImage(image, &first, look.x, look.y) != 0) return fail(-1);
  sprite_.SetBlendMethod(look.blendMethod);
  sprite_.SetOpacity(look.opacity);
  if (look.blendMethod == 0 && image->GetColorKey() == kNoColorKey) rectHitTest = true;
  SetState(GetState());
  SetPriority(place.priority, place.tag, true);
  return 0;
}

void SurfaceObjectBase::startAnew(const StagePlace& place) {
  clear();
  setDrawList(place.list);
}

int SurfaceObjectBase::fail(int code) {
  Release();
  return code;
}

void SurfaceObjectBase::Release() {
  setDrawList(nullptr);
  clear();
}

void SurfaceObjectBase::clear() {
  sprite_.Reset();
  surface_.Release();
  imageName_.clear();
  frame_ = {};
}

bool SurfaceObjectBase::HitTest(int32_t x, int32_t y) {
  return rectHitTest ? Rect::at(GetX(), GetY(), frame_.width, frame_.height).contains(Point{x, y})
                     : sprite_.HitTest(x, y, true);
}

}  // namespace vn
