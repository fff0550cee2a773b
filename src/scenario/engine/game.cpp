#include "scenario/engine/game.h"

#include "display/screen/display.h"
#include "framework/frame_timing.h"
#include "platform/threads.h"

namespace vn {

Game::Game(const GameServices& services)
    : GameServices(services),
      scripts(*this),
      random(now()),
      blocks(world.memory),
      texts(world.memory),
      preloader(files, blocks),
      fileObjects(world.handles, Family::kFile),
      fileList(files, blocks),
      effects(files),
      transitions(files),
      screen(world.handles, display.primitives),
      channels(sound) {
  effects.RegisterBuiltIns();
  transitions.RegisterBuiltIns();
}
Game::~Game() = default;

int Game::RestartMain(bool positive) {
  scripts.ResetRun(positive ? restartEntry : -restartEntry);
  if (scripts.LoadScriptFile("MAIN") != 0) return 1;
  timing.EndOverrides();
  return 0;
}

}  // namespace vn
