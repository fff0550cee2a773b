// What a scene file says and does, step by step, for the places that saves keep. In another version of the file an
// offset says nothing: so a save keeps the steps around a place, and it is found again where these fit best (story.h).
#pragma once

#include <array>
#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes.h"

namespace vn {

class SceneScan;

// What is said or done there: its kind in the lowest byte, above it the sum of the rest.
using SceneStep = uint32_t;
using SceneSteps = std::vector<SceneStep>;
enum StepKind : uint8_t { kCodeStep = 0xFD, kLabelStep = 0xFE, kTextStep = 0xFF };  // others are a command's number
constexpr SceneStep makeStep(uint8_t kind, uint32_t sum) { return sum << 8 | kind; }

// What a save knows of a place. The last `own` steps before it are those that it belonged to.
struct Surroundings {
  SceneSteps before, behind;
  size_t own = 0;
  bool onlyRead = false;  // texts that the player has read before, in whatever scenes

  bool operator==(const Surroundings&) const = default;
};

// The steps around a place, within its part of the file: a part begins with the file, or with a label behind a jump or
// a return. Those that are not there are 0.
struct PlaceTrace {
  static constexpr size_t kAround = 48;
  std::array<SceneStep, kAround> before{};  // the part's label, and the last ones before the place
  std::array<SceneStep, kAround> behind{};
  uint32_t own = 0;  // how many of those before it belong to its page, or stand between it and the last one

  Surroundings steps() const;
};

SceneSteps StepsOfText(std::string_view text);  // its sentences

constexpr size_t kEarlierTrace = 88;  // bytes that one earlier version had instead

class SceneMap {
 public:
  using Label = std::pair<std::string_view, uint32_t>;  // its name and its place
  // The file's name, the text from whose begin all offsets count, and where its messages begin. Made before any of its
  // code runs, which changes itself.
  SceneMap(std::string_view name, ByteView text, std::vector<uint32_t> messages, std::vector<Label> labels);

  int32_t messageAt(uint32_t offset) const;  // that a place lies in; -1: before the first one
  uint32_t offsetOf(int32_t message) const;  // of -1 the text's begin, behind the last one its end
  bool offersChoices(int32_t message) const;

  PlaceTrace mark(uint32_t offset) const;

  struct Step {
    SceneStep sum;
    uint32_t end, next;  // where it ends, and the page that ends behind it
    uint32_t part;       // the step that begins its part
    uint32_t own;        // how many of its page stand there so far
    int32_t message;     // that it belongs to, -1 none
  };
  const std::vector<Step>& steps() const { return steps_; }
  struct Way {      // a jump, also one that is not always taken, or a call, which returns
    size_t behind;  // so many steps
    bool returns;
    std::string_view file, label;
    uint32_t offset;  // without a label
  };
  const std::vector<Way>& ways() const { return ways_; }
  size_t stepAt(const Way& way) const;  // to which it leads in this file

 private:
  void readSteps(std::string_view name);
  uint32_t wordsOf(const SceneScan& command) const;
  size_t stepsBefore(uint32_t offset) const;

  const ByteView text_;
  const std::vector<uint32_t> messages_;
  const std::vector<Label> labels_;
  std::vector<Step> steps_;
  std::vector<Way> ways_;
};

}  // namespace vn
