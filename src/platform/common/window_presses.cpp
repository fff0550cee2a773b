#include "platform/common/window_presses.h"

namespace vn {

void WindowPresses::change() {
  changed_ = true;
  newDialog_.reset();
}

// A press may be on its way that was meant for what stood there, or for the cross in the desktop's frame. But who has
// just pressed another key has asked for it.
void WindowPresses::showDialog(uint32_t at, Point pointer, bool led) {
  changed_ = true;
  newDialog_ = at;
  led_.reset();
  if (otherKeys_.isQuick(at, {})) return;
  presses_.begin(at, pointer);
  if (led) led_.emplace(at, pointer);
}

bool WindowPresses::isMeant(Press press, uint32_t at, Point pointer) {
  constexpr uint32_t kLongestStep = 60'000;                         // milliseconds
  constexpr uint32_t kDoubleClick = 500;                            // the longest one of any desktop
  if (newDialog_ && *newDialog_ - at < kLongestStep) return false;  // while the program was busy
  const bool second = press == kClick && led_ && at - led_->first < kDoubleClick && isSamePlace(pointer, led_->second);
  if (press != kHeldKey && !second && !presses_.isQuick(at, pointer)) {
    presses_.begin(at, pointer);
    changed_ = false;
  }
  // Who presses on and on answers no new dialog, but gets through to what he knows.
  if (!changed_ || newDialog_) presses_.goOn(at, pointer);
  return !changed_;
}

void WindowPresses::pressOtherKey(uint32_t at) {
  otherKeys_.begin(at, {});
  presses_.end();
}

}  // namespace vn
