// Everything that the program asks of the system, behind one object. `sdl` is a real window, sound device and keyboard;
// `offline` has no screen, no sound card and no waiting, and repeats itself exactly. A new system is one more folder.
#pragma once

#include <memory>

#include "platform/calendar.h"
#include "platform/dialogs.h"
#include "platform/disk.h"
#include "platform/encoding.h"
#include "platform/fonts.h"
#include "platform/log.h"
#include "platform/mixer.h"
#include "platform/system.h"
#include "platform/threads.h"
#include "platform/window.h"

namespace vn {

class Platform {
 public:
  virtual ~Platform() = default;
  virtual Disk& disk() = 0;
  virtual Fonts& fonts() = 0;
  virtual Mixer& mixer() = 0;
  virtual Window& window() = 0;
  virtual Dialogs& dialogs() = 0;
  virtual System& system() = 0;
};

// A real window and sound. `headless` services without a display still work; opening the window then fails.
std::unique_ptr<Platform> makeSdlPlatform();

}  // namespace vn
