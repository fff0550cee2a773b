/*
 * Rebuilds the list from the installed families on each call; a Japanese family may enter twice,
 * plain and as an "@" name, and each name must pass the filters by itself.
 */
#include "objects/text/font_families.h"

namespace vn {

int32_t FontList::Enumerate(Fonts& fonts, uint8_t filter, uint8_t charSet) {
  families_.clear();
  const auto add = [&](const std::string& name, const FontFamily& family) {
    // A family has either 128 or 0 here, so with kCharSetOnly another number finds nothing.
    const uint8_t itsCharSet = family.japanese ? kJapaneseCharSet : 0;
    if ((filter & kScalableOnly) && !family.scalable) return;
    if ((filter & kFixedPitchOnly) && !family.fixedPitch) return;
    if ((filter & kNoVerticalForms) && name.starts_with('@')) return;
    if (name.starts_with('$')) return;
    if ((filter & kCharSetOnly) && itsCharSet != charSet) return;
    families_.push_back({name, itsCharSet, family.fixedPitch});
  };
  for (const FontFamily& family : fonts.families()) {
    add(family.name, family);
    // A name that leaves no room for the "@" cannot be asked for.
    if (family.japanese && family.name.size() < 31) add('@' + family.name, family);
  }
  return static_cast<int32_t>(families_.size());
}

}  // namespace vn
