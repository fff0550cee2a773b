#include "objects/windows/screen_input.h"

#include <algorithm>

#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "objects/widgets/control_layer.h"
#include "objects/windows/ui_window_ex.h"
#include "platform/threads.h"

namespace vn {

ScreenInput::ScreenInput(ControlLayer& controls, InputManager& input, const GamePointer& pointer,
                         std::function<bool(const DrawStage*)> isShown)
    : messages(controls, std::move(isShown)), controls_(controls), input_(input), pointer_(pointer) {
  controls.isMeantFor = [this](const UiObject& control) { return !control.CanBePressed() || isKnown(control); };
  input.onUpdate = [this] { look(); };
}

ScreenInput::~ScreenInput() { input_.onUpdate = nullptr; }  // the devices last longer

// --- What a press is meant for.

bool ScreenInput::Control::is(const UiObject& control) const {
  return choices == control.GetChoiceTime() &&
         (object == &control || (id == control.GetId() && place == control.GetPlace()));
}

bool ScreenInput::isKnown(const UiObject& control) const {
  return std::ranges::any_of(known_, [&](const Control& each) { return each.is(control); });
}

// What the player does next is meant for what stands there now.
void ScreenInput::begin() {
  presses_.begin(now(), pointer_.hand());
  scrolled_ = false;
  screen_ = controls_.savedCount();
  known_.clear();
  for (UiObject* control : controls_.children()) {
    if (control->IsVisible())
      known_.push_back({control, control->GetId(), control->GetChoiceTime(), control->GetPlace()});
  }
}

// With a key or button that neither presses anything nor turns pages.
bool ScreenInput::asksByKey() const {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  return !keys.IsTriggered(kActionDecide) && !keys.IsTriggered(kActionNextPage) &&
         (input_.keyboard.FirstPressed() >= 0 || input_.joystick.FirstPressed() >= 0 ||
          input_.mouse.FirstPressed() > MouseInput::kLeft);
}

void ScreenInput::ChangeScreen() { screen_.reset(); }

void ScreenInput::ComeUnasked() {
  if (asksByKey()) return;
  const bool turns = presses_.turnsPages() && presses_.isQuick(now(), pointer_.hand());
  turns ? presses_.turnPage(now()) : begin();
}

// At what was pressed, before anybody else does. It may have come at any time since the last frame, which is long ago
// when a screen has read its pictures.
void ScreenInput::look() {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const uint32_t since = std::exchange(lookedAt_, now());
  if (asksByKey()) presses_.end();
  waited_ = messages.waiting();
  const bool decides = input_.mouse.IsPressed(MouseInput::kLeft) || keys.IsTriggered(kActionDecide);
  if (!decides && !keys.IsTriggered(kActionNextPage)) return;
  const bool seesAll = decides && scrolled_ && !presses_.turnsPages();
  const bool first = !keys.IsRepeated(kActionDecide) && (seesAll || presses_.begins(since, pointer_.hand()));
  presses_.goOn(now(), pointer_.hand());
  // The second half of a double click that has opened or closed a screen; but who turns pages goes on with that.
  const bool changed = std::exchange(screen_, controls_.savedCount()) != controls_.savedCount();
  if (first)
    begin();
  else if (changed && !presses_.turnsPages())
    input_.ForgetPresses();
  scrolled_ = !decides && !looks_;
}

// --- Who gets it.

int32_t ScreenInput::process(bool turnsPage) {
  constexpr int32_t kPointer = 1;  // of UiContainer::ProcessInput
  const int32_t taken = controls_.ProcessInput(now(), !turnsPage);
  clickTaken_ |= taken == kPointer || taken < 0;
  keyTaken_ |= taken > kPointer || taken < 0;
  return taken;
}

ScreenInput::Deed ScreenInput::left() const {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const Point pointer = controls_.GetPointerPosition();
  return {.click = !clickTaken_ && input_.mouse.IsPressed(MouseInput::kLeft) &&
                   (controls_.PointerIsParked() || !controls_.HitTestPlain(pointer.x, pointer.y)),
          .key = !keyTaken_ && (keys.IsTriggered(kActionDecide) || keys.IsTriggered(kActionNextPage))};
}

// What is gone then comes back as something new.
void ScreenInput::goOn() {
  presses_.turnPage(now());
  std::erase_if(known_, [this](const Control& each) {
    return !controls_.findChild([&](const UiObject& child) { return child.IsVisible() && each.is(child); });
  });
  Spend();
}

ScreenInput::Deed ScreenInput::Take(bool turnsPage) {
  process(turnsPage);
  Deed deed = left();
  deed.control = controls_.TakeActivatedId();
  clickTaken_ = keyTaken_ = true;
  if (turnsPage && deed.goesOn()) goOn();
  return deed;
}

bool ScreenInput::TakeAny() {
  const bool any = controls_.GetKeyBindings()->IsTriggered(kActionDecide) || input_.mouse.IsPressed(MouseInput::kLeft);
  if (any) goOn();
  return any;
}

int32_t ScreenInput::ProcessControls() { return process(looks_ || messages.waiting()); }

bool ScreenInput::Tell(bool pressed, bool repeated) {
  const bool free = pressed && !spent_ && !(repeated && presses_.turnsPages());
  told_ |= free;
  return free;
}

bool ScreenInput::IsPressed(int32_t action) {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const bool byControl = action == kActionDecide && keyTaken_ && controls_.pressesHovered();
  return Tell(keys.IsTriggered(action) && !byControl, keys.IsRepeated(action));
}

bool ScreenInput::IsPressed(const InputDevice& device, int32_t code) {
  return Tell(device.IsPressed(code), device.IsRepeat(code));
}

bool ScreenInput::HasTurned() const {
  return (presses_.turnsPages() && presses_.isQuick(now(), pointer_.hand())) || left().goesOn();
}

void ScreenInput::EndStep() {
  messages.EndStep();
  UiWindowEx* const message = messages.waiting();
  if (left().goesOn() && message && waited_ == message && message->GoOn()) goOn();
  clickTaken_ = keyTaken_ = spent_ = told_ = false;
  if (looks_) --looks_;
}

}  // namespace vn
