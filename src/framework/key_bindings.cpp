#include "framework/key_bindings.h"

#include <algorithm>

#include "framework/input_manager.h"
#include "platform/keys.h"

namespace vn {

int KeyBindingTable::Allocate(int32_t count) {
  actions_.clear();
  if (count <= 0) return 1;
  actions_.resize(count);
  return 0;
}

void KeyBindingTable::BindDefaults() {
  constexpr int32_t kKeyboard = 0, kJoystick = 2;
  struct Default {
    int32_t action, device;
    uint8_t code;
  };
  constexpr Default kDefaults[] = {
      {kActionUp, kKeyboard, kKeyUp},
      {kActionDown, kKeyboard, kKeyDown},
      {kActionLeft, kKeyboard, kKeyLeft},
      {kActionRight, kKeyboard, kKeyRight},
      {kActionDecide, kKeyboard, kKeyReturn},
      {kActionDecide, kKeyboard, kKeyPadEnter},
      {kActionCancel, kKeyboard, kKeyEscape},
      {kActionUp, kJoystick, 0},
      {kActionDown, kJoystick, 1},
      {kActionLeft, kJoystick, 2},
      {kActionRight, kJoystick, 3},
  };
  for (const Default& each : kDefaults) Bind(each.action, each.device, each.code);
}

const KeyBindingTable::Action* KeyBindingTable::find(int32_t action) const {
  return input_ && action >= 0 && action < static_cast<int32_t>(actions_.size()) ? &actions_[action] : nullptr;
}

int KeyBindingTable::Bind(int32_t action, int32_t device, uint8_t code) {
  if (!find(action)) return 1;
  InputDevice* found = input_->Device(device);
  if (!found) return 2;
  actions_[action].push_back({found, code});
  return 0;
}

int KeyBindingTable::Unbind(int32_t action, int32_t device, uint8_t code) {
  if (!find(action)) return 1;
  Action& bindings = actions_[action];
  if (device < 0) {
    bindings.clear();
    return 0;
  }
  const InputDevice* found = input_->Device(device);
  if (!found) return 2;
  const auto binding =
      std::ranges::find_if(bindings, [&](const Binding& each) { return each.device == found && each.code == code; });
  if (binding == bindings.end()) return 3;
  bindings.erase(binding);
  return 0;
}

int KeyBindingTable::Rebind(int32_t action, int32_t device, uint8_t newCode, int32_t oldCode) {
  if (!find(action)) return 1;
  const InputDevice* found = input_->Device(device);
  if (!found) return 2;
  for (Binding& each : actions_[action]) {
    if (each.device == found && (oldCode < 0 || each.code == oldCode)) {
      each.code = newCode;
      return 0;
    }
  }
  return 3;
}

bool KeyBindingTable::IsDown(int32_t action) const {
  const Action* bindings = find(action);
  return bindings && std::ranges::any_of(
                         *bindings, [](const Binding& each) { return each.device && each.device->IsDown(each.code); });
}

bool KeyBindingTable::IsTriggered(int32_t action) const {
  const Action* bindings = find(action);
  return bindings && (action == chosen || std::ranges::any_of(*bindings, [](const Binding& each) {
                        return each.device && each.device->IsPressed(each.code);
                      }));
}

bool KeyBindingTable::IsRepeated(int32_t action) const {
  const Action* bindings = find(action);
  return bindings && action != chosen && IsTriggered(action) &&
         std::ranges::none_of(*bindings, [](const Binding& each) {
           return each.device && each.device->IsPressed(each.code) && !each.device->IsRepeat(each.code);
         });
}

template <class Test>
int32_t KeyBindingTable::first(int32_t first, int32_t count, Test test) const {
  const int64_t all = static_cast<int64_t>(actions_.size());
  const int64_t end = count == 0 ? all : std::min(all, int64_t{first} + count);
  for (int64_t action = std::max(first, 0); action < end; action++) {
    if (test(static_cast<int32_t>(action))) return static_cast<int32_t>(action);
  }
  return -1;
}

int32_t KeyBindingTable::FirstDown(int32_t from, int32_t count) const {
  return first(from, count, [this](int32_t action) { return IsDown(action); });
}

int32_t KeyBindingTable::FirstTriggered(int32_t from, int32_t count, const std::function<bool(int32_t)>& counts) const {
  return first(from, count, [&](int32_t action) { return IsTriggered(action) && (!counts || counts(action)); });
}

int32_t KeyBindingTable::CountBindings(int32_t action, int32_t device) const {
  const Action* bindings = find(action);
  if (!bindings) return 0;
  if (device < 0) return static_cast<int32_t>(bindings->size());
  const InputDevice* found = input_->Device(device);
  if (!found) return 0;
  return static_cast<int32_t>(
      std::ranges::count_if(*bindings, [&](const Binding& each) { return each.device == found; }));
}

int KeyBindingTable::GetBinding(int32_t action, int32_t device, int32_t index, uint8_t* code,
                                InputDevice** found) const {
  const Action* bindings = find(action);
  if (!bindings) return 1;
  const InputDevice* wanted = device < 0 ? nullptr : input_->Device(device);
  if (device >= 0 && !wanted) return 3;
  for (const Binding& each : *bindings) {
    if (wanted && !(each.device == wanted)) continue;
    if (index-- != 0) continue;
    if (code) *code = each.code;
    if (found) *found = each.device.get();
    return 0;
  }
  return wanted ? 4 : 2;
}

}  // namespace vn
