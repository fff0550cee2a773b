// One step of an animation in groups: which picture, for how long, and where. Animation files store them so.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace vn {

struct AnimationFrame {
  int32_t image = -1;  // a number among the pictures; negative: none, but the group's end
  int32_t time = -1;   // milliseconds
  int16_t x = 0, y = 0;
  uint32_t extra = 0;  // where the frame's own data begin, in files that have some
};
static_assert(sizeof(AnimationFrame) == 16);

// Where each group begins; empty when there are fewer ends than groups.
template <class Frame, class Ends>
std::vector<uint32_t> groupStarts(const std::vector<Frame>& frames, uint32_t groups, Ends ends) {
  std::vector<uint32_t> starts;
  uint32_t start = 0;
  for (uint32_t i = 0; i < frames.size() && starts.size() < groups; ++i) {
    if (!std::invoke(ends, frames[i])) continue;
    starts.push_back(start);
    start = i + 1;
  }
  if (starts.size() < groups) starts.clear();
  return starts;
}

}  // namespace vn
