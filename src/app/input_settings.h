// Gives the keys and buttons that the player has chosen to the game's actions. The bindings that every game has stay.
#pragma once

namespace vn {

class InputManager;
class KeyBindingTable;
struct AppConfig;

void ApplyKeyboardBindings(const AppConfig& config, KeyBindingTable& keys);
void ApplyMouseJoystickBindings(const AppConfig& config, InputManager& input, KeyBindingTable& keys);

}  // namespace vn
