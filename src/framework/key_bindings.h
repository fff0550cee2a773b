// What the player means by a key or button: any number of them are bound to each game action. The application owns the
// one table; containers, widgets and scripts ask it every frame.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "base/weak.h"

namespace vn {

class InputDevice;
class InputManager;

enum GameAction : int32_t {
  kActionUp = 0,
  kActionDown = 1,
  kActionLeft = 2,
  kActionRight = 3,
  kActionDecide = 4,
  kActionCancel = 5,
  kActionAutoPlay = 6,
  kActionSave = 7,
  kActionLoad = 8,
  kActionQuickSave = 9,
  kActionQuickLoad = 10,
  kActionHideWindow = 11,
  kActionSystemMenu = 12,
  kActionSettings = 13,
  kActionTextHistory = 14,
  kActionNextChoice = 15,
  kActionPreviousChoice = 16,
  kActionTitle = 17,
  kActionTextBack = 18,
  kActionNextPage = 19,
  kActionCount = 20
};

class KeyBindingTable {
 public:
  explicit KeyBindingTable(InputManager* input) : input_(input) {}

  int Allocate(int32_t count);  // that many actions without bindings. 0; 1: a count of 0 or less, and there are none
  void Clear() { actions_.clear(); }
  // The keys and joystick directions that every game has; the player's own come from the settings.
  void BindDefaults();

  // Devices as the input manager numbers them; codes are the device's. 0; 1 no such action; 2 no such device; 3 no such
  // binding.
  int Bind(int32_t action, int32_t device, uint8_t code);
  int Unbind(int32_t action, int32_t device, uint8_t code);  // a negative device: all bindings of the action
  int Rebind(int32_t action, int32_t device, uint8_t newCode, int32_t oldCode);  // negative: whichever comes first

  int32_t chosen = -1;  // the action that was chosen in the window's menu, pressed in this frame

  bool IsDown(int32_t action) const;
  bool IsTriggered(int32_t action) const;                 // pressed in this frame
  bool IsRepeated(int32_t action) const;                  // the same, but only by keys that are held
  int32_t FirstDown(int32_t first, int32_t count) const;  // the lowest such action, or -1; a count of 0: to the end
  // Of those that `counts` knows, if it is given.
  int32_t FirstTriggered(int32_t first, int32_t count, const std::function<bool(int32_t)>& counts = {}) const;

  int32_t CountBindings(int32_t action, int32_t device) const;  // a negative device: all
  // The index counts the device's bindings, or all when the device is negative. 0; 1 no such action; 2 not that many;
  // 3 no such device; 4 the device has not that many.
  int GetBinding(int32_t action, int32_t device, int32_t index, uint8_t* code, InputDevice** found) const;

 private:
  struct Binding {
    Weak<InputDevice> device;
    uint8_t code;
  };
  using Action = std::vector<Binding>;
  const Action* find(int32_t action) const;
  template <class Test>
  int32_t first(int32_t first, int32_t count, Test test) const;

  InputManager* input_;
  std::vector<Action> actions_;
};

}  // namespace vn
