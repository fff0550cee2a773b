// Lets frames pass: events, tasks, pacing, input, composing, showing; and runs the game's scripts with them. Scripts
// that wait call RunFrame from any depth. The application owns the one loop.
#pragma once

#include <atomic>
#include <cstdint>

#include "framework/frame_runner.h"
#include "platform/threads.h"

namespace vn {

class Event;
class GameApp;

class FrameLoop : public FrameRunner {
 public:
  explicit FrameLoop(GameApp& app) : app_(app) {}

  int RunFrame() override;
  bool LookAround() override;
  void RunGame();  // script steps with a frame before each, until the game ends. The player is told why one fails

 private:
  void play();
  void watch(Event& over);
  int refuse();
  void noteDialog(uint32_t before);
  void handleEvents();
  bool paused() const;
  void waitForFrame();
  void drawFrame();
  void forgetPresses();
  bool runScripts();
  bool returnToTitle();
  bool fail(const char* message);

  GameApp& app_;
  uint64_t drawnAt_ = 0;                    // ticks of the fine counter
  std::atomic<uint32_t> seenAt_ = 0;        // when the window was last looked at
  std::atomic<uint32_t> passedAt_ = now();  // when frames were last let pass, or a dialog was open
  bool told_ = false;                       // the log has told that this is long ago
  int refusals_ = 0;                        // frames that were refused since the scripts last yielded
};

}  // namespace vn
