// The last messages of scripts with their choices, for looking back; part of what a save keeps. MessageTextParser owns
// the one ring.
#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace vn {

// Where a game remembers that a message was read or a choice taken: the flag's number, and whose it is: 0 the running
// script's, 1 all scripts'; of choices 2: nobody remembers.
struct MessageMark {
  uint8_t owner = 0;
  uint16_t number = 0;
};
constexpr uint8_t kUnmarked = 2;

struct MessageChoices {
  std::vector<std::string> texts;
  uint8_t selected = 0;
  MessageMark firstMark{kUnmarked};
};

struct StoredText {
  std::optional<std::string> name;  // fields with '\' between them: who speaks, and what else belongs to him
  std::string body;                 // to be read with message_token.h
  MessageMark mark;
  std::optional<MessageChoices> choices;
  uint32_t serial = 0;  // names the text as long as the program runs
};

class StoredTexts {
 public:
  static constexpr size_t kLongestChoice = 252;  // bytes

  void SetCapacity(int32_t texts);  // forgets all that there are
  int32_t capacity() const { return capacity_; }
  int32_t size() const { return static_cast<int32_t>(texts_.size()); }
  void Clear() { texts_.clear(); }
  void Add(const StoredText& text);            // over the oldest one; nothing without a capacity
  const StoredText* Get(int32_t index) const;  // 0 is the oldest; null: none
  StoredText* newest() { return texts_.empty() ? nullptr : &texts_.back(); }
  uint32_t NewSerial() { return ++lastSerial_; }

  void Write(ByteWriter& to) const;
  // Behind the block when it was read. Without `keep` the texts are passed over, and none are left. False when the
  // block is damaged, and nothing has changed.
  bool Read(ByteReader& from, bool keep);

 private:
  std::deque<StoredText> texts_;
  int32_t capacity_ = 0;
  uint32_t lastSerial_ = 0;
};

}  // namespace vn
