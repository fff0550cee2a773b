// Which frame of the sound is heard now. It goes evenly, by the time, and follows what the output tells, which wavers
// by tens of milliseconds: pictures that went by that alone would stutter. The mixer owns the one and guards it.
#pragma once

#include <cstdint>

namespace vn {

class HeardClock {
 public:
  HeardClock() { start(0); }
  void start(int64_t frame);   // heard now; what is told next counts in full
  void follow(int64_t frame);  // the output tells that this one is
  int64_t now() const;

 private:
  int64_t zero_ = 0;  // the fine counter's value at frame 0
  int64_t started_ = 0, followed_ = 0;
};

}  // namespace vn
