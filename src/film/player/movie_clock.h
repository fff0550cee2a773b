// Where a running movie is. It goes evenly, by the time, and follows what is heard: sound devices tell in jumps how far
// they are, and pictures that went by that alone would stutter. The player owns the one and guards it.
#pragma once

#include "sound/movies/movie_control.h"

namespace vn {

class MovieClock {
 public:
  void start(MovieTime at, double rate);
  MovieTime time() const;             // without sound
  MovieTime follow(MovieTime heard);  // with it

 private:
  MovieTime base_ = 0;  // at that moment of the fine counter
  uint64_t then_ = 0;
  uint64_t started_ = 0, followed_ = 0;
  double rate_ = 1;
};

}  // namespace vn
