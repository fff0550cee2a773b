#include "objects/windows/screen_input.h"

#include <algorithm>

#include "framework/key_bindings.h"
#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"
#include "objects/widgets/control_layer.h"
#include "objects/windows/ui_window_ex.h"
#include "platform/threads.h"

namespace vn {

namespace {

constexpr uint32_t kDoubleClick = 500;

const DrawStage* stageOf(const DrawList* list) { return list ? list->stage() : nullptr; }

}  // namespace

// --- What the player does.

int32_t ScreenInput::process(bool turnsPage) {
  constexpr int32_t kPointer = 1;  // of UiContainer::ProcessInput
  const int32_t taken = comesTooSoon() ? kPointer : controls_.ProcessInput(now(), !turnsPage);
  clickTaken_ |= taken == kPointer || taken < 0;
  keyTaken_ |= taken > kPointer || taken < 0;
  return taken;
}

// Nobody has read choices that have just taken the place of a page. So they are answered neither by the second half of
// a double click, nor by a key that the player still holds.
bool ScreenInput::comesTooSoon() const {
  const auto isChoice = [](const UiObject* object) { return object && object->GetType() == UiKind::kChoiceMenu; };
  const bool hovered = isChoice(controls_.hoveredChild());
  const bool click = controls_.GetMouse()->IsPressed(MouseInput::kLeft) && hovered;
  const bool key =
      controls_.GetKeyBindings()->IsTriggered(kActionDecide) && (hovered || isChoice(controls_.focusedChild()));
  if ((!click && !key) || waiting()) return false;
  const KeyboardDevice& keyboard = *controls_.GetKeyboard();
  return justTurned() || (key && keyboard.IsRepeat(keyboard.FirstPressed()));
}

ScreenInput::Deed ScreenInput::left() const {
  const KeyBindingTable& keys = *controls_.GetKeyBindings();
  const Point pointer = controls_.GetPointerPosition();
  return {.click = !clickTaken_ && controls_.GetMouse()->IsPressed(MouseInput::kLeft) &&
                   (controls_.PointerIsParked() || !controls_.HitTestPlain(pointer.x, pointer.y)),
          .key = !keyTaken_ && (keys.IsTriggered(kActionDecide) || keys.IsTriggered(kActionNextPage))};
}

ScreenInput::Deed ScreenInput::Take(bool turnsPage) {
  process(turnsPage);
  Deed deed = left();
  deed.control = controls_.TakeActivatedId();
  clickTaken_ = keyTaken_ = true;
  if (turnsPage && (deed.goesOn() || deed.control >= 0)) turnedAt_ = now();
  return deed;
}

bool ScreenInput::CutsShort() {
  const bool cuts =
      controls_.GetMouse()->IsPressed(MouseInput::kLeft) || controls_.GetKeyBindings()->IsTriggered(kActionDecide);
  if (cuts) turnedAt_ = now();
  return cuts;
}

int32_t ScreenInput::ProcessControls() { return process(looks_ || looked_ || waiting()); }

bool ScreenInput::LooksForDecision() {
  looks_ = true;
  return !(keyTaken_ && controls_.pressesHovered());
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
  UiWindowEx* const message = waiting();
  if (message && left().goesOn() && message->GoOn()) turnedAt_ = now();
  clickTaken_ = keyTaken_ = false;
  looked_ = std::exchange(looks_, false);
}

// --- Screens and messages.

// A script that has no controls to put aside may also leave its own screen without a word. So that one lasts no longer
// than what it has made to click.
int ScreenInput::SaveControls() {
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

bool ScreenInput::justTurned() const { return turnedAt_ && now() - *turnedAt_ < kDoubleClick; }

bool ScreenInput::HasTurned() const { return justTurned() || left().goesOn(); }

}  // namespace vn
