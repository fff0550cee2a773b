// What the people say, line by line, as the story's scenes name it.
#pragma once

#include <span>

#include "effects.h"

namespace vn::demo {

struct VoiceItem {
  const char* name;
  const Speaker* speaker;
  const char* sounds;
};
std::span<const VoiceItem> voices();

}  // namespace vn::demo
