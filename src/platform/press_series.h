// Presses that follow each other quickly at one place, or come from a held key, are meant for what stood there at the
// first of them: nobody has seen yet what has come since. ScreenInput has the series of the game's screens, the window
// that of its menu and dialogs.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <optional>

#include "base/rect.h"

namespace vn {

class PressSeries {
 public:
  // Whether a press is the first of its series. It may have come a little before the last one was noted. Who has gone
  // to something has seen it, and who presses on and on sees in the end that nothing happens.
  bool begins(uint32_t at, Point pointer) const {
    constexpr uint32_t kQuickly = 250, kThroughPages = 350, kInTheEnd = 2500, kBefore = 60'000;  // milliseconds
    constexpr int32_t kPlace = 32;                                                               // pixels
    const auto passed = [at](uint32_t since) { return at - since + kBefore; };
    return !last_ || passed(*last_) >= kBefore + (turnsPages_ ? kThroughPages : kQuickly) ||
           passed(didAt_) >= kBefore + kInTheEnd || std::abs(pointer.x - place_.x) > kPlace ||
           std::abs(pointer.y - place_.y) > kPlace;
  }
  void begin(uint32_t at) {
    turnsPages_ = false;
    didAt_ = at;
  }
  void goOn(uint32_t at, Point pointer) {  // with each press
    last_ = at;
    place_ = pointer;
  }
  void end() { last_.reset(); }  // he has pressed another key, and knows where he is

  void turnPage(uint32_t at) {
    turnsPages_ = true;
    didAt_ = at;
  }
  bool turnsPages() const { return turnsPages_; }

  // Something comes unasked: a press may be on its way that was meant for what stands there.
  void meet(uint32_t at, Point pointer) {
    if (begins(at, pointer)) turnsPages_ = false;
    didAt_ = at;
    goOn(at, pointer);
  }

 private:
  std::optional<uint32_t> last_;
  Point place_;
  bool turnsPages_ = false;  // one of these presses has
  uint32_t didAt_ = 0;       // when anything has last come of them
};

}  // namespace vn
