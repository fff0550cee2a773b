// Makes animation files. A source is UTF-8, one frame a line:
//
//   size 640 360          of the animation; without it as large as the largest picture
//   WAVE0.PNG 120         a picture, for how many milliseconds, and x and y where it does not stand in the corner
//   WAVE1.PNG 120 0 4
//                         an empty line begins the next group, which is played by itself
//   WAVE2.PNG 500
//   // nobody reads this
//
// A file NAME.YNG holds its pictures. They lie beside the source, as PNG files or as pictures of the engine. NAME.YND
// only names them, which must be pictures of the engine: the game finds them in its folder ANIME, and a line "mark 1"
// is where the group goes back to at a line "mark 2".
#pragma once

#include <functional>
#include <string>

#include "base/bytes.h"

namespace vn::gamekit {

// `pictureOf` gives a picture of the engine's format by its name in the source.
using PictureSource = std::function<Bytes(const std::string& name)>;
Bytes makeAnimation(const std::string& source, const PictureSource& pictureOf);       // NAME.YNG
Bytes makeNamedAnimation(const std::string& source, const PictureSource& pictureOf);  // NAME.YND

}  // namespace vn::gamekit
