// What SDL leaves to the host: the desktop's habits, and the ways in which a system ends its programs. Only for the
// platform on SDL.
#pragma once

#include <SDL.h>

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/mixer.h"
#include "platform/threads.h"

namespace vn {

// As long as it lives, a request of the system to end the program is SDL's quit event. Who does not even take that
// event hangs, in a script that never lets a frame pass: ten seconds later the program is gone, or as soon as
// no file is being written. Made when SDL's events run.
class ProgramEndings {
 public:
  ProgramEndings();
  ~ProgramEndings();
  ProgramEndings(const ProgramEndings&) = delete;
  static void taken();                     // the program has seen the event, and ends in its own time; from any thread
  static void allIsWritten(int exitCode);  // nothing is lost any more when the process ends at once
};

// Without a graphics device what calls itself one is a program, too, but starts half a second later and draws far
// slower than SDL alone.
bool hasGraphicsDevice();

// A request that comes too late, for a window that has just closed, would else end the program. SDL sends such ones.
void surviveDesktopErrors();
// Who logs off takes the desktop away without a word, which would end the program at once. With this on a window it is
// a quit event. From then on SDL waits for ever when a window shall close: nothing of its video side may be undone.
void surviveDesktopEnd(SDL_Window* window);
bool desktopHasEnded();
// Waits until there are events for SDL, somebody wakes it, or the time is over. `window` is any open one. SDL's own
// waiting is woken over a second connection to the desktop, which ends the program when the desktop goes away.
void waitForDesktop(SDL_Window* window, uint32_t milliseconds);
void wakeFromDesktop();  // from any thread
// What SDL does not tell of the desktop: user events with these codes, in their places between the others.
enum DesktopNews : int32_t {
  kInputTaken = 1,  // keys or mouse are used for something of the desktop's own
  kWindowChanged,   // what a window is: it may have the whole screen now, or no more
};
void hearDesktop();
// For a window that loses the keyboard: a button that is released over another one stays pressed for SDL, which then
// takes the next press for the old one.
void letGoOfMouse(SDL_Window* window);
// The desktop gives the whole screen to a window and takes it back, also by keys of its own. Some have nobody who
// would: there windows help themselves.
bool desktopManages(SDL_Window* window);
bool hasWholeScreen(SDL_Window* window);
void giveWholeScreen(SDL_Window* window, bool yes);  // comes true in the desktop's own time, or never
// Some desktops refuse the whole screen to a window of a fixed size, or give it only the corner. SDL fixes the size
// again with the next one that it sets.
void allowAnySize(SDL_Window* window);
// In front of all others and with the keyboard, from wherever it is. SDL would wait for a window that lies on another
// workspace, for ever.
void activateWindow(SDL_Window* window);
void keepWindowAbove(SDL_Window* window, bool on);  // all others, also in full screen, where SDL refuses
std::vector<std::string> desktopWindowTitles();     // code page 932

// Mixes the next frames, which will be heard when `queued` earlier ones have been.
using SoundPull = std::function<void(int16_t* stereo, uint32_t frames, uint32_t queued)>;
// Plays through the sound server that the desktop's programs share, until that has no output any more, or has gone, or
// `leaving` is set. False when there is no server. Where there is one SDL's sound must not begin: it crashes when the
// last output goes.
bool playOnSoundServer(const SoundPull& pull, Event& leaving);
std::optional<std::vector<SoundDeviceFacts>> soundServerOutputs();  // nothing when there is no server
constexpr const char* kSoundServerDriver = "pulseaudio";            // as SDL calls it

}  // namespace vn
