// The files of a Video-CD carry the disc's sectors: a movie's bytes with a frame around every 2324 of them.
#pragma once

#include "sound/movies/movie_control.h"

namespace vn {

// The movie inside, or the source itself when it is no such file.
MovieSource withoutSectorFrames(const MovieSource& source);

}  // namespace vn
