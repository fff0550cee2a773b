#include "framework/input_manager.h"

#include "platform/window.h"

namespace vn {

int InputManager::CreateDevices(uint8_t keyboardKind, uint8_t mouseKind) {
  keyboard.Clear();
  mouse.Clear();
  if (keyboardKind > 3) return 1;
  keyboard.SetKind(keyboardKind);
  if (mouseKind > 2) return 2;
  mouse.SetKind(mouseKind);
  return 0;
}

int32_t InputManager::AddJoystick(std::unique_ptr<InputDevice> joystick) {
  joysticks_.push_back(std::move(joystick));
  return static_cast<int32_t>(joysticks_.size()) - 1;
}

InputDevice* InputManager::DeviceAt(int32_t joystick) const {
  return joystick >= 0 && joystick < static_cast<int32_t>(joysticks_.size()) ? joysticks_[joystick].get() : nullptr;
}

void InputManager::SetJoysticksOn(bool on) {
  joysticksOn_ = on;
  if (on) return;
  for (const auto& joystick : joysticks_) joystick->Clear();
}

InputDevice* InputManager::Device(int32_t number) {
  if (number == 0) return &keyboard;
  if (number == 1) return &mouse;
  return number > 1 ? DeviceAt(number - 2) : nullptr;
}

bool InputManager::Handle(const WindowEvent& event) {
  if (event.kind == WindowEvent::kActivated) Activate();
  if (event.kind == WindowEvent::kDeactivated) Deactivate();
  if (!active_) return false;  // the wheel turns over inactive windows, too
  switch (event.kind) {
    case WindowEvent::kKeyDown:
      keyboard.OnKeyDown(event.code, event.repeated);
      return true;
    case WindowEvent::kKeyUp:
      keyboard.OnKeyUp(event.code);
      return true;
    case WindowEvent::kButtonDown:
    case WindowEvent::kButtonUp:
      mouse.OnButton(event.code, event.kind == WindowEvent::kButtonDown);
      return true;
    case WindowEvent::kWheel:
      mouse.OnWheel(event.code);
      return true;
    default:
      return false;
  }
}

void InputManager::Deactivate() {
  active_ = false;
  keyboard.Clear();
  mouse.Clear();
  for (const auto& joystick : joysticks_) joystick->Clear();
}

void InputManager::Update() {
  if (active_) {
    keyboard.Update();
    mouse.Update();
    if (joysticksOn_) {
      for (const auto& joystick : joysticks_) joystick->Update();
    }
  }
  mouse.DrawImageCursor();
}

}  // namespace vn
