// The game's speakers: which voices belong to whom, how loud each one is, and how the player sees the name. The script
// engine owns them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace vn {

struct VoiceGroup {
  std::string name;
  std::string altName;  // shown in place of the name while `marked`; empty: "？？？" is
  int32_t volume = 256;
  uint8_t enabled = 1;
  uint8_t marked = 0;                 // nothing of this speaker was played yet
  std::vector<std::string> prefixes;  // a voice belongs here when its name begins so
};

struct VoiceInfo {
  std::string extension;  // of voice files, at most 7 bytes
  std::vector<VoiceGroup> groups;

  // False when the file is damaged; nothing has changed then.
  bool read(ByteReader file);
};

}  // namespace vn
