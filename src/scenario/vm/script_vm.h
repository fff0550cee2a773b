// The machine that runs the game's compiled scripts: the loaded code with its links, the variables that scripts share,
// and the flags kept for every script file. Game thread only. ScriptEngine derives from it.
#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "framework/stop_state.h"
#include "scenario/vm/block_flags.h"
#include "scenario/vm/script_context.h"
#include "scenario/vm/script_host.h"
#include "scenario/vm/script_native_code.h"
#include "scenario/vm/user_variables.h"

namespace vn {

// What the link tables of compiled code write for a command. No address and no handle has such a value.
constexpr Word kCommandToken = 0xC0DE0000;

// The order in which compiled code numbers them.
enum class EngineVariable { kRetNvsExp, kScriptBootFlg, kRetAppProc };
constexpr uint32_t kEngineVariableCount = 3;

class ScriptVm {
 public:
  ScriptVm(ScriptWorld& world, ScriptHost& host, const StopState& stop);

  // Whether scripts run as machine code from now on. 0; 2 it cannot be had. Not while they run.
  int SetNativeMode(bool on);
  ScriptNativeCode* native() const { return native_.get(); }  // null: scripts are interpreted

  // Once, before any script. 0; 1 already done; 2 the block list is damaged; 3 and 4 the variables; 5 and 6 the
  // function library. A missing file is no error.
  int LoadInitFiles(std::string_view initFile, std::string_view userVarFile, std::string_view libraryFile);
  // Loads a script file on top of the others and makes `context` (null: the machine's own) begin it. 0; 1 the file
  // cannot be read; 2 it is no script, or the block list does not know it; 3 it is damaged.
  int LoadScript(std::string_view fileName, ScriptContext* context = nullptr);
  void UnloadScript();  // the one loaded last
  Address GetCurrentCode() const { return code_.empty() ? 0 : code_.back().code.address(); }

  // Writes the addresses that compiled code needs into the `size` bytes at `code`: the five link tables that stand at
  // `links`. Scenes have tables with counts of one byte. False when a table is damaged; the code is then linked in
  // part.
  enum class Counts { kWords, kBytes };
  bool LinkTables(ByteReader& links, Address code, uint32_t size, Counts counts = Counts::kWords);

  Address engineVariable(EngineVariable which) const {
    return engineVariables_.address() + 4 * static_cast<Address>(which);
  }

  // While the machine is called (StopState), at this operation: true when the scripts are to be left where they are.
  bool interrupt(Address operation);

  std::string commandAt(Address operation) const;  // for the log: its name, and the file
  // For the log: which command of a script that runs, or "" in code of a scene, which knows where that stands.
  std::string runningCommand(const ScriptContext& context) const;
  void logWrongKind(Address operation, uint32_t argument, Handle object);  // once for each command in a script
  // One log line for something that a script cannot do: the file, the place in it, the operation and the reason.
  void logScriptError(Address operation, std::string_view reason) const;

  ScriptWorld& world;
  ScriptHost& host;
  const StopState& stop;  // who insists wants the scripts left where they are
  ScriptMemory& memory;
  ScriptContext context;
  UserVariables variables;
  BlockFlags blocks;
  int nesting = 0;                 // of contexts that step each other
  std::function<void()> onUnload;  // called before scripts are unloaded

 protected:
  void unloadAllScripts();  // the function library stays

 private:
  struct CodeRecord {
    std::string file;
    ScriptBlock code;
    uint32_t operationBytes, size;
    int block;    // in the block list, -1 without one
    Bytes lines;  // of the source, for placeAt; none in files of other tools
  };
  const CodeRecord* codeAt(Address operation) const;
  static std::string placeAt(const CodeRecord& code, Address operation);  // for the log: in its source if that is known
  bool linkCode(ByteReader& file, std::string_view fileName, int block);
  void dropLastCode();

  ScriptBlock engineVariables_;
  std::vector<CodeRecord> code_;  // the function library, then the script files as they were called
  size_t libraries_ = 0;          // 1 when there is a function library
  bool initDone_ = false;
  std::unique_ptr<ScriptNativeCode> native_;
  std::set<std::string> wrongKinds_;  // that were logged
};

}  // namespace vn
