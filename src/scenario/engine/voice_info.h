// The game's speakers: which voices belong to whom, how loud each is, and how the player sees the name.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "words/script_memory.h"

namespace vn {

struct VoiceGroup {
  std::string name;
  std::string altName;  // shown while `marked`; empty: "？？？"
  int32_t volume = 256;
  uint8_t enabled = 1;
  uint8_t marked = 0;                 // the player has not heard the speaker yet
  std::vector<std::string> prefixes;  // beginnings of the names of the voice files
  // The display name while scripts may see it.
  std::string_view displayName() const;
};

struct VoiceInfo {
  std::string extension;  // of voice files
  std::vector<VoiceGroup> groups;

  // False when the file is damaged; nothing has changed then.
  bool read(ByteReader file);
  VoiceGroup* groupOf(std::string_view voiceName);  // null when it belongs to none
};

}  // namespace vn
