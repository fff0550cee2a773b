#include "app/input_settings.h"

#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"

namespace vn {

namespace {

constexpr int32_t kKeyboard = 0, kMouse = 1, kJoystick = 2;  // as bindings number them

// The player's own key stands behind the `fixed` ones of the action. 0: none.
void setOwnKey(KeyBindingTable& keys, int32_t action, int32_t device, int32_t fixed, uint8_t code) {
  uint8_t bound = 0;
  for (int32_t i = 0; i < fixed; ++i)
    if (keys.GetBinding(action, device, i, &bound, nullptr) == 0 && bound == code) code = 0;
  if (keys.GetBinding(action, device, fixed, &bound, nullptr) != 0) {
    if (code) keys.Bind(action, device, code);
  } else if (code == 0) {
    keys.Unbind(action, device, bound);
  } else if (code != bound) {
    keys.Rebind(action, device, code, bound);
  }
}

// Of all `actions` only the chosen one keeps the mouse button.
void moveButton(KeyBindingTable& keys, uint8_t button, std::initializer_list<int32_t> actions, int32_t chosen) {
  for (const int32_t action : actions) keys.Unbind(action, kMouse, button);
  if (chosen >= 0) keys.Bind(chosen, kMouse, button);
}

// What the right and the middle button may do, by the number of the choice.
constexpr int32_t kButtonActions[] = {
    -1, kActionSystemMenu, kActionHideWindow, kActionAutoPlay, kActionNextChoice, kActionSave, kActionLoad};
int32_t buttonAction(uint8_t choice) { return choice < std::size(kButtonActions) ? kButtonActions[choice] : -1; }

}  // namespace

void ApplyKeyboardBindings(const AppConfig& config, KeyBindingTable& keys) {
  for (int32_t action = kActionDecide; action < kActionCount; ++action) {
    const int32_t fixed = action == kActionDecide ? 2 : action == kActionCancel ? 1 : 0;
    setOwnKey(keys, action, kKeyboard, fixed, config.keys[action - kActionDecide]);
  }
}

void ApplyMouseJoystickBindings(const AppConfig& config, InputManager& input, KeyBindingTable& keys) {
  input.SetJoysticksOn(config.joystickOn != 0);
  for (int32_t action = kActionDecide; action < kActionCount; ++action)
    setOwnKey(keys, action, kJoystick, 0, config.joystickButtons[action - kActionDecide]);

  const std::initializer_list<int32_t> kChoices = {kActionSystemMenu, kActionHideWindow, kActionAutoPlay,
                                                   kActionNextChoice, kActionSave,       kActionLoad};
  moveButton(keys, MouseInput::kRight, kChoices, buttonAction(config.rightButton));
  moveButton(keys, MouseInput::kMiddle, kChoices, buttonAction(config.wheelButton));
  moveButton(keys, MouseInput::kWheelUp, {kActionTextHistory, kActionTextBack},
             config.wheelUp == 1 ? kActionTextBack : kActionTextHistory);
  moveButton(keys, MouseInput::kWheelDown, {kActionNextPage}, config.wheelDownTurnsPage ? kActionNextPage : -1);
}

}  // namespace vn
