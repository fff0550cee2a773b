/*
 * Moves the pointer to a target over a span of time, as a task whose Update returns true when it
 * is done. Finish puts the pointer on the target at once, if the mode allows.
 */
#include "framework/cursor_mover.h"

#include <algorithm>

#include "base/easing.h"

namespace vn {

int CursorMover::Start(TaskList& tasks, GamePointer& pointer, Point target, uint32_t milliseconds, double easing,
                       Mode mode, TimedTask** started) {
  if (!pointer.active()) {
    if (mode == kFinishAlways) pointer.SetMousePosition(target.x, target.y);
    return -1;
  }
  tasks.CancelTag(kTag);
  std::unique_ptr<TimedTask> mover(new CursorMover(pointer, target, milliseconds, easing, mode));
  if (started) *started = mover.get();
  return tasks.Add(std::move(mover));
}

bool CursorMover::Update(uint32_t now) {
  // Time counts from the first Update, not from Start.
  if (!std::exchange(running_, true)) start_ = now;
  if (!pointer_.active() && mode_ != kFinishAlways) return true;
  // No duration means the whole way at once, and no division by zero.
  double part = duration_ ? std::min(1.0, (now - start_) / static_cast<double>(duration_)) : 1;
  const bool done = part == 1;
  part = eased(part, easing_);
  const auto between = [&](int32_t from, int32_t to) {
    // The difference of two int32_t values may not fit into one, so it is taken in 64 bits.
    return clampTo32(from + static_cast<int64_t>((int64_t{to} - from) * part));
  };
  pointer_.SetMousePosition(between(from_.x, target_.x), between(from_.y, target_.y));
  return done;
}

void CursorMover::Finish() {
  if (mode_ == kFinishAlways || (mode_ == kFinishWhileActive && pointer_.active())) {
    pointer_.SetMousePosition(target_.x, target_.y);
  }
}

}  // namespace vn
