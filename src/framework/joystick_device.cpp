#include "framework/joystick_device.h"

#include <algorithm>

namespace vn {

DeviceFacts JoystickDevice::facts() const {
  if (!device_) return {};
  return {
      .name = device_->name.empty() ? "Unknown" : device_->name, .axes = device_->axes, .buttons = device_->buttons};
}

int32_t JoystickDevice::FirstDown() const {
  for (int32_t code = 0; code < kMostCodes; ++code)
    if (IsDown(code)) return code;
  return -1;
}

int32_t JoystickDevice::FirstPressed() const {
  for (int32_t code = 0; code < kMostCodes; ++code)
    if (IsPressed(code)) return code;
  return -1;
}

void JoystickDevice::Clear() {
  now_.reset();
  before_.reset();
}

void JoystickDevice::Update() {
  before_ = now_;
  now_.reset();
  std::optional<JoystickState> state;
  if (device_) state = joysticks_.read(device_->id);
  if (!state) {
    const std::vector<JoystickFacts> all = joysticks_.connected();
    device_ = all.empty() ? std::nullopt : std::optional(all.front());
    if (device_) state = joysticks_.read(device_->id);
    before_.reset();
  }
  if (!state) return;
  // The stick must leave the middle third of its way.
  constexpr int32_t kLow = (JoystickState::kHighest + 2 * JoystickState::kLowest) / 3,
                    kHigh = (JoystickState::kLowest + 2 * JoystickState::kHighest) / 3;
  now_[kUp] = state->up || state->y < kLow;
  now_[kDown] = state->down || state->y > kHigh;
  now_[kLeft] = state->left || state->x < kLow;
  now_[kRight] = state->right || state->x > kHigh;
  const int32_t buttons = std::min(device_->buttons, kMostCodes - kFirstButton);
  for (int32_t i = 0; i < buttons; ++i) now_[kFirstButton + i] = state->buttons >> i & 1;
}

}  // namespace vn
