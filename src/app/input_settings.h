// Gives the keys and buttons that the player has chosen to the game's actions. The bindings that every game has stay,
// and so do those of scripts. The application has the one.
#pragma once

#include <cstdint>

#include "framework/key_bindings.h"

namespace vn {

class InputManager;
struct AppConfig;

class InputSettings {
 public:
  void ApplyKeyboardBindings(const AppConfig& config, KeyBindingTable& keys);
  void ApplyMouseJoystickBindings(const AppConfig& config, InputManager& input, KeyBindingTable& keys);

 private:
  // What is bound for the player now: a key or joystick button for each action (0: none), and the actions of the right
  // and the middle mouse button and of the wheel's two ways (-1: none).
  uint8_t keys_[kActionCount] = {}, joystickButtons_[kActionCount] = {};
  int32_t mouseActions_[4] = {-1, -1, -1, -1};
};

}  // namespace vn
