// Finds a place of the story again in another version of the game. The steps of all scenes stand in one row, and a save
// goes on where those that it knows fit this row best. A jump or a call leads on to its part as if that stood there: so
// it does not matter what a scene is called, or in which of them a page stands.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "scenario/nvs/scene_map.h"

namespace vn {

class Story {
 public:
  struct Scene {
    std::string name;
    const SceneMap* map;  // read only while the row is made
  };
  explicit Story(const std::vector<Scene>& scenes);

  struct Place {
    size_t at = 0;     // behind so many steps of the row
    bool own = false;  // something of the page itself is left there, perhaps in other words
  };
  // `near` is where the old name and offset lead, or 0: of places that fit equally well the nearest one wins. None:
  // nearly nothing of the steps is left. With `called` only behind calls of the part which that place lies in.
  std::optional<Place> Find(const Surroundings& old, size_t near, size_t called = 0);

  size_t At(std::string_view scene, uint32_t offset) const;  // 0: the game has it no longer
  const std::string& sceneOf(Place place) const { return names_[row_[place.at - 1].scene]; }
  bool isCalled(size_t place) const { return !callsOf(place).empty(); }
  bool isCalled(size_t place, size_t from) const { return std::ranges::count(callsOf(place), from) > 0; }
  uint32_t offsetOf(Place place) const;
  SceneStep partOf(size_t place) const { return there_.steps[row_[place - 1].part]; }  // its label
  bool hasInPart(SceneStep step, size_t place) const;

 private:
  struct Step {
    SceneMap::Step step;
    uint32_t scene, part;  // the part's label in the row
  };
  struct Way {
    size_t from, to;                                              // behind so many steps
    enum Kind : uint8_t { kWithin, kAway, kCall, kReturn } kind;  // a jump within its scene, or away from it
  };
  struct Row {  // read from its begin, or from its end
    SceneSteps steps;
    std::vector<Way> ways;  // by where they lead to
  };
  struct Found {
    Surroundings old;
    size_t near, called;
    std::optional<Place> place;
  };
  std::vector<int32_t> fitBefore(const Row& row, const SceneSteps& old, const Surroundings& all, bool close,
                                 bool follow) const;
  std::vector<size_t> callsOf(size_t called) const;
  std::optional<Place> look(const Surroundings& old, size_t near, size_t called) const;

  std::vector<std::string> names_;
  std::vector<Step> row_;
  Row there_, back_;
  std::vector<Found> found_;  // who is asked whether to load a save waits only once
};

}  // namespace vn
