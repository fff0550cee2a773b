#include "framework/text_input.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/text.h"
#include "base/weak.h"
#include "framework/ui_container.h"
#include "platform/keys.h"
#include "platform/window.h"

namespace vn {

namespace {

// Those that edit; what others mean arrives as text.
constexpr int32_t kEditKeys[] = {kKeyHome, kKeyEnd, kKeyUp, kKeyDown, kKeyLeft, kKeyRight, kKeyDelete};

bool isReturn(int32_t key) { return key == kKeyReturn || key == kKeyPadEnter; }

}  // namespace

void TextInput::AttachTextInputWindow(bool on, UiObject* focused) {
  if (!on) {
    deliver(focused, SIZE_MAX, 0);
    EnterComposition(focused);
  }
  ime.Attach(on);
  typed_.clear();
  beforePress_ = 0;
}

bool TextInput::Takes(int32_t key) const {
  if (!ime.IsOpen()) return false;
  // Keys that write a character are called by it. Those of Japanese keyboards alone, for input methods, have no name.
  const std::string_view name = keyName(key), pad = "Keypad ";
  return name.size() <= 1 || (name.starts_with(pad) && name.size() == pad.size() + 1) || key == kKeySpace ||
         key == kKeyBackspace || key == kKeyTab;
}

void TextInput::noteModifier(const WindowEvent& event) {
  constexpr int32_t kModifiers[] = {kKeyLeftControl, kKeyRightControl, kKeyLeftAlt,
                                    kKeyRightAlt,    kKeyLeftShift,    kKeyRightShift};
  if (event.kind == WindowEvent::kDeactivated) held_.clear();
  if (std::ranges::find(kModifiers, event.code) == std::end(kModifiers)) return;
  if (event.kind == WindowEvent::kKeyDown) held_.insert(event.code);
  if (event.kind == WindowEvent::kKeyUp) held_.erase(event.code);
}

void TextInput::Handle(const WindowEvent& event) {
  noteModifier(event);
  if (!ime.IsOpen()) return;
  switch (event.kind) {
    case WindowEvent::kKeyDown:
      if (event.code == kKeyTab && !event.repeated && !holds(kKeyLeftAlt, kKeyRightAlt))
        typed_.push_back({kKeyTab, {}, holds(kKeyLeftShift, kKeyRightShift)});
      if (std::ranges::find(kEditKeys, event.code) != std::end(kEditKeys)) typed_.push_back({event.code, {}});
      if (event.code == kKeyBackspace) typed_.push_back({0, "\b"});
      // With Alt it is meant for the desktop.
      if (isReturn(event.code) && !holds(kKeyLeftAlt, kKeyRightAlt))
        typed_.push_back({0, holds(kKeyLeftControl, kKeyRightControl) ? "\n" : "\r"});
      break;
    case WindowEvent::kText:
      ime.SetComposition({});
      refused_ = refused_ || event.code > 0;
      if (!event.text.empty()) typed_.push_back({0, event.text});
      break;
    case WindowEvent::kComposition:
      ime.SetComposition({event.text, event.markStart, event.markEnd});
      break;
    case WindowEvent::kButtonDown:
      beforePress_ = typed_.size();
      break;
    default:
      break;
  }
}

bool TextInput::DeliverTypedText(UiObject* focused) {
  constexpr size_t kMostBytes = 32;
  const bool taken = deliver(focused, kMostBytes, 0);
  if (!focused) typed_.clear();
  return taken;
}

void TextInput::DeliverTextBeforePress(UiObject* focused) {
  if (const size_t count = std::exchange(beforePress_, 0)) deliver(focused, SIZE_MAX, typed_.size() - count);
}

void TextInput::EnterComposition(UiObject* focused) {
  if (!typed_.empty()) return;  // it came later than a Return, which leads to the next entry
  if (const std::string composed = ime.FinishComposition(); focused && !composed.empty()) focused->OnText(composed);
}

// At most so many bytes of text; `rest` entries stay.
bool TextInput::deliver(UiObject* focused, size_t room, size_t rest) {
  if (typed_.size() <= rest) return false;
  const Weak<UiObject> target = focused;
  bool taken = false;
  // Return and Tab may hand the keyboard on: then the rest is for the next one, and so is what is being composed, which
  // came last.
  const Composition composing = ime.composition();
  ime.SetComposition({});
  const auto hasKeyboard = [&] { return target && (!target->parent() || target->parent()->IsFocused(target.get())); };
  while (typed_.size() > rest && hasKeyboard()) {
    Typed& next = typed_.front();
    if (next.key != 0) {
      const int32_t key = next.key;
      const bool back = next.shifted;
      typed_.pop_front();
      UiContainer* const screen = target->parent();
      if (key != kKeyTab)
        taken = target->OnKeyCode(key) || taken;
      else if (screen)
        taken = (back ? screen->FocusPrevious() : screen->FocusNext()) == 0 || taken;
      continue;
    }
    const std::string part(cutToBytes(next.text, room));
    if (part.empty()) break;  // in the next frame
    room -= part.size();
    next.text.erase(0, part.size());
    if (next.text.empty()) typed_.pop_front();
    taken = target->OnText(part) || taken;
  }
  if (ime.IsOpen()) ime.SetComposition(composing);
  return taken;
}

bool TextInput::TakeRefused() { return std::exchange(refused_, false); }

}  // namespace vn
