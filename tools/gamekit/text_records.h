// The texts of message("...") and choices("...") in scripts, as the game reads them.
#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"
#include "gamekit/script_syntax.h"

namespace vn::gamekit {

struct TextRecord {
  // Six bytes at `at` stand for a text of the game: "%", whether the address is that of a variable, the address.
  struct Insertion {
    uint32_t at;
    Expression text;
  };
  Bytes bytes;
  std::vector<Insertion> insertions;
};

// Which flag remembers that a message was read or a choice taken: its number, and whose it is.
constexpr uint8_t kItself = 0, kEverybody = 1, kNobody = 2;
struct TextMark {
  uint8_t owner = 0;
  uint16_t number = 0;
};

TextRecord messageRecord(const SourcePlace& place, const std::string& text, TextMark mark);
TextRecord choiceRecord(const SourcePlace& place, const std::vector<std::string>& texts, TextMark first);

}  // namespace vn::gamekit
