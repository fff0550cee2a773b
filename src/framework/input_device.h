// What the player presses: keyboard, mouse and joysticks answer the same questions by code, from a state that changes
// once a frame. A press counts for exactly one frame, however short it was. The input manager owns the devices.
#pragma once

#include <cstdint>
#include <string>

#include "base/weak.h"

namespace vn {

// What logs and scripts tell of a device.
struct DeviceFacts {
  std::string name;
  int32_t axes = 0, buttons = 0;  // keys are buttons
};

class InputDevice : public Watched {
 public:
  virtual DeviceFacts facts() const { return {}; }
  virtual bool IsDown(int32_t code) const = 0;            // held now
  virtual bool IsPressed(int32_t code) const = 0;         // pressed in this frame
  virtual bool IsRepeat(int32_t) const { return false; }  // that press comes from holding the key
  virtual int32_t FirstDown() const = 0;                  // the lowest code, or -1
  virtual int32_t FirstPressed() const = 0;
  virtual void Clear() = 0;          // as if nothing had been touched
  virtual void Update() = 0;         // begins the next frame
  virtual void ForgetPresses() = 0;  // of this frame: whoever wanted to know of them does
};

}  // namespace vn
