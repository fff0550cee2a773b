/*
 * Turns the window's key events into answers for one frame. OnKeyDown marks a key as held at once
 * but gathers presses in nextPressed_ and nextRepeated_; Update moves these into the sets that
 * IsPressed and IsRepeat read, and empties the gathering ones. A key that goes down and up between
 * two updates is therefore still found pressed, though no longer down.
 */
#include "framework/keyboard_device.h"

#include <array>

#include "platform/keys.h"
#include "platform/window.h"

namespace vn {

namespace {

// Keys that are there twice. Scripts and bindings that know only one of them mean both.
struct Twin {
  uint8_t code, other;
};
constexpr Twin kTwins[] = {{kKeyLeftShift, kKeyRightShift},
                           {kKeyLeftControl, kKeyRightControl},
                           {kKeyLeftAlt, kKeyRightAlt},
                           {kKeyReturn, kKeyPadEnter}};

int32_t first(const std::bitset<256>& codes) {
  for (int32_t code = 0; code < 256; code++) {
    if (codes[code]) return code;
  }
  return -1;
}

}  // namespace

DeviceFacts KeyboardDevice::facts() const {
  return {.name = {}, .axes = 0, .buttons = static_cast<int32_t>(keyTable().size())};
}

bool KeyboardDevice::IsDown(int32_t code) const {
  code &= 255;
  // This works one way only: left Shift is also down while right Shift is held, but right Shift
  // answers for itself alone.
  for (const Twin& twin : kTwins) {
    if (twin.code == code && held_[twin.other]) return true;
  }
  return held_[code];
}

int32_t KeyboardDevice::FirstDown() const {
  for (int32_t code = 0; code < 256; code++) {
    if (IsDown(code)) return code;
  }
  return -1;
}

int32_t KeyboardDevice::FirstPressed() const { return first(pressed_); }

void KeyboardDevice::Clear() {
  held_.reset();
  pressed_.reset();
  repeated_.reset();
  nextPressed_.reset();
  nextRepeated_.reset();
}

void KeyboardDevice::Update() {
  pressed_ = nextPressed_;
  repeated_ = nextRepeated_;
  nextPressed_.reset();
  nextRepeated_.reset();
}

void KeyboardDevice::ForgetPresses() {
  pressed_.reset();
  repeated_.reset();
}

bool KeyboardDevice::GetScrollLock() const { return window_.lockKey(kKeyScrollLock); }
bool KeyboardDevice::GetCapsLock() const { return window_.lockKey(kKeyCapsLock); }
bool KeyboardDevice::GetNumLock() const { return window_.lockKey(kKeyNumLock); }

void KeyboardDevice::OnKeyDown(int32_t code, bool repeated) {
  // Together with Alt, Return is meant for the desktop.
  const bool isReturn = code == kKeyReturn || code == kKeyPadEnter;
  if (isReturn && (held_[kKeyLeftAlt] || held_[kKeyRightAlt])) return;
  held_.set(code & 255);
  // Comes after the key is marked as held, so an uncounted repetition still keeps it down.
  if (repeated && !(countRepeats && kind_ == 2)) return;
  press(code, repeated);
  for (const Twin& twin : kTwins) {
    if (twin.other == code) press(twin.code, repeated);
  }
}

void KeyboardDevice::press(uint8_t code, bool repeated) {
  // The first event since the last update decides: a press followed by a repetition before the
  // next update stays a fresh press.
  if (nextPressed_[code]) return;
  nextPressed_.set(code);
  nextRepeated_[code] = repeated;
}

}  // namespace vn
