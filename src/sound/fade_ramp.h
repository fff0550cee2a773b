// The time of a fade: it begins to run with the first question, and values on the way are whole numbers cut toward the
// start.
#pragma once

#include <cstdint>
#include <optional>

namespace vn {

class FadeRamp {
 public:
  explicit FadeRamp(uint32_t milliseconds) : duration_(milliseconds) {}

  uint32_t passed(uint32_t now) {
    if (!start_) start_ = now;
    return now - *start_;
  }
  bool over(uint32_t now) { return passed(now) >= duration_; }
  int value(int from, int to, uint32_t now) {
    return over(now) ? to : from + static_cast<int>((int64_t{to} - from) * passed(now) / duration_);
  }

 private:
  uint32_t duration_;
  std::optional<uint32_t> start_;
};

}  // namespace vn
