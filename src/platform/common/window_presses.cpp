#include "platform/common/window_presses.h"

namespace vn {

void WindowPresses::change() {
  changed_ = true;
  newDialog_.reset();
}

// A press may be on its way that was meant for what stood there, or for the cross in the desktop's frame. That the
// pointer lies on a button may be the dialog's own doing. But who has just pressed another key has asked for it.
void WindowPresses::showDialog(uint32_t at, Point pointer) {
  changed_ = true;
  newDialog_ = at;
  if (!otherKeys_.isQuick(at, {})) presses_.meet(at, pointer);
}

bool WindowPresses::isMeant(uint32_t at, Point pointer, bool held) {
  constexpr uint32_t kLongestStep = 60'000;                         // milliseconds
  if (newDialog_ && *newDialog_ - at < kLongestStep) return false;  // while the program was busy
  if (!held && !presses_.isQuick(at, pointer)) {
    presses_.begin(at);
    changed_ = false;
  }
  // Who presses on and on answers no new dialog, but gets through to what he knows.
  if (!changed_ || newDialog_) presses_.goOn(at, pointer);
  return !changed_;
}

void WindowPresses::pressOtherKey(uint32_t at) {
  otherKeys_.meet(at, {});
  presses_.end();
}

}  // namespace vn
