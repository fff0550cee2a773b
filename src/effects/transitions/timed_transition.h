// A transition that takes a given time, which begins with its first frame. Nearly all are; what differs is the end up
// to which each counts its progress.
#pragma once

#include <algorithm>

#include "objects/compositor/screen_transition.h"

namespace vn {

class TimedTransition : public ScreenTransition {
 public:
  TimedTransition(std::string_view name, TransitionKind kind) : name_(name), kind_(kind) {}
  uint8_t GetKind() const override { return kind_; }
  std::string_view GetName() const override { return name_; }

  uint32_t Update(uint32_t now) override {
    if (!started_) start_ = now;
    started_ = true;
    elapsed_ = std::min(now - start_, duration_);
    return 0;
  }
  int32_t IsFinished() const override { return elapsed_ == duration_ ? -1 : 0; }

 protected:
  // What Init answers: 0; 1: no screen, or no duration; 2: a screen of another depth than 32 bits.
  int begin(const StageCanvas* screen, uint32_t duration);

  uint32_t duration() const { return duration_; }  // in ms
  uint32_t elapsed() const { return elapsed_; }    // up to the duration
  // Evenly from 0 to `end`.
  int32_t progress(int32_t end) const { return static_cast<int32_t>(int64_t{end} * elapsed_ / duration_); }

 private:
  const std::string_view name_;
  const TransitionKind kind_;
  uint32_t start_ = 0, elapsed_ = 0, duration_ = 1;
  bool started_ = false;
};

}  // namespace vn
