// The command that every change of a game's sources ends with.
#pragma once

#include "gamekit/gamekit.h"

namespace vn::gamekit {

int build(Arguments arguments);

}  // namespace vn::gamekit
