#include "objects/windows/choice_list.h"

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"

namespace vn {

bool ChoiceList::SetSounds(const ControlSound& activation, const ControlSound& hover, const ControlSound& leave) {
  sounds_[0] = activation;
  sounds_[1] = hover;
  sounds_[2] = leave;
  for (ChoiceItem& item : items_) item.SetSounds(activation, hover, leave);
  return true;
}

int ChoiceList::CopyTargets(const ChoiceList* other) {
  if (!other) return 1;
  targets = other->targets;
  markChosen = other->markChosen;
  return 0;
}

void ChoiceList::addRecord(ChoiceItem item) {
  item.SetSounds(sounds_[0], sounds_[1], sounds_[2]);
  items_.push_back(std::move(item));
  newPart();
}

void ChoiceList::clearRecords() {
  forgetHovered();
  items_.clear();
}

int32_t ChoiceList::answerOf(int32_t index) const { return items_[index].value < 0 ? index : items_[index].value; }

bool ChoiceList::wasChosen(int32_t index) const {
  return markChosen && targets.marks && targets.marks->isSet(targets.firstMark + answerOf(index));
}

bool ChoiceList::Choose(int32_t index) {
  if (index < 0 || index >= partCount()) return false;
  const int32_t answer = answerOf(index);
  if (targets.marks) targets.marks->set(targets.firstMark + answer);
  targets.answer.set(answer, true);
  SetLocked(true);
  return reportActivation(*this, &items_[index], index);
}

// From nowhere, the keys first offer the focus to the next object.
int32_t ChoiceList::nextPart(int32_t from, bool forward) const {
  return from < 0 ? -1 : SelectableParts::nextPart(from, forward);
}

void ChoiceList::showHovered(int32_t index, bool on) {
  pressed_ = false;
  showState(index, on ? 1 : 0);
}

bool ChoiceList::pressPart(const MouseInput& mouse) { return take(press_.pointer(pressState(), mouse)); }
bool ChoiceList::pressPart(const KeyBindingTable& keys) { return take(press_.key(pressState(), keys, showsPress())); }

bool ChoiceList::take(ButtonPress::Step step) {
  const int32_t index = hoveredPart();
  if (step == ButtonPress::kPress || step == ButtonPress::kActivate) {
    pressed_ = step == ButtonPress::kPress;
    showState(index, pressed_ ? 2 : 1);
  }
  if (step == ButtonPress::kActivate) Choose(index);
  return step != ButtonPress::kNothing;
}

}  // namespace vn
