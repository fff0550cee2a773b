#include "gamekit/scene_prose.h"

#include <algorithm>
#include <utility>

namespace vn::gamekit {

std::string_view withoutBlanks(std::string_view text) {
  while (text.starts_with(kWideBlank) || text.starts_with(' ') || text.starts_with('\t'))
    text.remove_prefix(text.starts_with(kWideBlank) ? kWideBlank.size() : 1);
  return text;
}

// What lies between these two stands between quotes or brackets.
static bool isQuoted(std::string_view before, std::string_view behind) {
  static constexpr std::pair<std::string_view, std::string_view> kPairs[] = {
      {"「", "」"}, {"『", "』"}, {"（", "）"}, {"(", ")"}};
  const auto isOpen = [&](const auto& pair) {
    const size_t open = before.rfind(pair.first), close = before.rfind(pair.second), end = behind.find(pair.second);
    return open != before.npos && (close == before.npos || close < open) && end < behind.find(pair.first);
  };
  return std::ranges::any_of(kPairs, isOpen) ||
         (std::ranges::count(before, '"') % 2 == 1 && behind.find('"') != behind.npos);
}

bool beginsComment(std::string_view line, size_t at) {
  const std::string_view before = line.substr(0, at);
  const bool isApart = before.ends_with(' ') || before.ends_with('\t') || before.ends_with(kWideBlank);
  if (!line.substr(at).starts_with("//") || !isApart || withoutBlanks(before).empty()) return false;
  const std::string_view comment = withoutBlanks(line.substr(at + 2));
  const size_t more = comment.find("//");
  const bool isFace = comment.starts_with('/') || (more != comment.npos && (more == 0 || comment[more - 1] != ':'));
  return !comment.empty() && !isFace && !isQuoted(before, comment);
}

}  // namespace vn::gamekit
