// One press ends one waiting script: what that one was told of is gone for the next one that begins in the same frame.
// Who has called it may still ask which key it was, and so may all where scripts only let single frames pass.
// Whoever steps scripts that call each other has one of these, with their depth.
#pragma once

#include <algorithm>
#include <utility>

#include "objects/windows/screen_input.h"

namespace vn {

class PressOwner {
 public:
  explicit PressOwner(ScreenInput& input) : input_(input) {}
  void PassFrame(int depth) {
    waited_ = std::exchange(passed_, depth);
    isTaken_ = false;
  }
  void End(int depth) {
    isTaken_ |= depth <= waited_ && input_.HasTold();
    passed_ = std::min(passed_, depth - 1);
    waited_ = std::min(waited_, depth - 1);
  }
  void BeginNext() {
    if (isTaken_) input_.Spend();
  }

 private:
  ScreenInput& input_;
  int passed_ = -1, waited_ = -1;  // up to this depth they have let a frame pass, and one before it
  bool isTaken_ = false;
};

}  // namespace vn
