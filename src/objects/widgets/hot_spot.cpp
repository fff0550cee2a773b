#include "objects/widgets/hot_spot.h"

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"

namespace vn {

int HotSpot::Setup(const Rect& bounds, Point newCentre, bool isActive, bool isClickable, int32_t tag) {
  if (bounds.empty()) return 1;
  place_ = {bounds.left, bounds.top};
  size_ = {clampTo32(bounds.width()), clampTo32(bounds.height())};
  const Point middle = moved(place_, {size_.width >> 1, size_.height >> 1});
  centre = {newCentre.x < 0 ? middle.x : newCentre.x, newCentre.y < 0 ? middle.y : newCentre.y};
  active = isActive;
  clickable = isClickable;
  SetTag(tag);
  return 0;
}

bool HotSpot::HitTest(int32_t x, int32_t y) {
  return active && Rect::at(place_.x, place_.y, size_.width, size_.height).contains(Point{x, y});
}

void HotSpot::hover() {
  if (hovered_) return;
  hovered_ = true;
  reportHover(parent(), request());
}

void HotSpot::OnPointerMove(int32_t, int32_t) { hover(); }

void HotSpot::OnPointerLeave() {
  if (!hovered_) return;
  hovered_ = false;
  reportLeave(parent(), request());
}

bool HotSpot::OnPointerButtons(int32_t, int32_t, const MouseInput& mouse) {
  return hovered_ && mouse.IsPressed(MouseInput::kLeft) && Activate();
}

void HotSpot::OnFocusGained(UiObject*, bool) {
  focusByKeys(*parent(), centre, [this] { hover(); });
}

void HotSpot::OnFocusLost(UiObject*) {
  if (!hovered_) return;
  hovered_ = false;
  setHoverFlags(request(), false);
}

bool HotSpot::OnKey(const KeyBindingTable& keys) { return hovered_ && keys.IsTriggered(kActionDecide) && Activate(); }

bool HotSpot::Activate() { return clickable && reportActivation(*this, request()); }

}  // namespace vn
