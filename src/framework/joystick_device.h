// The joystick that the player uses: the first one that is plugged in, and when it goes the next. Its codes are four
// directions, by stick, hat or pad, and its buttons. The input manager owns one; the settings sheet reads another.
#pragma once

#include <bitset>

#include "framework/input_device.h"
#include "platform/joysticks.h"

namespace vn {

class JoystickDevice : public InputDevice {
 public:
  enum Code : uint8_t { kUp, kDown, kLeft, kRight, kFirstButton };

  explicit JoystickDevice(Joysticks& joysticks) : joysticks_(joysticks) {}

  bool connected() const { return device_ || !joysticks_.connected().empty(); }
  DeviceFacts facts() const override;  // of none: nothing
  bool IsDown(int32_t code) const override { return in(now_, code); }
  bool IsPressed(int32_t code) const override { return in(now_, code) && !in(before_, code); }
  int32_t FirstDown() const override;
  int32_t FirstPressed() const override;
  void Clear() override;  // at rest; what is still held counts as pressed anew
  void Update() override;
  void ForgetPresses() override { before_ = now_; }

 private:
  static constexpr int32_t kMostCodes = kFirstButton + 32;
  using Codes = std::bitset<kMostCodes>;
  static bool in(const Codes& codes, int32_t code) { return code >= 0 && code < kMostCodes && codes[code]; }

  Joysticks& joysticks_;
  std::optional<JoystickFacts> device_;
  Codes now_, before_;
};

}  // namespace vn
