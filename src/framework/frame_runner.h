// The way in which anything that waits lets the game go on: waiting commands, scenes, menus and dialogs call RunFrame
// in a loop, from any depth.
#pragma once

#include <cstdint>
#include <functional>

namespace vn {

// What waits answer.
enum WaitResult : int { kWaitOver = 0, kWaitCut = 1, kWaitUnwinds = -1 };

class FrameRunner {
 public:
  virtual ~FrameRunner() = default;
  // One pass: events, pacing, tasks, input, composing, showing. 0 while everything must unwind (the program ends, has
  // failed or returns to the title); -1 after a frame; 1 to 4 when that many frames were missed before it.
  virtual int RunFrame() = 0;
  // For what goes on without frames, such as a script that asks the player again and again: takes in what has happened
  // to the window meanwhile. False while everything must unwind; that counts as a refused frame.
  virtual bool LookAround() = 0;

  // How often the player was away while no frame passed: in the window's menu, a dialog or another program. Who gives
  // him time to read begins that anew.
  uint32_t absences() const { return absences_; }

  // Frames pass until over() says so, or else cutShort().
  int WaitUntil(const std::function<bool()>& over, const std::function<bool()>& cutShort = {}) {
    while (RunFrame() != 0) {
      if (over()) return kWaitOver;
      if (cutShort && cutShort()) return kWaitCut;
    }
    return kWaitUnwinds;
  }

 protected:
  uint32_t absences_ = 0;
};

}  // namespace vn
