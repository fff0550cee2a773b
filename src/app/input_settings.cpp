#include "app/input_settings.h"

#include "framework/input_manager.h"
#include "framework/settings.h"

namespace vn {

namespace {

constexpr int32_t kKeyboard = 0, kMouse = 1, kJoystick = 2;  // as bindings number them

// `bound` is what the player had until now. A key that the action has anyway is not bound again.
void setOwnKey(KeyBindingTable& keys, int32_t action, int32_t device, uint8_t code, uint8_t& bound) {
  if (bound) keys.Unbind(action, device, bound);
  uint8_t other = 0;
  for (int32_t i = 0; keys.GetBinding(action, device, i, &other, nullptr) == 0; ++i)
    if (other == code) code = 0;
  if (code) keys.Bind(action, device, code);
  bound = code;
}

void setOwnButton(KeyBindingTable& keys, uint8_t button, int32_t action, int32_t& bound) {
  if (bound >= 0) keys.Unbind(bound, kMouse, button);
  if (action >= 0) keys.Bind(action, kMouse, button);
  bound = action;
}

// What the right and the middle button may do, by the number of the choice.
constexpr int32_t kButtonActions[] = {
    -1, kActionSystemMenu, kActionHideWindow, kActionAutoPlay, kActionNextChoice, kActionSave, kActionLoad};
int32_t buttonAction(uint8_t choice) { return choice < std::size(kButtonActions) ? kButtonActions[choice] : -1; }

}  // namespace

void InputSettings::ApplyKeyboardBindings(const AppConfig& config, KeyBindingTable& keys) {
  for (int32_t action = kActionDecide; action < kActionCount; ++action)
    setOwnKey(keys, action, kKeyboard, config.keys[action - kActionDecide], keys_[action]);
}

void InputSettings::ApplyMouseJoystickBindings(const AppConfig& config, InputManager& input, KeyBindingTable& keys) {
  input.SetJoysticksOn(config.joystickOn != 0);
  for (int32_t action = kActionDecide; action < kActionCount; ++action)
    setOwnKey(keys, action, kJoystick, config.joystickButtons[action - kActionDecide], joystickButtons_[action]);
  setOwnButton(keys, MouseInput::kRight, buttonAction(config.rightButton), mouseActions_[0]);
  setOwnButton(keys, MouseInput::kMiddle, buttonAction(config.wheelButton), mouseActions_[1]);
  setOwnButton(keys, MouseInput::kWheelUp, config.wheelUp == 1 ? kActionTextBack : kActionTextHistory,
               mouseActions_[2]);
  setOwnButton(keys, MouseInput::kWheelDown, config.wheelDownTurnsPage ? kActionNextPage : -1, mouseActions_[3]);
}

}  // namespace vn
