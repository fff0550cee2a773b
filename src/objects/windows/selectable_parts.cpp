#include "objects/windows/selectable_parts.h"

#include <cstdlib>

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"
#include "platform/threads.h"

namespace vn {

namespace {

constexpr int32_t kStillPixels = 3;  // a resting hand moves the pointer that far
constexpr uint32_t kMoment = 250;    // milliseconds
constexpr int32_t kCursorArrow = 0, kCursorHand = 1, kCursorMove = 3;
constexpr int32_t kForwards = 2;  // of UiContainer::FocusKeyState

}  // namespace

template <class Base>
std::string_view SelectableParts<Base>::GetName() const {
  return hovered_ >= 0 && !part(hovered_).tip.empty() ? part(hovered_).tip : Base::GetName();
}

template <class Base>
void SelectableParts<Base>::hover(int32_t index) {
  if (index == hovered_) return;
  leaveHovered();
  if (index < 0 || !canChoose(index)) return;
  hovered_ = index;
  showHovered(index, true);
  reportHover(this->parent(), &part(index));
}

template <class Base>
void SelectableParts<Base>::leaveHovered() {
  if (locked_ || hovered_ < 0) return;
  UiContainer* container = this->parent();
  if (container && container->HoldsCapture(this)) {
    container->StopTracking();
    container->StartRestTimer();
  }
  const int32_t left = hovered_;
  hovered_ = -1;
  showHovered(left, false);
  reportLeave(container, &part(left));
}

template <class Base>
void SelectableParts<Base>::forgetHovered() {
  locked_ = false;
  if (this->parent() && this->parent()->HoldsCapture(this)) this->parent()->ReleaseCapture();
  if (hovered_ < 0) return;
  setHoverFlags(&part(hovered_), false);
  showHovered(hovered_, false);
  hovered_ = -1;
}

template <class Base>
bool SelectableParts<Base>::SetLocked(bool locked) {
  locked_ = locked;
  // The pointer may have gone meanwhile.
  UiContainer* container = this->parent();
  if (!locked && container && !container->HoldsCapture(this) && !container->IsFocused(this)) leaveHovered();
  return true;
}

template <class Base>
void SelectableParts<Base>::newPart() {
  locked_ = false;
  suppressed_ = true;
  newestAt_ = now();
  if (this->parent()) suppressionPoint_ = this->parent()->GetPointerPosition();
}

template <class Base>
bool SelectableParts<Base>::suppressed() const {
  return suppressed_ && now() - newestAt_ < kMoment;
}

template <class Base>
bool SelectableParts<Base>::FocusPart(int32_t index) {
  UiContainer* container = this->parent();
  if (!container || index < 0 || index >= partCount() || !canChoose(index)) return false;
  focusByKeys(*container, moved({this->GetX(), this->GetY()}, pointerPlace(index)), [&] {
    if (container->HoldsCapture(this)) container->ReleaseCapture();
    hover(index);
  });
  return true;
}

template <class Base>
bool SelectableParts<Base>::EnterPart(int32_t index) {
  UiContainer* container = this->parent();
  if (!container || index < 0 || index >= partCount() || !canChoose(index)) return false;
  suppressed_ = false;
  container->FocusUnderPointer(this);
  hover(index);
  return true;
}

template <class Base>
void SelectableParts<Base>::stopDragging() {
  if (dragging_ && this->parent()->HoldsCapture(this)) this->parent()->HoldPointer(false);
  dragging_ = false;
}

template <class Base>
bool SelectableParts<Base>::HitTest(int32_t x, int32_t y) {
  const Point place{clampTo32(int64_t{x} - this->GetX()), clampTo32(int64_t{y} - this->GetY())};
  if (dragPoint(place.x, place.y)) {
    leaveHovered();
    this->parent()->SetCursorKind(kCursorMove);
    return true;
  }
  if (locked_) return false;
  if (std::abs(x - suppressionPoint_.x) > kStillPixels || std::abs(y - suppressionPoint_.y) > kStillPixels) {
    suppressed_ = false;
  }
  if (PartAtPoint(place.x, place.y) < 0) return false;
  this->parent()->SetCursorKind(kCursorHand);
  return true;
}

template <class Base>
void SelectableParts<Base>::OnPointerMove(int32_t x, int32_t y) {
  if (dragging_) {
    this->MoveTo(clampTo32(int64_t{this->GetX()} + x - dragAnchor_.x),
                 clampTo32(int64_t{this->GetY()} + y - dragAnchor_.y));
  } else if (locked_) {
    if (this->parent()->GetCursorKind() == kCursorHand) this->parent()->SetCursorKind(kCursorArrow);
  } else if (!dragPoint(x, y)) {
    hover(PartAtPoint(x, y));
  }
}

template <class Base>
bool SelectableParts<Base>::OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) {
  if (dragging_) {
    if (!mouse.IsDown(MouseInput::kLeft)) stopDragging();
    return true;
  }
  if (mouse.IsPressed(MouseInput::kLeft) && dragPoint(x, y)) {
    dragging_ = true;
    dragAnchor_ = {x, y};
    this->parent()->HoldPointer(true);
    return true;
  }
  return hovered_ >= 0 && !locked_ && !suppressed() && pressPart(mouse);
}

template <class Base>
void SelectableParts<Base>::OnPointerLeave() {
  stopDragging();
  leaveHovered();
  this->parent()->SetCursorKind(kCursorArrow);
}

template <class Base>
void SelectableParts<Base>::OnFocusGained(UiObject*, bool forward) {
  const int32_t first = locked_ ? -1 : SelectableParts::nextPart(forward ? -1 : partCount(), forward);
  if (first < 0) return this->parent()->PassFocus(forward);
  FocusPart(first);
}

template <class Base>
void SelectableParts<Base>::OnFocusLost(UiObject*) {
  stopDragging();
  leaveHovered();
  if (this->parent()->GetCursorKind() != kCursorArrow) this->parent()->SetCursorKind(kCursorArrow);
}

template <class Base>
int32_t SelectableParts<Base>::nextPart(int32_t from, bool forward) const {
  const int32_t step = forward ? 1 : -1;
  for (int32_t i = from + step; i >= 0 && i < partCount(); i += step) {
    if (canChoose(i)) return i;
  }
  return -1;
}

template <class Base>
bool SelectableParts<Base>::OnKey(const KeyBindingTable& keys) {
  if (locked_ || SelectableParts::nextPart(-1, true) < 0) return false;
  const int32_t direction = this->parent()->FocusKeyState(&keys);
  if (direction == 0) return hovered_ >= 0 && pressPart(keys);
  const bool forward = direction == kForwards;
  suppressed_ = false;
  if (FocusPart(nextPart(hovered_, forward))) return true;
  const Weak<SelectableParts> self = this;
  const int moved = forward ? this->parent()->FocusNext() : this->parent()->FocusPrevious();
  if (moved != 0 && self) OnFocusGained(this, forward);
  return true;
}

template class SelectableParts<UiObject>;
template class SelectableParts<DrawnObject>;

}  // namespace vn
