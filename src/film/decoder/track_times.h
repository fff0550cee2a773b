// The times of one track as they are played. Files may leave them out, begin anew in the middle or claim that a piece
// comes hours later; here they go on from piece to piece, and only as far apart as a movie can mean.
#pragma once

#include <optional>

#include "sound/movies/movie_control.h"

namespace vn {

class TrackTimes {
 public:
  // `length` of the movie, 0 when unknown. `jumps`: the container's times often do. `longestStill`: so long may one
  // picture stand.
  TrackTimes(MovieTime length, bool jumps, MovieTime longestStill)
      : length_(length), jumps_(jumps), longestStill_(longestStill) {}

  // After a seek the first piece may come from before the place.
  void restart(MovieTime at) {
    last_ = next_ = at;
    shift_ = 0;
    first_ = true;
  }
  // When the next piece begins. A rough stamp only tells of gaps.
  MovieTime place(std::optional<MovieTime> stamp, MovieTime duration, bool rough = false);

 private:
  bool plausible(MovieTime time) const;

  const MovieTime length_;
  const bool jumps_;
  const MovieTime longestStill_;
  MovieTime last_ = 0, next_ = 0, shift_ = 0;  // when the last piece began, and when it should end
  bool first_ = true;
};

}  // namespace vn
