// Makes layout files: a background, and pictures and buttons in their places. A source is UTF-8, one thing a line:
//
//   background TITLE.YMG               all pictures lie beside the layout file
//   picture LOGO.YMG 100 40            x and y of the left top corner
//   button START.YMG 500 400           its frames stand side by side: normal, pointed at, pressed
//   button LOAD.YMG 500 440 disabled   one more that shows it disabled
//   check VOICES.YMG 500 480           3 frames, and 3 when it is checked; with `disabled` 2 more
//   radio SLOW.YMG 500 520             normal, pointed at, pressed, chosen; with `disabled` 2 more
//   radio FAST.YMG 560 520             of several in succession one is chosen; an empty line begins anew
//   // nobody reads this
//
// `flat` leaves the pressed frames out, `hidden` hides the object at first, `opacity=128` lets it shine through.
#pragma once

#include <functional>
#include <string>

#include "base/bytes.h"
#include "base/rect.h"

namespace vn::gamekit {

// `sizeOf` tells how large a picture is.
Bytes makeLayout(const std::string& source, const std::function<Size(const std::string& picture)>& sizeOf);

}  // namespace vn::gamekit
