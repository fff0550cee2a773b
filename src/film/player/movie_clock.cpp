#include "film/player/movie_clock.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/threads.h"

namespace vn {

namespace {

constexpr uint64_t kBeginning = kTicksPerSecond / 5;    // in which the sound's delay shows
constexpr double kPatience = kTicksPerSecond;           // for a difference to go away
constexpr MovieTime kLargest = 50 * kMovieMillisecond;  // of the differences that do; others are leaps

}  // namespace

void MovieClock::start(MovieTime at, double rate) {
  base_ = at;
  then_ = started_ = followed_ = counter();
  rate_ = rate;
}

MovieTime MovieClock::time() const {
  constexpr double kFarthest = 1e17;
  const double passed = static_cast<double>(counter() - then_) * rate_ * kMovieSecond / kTicksPerSecond;
  return base_ + static_cast<MovieTime>(std::min(passed, kFarthest));
}

MovieTime MovieClock::follow(MovieTime heard) {
  const uint64_t now = counter(), passed = now - std::exchange(followed_, now);
  const MovieTime even = time(), difference = heard - even;
  if (now - started_ < kBeginning || std::abs(difference) > kLargest) {
    base_ = heard;
    then_ = now;
    return heard;
  }
  const auto step =
      static_cast<MovieTime>(static_cast<double>(difference) * std::min(1.0, static_cast<double>(passed) / kPatience));
  base_ += step;
  return even + step;
}

}  // namespace vn
