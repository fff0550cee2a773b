// Joysticks and game pads. They come and go while the program runs. Any thread may ask.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace vn {

struct JoystickFacts {
  uint32_t id = 0;   // its own until it is pulled out
  std::string name;  // code page 932, may be empty
  int32_t axes = 0, buttons = 0;
};

struct JoystickState {
  static constexpr int32_t kLowest = -32768, kHighest = 32767;
  int32_t x = 0, y = 0;                                        // of the first stick, y downwards
  bool up = false, down = false, left = false, right = false;  // of a hat or pad
  uint32_t buttons = 0;                                        // one bit each
  bool operator==(const JoystickState&) const = default;
};

class Joysticks {
 public:
  virtual ~Joysticks() = default;
  virtual std::vector<JoystickFacts> connected() = 0;          // in the order in which they came
  virtual std::optional<JoystickState> read(uint32_t id) = 0;  // nothing when it has gone
};

}  // namespace vn
