// The way in which anything that waits lets the game go on: waiting commands, scenes, menus and dialogs call RunFrame in
// a loop, from any depth.
#pragma once

namespace vn {

class FrameRunner {
 public:
  virtual ~FrameRunner() = default;
  // One pass: events, pacing, tasks, input, composing, showing. 0 while everything must unwind (the program ends, has
  // failed or returns to the title); -1 after a frame; 1 to 4 when that many frames were missed before it.
  virtual int RunFrame() = 0;
};

}  // namespace vn
