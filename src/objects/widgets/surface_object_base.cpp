#include "objects/widgets/surface_object_base.h"

namespace vn {

namespace {

bool isHovered(ButtonState state) { return state == ButtonState::kHover || state == ButtonState::kPressed; }

}  // namespace

int SurfaceObjectBase::showFile(const StagePlace& place, std::string_view name, int32_t frames,
                                const PictureLook& look) {
  const std::string file(name);  // may be the one that goes with the old picture
  startAnew(place);
  if (surface_.LoadImage(pictures_, file, kPlainSurface) != 0) return fail(2);
  if (look.keyY >= 0) {
    surface_.SetColorKeyAt(look.keyX, look.keyY);
  } else if (look.keyX != -1) {
    surface_.SetRawColorKey(static_cast<uint32_t>(look.keyX));
  }
  const int code = showFrames(place, &surface_, frames, look);
  if (code == 0) imageName_ = file;
  return code;
}

int SurfaceObjectBase::showImage(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look) {
  startAnew(place);
  return image->GetPixels() ? showFrames(place, image, frames, look) : fail(-1);  // it may have been the object's own
}

int SurfaceObjectBase::showFrames(const StagePlace& place, DibSurface* image, int32_t frames, const PictureLook& look) {
  look_ = look;
  frame_ = {image->GetWidth() / frames, image->GetHeight()};
  const Rect first{0, 0, frame_.width, frame_.height};
  if (first.empty() || sprite_.SetImage(image, &first, look.x, look.y) != 0) return fail(-1);
  sprite_.SetBlendMethod(look.blendMethod);
  sprite_.SetOpacity(look.opacity);
  if (look.blendMethod == 0 && image->GetColorKey() == kNoColorKey) rectHitTest = true;
  SetState(state_);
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

void SurfaceObjectBase::SetState(ButtonState state) {
  if (isHovered(state) != isHovered(state_)) setHoverFlags(request(), isHovered(state));
  state_ = state;
  sprite_.SetSourceOffset(shownFrame() * frame_.width, 0);
}

bool SurfaceObjectBase::SetEnabled(bool enabled) {
  if (enabled == IsEnabled()) return false;
  SetState(enabled ? ButtonState::kNormal : ButtonState::kDisabled);  // first, so that it is left without a sound
  return UiObject::SetEnabled(enabled);
}

bool SurfaceObjectBase::HitTest(int32_t x, int32_t y) {
  return rectHitTest ? Rect::at(GetX(), GetY(), frame_.width, frame_.height).contains(Point{x, y})
                     : sprite_.HitTest(x, y, true);
}

void SurfaceObjectBase::hover() {
  if (state_ != ButtonState::kNormal) return;
  SetState(ButtonState::kHover);
  playControlSound(parent(), request() ? &request()->hoverSound : nullptr, kHoverSound);
}

void SurfaceObjectBase::OnPointerMove(int32_t, int32_t) { hover(); }

void SurfaceObjectBase::OnPointerLeave() {
  if (!isHovered(state_)) return;
  SetState(ButtonState::kNormal);
  playControlSound(parent(), request() ? &request()->leaveSound : nullptr, kLeaveSound);
}

void SurfaceObjectBase::OnFocusGained(UiObject*, bool) {
  const Rect place = Rect::at(GetX(), GetY(), frame_.width, frame_.height);
  const Point centre{clampTo32(place.left + place.width() / 2), clampTo32(place.top + place.height() / 2)};
  focusByKeys(*parent(), centre, [this] { hover(); });
}

void SurfaceObjectBase::OnFocusLost(UiObject*) {
  if (isHovered(state_)) SetState(ButtonState::kNormal);
}

ButtonPress::State SurfaceObjectBase::pressState() const {
  if (state_ == ButtonState::kPressed) return ButtonPress::kPressed;
  return state_ == ButtonState::kHover ? ButtonPress::kHovered : ButtonPress::kAway;
}

bool SurfaceObjectBase::OnPointerButtons(int32_t, int32_t, const MouseInput& mouse) {
  return take(press_.pointer(pressState(), mouse));
}

bool SurfaceObjectBase::OnKey(const KeyBindingTable& keys) {
  return take(press_.key(pressState(), keys, showsPress()));
}

bool SurfaceObjectBase::take(ButtonPress::Step step) {
  if (step == ButtonPress::kPress) SetState(ButtonState::kPressed);
  if (step == ButtonPress::kActivate) {
    SetState(ButtonState::kHover);
    Activate();
  }
  return step != ButtonPress::kNothing;
}

bool SurfaceObjectBase::Activate() { return reportActivation(*this, request()); }

}  // namespace vn
