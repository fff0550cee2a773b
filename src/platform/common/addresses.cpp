/*
 * Recognises web and mail addresses by how they begin, in capitals or small letters; the rest
 * isn't examined.
 */
#include <algorithm>
#include <array>

#include "base/text.h"
#include "platform/system.h"

namespace vn {

bool isAddress(const std::string& text) {
  constexpr std::array kKinds{"http://", "https://", "mailto:"};
  const std::string lower = toLower(text);
  return std::any_of(kKinds.begin(), kKinds.end(), [&](const char* kind) { return lower.starts_with(kind); });
}

}  // namespace vn
