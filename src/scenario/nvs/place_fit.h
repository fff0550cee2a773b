// Finds a place in a sequence of steps that has changed since: where the steps before and behind it still fit best.
#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace vn {

// What is said or done there: its kind in the lowest byte, above it the sum of the rest.
using SceneStep = uint32_t;
using SceneSteps = std::vector<SceneStep>;
enum StepKind : uint8_t { kCodeStep = 0xFD, kLabelStep = 0xFE, kTextStep = 0xFF };  // others are a command's number
constexpr SceneStep makeStep(uint8_t kind, uint32_t sum) { return sum << 8 | kind; }

// What stood around a place. The last `own` steps before it are those that it belonged to.
struct Surroundings {
  SceneSteps before, behind;
  size_t own = 0;
  bool onlyRead = false;  // what the player has read before, in whatever scenes; nothing is known of what followed

  bool operator==(const Surroundings&) const = default;
};

struct PlaceFit {
  size_t behind = 0;   // so many of the steps
  bool own = false;    // one of those that the place belonged to is left, perhaps in other words
  bool cut = false;    // neither that is, nor anything of what followed
  bool known = false;  // the last one is, or else what stood on both sides, and enough of the others
  bool whole = false;  // nothing has changed around it
  int32_t around = 0;  // how much of it is there, by its weight, less what has changed

  std::pair<bool, int32_t> worth() const { return {known, around}; }  // the place is where this is most
};
// Where it fits equally well, the place nearest to `offset` wins; `offsets` tell where each step ends.
PlaceFit FitPlace(const Surroundings& old, const SceneSteps& now, const std::vector<uint32_t>& offsets,
                  uint32_t offset);
int32_t MostAround(const Surroundings& old, const SceneSteps& now);  // that a place there can have; told much faster

}  // namespace vn
