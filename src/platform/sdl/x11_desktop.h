// What the X desktop tells about itself beyond SDL. Elsewhere there is nothing to tell.
#pragma once

#include <string>
#include <vector>

namespace vn {

std::vector<std::string> desktopWindowTitles();  // code page 932
// A bare X server has nobody who could give a window the whole screen.
bool desktopManagesWindows();

}  // namespace vn
