// A transition whose progress grows evenly from 0 to 255 over its duration. The first frame begins the time.
#pragma once

#include <algorithm>

#include "objects/compositor/screen_transition.h"

namespace vn {

class TimedTransition : public ScreenTransition {
 public:
  uint32_t Update(uint32_t now) override {
    if (!started_) start_ = now;
    started_ = true;
    progress_ = static_cast<uint8_t>(std::min<uint64_t>(uint64_t{255} * (now - start_) / duration_, 255));
    return 0;
  }
  int32_t IsFinished() const override { return progress_ == 255 ? -1 : 0; }

 protected:
  uint8_t progress() const { return progress_; }
  void begin(uint32_t duration) {  // not 0
    duration_ = duration;
    progress_ = 0;
    started_ = false;
  }

 private:
  uint32_t start_ = 0, duration_ = 1;
  uint8_t progress_ = 0;
  bool started_ = false;
};

}  // namespace vn
