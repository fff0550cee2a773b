/*
 * Keeps a value and the thumb's pixel offset in step, and turns pointer, wheel and keys into
 * changes of either. SetRange derives the thumb's length and travel, and has to run after a set-up
 * before anything scrolls. Input ends in SetValue or SetThumbOffset, which clamp, convert to the
 * other measure and call moved() to place the sprites, update the arrows and tell the listener. An
 * offset of -1 means that there is nothing to scroll.
 */
#include "objects/widgets/scroll_bar.h"

#include <algorithm>
#include <cstdlib>

#include "framework/key_bindings.h"
#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"
#include "platform/threads.h"

namespace vn {

// --- What it scrolls.

int ScrollBar::SetRange(const Range& range) {
  if (!thumb_.there() || range.total <= 0) return 1;
  const int32_t track = clampTo32(std::max<int64_t>(int64_t{range.length} - lengthOf(first_) - lengthOf(second_), 1));
  if (track_.there() && !stretch(track_, track)) return 2;
  (vertical_ ? size_.height : size_.width) = track;

  // A plain bar's inset is the length of its first arrow, which the track has already lost, so it
  // is not taken off again.
  const int64_t way = plain_ ? track : int64_t{track} - along(inset_.x, inset_.y) - range.endMargin;
  const int32_t caps = thumb_.firstCap + thumb_.lastCap, visible = std::max(range.visible, 0);
  // A plain bar of length 200 with arrows of 16 has a way of 168. With total 100 and visible 25
  // the page and the thumb are 42 long, the travel is 126 and the maximum 75.
  page_ = clampTo32(std::max(way * visible / range.total, int64_t{std::max(range.thumbMinimum, 1)} + caps));
  thumbLength_ = caps ? page_ : lengthOf(thumb_.image);
  // Past this test both travel_ and maximum_ are at least 1, and the conversions between value and
  // offset may divide by them.
  if (page_ >= way || thumbLength_ >= way) {
    value_ = offset_ = -1;
    SetEnabled(false);
    layOut();
    return -1;
  }
  if (caps && !stretch(thumb_, thumbLength_)) return 3;
  travel_ = clampTo32(way - thumbLength_);
  maximum_ = range.total - visible;
  value_ = std::clamp(range.value, 0, maximum_);
  offset_ = offsetOf(value_);
  SetEnabled(true);
  layOut();
  // SetEnabled can return before it reaches the arrows, so they are updated here in any case.
  updateArrows();
  return 0;
}

// Rounds down: with travel 126 and maximum 75, value 30 lies at offset 50.
int32_t ScrollBar::offsetOf(int32_t value) const { return static_cast<int32_t>(int64_t{travel_} * value / maximum_); }

int ScrollBar::SetValue(int32_t value) {
  if (!scrolls()) return 1;
  value = std::clamp(value, 0, maximum_);
  if (value == value_) return -1;
  value_ = value;
  offset_ = offsetOf(value);
  moved();
  return 0;
}

int ScrollBar::SetThumbOffset(int32_t offset) {
  if (!scrolls()) return 1;
  offset = std::clamp(offset, 0, travel_);
  if (offset == offset_) return -1;
  offset_ = offset;
  // Also rounds down, so offset 50 of 126 gives 29 of 75 and not the 30 that led there. That is
  // why each setter keeps the number it was given and derives only the other one.
  value_ = static_cast<int32_t>(int64_t{maximum_} * offset / travel_);
  // Runs even if the value came out the same, because several offsets can share one value.
  moved();
  return 0;
}

int ScrollBar::Step(bool forward) {
  // Also called when everything fits. scrolls() is asked again afterwards, so a range changed by
  // the callback is respected.
  if (forward && (!scrolls() || value_ == maximum_) && onPastEnd) onPastEnd();
  if (!scrolls()) return -1;
  SetValue(clampTo32(int64_t{value_} + (forward ? 1 : -1)));
  return 0;
}

// Where lines are dragged to a place between two, the next step is from the one that was cut.
int64_t ScrollBar::wholeValue(bool forward) const {
  // With lineStep 20 and value 50, forward starts from 40 and arrives at 60, while backward starts
  // from 60 and arrives at 40. A value that is already whole stays as it is.
  if (!pageStep || lineStep <= 0 || value_ < 0) return value_;
  return (value_ + (forward ? 0 : int64_t{lineStep} - 1)) / lineStep * lineStep;
}

// Only a lineStep of 0 goes through Step, so with other line steps onPastEnd is not called from
// here.
void ScrollBar::ScrollLine(bool forward) {
  const int64_t step = forward ? std::abs(int64_t{lineStep}) : -std::abs(int64_t{lineStep});
  if (lineStep > 0) {
    SetValue(clampTo32(wholeValue(forward) + step));
  } else if (lineStep < 0) {
    SetThumbOffset(clampTo32(offset_ + step));
  } else {
    Step(forward);
  }
}

void ScrollBar::moved() {
  // Sprites and arrows are brought up to date first, so onScroll finds the bar in its new state.
  layOut();
  updateArrows();
  if (onScroll) return onScroll();
  if (parent() && GetId() >= 0) parent()->SetActivatedId(GetId());
}

void ScrollBar::updateArrows() {
  // Both are tested because rounding can leave one at 0 while the other has moved: with travel 126
  // and maximum 75, offset 1 still means value 0.
  if (first_) first_->SetEnabled(IsEnabled() && (value_ > 0 || offset_ > 0));
  // The value is enough here: every offset short of the full travel rounds to less than the
  // maximum.
  if (second_) second_->SetEnabled(IsEnabled() && value_ < maximum_);
}

// --- As an object of the screen.

std::vector<UiObject*> ScrollBar::GetParts() {
  std::vector<UiObject*> parts{this};
  if (first_) parts.insert(parts.begin(), first_.get());
  if (second_) parts.push_back(second_.get());
  return parts;
}

Point ScrollBar::behind(Point point, int64_t distance) const {
  int32_t& coordinate = vertical_ ? point.y : point.x;
  coordinate = clampTo32(coordinate + distance);
  return point;
}

void ScrollBar::layOut() {
  const Point track = behind(place_, lengthOf(first_));
  const Point end = behind(track, along(size_.width, size_.height));
  // Inset and offset count from the corner of the whole bar, not from the track.
  const Point thumb =
      behind({clampTo32(int64_t{place_.x} + inset_.x), clampTo32(int64_t{place_.y} + inset_.y)}, offset_);
  if (first_) first_->MoveTo(place_.x, place_.y);
  if (second_) second_->MoveTo(end.x, end.y);
  track_.sprite.SetPosition(track.x, track.y);
  thumb_.sprite.SetPosition(thumb.x, thumb.y);
  thumb_.sprite.SetVisible(shown_ && scrolls());
}

int ScrollBar::MoveTo(int32_t x, int32_t y) {
  place_ = {x, y};
  layOut();
  return 0;
}

void ScrollBar::Show(bool visible) {
  if (!visible) giveUpInput();
  shown_ = visible;
  forArrows([=](ScrollArrowButton& arrow) { arrow.Show(visible); });
  track_.sprite.SetVisible(visible);
  thumb_.sprite.SetVisible(visible && scrolls());
}

int ScrollBar::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  if (!drawList()) return 1;
  if (track_.there()) enterList(track_.sprite, priority, newTag, keepIfSame);  // first: the thumb stands before it
  forArrows([=](ScrollArrowButton& arrow) { arrow.SetPriority(priority, newTag, keepIfSame); });
  return DrawnObject::SetPriority(priority, newTag, keepIfSame);
}

int ScrollBar::MoveToList(DrawList* list) {
  if (!list || !drawList()) return 1;
  forArrows([=](ScrollArrowButton& arrow) { arrow.MoveToList(list); });
  // The base class knows only the thumb, through node(), so the track has to leave its list here.
  if (track_.sprite.list()) track_.sprite.list()->Remove(&track_.sprite);
  return DrawnObject::MoveToList(list);
}

void ScrollBar::SetOpacity(uint8_t opacity) {
  forArrows([=](ScrollArrowButton& arrow) { arrow.SetOpacity(opacity); });
  track_.sprite.SetOpacity(opacity);
  DrawnObject::SetOpacity(opacity);
}

bool ScrollBar::SetEnabled(bool enabled) {
  if (!DrawnObject::SetEnabled(enabled)) return false;
  setState(enabled ? ButtonState::kNormal : ButtonState::kDisabled);
  updateArrows();
  return true;
}

bool ScrollBar::SetRectHitTest(bool on) {
  rectHitTest_ = on;
  return true;
}

bool ScrollBar::SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) {
  sounds_[0] = activation;
  sounds_[1] = hover;
  sounds_[2] = leave;
  forArrows([&](ScrollArrowButton& arrow) { arrow.SetSounds(activation, hover, leave); });
  return true;
}

// --- Input.

void ScrollBar::setState(ButtonState state) {
  state_ = state;
  // Without a picture for it, the disabled state shows the normal frame.
  const int32_t frame = state == ButtonState::kDisabled && !disabledFrame_ ? 0 : static_cast<int32_t>(state);
  for (Part* part : {&track_, &thumb_}) {
    // State 2 with frames 16 pixels wide reads from 32. A part with a single frame has 0 here and
    // never shifts.
    const int32_t at = frame * part->frame;
    part->sprite.SetSourceOffset(vertical_ ? at : 0, vertical_ ? 0 : at);
  }
}

bool ScrollBar::HitTest(int32_t x, int32_t y) {
  // The arrows are objects of their own, so only the track between them counts as the bar.
  if (track_.there()) return track_.sprite.HitTest(x, y, !rectHitTest_);
  const Point track = behind(place_, lengthOf(first_));
  return Rect::at(track.x, track.y, size_.width, size_.height).contains(Point{x, y});
}

void ScrollBar::hover() {
  // Only the normal state changes, so the sound comes once on entering, and a pressed or disabled
  // bar keeps its look.
  if (state_ != ButtonState::kNormal) return;
  setState(ButtonState::kHover);
  playControlSound(parent(), &sounds_[1], kHoverSound);
}

void ScrollBar::OnPointerMove(int32_t, int32_t) { hover(); }

void ScrollBar::OnPointerLeave() {
  if (state_ != ButtonState::kHover && state_ != ButtonState::kPressed) return;
  setState(ButtonState::kNormal);
  playControlSound(parent(), &sounds_[2], kLeaveSound);
}

void ScrollBar::OnFocusGained(UiObject*, bool) {
  const Point track = behind(place_, lengthOf(first_));
  focusByKeys(*parent(), vn::moved(track, {size_.width / 2, size_.height / 2}), [this] { hover(); });
}

void ScrollBar::OnFocusLost(UiObject*) {
  if (state_ == ButtonState::kHover || state_ == ButtonState::kPressed) setState(ButtonState::kNormal);
}

ScrollBar::Region ScrollBar::regionAt(int32_t at) const {
  // Counted from the bar's corner: with inset 16, offset 50 and a thumb of 42, the thumb covers 66
  // to 107.
  const int64_t thumb = int64_t{along(inset_.x, inset_.y)} + offset_;
  return at < thumb ? Region::kBefore : at < thumb + thumbLength_ ? Region::kThumb : Region::kBehind;
}

bool ScrollBar::page(bool forward) {
  const int64_t sign = forward ? 1 : -1;
  return (pageStep ? SetValue(clampTo32(wholeValue(forward) + sign * pageStep))
                   : SetThumbOffset(clampTo32(offset_ + sign * page_))) == 0;
}

bool ScrollBar::press(int32_t at) {
  grab_ = at;
  // Noted before the thumb moves, because hold() and endPress() go by where the press began.
  pressed_ = regionAt(at);
  playControlSound(parent(), &sounds_[0], kActivationSound);
  if (clickJumps) {
    // Centres the thumb on the pointer: a click at 100 with inset 16 and a thumb of 42 asks for
    // offset 63.
    SetThumbOffset(clampTo32(int64_t{at} - along(inset_.x, inset_.y) - thumbLength_ / 2));
    if (pageStep) SetValue(clampTo32(wholeValue(true)));
    // A jump from beside the thumb is complete in itself; the state stays at hover, and neither
    // dragging nor repeating begins.
    if (pressed_ != Region::kThumb) return true;
  } else if (pressed_ != Region::kThumb) {
    // With the thumb already at the end the press is not taken, and the caller goes on to the
    // wheel.
    if (!page(pressed_ == Region::kBehind)) return false;
    repeat_ = now() + kFirstRepeat;
  }
  if (pressed_ == Region::kThumb) parent()->HoldPointer(true);
  setState(ButtonState::kPressed);
  return true;
}

void ScrollBar::hold(int32_t at) {
  if (pressed_ == Region::kThumb) {
    const int32_t before = offset_;
    SetThumbOffset(clampTo32(int64_t{offset_} + at - grab_));
    // Only the distance really moved is added. From offset 60 and grab 110, a pointer at 200 stops
    // at travel 126 with grab 176, and the thumb moves again once the pointer is back below 176.
    grab_ += offset_ - before;  // at the end the thumb waits until the pointer is back
    return;
  }
  if (!hasCome(repeat_, now())) return;
  // Paging stops at the end of the way, or as soon as the thumb has reached the pointer.
  if (page(pressed_ == Region::kBehind) && regionAt(at) == pressed_) {
    playControlSound(parent(), &sounds_[0], kActivationSound);
    repeat_ = now() + kNextRepeat;
  } else {
    endPress();
  }
}

void ScrollBar::endPress() {
  // HitTest needs a place on the screen, while the presses work with a distance along the bar.
  const Point pointer = parent()->lastPointer();
  if (pressed_ == Region::kThumb) parent()->HoldPointer(false);
  setState(HitTest(pointer.x, pointer.y) ? ButtonState::kHover : ButtonState::kNormal);
}

bool ScrollBar::OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) {
  const int32_t at = along(x, y);
  if (state_ == ButtonState::kPressed) {
    const bool held = pressed_ == Region::kThumb ? mouse.IsPulling(MouseInput::kLeft) : mouse.IsDown(MouseInput::kLeft);
    held ? hold(at) : endPress();
    // A press takes all pointer input, so the wheel does not scroll until it has ended.
    return true;
  }
  if (state_ == ButtonState::kHover && scrolls() && mouse.IsPressed(MouseInput::kLeft) && press(at)) return true;
  return ScrollByWheel(mouse);
}

// Every step counts, however quickly they come.
bool ScrollBar::ScrollByWheel(const MouseInput& mouse) {
  constexpr int32_t kStep = 120;
  // A wheel value of -240 makes two steps forward; 100 is less than one step, moves nothing and
  // returns false.
  const int32_t steps = mouse.GetWheel() / kStep;
  for (int32_t i = std::abs(steps); i > 0; i--) ScrollLine(steps < 0);
  return steps != 0;
}

bool ScrollBar::OnKey(const KeyBindingTable& keys) {
  constexpr int32_t kHome = 199, kEnd = 207;
  const KeyboardDevice* keyboard = parent()->GetKeyboard();
  const auto triggered = [&](int32_t action) { return action != 0 && keys.IsTriggered(action); };
  if (keys.IsTriggered(vertical_ ? kActionUp : kActionLeft)) {
    ScrollLine(false);
  } else if (keys.IsTriggered(vertical_ ? kActionDown : kActionRight)) {
    ScrollLine(true);
  } else if (triggered(pageBackAction)) {
    page(false);
  } else if (triggered(pageForwardAction)) {
    page(true);
  } else if (keyboard && keyboard->IsPressed(kHome)) {
    SetThumbOffset(0);
  } else if (keyboard && keyboard->IsPressed(kEnd)) {
    SetThumbOffset(travel_);
  } else {
    return false;
  }
  // A key that matched counts as handled even if the bar was already at its end.
  return true;
}

}  // namespace vn
