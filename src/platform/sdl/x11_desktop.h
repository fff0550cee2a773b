// What the X desktop tells about itself beyond SDL. Elsewhere there is nothing to tell.
#pragma once

#include <string>
#include <vector>

namespace vn {

// A request that comes too late, for a window that has just closed, would else end the program. SDL sends such ones.
void surviveDesktopErrors();
// A bare X server has nobody who could give a window the whole screen.
bool desktopManagesWindows();
std::vector<std::string> desktopWindowTitles();  // code page 932

}  // namespace vn
