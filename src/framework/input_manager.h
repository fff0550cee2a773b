// Owns the devices that the player uses and brings them up to date once a frame. The application owns the one manager,
// hands it the window's events and calls Update. Everything here is used on the game's thread.
#pragma once

#include <functional>

#include "framework/joystick_device.h"
#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"

namespace vn {

struct WindowEvent;

class InputManager {
 public:
  InputManager(Window& window, Joysticks& joysticks) : keyboard(window), mouse(window), joystick(joysticks) {}
  InputManager(const InputManager&) = delete;

  KeyboardDevice keyboard;
  MouseInput mouse;
  JoystickDevice joystick;  // also while none is plugged in, so that its bindings last

  // The input method of the settings: 0 direct, 1 polled, 2 window messages, 3 polled with few keys and without a
  // mouse. One device serves them all; the numbers stay for logs and scripts. 0; 1, 2: no such keyboard, no such mouse.
  int CreateDevices(uint8_t keyboardKind, uint8_t mouseKind);
  const JoystickDevice* DeviceAt(int32_t number) const;  // a joystick; null when it is not plugged in
  void SetJoysticksOn(bool on);
  // As bindings count them: 0 the keyboard, 1 the mouse, 2 the joystick. Null for others.
  InputDevice* Device(int32_t number);

  // True when the event was input. Also follows the window's activation.
  bool Handle(const WindowEvent& event);
  void Activate() { active_ = true; }
  void Deactivate();  // lets go of everything
  bool active() const { return active_; }
  void Update();                   // once a frame
  std::function<void()> onUpdate;  // ScreenInput looks first
  // A press counts for whoever looks first. Scripts that catch up take several steps in a frame, and some frames are
  // drawn between the game's own.
  void ForgetPresses();

 private:
  bool active_ = false, joysticksOn_ = true;
};

}  // namespace vn
