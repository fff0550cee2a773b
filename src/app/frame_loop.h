// Lets frames pass: events, tasks, pacing, input, composing, showing. Scripts that wait call RunFrame from any depth.
// The application owns the one loop.
#pragma once

#include "framework/frame_runner.h"

namespace vn {

class GameApp;

class FrameLoop : public FrameRunner {
 public:
  explicit FrameLoop(GameApp& app) : app_(app) {}

  int RunFrame() override;
  // The script steps of the game with a frame before each, until it ends. False when a script failed; the player has
  // been told.
  bool RunGame();

  bool vblankPauseSuspended = false;  // as scripts wish

 private:
  GameApp& app_;
};

}  // namespace vn
