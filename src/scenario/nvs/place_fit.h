// Finds a place in a sequence of steps that has changed since: where the steps before and behind it still fit best.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vn {

// What is said or done there: its kind in the lowest byte, above it the sum of the rest.
using SceneStep = uint32_t;
using SceneSteps = std::vector<SceneStep>;
enum StepKind : uint8_t { kCodeStep = 0xFD, kLabelStep = 0xFE, kTextStep = 0xFF };  // others are a command's number
constexpr SceneStep makeStep(uint8_t kind, uint32_t sum) { return sum << 8 | kind; }

struct PlaceFit {
  size_t behind = 0;   // so many of the steps
  bool own = false;    // one of those that the place belonged to is left, perhaps in other words
  int32_t around = 0;  // how much of what stood around is, in percent
};
// `own`: the last ones before the place are those that it belonged to. Where it fits equally well, the place nearest to
// `offset` wins; `offsets` tell where each step ends.
PlaceFit FitPlace(const SceneSteps& before, const SceneSteps& behind, size_t own, const SceneSteps& now,
                  const std::vector<uint32_t>& offsets, uint32_t offset);

}  // namespace vn
