// The game's music: each piece has a lead-in that flows into what repeats.
#pragma once

#include "sound.h"

namespace vn::demo {

struct Piece {
  Sound leadIn, loop;
};

Piece theme();        // the umbrella: title, and the way home
Piece waitingTune();  // by the stove
Piece memory();       // thirty years ago
Piece seaTune();      // the lamp is out

}  // namespace vn::demo
