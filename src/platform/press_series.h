// Presses that follow each other quickly at one place, or steadily through pages, or come from a held key, are meant
// for what stood there at the first of them: nobody has seen yet what has come since. ScreenInput has the series of the
// game's screens, the window that of its menu and dialogs, through which nobody clicks as steadily as through pages.
#pragma once

#include <cstdint>

#include "platform/placement.h"

namespace vn {

class PressSeries {
 public:
  // Whether a press is the first of its series. It may have come a little before the last one was noted. Who has gone
  // to something has seen it, and so has who keeps his pace while it stands there.
  bool begins(uint32_t at, Point pointer) const {
    constexpr uint32_t kToSee = 500, kPace = 100;  // milliseconds
    const bool steadily = turnsPages_ && at - next_ + kPace < 2 * kPace && within(kToSee, at, didAt_);
    return !isQuick(at, pointer) && !(steadily && isThere(pointer));
  }
  // Who presses on and on sees in the end that nothing happens.
  bool isQuick(uint32_t at, Point pointer) const {
    constexpr uint32_t kQuickly = 250, kThroughPages = 333, kInTheEnd = 2500;
    const uint32_t pause = turnsPages_ ? kThroughPages : kQuickly;
    return (within(pause, at, last_) || within(pause, at, didAt_)) && within(kInTheEnd, at, didAt_) && isThere(pointer);
  }

  // What stands there now the player knows, or it comes unasked: then a press may be on its way that was meant for what
  // stood there before.
  void begin(uint32_t at, Point pointer) {
    turnsPages_ = false;
    didAt_ = at;
    place_ = pointer;
  }
  void goOn(uint32_t at, Point pointer) {  // with each press
    next_ = isThere(pointer) ? at + (at - last_) : at;
    last_ = at;
    place_ = pointer;
  }
  void end() { place_ = kNowhere; }  // he has pressed another key, and knows where he is

  void turnPage(uint32_t at) {
    turnsPages_ = true;
    didAt_ = at;
  }
  bool turnsPages() const { return turnsPages_; }

 private:
  static constexpr Point kNowhere{-9999, -9999};
  static bool within(uint32_t time, uint32_t at, uint32_t since) {
    constexpr uint32_t kBefore = 60'000;
    return at - since + kBefore < time + kBefore;
  }
  bool isThere(Point pointer) const { return isSamePlace(pointer, place_); }

  Point place_ = kNowhere;
  uint32_t last_ = 0, next_ = 0;  // the last press, and when another one comes if he keeps his pace
  bool turnsPages_ = false;       // one of these presses has
  uint32_t didAt_ = 0;            // when anything has last come of them, or by itself
};

}  // namespace vn
