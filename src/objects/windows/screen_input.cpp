#include "objects/windows/screen_input.h"

#include <algorithm>

#include "framework/key_bindings.h"
#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"
#include "objects/widgets/control_layer.h"
#include "objects/windows/ui_window_ex.h"
#include "platform/keys.h"
#include "platform/threads.h"

namespace vn {

namespace {

const DrawStage* stageOf(const DrawList* list) { return list ? list->stage() : nullptr; }

// One that neither goes on nor goes with others.
bool pressesOtherKey(const KeyBindingTable& keys, const KeyboardDevice& keyboard) {
  if (keys.IsTriggered(kActionDecide) || keys.IsTriggered(kActionNextPage)) return false;
  constexpr int32_t kModifiers[] = {kKeyLeftControl, kKeyRightControl, kKeyLeftShift,
                                    kKeyRightShift,  kKeyLeftAlt,      kKeyRightAlt};
  const int32_t code = keyboard.FirstPressed();
  return keys.FirstTriggered(0, 0) >= 0 || (code >= 0 && std::ranges::find(kModifiers, code) == std::end(kModifiers));
}

}  // namespace

ScreenInput::ScreenInput(ControlLayer& controls, MouseInput& mouse, std::function<bool(const DrawStage*)> isShown)
    : controls_(controls), mouse_(mouse), isShown_(std::move(isShown)) {
  // Choices beside a message that still waits are no question behind it.
  controls.answersComeTooSoon = [this] { return !waiting() && ComesTooSoon(); };
  controls.isUnseen = [this](const UiObject& button) { return isUnseen(button); };
  mouse.onKnown = [this] { return knowsScreen_ && pointsAtKnown(); };
}

ScreenInput::~ScreenInput() { mouse_.onKnown = nullptr; }  // the mouse lasts longer

// --- What the player does.

ScreenInput::Control::Control(const UiObject& control)
    : kind(control.GetType()),
      id(control.GetId()),
      place(Rect::at(control.GetX(), control.GetY(), control.GetWidth(), control.GetHeight())) {}

bool ScreenInput::isKnown(const UiObject& control) const { return std::ranges::count(known_, Control(control)) != 0; }

// Scripts make their screens anew for a number that has changed, or put the controls aside for a moment. Whoever clicks
// a button again and again means each click. The choices of a menu are others each time.
bool ScreenInput::pointsAtKnown() const {
  const Point pointer = controls_.GetPointerPosition();
  const UiObject* control =
      controls_.findChild([&](UiObject& child) { return child.IsVisible() && child.HitTest(pointer.x, pointer.y); });
  return control && control->GetType() != UiKind::kChoiceMenu && isKnown(*control);
}

// Buttons behind a page are a question, too, but for those that stood beside it.
bool ScreenInput::isUnseen(const UiObject& button) {
  const bool held = heldByPages_ && controls_.GetKeyBindings()->IsRepeated(kActionDecide);
  const bool unseen = (held || (answers.holds() && hasJustTurned())) && !isKnown(button);
  ignored_ |= unseen;
  return unseen;
}

int32_t ScreenInput::process(bool turnsPage) {
  constexpr int32_t kPointer = 1;  // of UiContainer::ProcessInput
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const bool pressed = (!clickTaken_ && mouse_.IsPressed(MouseInput::kLeft)) ||
                       (!keyTaken_ && (keys.IsTriggered(kActionDecide) || keys.IsTriggered(kActionNextPage)));
  std::vector<Control> present;
  if (pressed) {
    for (const UiObject* control : controls_.children()) present.emplace_back(*control);
  }
  const int32_t taken = controls_.ProcessInput(now(), !turnsPage);
  if (!std::exchange(ignored_, false) && pressed) {
    known_ = std::move(present);
    knowsScreen_ = true;
  }
  clickTaken_ |= taken == kPointer || taken < 0;
  keyTaken_ |= taken > kPointer || taken < 0;
  return taken;
}

// A key that is held turns pages, but it answers nothing.
bool ScreenInput::ComesTooSoon() {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const bool click = mouse_.IsPressed(MouseInput::kLeft);
  if (!click && !keys.IsTriggered(kActionDecide)) return false;
  if (!answers.holds() && !keys.IsRepeated(kActionDecide)) return false;
  answers.BeginBehindPress();
  return true;
}

ScreenInput::Deed ScreenInput::left() const {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const Point pointer = controls_.GetPointerPosition();
  return {.click = !clickTaken_ && mouse_.IsPressed(MouseInput::kLeft) &&
                   (controls_.PointerIsParked() || !controls_.HitTestPlain(pointer.x, pointer.y)),
          .key = !keyTaken_ && (keys.IsTriggered(kActionDecide) || keys.IsTriggered(kActionNextPage))};
}

void ScreenInput::goOn(bool byKey) {
  turnedAt_ = now();
  mouse_.clicks.forget();
  answers.BeginPage();
  Spend();
  heldByPages_ |= byKey;
}

ScreenInput::Deed ScreenInput::Take(bool turnsPage) {
  process(turnsPage);
  Deed deed = left();
  deed.control = controls_.TakeActivatedId();
  clickTaken_ = keyTaken_ = true;
  if (deed.control >= 0) Spend();
  if (turnsPage && deed.goesOn()) goOn(deed.key);
  return deed;
}

bool ScreenInput::CutsShort() {
  const bool key = controls_.GetKeyBindings()->IsTriggered(kActionDecide);
  const bool cuts = key || mouse_.IsPressed(MouseInput::kLeft);
  if (cuts) goOn(key);
  return cuts;
}

void ScreenInput::ChangeScreen() {
  knowsScreen_ = false;
  mouse_.clicks.change();
}

void ScreenInput::OpenQuestion() {
  knowsScreen_ = false;
  mouse_.clicks.changeLate(now());
}

int32_t ScreenInput::ProcessControls() { return process(looks_ || looked_ || waiting()); }

bool ScreenInput::tell(bool pressed, bool repeated) {
  const bool free = pressed && !spent_ && !(repeated && heldByPages_);
  told_ |= free;
  return free;
}

bool ScreenInput::IsPressed(int32_t action) {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const bool byControl = action == kActionDecide && keyTaken_ && controls_.pressesHovered();
  return tell(keys.IsTriggered(action) && !byControl, keys.IsRepeated(action));
}

bool ScreenInput::IsPressed(const InputDevice& device, int32_t code) {
  return tell(device.IsPressed(code), device.IsRepeat(code));
}

void ScreenInput::EndStep() {
  std::erase_if(messages_, [](const Message& each) { return !each.window; });
  for (Message& message : messages_) {
    const bool shown = isShown_(stageOf(message.window->drawList()));
    message.seen |= shown;
    message.screens = std::min(message.screens, controls_.savedCount());
    noteCover(message);
    // Over a page that is not shown lies another picture: what matters is whether it is shown again.
    if (message.screens >= controls_.savedCount() && (!isCovered(message) || (message.seen && !shown)))
      message.cover.reset();
  }
  notePresses();
  if (std::exchange(screens_, controls_.savedCount()) != controls_.savedCount()) mouse_.clicks.change();
  clickTaken_ = keyTaken_ = spent_ = told_ = false;
  looked_ = std::exchange(looks_, false);
}

// Who uses other keys has seen what stands there, or has opened it himself.
void ScreenInput::notePresses() {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const Deed deed = left();
  UiWindowEx* const message = waiting();
  const bool stood = std::exchange(waitedBefore_, message) == message;
  if (deed.goesOn() && message && stood && message->GoOn()) {
    goOn(deed.key);
  } else if (deed.goesOn() && looks_) {
    answers.BeginPage();
  } else if (deed.goesOn()) {
    answers.BeginBehindPress();
  } else if (pressesOtherKey(keys, *controls_.GetKeyboard())) {
    answers.End();
  }
  heldByPages_ &= keys.IsDown(kActionDecide) || keys.IsDown(kActionNextPage);
}

// --- Screens and messages.

// A script that has no controls to put aside may also leave its own screen without a word. So that one lasts no longer
// than what it has made to click.
int ScreenInput::SaveControls() {
  mouse_.clicks.change();
  for (Message& message : messages_) noteCover(message);
  const int code = controls_.SaveChildren();
  if (code != 0) {
    for (Message& message : messages_) {
      if (message.screens >= controls_.savedCount()) message.cover.emplace();
    }
  }
  return code;
}

int ScreenInput::RestoreControls() {
  mouse_.clicks.change();
  for (Message& message : messages_) {
    if (message.screens >= controls_.savedCount()) message.cover.reset();
  }
  return controls_.RestoreChildren();
}

bool ScreenInput::canBeClicked(UiObject& control) const {
  const DrawNode* node = control.parent() && control.IsVisible() ? control.GetSprite(0) : nullptr;
  return node && isShown_(stageOf(node->list()));
}

void ScreenInput::noteCover(Message& message) const {
  if (message.cover && message.cover->empty() && message.screens >= controls_.savedCount())
    message.cover->assign(controls_.children().begin(), controls_.children().end());
}

bool ScreenInput::isCovered(const Message& message) const {
  return message.cover && std::ranges::any_of(*message.cover, [this](const Weak<UiObject>& control) {
           return control && canBeClicked(*control);
         });
}

void ScreenInput::Begin(UiWindowEx& message) {
  std::erase_if(messages_, [&](const Message& each) { return each.window == &message; });
  messages_.push_back({.window = &message, .screens = controls_.savedCount()});
}

bool ScreenInput::isPresent(const Message& message) const {
  return message.window && controls_.savedCount() <= message.screens && !isCovered(message) &&
         (!message.seen || isShown_(stageOf(message.window->drawList())));
}

bool ScreenInput::IsPresent(const UiWindowEx& message) const {
  const auto found = std::ranges::find_if(messages_, [&](const Message& each) { return each.window == &message; });
  return found != messages_.end() && isPresent(*found);
}

UiWindowEx* ScreenInput::waiting() const {
  const auto found = std::find_if(messages_.rbegin(), messages_.rend(), [this](const Message& each) {
    return isPresent(each) && each.window->state() < UiWindowEx::kFinished && each.window->IsVisible() &&
           each.window->IsEnabled();
  });
  return found == messages_.rend() ? nullptr : found->window.get();
}

bool ScreenInput::hasJustTurned() const {
  constexpr uint32_t kJust = 500;  // milliseconds
  return turnedAt_ && now() - *turnedAt_ < kJust;
}

bool ScreenInput::HasTurned() const { return hasJustTurned() || left().goesOn(); }

}  // namespace vn
