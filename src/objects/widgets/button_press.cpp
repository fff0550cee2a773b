#include "objects/widgets/button_press.h"

#include "framework/key_bindings.h"
#include "framework/mouse_input.h"
#include "platform/threads.h"

namespace vn {

constexpr uint32_t kKeyPressTime = 100;

ButtonPress::Step ButtonPress::pointer(State state, const MouseInput& mouse) {
  if (state == kHovered && mouse.IsPressed(MouseInput::kLeft)) {
    release_.reset();
    return kPress;
  }
  if (state == kPressed && !release_ && !mouse.IsDown(MouseInput::kLeft)) return kActivate;
  return kNothing;
}

ButtonPress::Step ButtonPress::key(State state, const KeyBindingTable& keys, bool showsPress) {
  if (state == kPressed) {
    if (!release_ || !hasCome(*release_, now())) return kStay;
    release_.reset();
    return kActivate;
  }
  release_.reset();
  if (state != kHovered || !keys.IsTriggered(kActionDecide)) return kNothing;
  if (!showsPress) return kActivate;
  release_ = now() + kKeyPressTime;
  return kPress;
}

}  // namespace vn
