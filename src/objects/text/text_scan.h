// Steps through a text as glyph fonts read it: characters of one or two bytes, line ends (0x0A) and icons, written "@"
// and a number. "@@" is the letter "@".
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vn {

struct TextUnit {
  enum Kind : uint8_t { kCharacter, kLineEnd, kIcon } kind = kCharacter;
  int32_t code = 0;  // of the character, or the icon's number
  size_t length = 0;
};

// The unit at `at`; length 0 at the end. A lead byte with nothing behind it ends the text.
TextUnit textUnitAt(std::string_view text, size_t at);
// Line ends count.
int32_t CountTextChars(std::string_view text);

// Texts of windows and messages go to the font glyph by glyph. There "@" begins an icon only before a digit, and an
// icon has at most 6 of them.
struct WrittenGlyph {
  std::string_view text;  // for the font
  size_t length = 0;      // of what was read; 0 at the end
  uint16_t code = 0;      // of the character; 0: an icon
};
WrittenGlyph writtenGlyphAt(std::string_view text, size_t at = 0);
std::string writtenText(std::string_view text);  // the same of a whole text that is drawn at once

}  // namespace vn
