// Whoever answers must have seen the question: a press that belongs to what stood there before is no answer. Choices,
// questions, dialogs and the buttons behind a page ask this. ScreenInput knows how it stands.
#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/threads.h"

namespace vn {

class AnswerPause {
 public:
  void BeginPage() { begin(500); }         // the player has turned to what comes now
  void BeginBehindPress() { begin(180); }  // that did nothing: he goes on and on
  void End() { length_ = 0; }              // he knows where he is
  bool holds() const { return left() > 0; }

 private:
  uint32_t left() const {
    const uint32_t passed = now() - since_;
    return passed < length_ ? length_ - passed : 0;
  }
  void begin(uint32_t atLeast) {
    length_ = std::max(left(), atLeast);
    since_ = now();
  }

  uint32_t since_ = 0, length_ = 0;  // milliseconds
};

}  // namespace vn
