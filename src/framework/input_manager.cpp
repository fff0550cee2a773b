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

const JoystickDevice* InputManager::DeviceAt(int32_t number) const {
  return number == 0 && joystick.connected() ? &joystick : nullptr;
}

void InputManager::SetJoysticksOn(bool on) {
  joysticksOn_ = on;
  if (!on) joystick.Clear();
}

InputDevice* InputManager::Device(int32_t number) {
  return number == 0 ? &keyboard : number == 1 ? static_cast<InputDevice*>(&mouse) : number == 2 ? &joystick : nullptr;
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
  joystick.Clear();
}

void InputManager::ForgetPresses() {
  keyboard.ForgetPresses();
  mouse.ForgetPresses();
  joystick.ForgetPresses();
}

void InputManager::Update() {
  if (active_) {
    keyboard.Update();
    mouse.Update();
    if (joysticksOn_) joystick.Update();
  }
  if (onUpdate) onUpdate();
  mouse.DrawImageCursor();
}

}  // namespace vn
