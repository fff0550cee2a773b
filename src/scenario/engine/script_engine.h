// Runs the game's scripts file by file: serves their Call, Jump and End, and reads and writes what they keep on disk.
// Game owns the one engine.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/disk.h"
#include "resources/kept_file.h"
#include "scenario/engine/press_owner.h"
#include "scenario/engine/voice_info.h"
#include "scenario/vm/script_vm.h"

namespace vn {

struct Game;

class ScriptEngine : public ScriptVm {
 public:
  explicit ScriptEngine(Game& game);
  ~ScriptEngine();  // saves the system data and the flags of scripts

  // Loads "SCRIPT\NAME.SOB"; the codes of LoadScript.
  int LoadScriptFile(std::string_view name, ScriptContext* context = nullptr);
  // One script step of the game loop.
  enum RunResult { kEnded, kYielded, kBadScript, kJumpFailed, kCallFailed };
  RunResult Run();
  // Forgets all running scripts and sets "ScriptBootFlg"; the caller loads one next.
  void ResetRun(int32_t bootValue);

  // What a script has asked for; its code yields (Call) or ends (Jump) right after. Whoever steps a context serves the
  // request and clears it on every path.
  enum class Request { kNone, kJump, kCall, kEnd };
  Request request = Request::kNone;
  std::string requestedScript;

  void LoadVoiceInfo(std::string_view fileName);  // a missing or damaged file leaves no speakers
  VoiceInfo voices;

  // What scripts keep on disk lies below this folder (an engine path with its final '\'); without one, names are used
  // as they are.
  std::string saveFolder;
  std::string systemDataName, blockFlagFileName;
  // Values of the voice groups and variables that outlive a game. 0; 1 no name; 3 the file cannot be created; -1 it
  // cannot be written.
  int SaveVariables();
  int LoadVariables();   // 0; 1 no name or no file; 2 damaged: nothing has changed, and the file is kept under another
                         // name
  int SaveBlockFlags();  // 0; 1 no name, or the file cannot be created; 2 no block list; -1 it cannot be written
  int LoadBlockFlags();  // 0; 1 no name or no file; 2 damaged, as above
  int SaveSystemData();  // both; 2 when neither has a name
  // The same files with their contents, for whoever writes them meanwhile.
  std::vector<KeptFile> SystemFiles() const;

  // Variable files that scripts write under a name of their own: a value and a text stand in front and can be read
  // alone. `header` is the address of a plain variable, `text` that of a reference to a text; 0 for none.
  // 0; 1 no name, or the file cannot be created; 2 there is nothing to write; 4 a wrong variable; -1 it cannot be
  // written.
  int WriteVariablesFile(std::string_view name, Persist persist, Address header, Address text, bool fromSnapshot);
  // 0; 1 no file; 2 the file has no such part; 3 a wrong variable, or one that is too small. An empty name: the system
  // data's.
  int ReadVariablesFileHeader(std::string_view name, Address header, Address text);
  int ReadVariablesFile(std::string_view name);  // 0; 1 no file; 2 damaged, and nothing has changed

 private:
  Game& game_;
  std::optional<std::string> savePath(std::string_view name) const;
  std::optional<HostPath> savePlace(std::string_view name) const;
  Bytes systemData() const;
  int writeSaveFile(std::string_view name, ByteView data, Links links);
  bool readSaveFile(std::string_view name, Bytes& data) const;
  void keepDamagedFile(std::string_view name);
  struct HeaderParts {
    std::optional<UserVariables::Entry> header;
    Address text = 0;
    uint32_t textRoom = 0;  // with its zero byte
  };
  std::optional<HeaderParts> CheckHeaderVariables(Address header, Address text) const;

  int callDepth_ = 0;
  PressOwner presses_;
};

}  // namespace vn
