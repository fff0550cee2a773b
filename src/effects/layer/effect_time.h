// The clocks of effects: once from the beginning to the end, or round after round. Both begin with the first question.
#pragma once

#include <cstdint>
#include <optional>

#include "base/easing.h"

namespace vn {

class EasedTime {
 public:
  EasedTime() = default;
  EasedTime(uint32_t duration, double acceleration) : duration_(duration), acceleration_(acceleration) {}

  uint32_t duration() const { return duration_; }
  uint32_t passed(uint32_t now) {
    if (!start_) start_ = now;
    return now - *start_;
  }
  // The part of the way from 0 to 1, which is also the answer when the time is over.
  double part(uint32_t now) {
    const uint32_t time = passed(now);
    return time >= duration_ ? 1 : eased(static_cast<double>(time) / duration_, acceleration_);
  }
  bool over(uint32_t now) { return passed(now) >= duration_; }

 private:
  uint32_t duration_ = 0;
  double acceleration_ = 0;  // as eased() has it
  std::optional<uint32_t> start_;
};

class LoopTime {
 public:
  LoopTime() = default;
  // Without a number of rounds: until it is told to end.
  LoopTime(uint32_t period, int32_t rounds) : period_(period ? period : 1), rounds_(rounds) {}

  uint32_t period() const { return period_; }
  void End() { ending_ = true; }  // after the present round
  // The time within the round; nothing when the last one is over.
  std::optional<uint32_t> at(uint32_t now) {
    if (!start_) start_ = now;
    const uint32_t passed = now - *start_, rounds = passed / period_;
    if (rounds == 0) return passed;
    if (ending_ || (rounds_ > 0 && rounds >= static_cast<uint32_t>(rounds_))) return {};
    if (rounds_ > 0) rounds_ -= static_cast<int32_t>(rounds);
    *start_ += rounds * period_;
    return passed % period_;
  }

 private:
  uint32_t period_ = 1;
  int32_t rounds_ = 0;
  bool ending_ = false;
  std::optional<uint32_t> start_;
};

// How a picture that joins itself moves: 0 left, 1 right, 2 up, 3 down.
struct ScrollDirection {
  uint8_t value = 0;

  bool vertical() const { return value >= 2; }
  // The place of the picture that stands at the window's beginning after this part of a round.
  int32_t offset(int32_t length, uint32_t time, uint32_t period) const {
    const auto way = static_cast<int32_t>(uint64_t{time} * static_cast<uint32_t>(length) / period);
    return way == 0 || value % 2 == 0 ? way : length - way;
  }
};

}  // namespace vn
