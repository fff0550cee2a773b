// What the X desktop tells about itself beyond SDL. Elsewhere there is nothing to tell.
#pragma once

#include <SDL.h>

#include <string>
#include <vector>

namespace vn {

// A request that comes too late, for a window that has just closed, would else end the program. SDL sends such ones.
void surviveDesktopErrors();
// Who logs off takes the desktop away without a word, which would end the program at once. With this on a window it is
// a quit event. From then on SDL waits for ever when a window shall close: nothing of its video side may be undone.
void surviveDesktopEnd(SDL_Window* window);
bool desktopHasEnded();
// A bare X server has nobody who could give a window the whole screen.
bool desktopManagesWindows();
std::vector<std::string> desktopWindowTitles();  // code page 932

}  // namespace vn
