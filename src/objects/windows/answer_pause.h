// Whoever answers must have seen the question: a press that belongs to what stood there before is no answer. Choices
// and questions of the game ask this. ScreenInput owns the one.
#pragma once

#include <algorithm>
#include <cstdint>

#include "platform/threads.h"

namespace vn {

class AnswerPause {
 public:
  void BeginPage() { any_.begin(500); }         // the player has turned to what comes now
  void BeginQuestion() { clicks_.begin(250); }  // one has opened; a double click may have done so
  void BeginBehindPress() { any_.begin(180); }  // that did nothing: he goes on and on
  void End() { any_ = clicks_ = {}; }           // he knows where he is
  bool holds(bool click) const { return any_.holds() || (click && clicks_.holds()); }

 private:
  struct Pause {
    uint32_t since = 0, length = 0;  // milliseconds
    bool holds() const { return now() - since < length; }
    void begin(uint32_t atLeast) {
      const uint32_t left = holds() ? length - (now() - since) : 0;
      *this = {now(), std::max(left, atLeast)};
    }
  };
  Pause any_, clicks_;
};

}  // namespace vn
