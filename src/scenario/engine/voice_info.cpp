#include "scenario/engine/voice_info.h"

namespace vn {

// Extension, number of prefixes in all groups, number of groups; for each: name, other name, number of prefixes, them.
bool VoiceInfo::read(ByteReader file) {
  VoiceInfo info;
  info.extension = file.shortText();
  uint32_t prefixes = file.u32();
  if (!file.ok() || info.extension.size() > 7) return false;
  for (uint32_t left = file.u32(); left > 0; --left) {
    VoiceGroup group;
    group.name = file.shortText();
    const uint8_t length = file.u8();
    group.altName = file.fixedText(length);
    group.marked = length > 0;
    const uint32_t own = file.u32();
    if (!file.ok() || own > prefixes) return false;
    prefixes -= own;
    for (uint32_t i = 0; i < own && file.ok(); ++i) group.prefixes.emplace_back(file.shortText());
    info.groups.push_back(std::move(group));
  }
  if (!file.ok()) return false;
  *this = std::move(info);
  return true;
}

}  // namespace vn
