// Newer systems have version 2 of SDL as a layer over version 3, which takes some things from players and devices only,
// not from tests.
#pragma once

#include <SDL.h>

namespace vn {

inline bool sdlIsLayer() {
  SDL_version version;
  SDL_GetVersion(&version);
  return version.patch >= 50;
}

}  // namespace vn
