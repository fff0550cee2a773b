// Finds a place of the story again in another version of the game. The steps of all scenes stand in one row, and a save
// goes on where those that it knows fit this row best. A jump or a call leads on to its part as if that stood there: so
// it does not matter what a scene is called, or in which of them a page stands. In the same way a save knows the steps
// around its calls, and goes on there when the part is gone. The old name, the old label and the old page count for
// what they are worth, always: a place is gone only when its scene is, and what is left of its steps may be chance.
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "scenario/nvs/scene_map.h"

namespace vn {

// A place is told by how many steps of the row stand before it; 0 is none.
class Story {
 public:
  struct Scene {
    std::string name;
    const SceneMap* map;  // read only while the row is made
  };
  explicit Story(const std::vector<Scene>& scenes);

  struct Place {
    size_t at = 0;
    bool own = false;  // something of the page itself is left there, perhaps in other words
  };
  // `near`: where its old name leads today, to the old page. 0: nowhere. A call of the part that `called` lies in is
  // better than nothing.
  std::optional<Place> Find(const Surroundings& old, size_t near, size_t called = 0);
  // From the old part to that of the place `called`. Saves of the first versions know no parts: from any.
  std::optional<Place> FindCall(const Surroundings& old, size_t near, size_t called);

  size_t At(std::string_view scene, uint32_t offset) const;  // 0: the game has it no longer
  size_t AtPage(std::string_view scene, int32_t message) const;
  const std::string& sceneOf(Place place) const { return names_[row_[place.at - 1].scene]; }
  bool isCalled(size_t place) const { return !callsOf(place).empty(); }
  bool isCalled(size_t place, size_t from) const { return std::ranges::count(callsOf(place), from) > 0; }
  bool jumpsLead(size_t from, size_t to) const;  // from the one's part to the other's
  bool isInPage(size_t place) const;             // and not where one ends, or between two
  uint32_t offsetOf(Place place) const;
  SceneStep partOf(size_t place) const { return there_.steps[row_[place - 1].part]; }  // its label
  bool hasInPart(SceneStep step, size_t place) const;

 private:
  struct Step {
    SceneMap::Step step;
    uint32_t scene, part;  // the part's label in the row
  };
  struct Way {
    size_t from, to;                                              // places
    enum Kind : uint8_t { kWithin, kAway, kCall, kReturn } kind;  // a jump within its scene, or away from it
  };
  struct Row {  // read from its begin, or from its end
    SceneSteps steps;
    std::vector<Way> ways;  // by where they lead to
  };
  struct Fits {
    Surroundings old;
    std::vector<int32_t> fits;  // of all places
  };
  std::vector<int32_t> fitBefore(const Row& row, const SceneSteps& old, bool onlyRead, size_t own) const;
  const Fits& fitsOf(const Surroundings& old);
  bool isInOldScene(size_t at, size_t near) const;
  bool isOnOldPage(size_t at, size_t near) const;
  std::optional<Place> bestOf(const std::vector<size_t>& places, const std::vector<int32_t>& fits, size_t near) const;
  std::vector<size_t> partsTo(size_t place) const;
  std::vector<size_t> callsOf(size_t called) const;

  std::vector<std::string> names_;
  std::vector<Step> row_;
  Row there_, back_;
  std::vector<Fits> fits_;  // who is asked whether to load a save waits only once
};

}  // namespace vn
