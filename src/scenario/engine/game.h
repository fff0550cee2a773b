// The one object through which script commands, scenes and screens reach everything. The application builds it over its
// services when the scripts start, and destroys it before them; tests build it in game_fixture.h.
//
// A new piece adds a reference to GameServices when the application owns the thing, or a member to Game when it belongs
// to the scripts. Members are destroyed in reverse order.
#pragma once

#include <memory>
#include <optional>

#include "base/random.h"
#include "scenario/engine/script_engine.h"
#include "words/args.h"

namespace vn {

class FileSystem;
class FrameRunner;
class Platform;
class TaskList;

struct GameServices {
  Platform& platform;
  ScriptWorld& world;
  FileSystem& files;
  TaskList& passTasks;   // ticked in every pass, before the script step
  TaskList& frameTasks;  // ticked once a frame, right before showing
  FrameRunner& frames;
};

struct Game : GameServices {
  explicit Game(const GameServices& services);
  ~Game();
  Game(const Game&) = delete;

  // Begins "MAIN" anew. Scripts see in "ScriptBootFlg" the restart entry, negated unless `positive`. 1 when it is
  // missing.
  int RestartMain(bool positive);

  ScriptEngine scripts;
  int32_t restartEntry = 1;

  SubtractiveRandom random;
  std::optional<MersenneTwister> twister;  // seeded on first use
};

}  // namespace vn
