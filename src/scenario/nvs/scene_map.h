// What a scene file says and does, step by step, for the places that saves keep. In another version of the file an
// offset says nothing: so a save keeps the steps around a place, and it is found again where these fit best.
#pragma once

#include <array>
#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "scenario/nvs/place_fit.h"

namespace vn {

class SceneScan;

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

// What saves of one earlier version have instead; docs/save_files.md tells what it means.
struct EarlierTrace {
  static constexpr size_t kAround = 8;
  int32_t message = -1;
  std::array<uint32_t, 2 * kAround + 1> texts{};
  uint32_t part = 0, target = 0;
  uint16_t inFile = 0, ofAll = 0, inMessage = 0, commands = 0;

  Surroundings steps() const;  // the messages
};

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
  struct Found {
    uint32_t offset = 0;
    PlaceFit fit;
  };
  Found find(const Surroundings& old, uint32_t offset) const;
  int32_t mostAround(const Surroundings& old) const { return MostAround(old, steps_.sums); }
  Found find(const EarlierTrace& trace) const;  // earlier_places.cpp
  int32_t mostAround(const EarlierTrace& trace) const { return MostAround(trace.steps(), textSteps()); }

  // For saves of the first versions, which only know what the player has read: without what he read in the part of that
  // place, and with the call that leads there. `name`: the file's.
  SceneSteps readBeforeCall(SceneSteps read, uint32_t offset, std::string_view name) const;

 private:
  struct Steps {
    SceneSteps sums;
    std::vector<uint32_t> ends, next;  // where each ends, and the page that ends behind it
    std::vector<size_t> parts;         // the step that begins its part
    std::vector<uint32_t> own;         // how many of its page stand there so far
  };
  Steps readSteps(std::string_view name) const;
  uint32_t wordsOf(const SceneScan& command) const;
  uint32_t endOf(int32_t message) const;
  template <class Visit>
  void look(uint32_t from, uint32_t to, Visit visit) const;  // at all that stands there
  uint32_t textSum(int32_t message) const;
  SceneSteps textSteps() const;
  uint32_t targetOf(const SceneScan& call) const;

  const ByteView text_;
  const std::vector<uint32_t> messages_;
  const std::vector<Label> labels_;
  const Steps steps_;
};

}  // namespace vn
