#include "objects/widgets/button_base.h"

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"

namespace vn {

namespace {

bool isHovered(ButtonState state) { return state == ButtonState::kHover || state == ButtonState::kPressed; }

}  // namespace

void ButtonBase::SetState(ButtonState state) {
  if (isHovered(state) != isHovered(state_)) setHoverFlags(request(), isHovered(state));
  state_ = state;
  showState();
}

bool ButtonBase::SetEnabled(bool enabled) {
  if (enabled == IsEnabled()) return false;
  SetState(enabled ? ButtonState::kNormal : ButtonState::kDisabled);  // first, so that it is left without a sound
  return UiObject::SetEnabled(enabled);
}

bool ButtonBase::SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) {
  if (!request_) request_.emplace();
  return request_->SetSounds(activation, hover, leave);
}

void ButtonBase::hover() {
  if (state_ != ButtonState::kNormal) return;
  SetState(ButtonState::kHover);
  playControlSound(parent(), request() ? &request()->hoverSound : nullptr, kHoverSound);
}

void ButtonBase::OnPointerMove(int32_t, int32_t) { hover(); }

void ButtonBase::OnPointerLeave() {
  if (!isHovered(state_)) return;
  SetState(ButtonState::kNormal);
  playControlSound(parent(), request() ? &request()->leaveSound : nullptr, kLeaveSound);
}

void ButtonBase::OnFocusGained(UiObject*, bool) {
  const Rect place = GetPlace();
  const Point centre{clampTo32(place.left + place.width() / 2), clampTo32(place.top + place.height() / 2)};
  focusByKeys(*parent(), centre, [this] { hover(); });
}

void ButtonBase::OnFocusLost(UiObject*) {
  if (isHovered(state_)) SetState(ButtonState::kNormal);
}

ButtonPress::State ButtonBase::pressState() const {
  if (state_ == ButtonState::kPressed) return ButtonPress::kPressed;
  return state_ == ButtonState::kHover ? ButtonPress::kHovered : ButtonPress::kAway;
}

bool ButtonBase::OnPointerButtons(int32_t, int32_t, const MouseInput& mouse) {
  return take(press_.pointer(pressState(), mouse));
}

bool ButtonBase::OnKey(const KeyBindingTable& keys) { return take(press_.key(pressState(), keys, showsPress())); }

bool ButtonBase::take(ButtonPress::Step step) {
  if (step == ButtonPress::kPress) SetState(ButtonState::kPressed);
  if (step == ButtonPress::kActivate) {
    SetState(ButtonState::kHover);
    Activate();
  }
  return step != ButtonPress::kNothing;
}

bool ButtonBase::Activate() { return reportActivation(*this, request()); }

}  // namespace vn
