// Variables of scripts through which a text scene speaks with the game's own screens. It takes them over at its start;
// address 0: there is none.
#pragma once

#include "words/script_memory.h"

namespace vn {

struct SceneLinks {
  Address choice = 0;            // the answer of a choice
  Address saveScreenMode = 0;    // two words: 1 save, 0 load; a second value
  Address saveScreenResult = 0;  // 2: a saved game was loaded
  Address settingsPage = 0;
  Address settingsChanged[2] = {};
};

}  // namespace vn
