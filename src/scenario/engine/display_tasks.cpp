#include "scenario/engine/display_tasks.h"

#include "framework/task_list.h"
#include "scenario/engine/game.h"

namespace vn {

bool IsDisplayTaskListed(const Game& game, Handle task) {
  return game.frameTasks.Contains(game.world.handles.find<TimedTask>(task));
}

bool RemoveDisplayTask(Game& game, const Out& variable) {
  if (!variable) return false;
  auto* task = game.world.handles.find<TimedTask>(static_cast<Handle>(variable.get()));
  variable.set(0);
  return game.frameTasks.Cancel(task);
}

}  // namespace vn
