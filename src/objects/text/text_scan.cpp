#include "objects/text/text_scan.h"

#include <algorithm>

#include "base/text.h"

namespace vn {

namespace {

constexpr size_t kMostDigits = 7;

}  // namespace

TextUnit textUnitAt(std::string_view text, size_t at) {
  TextUnit unit;
  if (at >= text.size()) return unit;
  const uint8_t first = static_cast<uint8_t>(text[at]);
  if (first == '\n') return {TextUnit::kLineEnd, first, 1};
  if (first != '@' && !isLeadByte(first)) return {TextUnit::kCharacter, first, 1};
  if (at + 1 >= text.size()) return unit;
  if (first != '@') return {TextUnit::kCharacter, characterAt(text, at), 2};
  if (text[at + 1] == '@') return {TextUnit::kCharacter, '@', 2};
  unit.kind = TextUnit::kIcon;
  for (unit.length = 1; unit.length <= kMostDigits && at + unit.length < text.size(); ++unit.length) {
    const char digit = text[at + unit.length];
    if (digit < '0' || digit > '9') break;
    unit.code = unit.code * 10 + (digit - '0');
  }
  return unit;
}

int32_t CountTextChars(std::string_view text) {
  int32_t count = 0;
  for (size_t at = 0, length; (length = textUnitAt(text, at).length) != 0; at += length) ++count;
  return count;
}

WrittenGlyph writtenGlyphAt(std::string_view text, size_t at) {
  constexpr size_t kMostIconDigits = 6;
  const size_t length = characterLength(text, at);
  if (length != 1 || text[at] != '@')
    return {text.substr(std::min(at, text.size()), length), length, characterAt(text, at)};
  size_t end = at + 1;
  while (end < text.size() && end - at <= kMostIconDigits && text[end] >= '0' && text[end] <= '9') ++end;
  if (end > at + 1) return {text.substr(at, end - at), end - at, 0};
  return {"@@", end < text.size() && text[end] == '@' ? size_t{2} : size_t{1}, '@'};
}

std::string writtenText(std::string_view text) {
  std::string written;
  for (WrittenGlyph glyph; (glyph = writtenGlyphAt(text)).length != 0; text.remove_prefix(glyph.length)) {
    written += glyph.text;
  }
  return written;
}

}  // namespace vn
