// Runs the game's scripts file by file: serves their Call, Jump and End, and reads and writes what they keep on disk.
// Game owns the one engine.
#pragma once

#include <string>
#include <string_view>

#include "scenario/engine/voice_info.h"
#include "scenario/vm/script_vm.h"

namespace vn {

class ScriptEngine : public ScriptVm {
 public:
  using ScriptVm::ScriptVm;

  // Loads "SCRIPT\NAME.SOB"; the codes of LoadScript.
  int LoadScriptFile(std::string_view name, ScriptContext* context = nullptr);
  // One script step of the game loop.
  enum RunResult { kEnded, kYielded, kBadScript, kJumpFailed, kCallFailed };
  RunResult Run();
  // Forgets all running scripts; the caller loads one next.
  void ResetRun(int32_t bootValue);

  // What a script has asked for; its code yields or ends right after. Whoever steps a context serves the request and
  // clears it on every path.
  enum class Request { kNone, kJump, kCall, kEnd };
  Request request = Request::kNone;
  std::string requestedScript;

  void LoadVoiceInfo(std::string_view fileName);
  VoiceInfo voices;

  // Files below this folder (an engine path that ends in a backslash); without one names are used as they are.
  std::string saveFolder;
  std::string systemDataName, blockFlagFileName;
  int SaveVariables();   // the system data: 0; 1 no name; 3 the file cannot be created; -1 it cannot be written
  int LoadVariables();   // 0; 1 no name or no file; 2 damaged, and then nothing has changed
  int SaveSystemData();  // with the block flags
  int SaveBlockFlags();  // 0; 1 no name or the file cannot be created; 2 no block list; -1 it cannot be written
  int LoadBlockFlags();  // 0; 1 no name or no file; 2 damaged

  // Variable files that scripts write by name, with a value and a text in front that can be read alone. Addresses are
  // those of variables, 0 for none.
  int WriteVariablesFile(std::string_view name, Persist persist, Address header, Address text, bool fromSnapshot);
  int ReadVariablesFileHeader(std::string_view name, Address header, Address text);  // an empty name: the system data's
  int ReadVariablesFile(std::string_view name);

 private:
  int callDepth_ = 0;
};

}  // namespace vn
