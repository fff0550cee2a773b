// Where a running movie without sound is. The player owns the one and guards it.
#pragma once

#include "sound/movies/movie_control.h"

namespace vn {

class MovieClock {
 public:
  void start(MovieTime at, double rate);
  MovieTime time() const;

 private:
  MovieTime base_ = 0;  // at that moment of the fine counter
  uint64_t then_ = 0;
  double rate_ = 1;
};

}  // namespace vn
