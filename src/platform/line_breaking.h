// Where lines of Japanese text may end: closing brackets, small kana and marks stay with the character before them,
// opening brackets with the one behind, and letters and digits with the rest of their word or number. The windows of
// games and the dialogs ask here.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace vn {

// What holds two neighbouring characters together (codes as in base/text.h). A line may end between them if nothing
// does. Only what is longer than a line is torn apart, and then where it is held least.
enum class Tie : uint8_t {
  kNone,
  kSound,  // a cry that is drawn out, as in "ーー"
  kWord,   // letters, digits, and marks in a row
  kMarks   // brackets and other marks, and what they belong to
};
Tie tieBetween(uint16_t before, uint16_t after);

// Letters and digits of one word: where lines are joined that ended between them, a blank is missing.
bool inOneWord(uint16_t before, uint16_t after);

// Blanks at the end of a line are not seen: they need no room there.
constexpr bool isBlank(uint16_t code) { return code == ' ' || code == 0x8140; }

struct NextCharacter {
  int32_t width = 0;  // with the gap before it, but for the first
  Tie tie = Tie::kNone;
  bool end = false;  // there is none
};

// Whether a line must end before the character that comes next, which is no blank and not its first one. It would stand
// at `place`; a line has room from `start` to `end`, and behind `limit` only for what is tied to the character before.
// `next` tells that character, then those that follow it: what is tied together goes to the next line together.
template <class Next>
bool lineEndsBefore(int32_t place, int32_t start, int32_t limit, int32_t end, Next next) {
  const NextCharacter first = next();
  if (place > limit && first.tie == Tie::kNone) return true;
  // Up to where the line may end next. If not even an empty one has room for that much, weaker ties must do.
  int64_t width = first.width, part = width;
  for (Tie weakest = Tie::kMarks; weakest > first.tie;) {
    const NextCharacter character = next();
    if (width > int64_t{end} - start) break;
    const Tie tie = character.end ? Tie::kNone : character.tie;
    if (tie < weakest) {
      weakest = tie;
      part = width;
    }
    width += character.width;
  }
  return place + part > end;
}

// How a text is read: its next character.
struct TextCharacter {
  size_t length = 0;  // in the text
  uint16_t code = 0;  // 0: a picture
  int32_t width = 0;
};
TextCharacter plainCharacter(std::string_view left);  // as wide as it has bytes
// A text with line ends where it needs them to be no longer than `length`. Lines that it has already stay.
std::string setInLines(std::string_view text, int32_t length,
                       const std::function<TextCharacter(std::string_view left)>& read);

}  // namespace vn
