#include "framework/ui_container.h"

#include <algorithm>

#include "framework/key_bindings.h"
#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"
#include "platform/keys.h"
#include "platform/threads.h"

namespace vn {

namespace {

constexpr int32_t kBackwards = 1, kForwards = 2;
constexpr Point kNowhere{-1, -1};

bool canHaveFocus(const UiObject& object) { return object.IsEnabled() && object.IsVisible(); }

}  // namespace

// Handlers of the children may delete any of them, or move focus and pointer. So whoever goes on after a handler looks
// again whether the child is still there, and what leaves the list cannot keep focus or pointer.

UiContainer::~UiContainer() {
  for (std::vector<UiObject*>& each : saved_) unlinkAll(each);
  unlinkAll(children_);
}

void UiContainer::unlinkAll(std::vector<UiObject*>& list) {
  for (UiObject* child : list) child->parent_ = nullptr;
  list.clear();
}

bool UiContainer::has(const UiObject* object) const {
  return object && std::ranges::find(children_, object) != children_.end();
}

int UiContainer::AddChild(UiObject* object, int32_t position) {
  if (!object) return 1;
  const std::vector<UiObject*> parts = object->GetParts();
  if (std::ranges::any_of(parts, &UiObject::parent)) return 2;
  const bool append = position < 0 || position >= static_cast<int32_t>(children_.size());
  children_.insert(append ? children_.end() : children_.begin() + position, parts.begin(), parts.end());
  for (UiObject* part : parts) part->parent_ = this;
  return 0;
}

void UiContainer::RemoveChild(UiObject* object) {
  if (!object) return;
  const std::vector<UiObject*> all = object->GetParts();
  const std::vector<Weak<UiObject>> parts(all.begin(), all.end());
  for (const Weak<UiObject>& part : parts) unlink(part.get());
}

void UiContainer::unlink(UiObject* object) {
  if (!object || object->parent_ != this) return;
  std::erase(children_, object);
  for (std::vector<UiObject*>& each : saved_) std::erase(each, object);
  if (hover_ == object) ReleaseCapture();
  if (focus_ == object) {
    focus_ = nullptr;
    pointerCounts_ = true;  // nobody has the focus, and what comes under a resting pointer answers the keys
    object->OnFocusLost(nullptr);
  }
  object->parent_ = nullptr;
}

void UiContainer::RemoveAllChildren() {
  if (children_.empty()) return;
  setFocus(nullptr, true);
  ReleaseCapture();
  last_ = kNowhere;
  hover_ = focus_ = nullptr;
  unlinkAll(children_);
}

int UiContainer::SaveChildren() {
  if (children_.empty()) return 1;
  PutAside();
  return 0;
}

void UiContainer::PutAside() {
  ResetInteraction();
  hover_ = focus_ = nullptr;
  saved_.push_back(std::exchange(children_, {}));
}

int UiContainer::RestoreChildren() {
  if (saved_.empty()) return 1;
  RemoveAllChildren();
  if (saved_.empty()) return 1;  // a handler has brought them back
  children_ = std::move(saved_.back());
  saved_.pop_back();
  return 0;
}

UiContainer::Present UiContainer::GetPresent() const {
  Present now{{children_.begin(), children_.end()}, saved_.size()};
  for (const std::vector<UiObject*>& screen : saved_)
    now.children.insert(now.children.end(), screen.begin(), screen.end());
  return now;
}

void UiContainer::ReturnTo(const Present& then) {
  while (saved_.size() > then.saved) RestoreChildren();
  for (UiObject* child : std::vector(children_)) {
    const auto isChild = [&](const Weak<UiObject>& each) { return each == child; };
    if (has(child) && std::ranges::none_of(then.children, isChild)) RemoveChild(child);
  }
}

int UiContainer::SetFocus(UiObject* object) {
  if (children_.empty()) return 1;
  if (object && !has(object)) return 2;
  if (object && !canHaveFocus(*object)) return 3;
  setFocus(object, true);
  return 0;
}

void UiContainer::setFocus(UiObject* object, bool forward) {
  if (focus_ == object) return;
  const Weak<UiObject> before = focus_, next = object;
  focus_ = object;
  if (object) pointerCounts_ = false;
  ReleaseCapture();
  if (before) before->OnFocusLost(next.get());
  if (next && focus_ == object) next->OnFocusGained(before.get(), forward);
}

void UiContainer::FocusUnderPointer(UiObject* object) {
  if (!has(object) || !canHaveFocus(*object)) return;
  const Weak<UiObject> next = object, before = focus_;
  if (hover_ != object) ReleaseCapture();
  if (!has(next.get())) return;
  hover_ = focus_ = object;
  met_ = object->GetPlace();
  over_.reset();
  last_ = GetPointerPosition();
  pointerCounts_ = false;
  if (before && !(before == object)) before->OnFocusLost(object);
}

void UiContainer::ReturnFocus(UiObject& object) {
  const UiKind kind = object.GetType();
  const bool button = kind <= UiKind::kPushButton || kind == UiKind::kHotSpot;
  if (!button || focus_ || !has(&object) || !canHaveFocus(object)) return;
  focus_ = &object;
  object.OnPointerMove(0, 0);  // lights it; a chosen one that is told of the focus would pass it on
}

int UiContainer::focusFrom(bool forward) {
  if (children_.empty()) return 1;
  const int32_t count = static_cast<int32_t>(children_.size()), step = forward ? 1 : count - 1;
  const auto focused = std::ranges::find(children_, focus_);
  int32_t at = focus_ ? static_cast<int32_t>(focused - children_.begin()) : forward ? count - 1 : 0;
  for (int32_t left = focus_ ? count - 1 : count; left > 0; left--) {
    at = (at + step) % count;
    if (!canHaveFocus(*children_[at])) continue;
    setFocus(children_[at], forward);
    return 0;
  }
  return focus_ ? -1 : 2;
}

int UiContainer::FocusNext() { return focusFrom(true); }
int UiContainer::FocusPrevious() { return focusFrom(false); }

void UiContainer::PassFocus(bool forward) {
  // Whoever gets it may pass it on in turn, but not for ever.
  passes_++;
  if (passes_ > children_.size() || focusFrom(forward) != 0) SetFocus(nullptr);
  passes_--;
}

int32_t UiContainer::FocusKeyState(const KeyBindingTable* bindings) const {
  const KeyboardDevice* keyboard = GetKeyboard();
  if (!keyboard || !bindings) return 0;
  const bool tab = keyboard->IsPressed(kKeyTab);
  if (bindings->IsTriggered(kActionUp) || bindings->IsTriggered(kActionLeft)) return kBackwards;
  if (tab && (keyboard->IsDown(kKeyLeftShift) || keyboard->IsDown(kKeyRightShift))) return kBackwards;
  return tab || bindings->IsTriggered(kActionDown) || bindings->IsTriggered(kActionRight) ? kForwards : 0;
}

bool UiContainer::ReleaseCapture() {
  hold_ = false;
  if (!hover_) return false;
  UiObject* left = hover_;
  hover_ = nullptr;
  left->OnPointerLeave();
  StopTracking();
  return true;
}

void UiContainer::HoldPointer(bool on) {
  hold_ = on;
  if (!on) last_ = kNowhere;
}

void UiContainer::SetTracking(bool on, uint32_t delay, uint32_t duration) {
  helpOn_ = on;
  helpDelay_ = delay;
  helpDuration_ = duration;
  if (!on) StopTracking();
}

void UiContainer::StopTracking() {
  if (!helpShown_) return;
  HideTracking();
  helpShown_ = false;
  restStart_.reset();
}

void UiContainer::StartRestTimer() { restStart_ = now(); }

void UiContainer::ResetInteraction() {
  setFocus(nullptr, true);
  ReleaseCapture();
  restStart_.reset();
  last_ = kNowhere;
}

void UiContainer::SetEnabled(bool enabled) {
  if (!enabled) ResetInteraction();
  enabled_ = enabled;
}

int32_t UiContainer::ProcessInput(uint32_t now, bool decidePressesHovered) {
  if (!enabled_) return -1;
  const Point pointer = hold_ ? GetNearestPosition() : GetPointerPosition();
  const bool parked = PointerIsParked();
  bool moved = !parked && pointer != last_;
  if (!FilterPointer(now, moved, pointer.x, pointer.y)) return -1;
  const MouseInput* mouse = GetMouse();
  const bool pressed = !parked && mouse && mouse->IsPressed(MouseInput::kLeft);
  if (moved || pressed) pointerCounts_ = true;
  if (moved && restStart_) restStart_ = now;
  // The wheel may scroll the children, and the next frame finds what has come.
  last_ = pointerCounts_ && mouse && mouse->GetWheel() != 0 ? kNowhere : pointer;
  if (hover_ && !over_) {
    over_ = findChild([&](const UiObject& child) { return canHaveFocus(child) && child.GetPlace().contains(pointer); });
  }
  // Children also come, go and move under a pointer that rests. It takes note when it has none and when the player
  // presses something: buttons that slide out when they are lit would otherwise take turns for ever.
  const KeyBindingTable* keys = GetKeyBindings();
  const bool decides = keys && keys->IsTriggered(kActionDecide);
  const bool looks = !hold_ && !parked && (moved || pressed || (pointerCounts_ && (!hover_ || decides)));
  if (looks && moveHover(pointer, moved, now)) moved = true;
  if (hover_) {
    const Weak<UiObject> child = hover_;
    const Point place{clampTo32(int64_t{pointer.x} - child->GetX()), clampTo32(int64_t{pointer.y} - child->GetY())};
    if (moved || (pressed && child->GetPlace().contains(pointer))) {
      child->OnPointerMove(place.x, place.y);
    } else {
      trackRest(*child, pointer, now);
    }
    if (mouse && child == hover_ && child &&
        ((mouse->IsPressed(MouseInput::kLeft) && !IsMeantFor(*child)) ||
         child->OnPointerButtons(place.x, place.y, *mouse))) {
      StopTracking();
      return 1;
    }
  }
  return processKeys(decidePressesHovered);
}

bool UiContainer::moveHover(Point pointer, bool moved, uint32_t now) {
  const bool outside = pointer.x < 0 || pointer.y < 0;  // of the screen, though not always of the objects
  UiObject* found =
      outside ? nullptr
              : findChild([&](UiObject& child) { return canHaveFocus(child) && child.HitTest(pointer.x, pointer.y); });
  if (!moved && hover_ && found != hover_ && answersFor(found, pointer)) return false;
  met_ = found ? found->GetPlace() : Rect();
  if (found == hover_) return false;
  over_.reset();
  const Weak<UiObject> hit = found, left = hover_, focused = focus_;
  hover_ = nullptr;
  if (left) left->OnPointerLeave();
  if (has(focused.get()) && !(focused == hit.get()) && !(focused == left.get())) focused->OnPointerLeave();
  StopTracking();
  restStart_ = now;
  if (!has(hit.get())) return true;
  hover_ = hit.get();
  hover_->OnPointerEnter();
  return true;
}

bool UiContainer::answersFor(const UiObject* found, Point pointer) const {
  const Rect place = hover_->GetPlace();
  if (place.intersected(met_).empty()) return false;
  if (!found) return true;
  if (place.contains(pointer)) return over_ && *over_ == found;
  // Moved back together, cards lie over each other at the pointer; the buttons of a menu that has moved do not.
  return found->GetPlace().moved(met_.left - place.left, met_.top - place.top).contains(pointer);
}

void UiContainer::trackRest(UiObject& child, Point pointer, uint32_t now) {
  if (!restStart_) return;
  const uint32_t rested = now - *restStart_;
  const bool over = helpDuration_ != 0 && rested > uint64_t{helpDelay_} + helpDuration_;
  if (helpShown_) {
    if (over) StopTracking();
  } else if (helpOn_ && !over && rested >= helpDelay_ && !child.GetName().empty()) {
    ShowTracking(child.GetName(), pointer.x, pointer.y);
    helpShown_ = true;
  }
}

int32_t UiContainer::processKeys(bool decidePressesHovered) {
  if (PreKey(focus_)) return 3;
  const KeyBindingTable* bindings = GetKeyBindings();
  if (focus_ && bindings) {
    const Weak<UiObject> focused = focus_;
    if ((bindings->IsTriggered(kActionDecide) && !IsMeantFor(*focused)) || focused->OnKey(*bindings)) return 2;
    for (const int32_t direction : {kActionUp, kActionDown, kActionLeft, kActionRight}) {
      UiObject* neighbour = focused ? focused->GetNeighbour(direction) : nullptr;
      if (neighbour && bindings->IsTriggered(direction) && SetFocus(neighbour) == 0) return 4;
    }
  }
  if (bindings && pressHovered(*bindings, decidePressesHovered && bindings->IsTriggered(kActionDecide))) return 2;
  return moveFocusByKey(FocusKeyState(bindings)) ? 4 : 0;
}

// Buttons show themselves pressed for some frames before they act.
bool UiContainer::pressHovered(const KeyBindingTable& keys, bool begin) {
  const Weak<UiObject> child = hover_;
  const bool goesOn = child && pressed_ == child.get();
  pressed_.reset();
  if (!child || child == focus_ || (!begin && !goesOn)) return false;
  if (begin && !IsMeantFor(*child)) return true;
  if (!child->OnKey(keys)) return false;
  pressed_ = child.get();
  return true;
}

bool UiContainer::moveFocusByKey(int32_t direction) {
  if (direction != kBackwards && direction != kForwards) return false;
  const bool forward = direction == kForwards;
  const int result = focusFrom(forward);
  // The only one that can have the focus hears that it was asked to move on: one with parts begins anew.
  if (result == -1) focus_->OnFocusGained(focus_, forward);
  return result <= 0;
}

}  // namespace vn
