// Joysticks through SDL, which brings their states up to date while the window's events are pumped. Those that it knows
// as game pads have a pad for directions; its buttons are no others. The platform owns it.
#pragma once

#include <SDL.h>

#include <map>

#include "platform/joysticks.h"
#include "platform/threads.h"

namespace vn {

class SdlJoysticks final : public Joysticks {
 public:
  ~SdlJoysticks() override;
  std::vector<JoystickFacts> connected() override;
  std::optional<JoystickState> read(uint32_t id) override;

 private:
  struct Device {
    SDL_Joystick* joystick = nullptr;
    SDL_GameController* pad = nullptr;  // null when SDL does not know its layout
    uint32_t directions = 0;            // buttons of the pad that mean a direction
    uint32_t order = 0;
  };
  void open(int index);
  static void close(const Device& device);

  Lock lock_;
  std::map<SDL_JoystickID, Device> devices_;
  uint32_t count_ = 0;
};

}  // namespace vn
