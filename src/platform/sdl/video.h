// SDL's video side: started when the first window, dialog or question about monitors needs it, on the window thread.
#pragma once

#include <SDL.h>

#include <optional>
#include <vector>

#include "platform/host/desktop.h"
#include "platform/window.h"

namespace vn {

// Holds SDL from before its first use to after its last.
class SdlLife {
 public:
  SdlLife();
  ~SdlLife();
  SdlLife(const SdlLife&) = delete;

 private:
  std::optional<ProgramEndings> endings_;
};

void drawWithoutDevice(SDL_HintPriority priority);  // every window that opens from now on
bool startVideo();                                  // false without a display
bool videoTellsPositions();                         // some desktops hide where their windows are
std::vector<Monitor> listMonitors();
Rect roomNear(const Rect& window);                          // the work area of its monitor, or of the nearest one
void unmaximise(SDL_Window* window);                        // waits until the window has its old size and place again
bool coverMonitor(SDL_Window* window, const Rect& bounds);  // all of it; false when the desktop refuses
void uncoverMonitor(SDL_Window* window, Size size);

}  // namespace vn
