/*
 * Puts pieces one after another: place turns a stamp into a movie time, asks plausible about it
 * and remembers where the next piece should begin.
 */
#include "film/decoder/track_times.h"

#include <cstdlib>

namespace vn {

namespace {

constexpr MovieTime kLongestStepBack = kMovieSecond / 5, kLongestGap = 10 * kMovieSecond;

}  // namespace

bool TrackTimes::plausible(MovieTime time) const {
  const MovieTime gap = time - next_;
  // Some pieces claim to last longer than until the next one.
  if (gap < -kLongestStepBack && time <= last_) return first_ && time > -kLongestGap;
  return gap < kLongestGap || (!jumps_ && gap < longestStill_ && time <= length_);
}

MovieTime TrackTimes::place(std::optional<MovieTime> stamp, MovieTime duration, bool rough) {
  MovieTime time = stamp ? *stamp + shift_ : next_;
  if (rough && !first_ && std::abs(time - next_) <= 2 * duration) time = next_;
  if (!plausible(time)) {
    // Later stamps keep the correction: with 40 s expected and a stamp of 0, shift_ grows by 40 s,
    // and a stamp of 1 s becomes 41 s.
    shift_ += next_ - time;
    time = next_;
  }
  first_ = false;
  last_ = time;
  next_ = time + duration;
  return time;
}

}  // namespace vn
