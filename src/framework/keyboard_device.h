// The keyboard, fed by the window's events. Codes are the scan-code numbers of platform/keys.h. The input manager owns
// it.
#pragma once

#include <bitset>

#include "framework/input_device.h"

namespace vn {

class Window;

class KeyboardDevice : public InputDevice {
 public:
  explicit KeyboardDevice(const Window& window) : window_(window) {}

  DeviceFacts facts() const override;
  // Codes are taken modulo 256. The left one of two equal keys (Shift, Control, Alt) and Return answer for both.
  bool IsDown(int32_t code) const override;
  bool IsPressed(int32_t code) const override { return pressed_[code & 255]; }
  bool IsRepeat(int32_t code) const override { return repeated_[code & 255]; }
  int32_t FirstDown() const override;
  int32_t FirstPressed() const override;
  void Clear() override;
  void Update() override;
  void ForgetPresses() override;

  bool GetScrollLock() const;
  bool GetCapsLock() const;
  bool GetNumLock() const;
  // The input method that the settings name: 0, 1 and 3 never count repetitions as presses, 2 does while
  // `countRepeats` is on.
  uint8_t GetKind() const { return kind_; }
  void SetKind(uint8_t kind) { kind_ = kind; }
  bool countRepeats = true;

  void OnKeyDown(int32_t code, bool repeated);
  void OnKeyUp(int32_t code) { held_.reset(code & 255); }

 private:
  void press(uint8_t code, bool repeated);

  const Window& window_;
  uint8_t kind_ = 2;
  std::bitset<256> held_, pressed_, repeated_;
  std::bitset<256> nextPressed_, nextRepeated_;  // since the last update
};

}  // namespace vn
