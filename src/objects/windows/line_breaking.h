// Where lines of Japanese text may end: closing brackets, small kana and marks stay with the character before them,
// opening brackets with the one behind, and letters and digits with the rest of their word or number.
#pragma once

#include <cstdint>

namespace vn {

// What holds two neighbouring characters together (codes as in base/text.h).
enum class Tie : uint8_t {
  kNone,   // a line may end between them
  kMarks,  // it must not; but of a scream in long vowels it may be any of them
  kWord    // nor here, however many there are
};
Tie tieBetween(uint16_t before, uint16_t after);

// Blanks at the end of a line are not seen: they need no room there.
constexpr bool isBlank(uint16_t code) { return code == ' ' || code == 0x8140; }

struct NextCharacter {
  int32_t width = 0;  // with the gap before it, but for the first
  Tie tie = Tie::kNone;
  bool end = false;  // there is none
};

// Whether a line must end before the character that comes next, which is no blank and not its first one. It would stand
// at `place`; a line has room from `start` to `end`, and behind `limit` only for what is tied to the character before.
// `next` tells that character, then those that follow it: what is tied together goes to the next line together, unless
// it is longer than a line.
template <class Next>
bool lineEndsBefore(int32_t place, int32_t start, int32_t limit, int32_t end, Next next) {
  constexpr int32_t kMostMarks = 8;
  const NextCharacter first = next();
  if (int64_t{place} + first.width > end) return true;
  if (first.tie != Tie::kNone) return false;
  if (place > limit) return true;
  int64_t width = first.width;
  for (int32_t marks = 1; width <= int64_t{end} - start;) {
    const NextCharacter character = next();
    const bool belongs = !character.end && character.tie != Tie::kNone;
    if (!belongs || (character.tie == Tie::kMarks && ++marks > kMostMarks)) return place + width > end;
    width += character.width;
  }
  return false;
}

}  // namespace vn
