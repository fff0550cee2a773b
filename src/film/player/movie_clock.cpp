/*
 * Works out the place from the ticks since start, scaled by the rate.
 */
#include "film/player/movie_clock.h"

#include <algorithm>

#include "platform/threads.h"

namespace vn {

void MovieClock::start(MovieTime at, double rate) {
  base_ = at;
  then_ = counter();
  rate_ = rate;
}

MovieTime MovieClock::time() const {
  // Keeps the cast within int64_t, however long the movie runs.
  constexpr double kFarthest = 1e17;
  const double passed = static_cast<double>(counter() - then_) * rate_ * kMovieSecond / kTicksPerSecond;
  return base_ + static_cast<MovieTime>(std::min(passed, kFarthest));
}

}  // namespace vn
