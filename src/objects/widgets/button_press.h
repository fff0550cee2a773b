// How a button is pressed, for every object that behaves as one: it activates when the mouse button is released over
// it, or 100 ms after the key, so that the player sees it pressed. The object keeps its own states and says which one
// it is in.
#pragma once

#include <cstdint>
#include <optional>

namespace vn {

class KeyBindingTable;
class MouseInput;

class ButtonPress {
 public:
  enum State : uint8_t { kAway, kHovered, kPressed };
  enum Step : uint8_t {
    kNothing,
    kPress,     // show it pressed
    kStay,      // takes the input, but nothing changes
    kActivate,  // show it hovered, and activate it
  };

  Step pointer(State state, const MouseInput& mouse);
  // Without a picture of the pressed state the key activates at once.
  Step key(State state, const KeyBindingTable& keys, bool showsPress);

 private:
  std::optional<uint32_t> release_;  // when a press by key ends
};

}  // namespace vn
