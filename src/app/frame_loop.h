// Lets frames pass: events, tasks, pacing, input, composing, showing; and runs the game's scripts with them. Scripts
// that wait call RunFrame from any depth. The application owns the one loop.
#pragma once

#include <cstdint>

#include "framework/frame_runner.h"

namespace vn {

class GameApp;

class FrameLoop : public FrameRunner {
 public:
  explicit FrameLoop(GameApp& app) : app_(app) {}

  int RunFrame() override;
  void RunGame();  // script steps with a frame before each, until the game ends. The player is told why one fails

 private:
  int refuse();
  void handleEvents();
  bool paused() const;
  void waitForFrame();
  void drawFrame();
  void forgetPresses();
  bool runScripts();
  bool returnToTitle();
  bool fail(const char* message);

  GameApp& app_;
  uint64_t drawnAt_ = 0;  // ticks of the fine counter
  int refusals_ = 0;      // frames that were refused since the scripts last yielded
};

}  // namespace vn
