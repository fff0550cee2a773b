// A file of the player's that is written whole: its path in the engine's words, and what belongs into it.
#pragma once

#include <string>

#include "base/bytes.h"

namespace vn {

struct KeptFile {
  std::string path;
  Bytes data;
};

}  // namespace vn
