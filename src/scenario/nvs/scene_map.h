// The messages and calls of a scene file, for the places that saves keep. In another version of the file an offset says
// nothing, and pages that were put in or taken out have moved the numbers of the others: so saves tell what stands
// around a place, and it is found again by that.
#pragma once

#include <array>
#include <functional>
#include <optional>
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
  uint32_t part = 0;  // the sum of the label that begins the part of the file which holds it; 0 the file's begin
};

// A place, by the message that it lies in and the command that stands before it.
struct PlaceTrace {
  MessageTrace message;
  uint32_t target = 0;     // the sum of what the command calls; 0 it is no call. Else it is
  uint16_t inFile = 0;     // that many-th call of this target in the file,
  uint16_t ofAll = 0;      // of so many,
  uint16_t inMessage = 0;  // and that many-th one since the message began
  uint16_t commands = 0;   // since the message began; the last one is it
};

// What stands around a place, command by command: in saves of today, behind the traces.
struct PlaceNeighbours {
  static constexpr size_t kAround = 8;
  std::array<uint32_t, kAround> before{}, behind{};  // sums, 0 none; the last one before it is the trace's command
  bool known() const { return before.back() != 0; }
};

// A way to another place: a call, a jump or a branch.
struct SceneWay {
  bool call = false;
  std::string_view file, label;  // empty: the same file; `offset` counts
  uint32_t offset = 0;
  uint32_t behind = 0;  // the place behind the command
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
  PlaceTrace markPlace(uint32_t offset) const;
  PlaceNeighbours markNeighbours(uint32_t offset) const;

  // The message in this file, or when it has gone the nearest one before it, which may be -1.
  struct Found {
    int32_t message;
    bool gone;
    bool sameWords = false;
  };
  Found findMessage(const MessageTrace& mark) const;
  // Whether the message has come here from another file: its words, and a text from around it or its part's label.
  bool holds(const MessageTrace& mark) const;
  // For saves without marks: the message with these words that is the nearest to the number, else the number.
  int32_t findWords(int32_t number, std::string_view words) const;
  // This message if the part holds it, else the part's first one; -1 it has none, or is gone. The text before a part
  // ends with a jump or a return: what stands there belongs to another way through the story.
  int32_t nearestIn(uint32_t part, int32_t message) const;
  // Behind the same command. A call that has gone leads behind the command before it, and when its message has gone,
  // too, to the next one. `leads` says of a call with another target whether it comes to where the old one did.
  enum class Leading : uint8_t { kNo, kMaybe, kYes };
  using Leads = std::function<Leading(const SceneWay&)>;
  uint32_t findPlace(const PlaceTrace& trace, const PlaceNeighbours& neighbours, const Leads& leads) const;
  // For saves without marks: the nearest place behind a call, which in an unchanged file is the offset itself.
  uint32_t nearestCall(uint32_t offset) const;

  // --- The ways through the story.
  std::vector<SceneWay> ways(uint32_t from, uint32_t to) const;
  std::optional<uint32_t> placeOf(const SceneWay& way) const;  // that leads into this file
  uint32_t endOfPart(uint32_t offset) const;

 private:
  template <class Visit>
  void look(uint32_t from, uint32_t to, Visit visit) const;  // at all that stands there
  uint32_t endOf(uint32_t offset) const;                     // of the message that begins there
  uint32_t textSum(int32_t message) const;
  std::vector<Label> findParts() const;
  // Behind each call of the target, from a place on to another.
  std::vector<uint32_t> callsOf(uint32_t target, uint32_t from, uint32_t to) const;
  std::vector<uint32_t> commands(uint32_t from, uint32_t to) const;  // `from`, and the places behind all commands
  struct Step {
    uint32_t behind, sum;  // of a call the same, whatever it calls
    uint32_t next;         // where the story goes on when what followed is gone: never within a page's text
    uint32_t target = 0;
    std::optional<SceneWay> call;
  };
  std::vector<Step> steps(uint32_t from,
                          uint32_t to) const;  // what the player sees and what is done, in the order of the text
  std::optional<uint32_t> findAmong(const PlaceNeighbours& neighbours, uint32_t from, uint32_t to, uint32_t target,
                                    const Leads& leads) const;
  uint32_t targetOf(const SceneScan& call) const;

  const ByteView text_;
  const std::vector<uint32_t> messages_;
  std::vector<uint32_t> begins_;  // the same in their order in the text
  const std::vector<Label> labels_;
  const std::vector<Label> parts_;  // in their order in the text
};

}  // namespace vn
