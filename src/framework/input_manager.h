// Owns the devices that the player uses and brings them up to date once a frame. The application owns the one manager,
// hands it the window's events and calls Update. Everything here is used on the game's thread.
#pragma once

#include <memory>
#include <vector>

#include "framework/keyboard_device.h"
#include "framework/mouse_input.h"

namespace vn {

struct WindowEvent;

class InputManager {
 public:
  explicit InputManager(Window& window) : keyboard(window), mouse(window) {}
  InputManager(const InputManager&) = delete;

  KeyboardDevice keyboard;
  MouseInput mouse;

  // The input method of the settings: 0 direct, 1 polled, 2 window messages, 3 polled with few keys and without a
  // mouse. One device serves them all; the numbers stay for logs and scripts. 0; 1, 2: no such keyboard, no such mouse.
  int CreateDevices(uint8_t keyboardKind, uint8_t mouseKind);
  // Joysticks come after keyboard and mouse. The joystick's number.
  int32_t AddJoystick(std::unique_ptr<InputDevice> joystick);
  InputDevice* DeviceAt(int32_t joystick) const;  // null when there is none
  void SetJoysticksOn(bool on);
  // As bindings count them: 0 the keyboard, 1 the mouse, 2 the first joystick. Null when there is none.
  InputDevice* Device(int32_t number);

  // True when the event was input. Also follows the window's activation.
  bool Handle(const WindowEvent& event);
  void Activate() { active_ = true; }
  void Deactivate();  // lets go of everything
  bool active() const { return active_; }
  void Update();  // once a frame

 private:
  std::vector<std::unique_ptr<InputDevice>> joysticks_;
  bool active_ = false, joysticksOn_ = true;
};

}  // namespace vn
