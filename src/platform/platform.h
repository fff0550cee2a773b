// Everything that the program asks of the system. The engine uses the headers of this folder, which speak its own words
// and show no type of the system; the folders below are for the platform's own sources:
//
//   host     what the sources here ask of the system that the program is built for. host/linux answers on Linux
//   common   what every platform shares: scheduler, mixer, glyphs
//   sdl      a real window, sound device, keyboard and dialogs
//   offline  no screen, no sound card and no waiting: repeats itself exactly, for tests and rehearsals
//
// A new system is one more folder in `host`, with a CMakeLists.txt that adds its sources. It must supply, and each is
// called from the program's start on, from any thread:
//
//   host/disk.h, host/system.h   files, special folders, shared libraries, facts, the lock that lets one copy run
//   calendar.h                   localTime, currentMoment
//   encoding.h                   toUtf8, fromUtf8, fromUtf8Exactly
//   memory.h                     ReservedMemory, takeLargeBlock, giveLargeBlock; prepareHeap may do nothing
//   fonts.h                      makeFonts: which fonts are installed (common/fonts_face.h draws them)
//   host/desktop.h               what SDL leaves open, only for the platform on SDL. On the window thread, but for the
//                                sound server and what says so; where the system has no such habit, an operation may do
//                                nothing
//
// The platform is one shared library, `platform`, so that whatever the program loads has the same clock, threads, log
// and memory. A library that wants voices, files or the window gets the program's Platform as an argument.
#pragma once

#include <functional>
#include <memory>

#include "platform/calendar.h"
#include "platform/dialogs.h"
#include "platform/disk.h"
#include "platform/encoding.h"
#include "platform/fonts.h"
#include "platform/joysticks.h"
#include "platform/log.h"
#include "platform/mixer.h"
#include "platform/system.h"
#include "platform/threads.h"
#include "platform/window.h"

namespace vn {

// Made at the start of the program by its main function, on the window thread, and destroyed last.
class Platform {
 public:
  virtual ~Platform() = default;
  virtual Disk& disk() = 0;
  virtual Fonts& fonts() = 0;
  virtual Mixer& mixer() = 0;
  virtual Window& window() = 0;
  virtual Dialogs& dialogs() = 0;
  virtual Joysticks& joysticks() = 0;
  virtual System& system() = 0;
  // The program is ending, and from now on it only closes what is open. What hangs there, or a desktop that goes away,
  // ends the process with this code.
  virtual void allIsWritten(int) {}

  // What the program wants to do when it is about to be given up, as it shows no frames any more. Called from anywhere
  // at any moment.
  std::function<void()> onGivenUp;
};

// Without a display everything works but the window, which then does not open.
std::unique_ptr<Platform> makeSdlPlatform();

}  // namespace vn
