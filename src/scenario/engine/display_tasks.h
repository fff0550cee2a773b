// Tasks that scripts started on the list that is ticked once a frame, and hold by handle.
#pragma once

#include "words/args.h"

namespace vn {

struct Game;

bool IsDisplayTaskListed(const Game& game, Handle task);
// The task ends at once, and the variable holds 0 afterwards, also when the task had ended before: then it is false.
bool RemoveDisplayTask(Game& game, const Out& variable);

}  // namespace vn
