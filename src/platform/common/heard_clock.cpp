#include "platform/common/heard_clock.h"

#include <algorithm>
#include <cstdlib>

#include "platform/common/sample_player.h"
#include "platform/threads.h"

namespace vn {

namespace {

constexpr int64_t kTicksPerFrame = kTicksPerSecond / kMixerRate;
constexpr int64_t kMemory = kTicksPerSecond;        // what was told counts for so long
constexpr int64_t kLargest = kTicksPerSecond / 10;  // of the differences that go away slowly; others are leaps

int64_t ticks() { return static_cast<int64_t>(counter()); }

}  // namespace

void HeardClock::start(int64_t frame) {
  started_ = followed_ = ticks();
  zero_ = started_ - frame * kTicksPerFrame;
}

int64_t HeardClock::now() const { return (ticks() - zero_) / kTicksPerFrame; }

void HeardClock::follow(int64_t frame) {
  const int64_t now = ticks(), ahead = now - zero_ - frame * kTicksPerFrame;
  if (std::abs(ahead) > kLargest) return start(frame);
  const int64_t passed = std::min(now - followed_, kMemory), known = std::min(now - started_, kMemory);
  if (known > 0) zero_ += ahead * passed / known;
  followed_ = now;
}

}  // namespace vn
