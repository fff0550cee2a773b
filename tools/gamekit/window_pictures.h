// Draws a plain set of the pictures with which a text scene surrounds its text: message window, name plate, choices,
// the bar with its buttons, and the marks behind a page. A game that has its own puts them in their place.
#pragma once

#include <map>
#include <string>

#include "base/bytes.h"

namespace vn::gamekit {

// By their names in the game's SYS folder.
std::map<std::string, Bytes> drawWindowPictures();

void addScreenPictures(std::map<std::string, Bytes>& files);  // of the boxes that ask, and the menus

}  // namespace vn::gamekit
