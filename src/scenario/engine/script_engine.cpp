#include "scenario/engine/script_engine.h"

#include "platform/log.h"
#include "scenario/engine/game.h"

namespace vn {

ScriptEngine::ScriptEngine(Game& game)
    : ScriptVm(game.world, game, game.stop), game_(game), presses_(game.screenInput) {}

ScriptEngine::~ScriptEngine() {
  if (!systemDataName.empty()) SaveVariables();
  if (!blockFlagFileName.empty()) SaveBlockFlags();
}

int ScriptEngine::LoadScriptFile(std::string_view name, ScriptContext* context) {
  return LoadScript("SCRIPT\\" + std::string(name) + ".SOB", context);
}

// Compiled code asks for a Call and yields, or asks for a Jump and ends. What is called runs to its end; then the
// caller goes on behind its yield.
ScriptEngine::RunResult ScriptEngine::Run() {
  const auto refuse = [&](const char* reason) {
    logScriptError(context.instructionPointer() - 4, reason);  // where the code yielded or ended
    return kBadScript;
  };
  const LogOrigin origin([this] { return runningCommand(context); });
  presses_.PassFrame(callDepth_);
  for (;;) {
    const StepResult step = context.Step();
    if (step == StepResult::kFailed) return kBadScript;
    if (stop.insists()) return kYielded;  // in the middle of whatever it was
    const bool yielded = step == StepResult::kYielded;
    switch (request) {
      case Request::kNone:
        if (yielded) return kYielded;
        if (callDepth_ == 0) return kEnded;
        presses_.End(callDepth_--);
        UnloadScript();
        if (!context.PopInstructionPointer()) return refuse("the stack is empty");
        break;
      case Request::kJump:
        if (yielded) return refuse("a script that jumps must end");
        presses_.End(callDepth_);
        presses_.BeginNext();
        UnloadScript();
        if (LoadScriptFile(requestedScript) != 0) return kJumpFailed;
        break;
      case Request::kCall:
        if (!yielded) return refuse("a script that calls another must yield");
        if (!context.PushInstructionPointer()) return refuse("the stack is full");
        if (LoadScriptFile(requestedScript) != 0) {
          context.PopInstructionPointer();
          request = Request::kNone;
          return kCallFailed;
        }
        ++callDepth_;
        presses_.BeginNext();
        break;
      case Request::kEnd:
        return kEnded;
    }
    request = Request::kNone;
  }
}

void ScriptEngine::ResetRun(int32_t bootValue) {
  if (onUnload) onUnload();
  memory.setWord(engineVariable(EngineVariable::kScriptBootFlg), static_cast<Word>(bootValue));
  context.emptyStack();
  callDepth_ = 0;
  presses_.End(0);
  request = Request::kNone;
  unloadAllScripts();
}

void ScriptEngine::LoadVoiceInfo(std::string_view fileName) {
  voices = {};
  MemoryBlock file;
  if (host.loadFile(fileName, file) && !voices.read(ByteReader(file.bytes())))
    logError(std::string(fileName) + " is damaged");
}

}  // namespace vn
