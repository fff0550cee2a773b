#include "objects/widgets/toggle_button.h"

#include <algorithm>

namespace vn {

namespace {

// Where the frames of each type stand: normal, hovered, pressed, the same three when checked, disabled, and that when
// checked. `count` leaves out the last two.
struct Strip {
  uint8_t frames[8];
  int32_t count;
};
constexpr Strip kStrips[] = {
    {{0, 1, 2, 3, 4, 5, 6, 7}, 6},
    {{0, 1, 1, 2, 3, 3, 4, 5}, 4},
    {{0, 1, 2, 3, 3, 3, 4, 5}, 4},
    {{0, 1, 1, 2, 2, 2, 3, 4}, 3},
};

}  // namespace

int32_t ToggleButton::frameCount() const { return kStrips[type_].count + (disabledFrames_ ? 2 : 0); }

int32_t ToggleButton::shownFrame() const {
  int32_t state = checked_ ? 3 : 0;
  if (GetState() != ButtonState::kDisabled) {
    state += static_cast<int32_t>(GetState());
  } else if (disabledFrames_) {
    state = checked_ ? 7 : 6;
  }
  return kStrips[type_].frames[state];
}

int ToggleButton::CreateFromFile(const StagePlace& place, std::string_view name, const Kind& kind,
                                 const PictureLook& look) {
  if (!place.list || !name.data() || kind.type > kRadio3) return 1;
  type_ = kind.type;
  disabledFrames_ = kind.disabledFrames;
  return finish(showFile(place, name, frameCount(), look), kind);
}

int ToggleButton::CreateFromImage(const StagePlace& place, DibSurface* image, const Kind& kind,
                                  const PictureLook& look) {
  if (!place.list || !image || !image->GetPixels() || kind.type > kRadio3) return 1;
  type_ = kind.type;
  disabledFrames_ = kind.disabledFrames;
  return finish(showImage(place, image, frameCount(), look), kind);
}

int ToggleButton::finish(int code, const Kind& kind) {
  if (code != 0) return code;
  target_ = kind.target;
  ToggleButton* leader = isRadio() && kind.leader ? kind.leader->group() : nullptr;
  if (leader) {
    leader->members_.push_back(this);
    leader_ = leader;
  } else {
    leads_ = isRadio();
  }
  mark(leads_);
  return 0;
}

void ToggleButton::clear() {
  Ungroup();
  SetLocked(false);
  target_ = {};
  checked_ = false;
  if (GetState() != ButtonState::kDisabled) SetState(ButtonState::kNormal);
  SurfaceObjectBase::clear();
}

void ToggleButton::SetState(ButtonState state) {
  SurfaceObjectBase::SetState(state);
  // What was committed stays, whatever becomes of the buttons.
  if (!locked_) target_.set(state == ButtonState::kDisabled ? 2 : checked_, true);
}

void ToggleButton::mark(bool checked) {
  checked_ = checked;
  SetState(GetState());
}

std::vector<ToggleButton*> ToggleButton::everybody() {
  ToggleButton* leader = group();
  std::vector<ToggleButton*> all{leader ? leader : this};
  if (leader) all.insert(all.end(), leader->members_.begin(), leader->members_.end());
  return all;
}

bool ToggleButton::SetChecked(bool checked) {
  if (checked == checked_) return false;
  if (!group()) {
    mark(checked);
    return true;
  }
  const std::vector<ToggleButton*> all = everybody();
  const size_t own = std::ranges::find(all, this) - all.begin();
  SelectIndex(static_cast<int32_t>(checked ? own : (own + 1) % all.size()));
  return true;
}

int ToggleButton::SelectIndex(int32_t index) {
  ToggleButton* leader = group();
  if (!leader) return 1;
  const std::vector<ToggleButton*> all = everybody();
  if (index < 0 || index >= static_cast<int32_t>(all.size())) return 2;
  if (index == leader->selected_) return 0;
  all[leader->selected_]->mark(false);
  leader->selected_ = index;
  all[index]->mark(true);
  return 0;
}

int32_t ToggleButton::GetSelectedIndex() const { return leader_ ? leader_->selected_ : selected_; }

bool ToggleButton::IsSelected() const { return isRadio() && (leads_ || leader_) && checked_; }

bool ToggleButton::Activate() {
  if (!isRadio()) {
    mark(!checked_);
  } else {
    SetState(ButtonState::kNormal);
    SetChecked(true);
    // It no longer answers the pointer.
    if (parent() && parent()->HoldsCapture(this)) parent()->ReleaseCapture();
  }
  return SurfaceObjectBase::Activate();
}

bool ToggleButton::SetLocked(bool locked) {
  for (ToggleButton* each : everybody()) {
    if (each->locked_ == locked) continue;
    each->locked_ = locked;
    each->UiObject::SetEnabled(!locked && each->GetState() != ButtonState::kDisabled);
  }
  return true;
}

void ToggleButton::Commit() {
  SetLocked(true);
  if (!isRadio()) return;
  for (ToggleButton* each : everybody()) each->target_.set(GetSelectedIndex(), true);
}

void ToggleButton::Ungroup() {
  for (ToggleButton* member : members_) member->leader_ = nullptr;
  members_.clear();
  selected_ = 0;
  leads_ = false;
  if (!leader_) return;
  ToggleButton& leader = *std::exchange(leader_, nullptr);
  const auto own = std::ranges::find(leader.members_, this);
  const int32_t index = static_cast<int32_t>(own - leader.members_.begin()) + 1;
  leader.members_.erase(own);
  if (index < leader.selected_) {
    leader.selected_--;
  } else if (index == leader.selected_) {
    leader.selected_ = 0;
    leader.mark(true);
  }
}

int ToggleButton::MoveTo(int32_t x, int32_t y) {
  const int64_t dx = int64_t{x} - GetX(), dy = int64_t{y} - GetY();
  for (ToggleButton* member : members_) member->MoveTo(clampTo32(member->GetX() + dx), clampTo32(member->GetY() + dy));
  return DrawnObject::MoveTo(x, y);
}

void ToggleButton::Show(bool visible) {
  for (ToggleButton* member : members_) member->Show(visible);
  DrawnObject::Show(visible);
}

int ToggleButton::SetPriority(uint32_t priority, int32_t newTag, bool keepIfSame) {
  for (ToggleButton* member : members_) member->SetPriority(priority, newTag, keepIfSame);
  return DrawnObject::SetPriority(priority, newTag, keepIfSame);
}

void ToggleButton::SetOpacity(uint8_t opacity) {
  for (ToggleButton* member : members_) member->SetOpacity(opacity);
  DrawnObject::SetOpacity(opacity);
}

bool ToggleButton::SetEnabled(bool enabled) {
  if (locked_) return false;
  for (ToggleButton* member : members_) member->SetEnabled(enabled);
  return SurfaceObjectBase::SetEnabled(enabled);
}

bool ToggleButton::HitTest(int32_t x, int32_t y) {
  return !locked_ && !IsSelected() && SurfaceObjectBase::HitTest(x, y);
}

void ToggleButton::OnFocusGained(UiObject* previous, bool forward) {
  if (locked_ || IsSelected()) return parent()->PassFocus(forward);
  SurfaceObjectBase::OnFocusGained(previous, forward);
}

}  // namespace vn
