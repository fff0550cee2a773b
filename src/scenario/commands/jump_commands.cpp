// Call, Jump and End, which the script engine serves once the code has yielded or ended, and the numbers that do
// nothing.
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t ask(Game& game, const Args& args, ScriptEngine::Request request) {
  game.scripts.request = request;
  game.scripts.requestedScript = args.text(0);
  return 0;
}

int32_t CmdCall(Game& game, const Args& args) { return ask(game, args, ScriptEngine::Request::kCall); }
int32_t CmdJump(Game& game, const Args& args) { return ask(game, args, ScriptEngine::Request::kJump); }
int32_t CmdEnd(Game& game, const Args&) {
  game.scripts.request = ScriptEngine::Request::kEnd;
  return 0;
}
int32_t CmdNoOperation(Game&, const Args&) { return 0; }

}  // namespace

CommandFamily jumpCommands() {
  return {
      COMMAND(CmdCall), COMMAND(CmdJump), COMMAND(CmdEnd), COMMAND(CmdNoOperation), {"CmdReserved", CmdNoOperation},
  };
}

}  // namespace vn
