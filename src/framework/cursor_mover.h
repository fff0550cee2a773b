// Moves the player's pointer smoothly to a point of the game screen. Scripts start one on the list that is ticked once
// a frame; a new one ends the one before.
#pragma once

#include "base/rect.h"
#include "framework/game_pointer.h"
#include "framework/task_list.h"

namespace vn {

class CursorMover : public TimedTask {
 public:
  static constexpr int32_t kTag = 20000;
  // What a move that cannot come to its end does to the pointer.
  enum Mode : uint8_t {
    kLeaveIt = 0,
    kFinishWhileActive = 1,  // it jumps to the target when the player is in this program
    kFinishAlways = 2
  };

  // Above 0 the move begins slowly, below 0 it ends so, with that power. 0 and the task is on its way; -1 when the
  // player is in another program, and none is.
  static int Start(TaskList& tasks, GamePointer& pointer, Point target, uint32_t milliseconds, double easing, Mode mode,
                   TimedTask** started = nullptr);

  int32_t GetTag() const override { return kTag; }
  bool Update(uint32_t now) override;
  void Finish() override;

 private:
  CursorMover(GamePointer& pointer, Point target, uint32_t milliseconds, double easing, Mode mode)
      : pointer_(pointer),
        from_(pointer.anywhere()),
        target_(target),
        duration_(milliseconds),
        easing_(easing),
        mode_(mode) {}

  GamePointer& pointer_;
  const Point from_, target_;
  const uint32_t duration_;
  const double easing_;
  const Mode mode_;
  bool running_ = false;
  uint32_t start_ = 0;
};

}  // namespace vn
