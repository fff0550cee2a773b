// The messages and calls of a scene file, for the places that saves keep. In another version of the file an offset says
// nothing, and pages that were put in or taken out have moved the numbers of the others: so saves tell what stands
// around a place, and it is found again by that.
#pragma once

#include <array>
#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace vn {

class SceneScan;

// A message, by its number and by the sums of its text and of those before and behind it.
struct MessageTrace {
  static constexpr int32_t kAround = 8;
  using Texts = std::array<uint32_t, 2 * kAround + 1>;
  int32_t number = -1;  // -1: before the first one
  Texts texts{};
};

// The place behind a call: where in its message that stands.
struct CallTrace {
  MessageTrace message;
  uint32_t target = 0;     // the sum of what is called; 0 the place is behind no call
  uint16_t inFile = 0;     // it is that many-th call of this target in the file,
  uint16_t ofAll = 0;      // of so many,
  uint16_t inMessage = 0;  // and that many-th one since its message began,
  uint16_t commands = 0;   // where it is that many-th command
};

class SceneMap {
 public:
  using Label = std::pair<std::string_view, uint32_t>;  // its name and its place
  // The text from whose begin all offsets count, and where its messages begin.
  SceneMap(ByteView text, std::vector<uint32_t> messages, std::vector<Label> labels);

  int32_t messageAt(uint32_t offset) const;  // that a place lies in; -1: before the first one
  uint32_t offsetOf(int32_t message) const;  // of -1 the text's begin, behind the last one its end
  bool offersChoices(int32_t message) const;

  MessageTrace markMessage(int32_t number) const;
  CallTrace markCall(uint32_t offset) const;

  // The message in this file, or when it has gone the nearest one before it, which may be -1.
  struct Found {
    int32_t message;
    bool gone;
  };
  Found findMessage(const MessageTrace& mark) const;
  // Behind the same call; when that has gone, behind the command before it, or when its message has gone, too, at the
  // next message.
  uint32_t findCall(const CallTrace& mark) const;
  // For saves without marks: the nearest place behind a call, which in an unchanged file is the offset itself.
  uint32_t nearestCall(uint32_t offset) const;

 private:
  template <class Visit>
  void look(uint32_t from, uint32_t to, Visit visit) const;  // at all that stands there
  uint32_t endOf(uint32_t offset) const;                     // of the message that begins there
  uint32_t textSum(int32_t message) const;
  // Behind each call of the target, from a place on to another.
  std::vector<uint32_t> callsOf(uint32_t target, uint32_t from, uint32_t to) const;
  std::vector<uint32_t> commands(uint32_t from, uint32_t to) const;  // `from`, and the places behind all commands
  uint32_t targetOf(const SceneScan& call) const;

  const ByteView text_;
  const std::vector<uint32_t> messages_;
  std::vector<uint32_t> begins_;  // the same in their order in the text
  const std::vector<Label> labels_;
};

}  // namespace vn
