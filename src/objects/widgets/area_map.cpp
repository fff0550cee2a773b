#include "objects/widgets/area_map.h"

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"

namespace vn {

int AreaMap::Create(YgpPluginHost& pictures, std::string_view name, uint8_t areaCount, Point at, bool isClickable,
                    int32_t tag) {
  if (areaCount == 0) return 1;
  enter(-1);
  areas_.clear();
  if (index_.LoadImage8(pictures, name, kPlainSurface) != 0) return 2;
  areas_.resize(areaCount);
  SetSounds(sounds_[0], sounds_[1], sounds_[2]);
  place_ = at;
  clickable_ = isClickable;
  locked_ = false;
  SetTag(tag);
  return 0;
}

int AreaMap::SetAreaEnabled(int32_t area, bool enabled) {
  if (areas_.empty()) return 1;
  if (area < 0 || area >= areaCount()) return 2;
  areas_[area].enabled = enabled;
  return 0;
}

int AreaMap::SetAreaRequest(int32_t area, RequestRecord request, std::string_view tip) {
  if (areas_.empty()) return 1;
  if (area < 0 || area >= areaCount()) return 2;
  if (area == current_ && parent() && parent()->HoldsCapture(this)) parent()->StopTracking();
  request.SetSounds(sounds_[0], sounds_[1], sounds_[2]);
  areas_[area] = {areas_[area].enabled, std::move(request), std::string(tip)};
  return 0;
}

int AreaMap::SelectArea(int32_t area) {
  if (!parent() || locked_ || area < 0 || area >= areaCount()) return 1;
  if (!areas_[area].enabled) return 2;
  if (!parent()->IsFocused(this) && parent()->SetFocus(this) != 0) return 1;
  focusArea(area);
  return 0;
}

bool AreaMap::SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) {
  const ControlSound sounds[] = {activation, hover, leave};  // they may be the map's own
  std::copy(std::begin(sounds), std::end(sounds), sounds_);
  for (Area& area : areas_) area.request.SetSounds(sounds[0], sounds[1], sounds[2]);
  return true;
}

bool AreaMap::SetLocked(bool locked) {
  locked_ = locked;
  // The pointer may have gone meanwhile.
  if (!locked && parent() && !parent()->HoldsCapture(this) && !parent()->IsFocused(this)) enter(-1);
  return true;
}

std::string_view AreaMap::GetName() const {
  return current_ >= 0 && !areas_[current_].tip.empty() ? areas_[current_].tip : UiObject::GetName();
}

// --- Areas.

int32_t AreaMap::areaAt(int32_t x, int32_t y) const {
  if (!index_.GetFullRect().contains(Point{x, y})) return -1;
  const auto area = static_cast<int32_t>(index_.GetPixel(x, y));
  return area < areaCount() && areas_[area].enabled ? area : -1;
}

int32_t AreaMap::nextArea(int32_t from, bool forward) const {
  const int32_t step = forward ? 1 : -1;
  for (int32_t area = from + step; area >= 0 && area < areaCount(); area += step) {
    if (areas_[area].enabled) return area;
  }
  return -1;
}

void AreaMap::enter(int32_t area) {
  if (area == current_) return;
  UiContainer* container = parent();
  if (container && container->HoldsCapture(this)) {
    container->StopTracking();
    container->StartRestTimer();
  }
  pressed_ = false;
  const int32_t left = std::exchange(current_, area);
  if (left >= 0) reportLeave(container, &areas_[left].request);
  if (area >= 0) reportHover(container, &areas_[area].request);
}

void AreaMap::focusArea(int32_t area) {
  UiContainer& container = *parent();
  if (container.HoldsCapture(this)) container.ReleaseCapture();
  enter(area);
  if (container.GetLayerKind() == FocusMode::kParkPointer) container.MovePointerToCorner();
}

bool AreaMap::activate() {
  if (!clickable_ || current_ < 0) return false;
  locked_ = true;
  RequestRecord request;
  if (GetId() >= 0) request = areas_[current_].request;
  request.activationSound = sounds_[0];
  return reportActivation(*this, &request, current_);
}

// --- Input.

bool AreaMap::HitTest(int32_t x, int32_t y) {
  return areaAt(clampTo32(int64_t{x} - place_.x), clampTo32(int64_t{y} - place_.y)) >= 0;
}

void AreaMap::OnPointerMove(int32_t x, int32_t y) {
  if (!locked_) enter(areaAt(x, y));
}

void AreaMap::OnPointerLeave() {
  if (!locked_) enter(-1);
}

void AreaMap::OnFocusLost(UiObject*) { OnPointerLeave(); }

bool AreaMap::OnPointerButtons(int32_t, int32_t, const MouseInput& mouse) {
  if (locked_ || current_ < 0) return false;
  if (pressed_) {
    if (mouse.IsDown(MouseInput::kLeft)) return false;
    pressed_ = false;
    activate();
    return true;
  }
  pressed_ = mouse.IsPressed(MouseInput::kLeft);
  return pressed_;
}

void AreaMap::OnFocusGained(UiObject*, bool forward) {
  const int32_t area = locked_ ? -1 : nextArea(forward ? -1 : areaCount(), forward);
  area < 0 ? parent()->PassFocus(forward) : focusArea(area);
}

bool AreaMap::OnKey(const KeyBindingTable& keys) {
  constexpr int32_t kForwards = 2;  // of UiContainer::FocusKeyState
  if (locked_) return false;
  const int32_t direction = parent()->FocusKeyState(&keys);
  if (direction == 0) return current_ >= 0 && keys.IsTriggered(kActionDecide) && activate();
  const bool forward = direction == kForwards;
  if (const int32_t next = nextArea(current_, forward); next >= 0) {
    focusArea(next);
    return true;
  }
  const int moved = forward ? parent()->FocusNext() : parent()->FocusPrevious();
  if (moved != 0) OnFocusGained(this, forward);
  return true;
}

}  // namespace vn
