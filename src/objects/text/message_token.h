// Reads the texts that scripts show as messages: characters, and signs between them.
//
//   $           waits for the player         &      begins a new page        \      ends the line
//   <"text">    writes a text in one piece   <5>    makes the letters behind it 5 pixels larger; <-5> smaller
//   <<          is a "<", and "[" before any sign is that sign itself: [[ [$ [&
//   @12         is an icon, as in all texts of windows
//   "[\0", 4 bytes, u16 length and so many bytes: a record that only its maker knows
//
// A line end directly behind a tag or a record belongs to it and is not shown.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace vn {

struct MessageToken {
  // The numbers are what scripts see.
  enum Kind : int8_t {
    kMalformed = -1,  // a tag without its end
    kText = 0,
    kWait = 1,      // and the text goes on
    kWaitPage = 2,  // and the page begins behind it
    kWaitEnd = 3,   // and nothing follows
    kPage = 4,
    kEnd = 5,
    kQuote = 6,
    kNumber = 7,
    kRecord = 8
  };
  Kind kind = kEnd;
  size_t length = 0;      // of the text that it takes
  std::string_view text;  // one character as fonts take it, "\n" for a line end; or what was quoted
  int32_t number = 0;     // of kNumber, when there was one

  bool endsLine() const { return kind == kText && text == "\n"; }
  bool isIcon() const { return kind == kText && text.size() > 1 && text[0] == '@' && text[1] != '@'; }
};

// `number` stays in a tag without a number.
MessageToken messageTokenAt(std::string_view message, size_t at, int32_t number = 0);

// The characters from a place on, as they will follow each other in the line: enough of them to see whether the line
// ends before the first one. Empty when that is no character.
std::string messageLineFrom(std::string_view message, size_t at);

// A text of a script that is put into a message: what looks like a sign without being one is shown.
std::string forMessage(std::string_view text);

}  // namespace vn
