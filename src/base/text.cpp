#include "base/text.h"

#include <algorithm>
#include <vector>

namespace vn {

namespace {

// Ranges of double-byte letters whose capitals lie at a fixed distance.
struct CaseRange {
  uint16_t lowerFirst, lowerLast, upperFirst;
};
constexpr CaseRange kCaseRanges[] = {
    {0x8281, 0x829A, 0x8260},  // full-width Latin
    {0x83BF, 0x83D6, 0x839F},  // Greek
    {0x8470, 0x847E, 0x8440},  // Cyrillic, before and after the trail byte 0x7F, which is never used
    {0x8480, 0x8491, 0x844F}, {0xEEEF, 0xEEF8, 0x8754},  // small and capital Roman numerals
    {0xFA40, 0xFA49, 0x8754}, {0xFA4A, 0xFA53, 0x8754},  // the capitals once more
};

uint16_t upperCode(uint16_t code) {
  if (code < 0x100) return code >= 'a' && code <= 'z' ? code - 32 : code;
  for (const CaseRange& range : kCaseRanges)
    if (code >= range.lowerFirst && code <= range.lowerLast) return range.upperFirst + (code - range.lowerFirst);
  return code;
}

uint16_t lowerCode(uint16_t code) {
  if (code < 0x100) return code >= 'A' && code <= 'Z' ? code + 32 : code;
  for (const CaseRange& range : kCaseRanges) {
    if (range.upperFirst == 0x8754 && range.lowerFirst != 0xFA40) continue;  // the usual form of the numerals
    const int distance = code - range.upperFirst;
    if (distance >= 0 && distance <= range.lowerLast - range.lowerFirst) return range.lowerFirst + distance;
  }
  return code;
}

template <class Convert>
std::string convertCase(std::string_view text, Convert convert) {
  std::string result(text);
  for (size_t at = 0; at < result.size();) {
    const size_t length = characterLength(result, at);
    const uint16_t code = convert(characterAt(result, at));
    if (length == 2) result[at] = static_cast<char>(code >> 8);
    result[at + length - 1] = static_cast<char>(code);
    at += length;
  }
  return result;
}

}  // namespace

size_t characterLength(std::string_view text, size_t at) {
  if (at >= text.size()) return 0;
  return isLeadByte(static_cast<unsigned char>(text[at])) && at + 1 < text.size() && text[at + 1] != '\0' ? 2 : 1;
}

uint16_t characterAt(std::string_view text, size_t at) {
  const size_t length = characterLength(text, at);
  if (length == 0) return 0;
  const auto first = static_cast<unsigned char>(text[at]);
  return length == 1 ? first : static_cast<uint16_t>(first << 8 | static_cast<unsigned char>(text[at + 1]));
}

size_t findCharacter(std::string_view text, char c, size_t from) {
  for (size_t at = from; at < text.size(); at += characterLength(text, at))
    if (text[at] == c && characterLength(text, at) == 1) return at;
  return std::string_view::npos;
}

size_t findLastCharacter(std::string_view text, char c) {
  size_t found = std::string_view::npos;
  for (size_t at = 0; at < text.size(); at += characterLength(text, at))
    if (text[at] == c && characterLength(text, at) == 1) found = at;
  return found;
}

std::string_view cutToBytes(std::string_view text, size_t bytes) {
  if (text.size() <= bytes) return text;
  size_t at = 0;
  for (size_t length; (length = characterLength(text, at)) > 0 && at + length <= bytes;) at += length;
  return text.substr(0, at);
}

std::string toUpper(std::string_view text) { return convertCase(text, upperCode); }
std::string toLower(std::string_view text) { return convertCase(text, lowerCode); }

int compareIgnoringCase(std::string_view a, std::string_view b) {
  size_t i = 0, j = 0;
  while (i < a.size() && j < b.size()) {
    const int x = upperCode(characterAt(a, i)), y = upperCode(characterAt(b, j));
    if (x != y) return x - y;
    i += characterLength(a, i);
    j += characterLength(b, j);
  }
  return static_cast<int>(i < a.size()) - static_cast<int>(j < b.size());
}

// As the old system compared names: a '.' before a wildcard also matches the end of a name without an extension, and a
// '?' matches nothing at the end of the name or in front of a dot. Keeps all places in the pattern that the name may
// have reached, so that the time does not depend on the number of wildcards.
bool matchesPattern(std::string_view name, std::string_view pattern) {
  const auto codes = [](std::string_view text) {
    const std::string upper = toUpper(text);
    std::vector<uint16_t> result;
    for (size_t at = 0; at < upper.size(); at += characterLength(upper, at)) result.push_back(characterAt(upper, at));
    return result;
  };
  const std::vector<uint16_t> n = codes(name), p = codes(pattern);
  const auto wild = [&](size_t i) { return i < p.size() && (p[i] == '*' || p[i] == '?'); };
  std::vector<char> reached(p.size() + 1), next;
  reached[0] = 1;
  for (size_t at = 0; at <= n.size(); ++at) {
    const bool end = at == n.size();
    for (size_t i = 0; i < p.size(); ++i)
      if (reached[i] && (p[i] == '*' || (p[i] == '?' && (end || n[at] == '.')) || (p[i] == '.' && end && wild(i + 1))))
        reached[i + 1] = 1;
    if (end) break;
    next.assign(p.size() + 1, 0);
    for (size_t i = 0; i < p.size(); ++i) {
      if (!reached[i]) continue;
      if (p[i] == '*') next[i] = 1;
      if (p[i] == n[at] || (p[i] == '?' && n[at] != '.')) next[i + 1] = 1;
    }
    reached.swap(next);
  }
  return reached.back();
}

}  // namespace vn
