// The machine that runs the game's compiled scripts: the loaded code with its links, the variables that scripts share,
// and the flags kept for every script file. Game thread only. ScriptEngine derives from it.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "scenario/vm/block_flags.h"
#include "scenario/vm/script_context.h"
#include "scenario/vm/user_variables.h"

namespace vn {

class FileSystem;
struct Game;

// What the link tables of compiled code write for a command. No address and no handle has such a value.
constexpr Word kCommandToken = 0xC0DE0000;

// The order in which compiled code numbers them.
enum class EngineVariable { kRetNvsExp, kScriptBootFlg, kRetAppProc };

class ScriptVm {
 public:
  ScriptVm(Game& game, ScriptWorld& world);

  // Once, before any script. 0; 1 already done; 3 and 4 the variables, 5 and 6 the function library are damaged.
  // Missing files are no error.
  int LoadInitFiles(std::string_view initFile, std::string_view userVarFile, std::string_view libraryFile);
  // Loads a script file on top of the others and makes `context` (null: the machine's own) begin it. 0; 1 the file
  // cannot be read; 2 it is no script or has no block; 3 it is damaged.
  int LoadScript(std::string_view fileName, ScriptContext* context = nullptr);
  void UnloadScript();  // the one loaded last

  // Writes the addresses that compiled code needs into it: the five link tables of `links`, for the code at `code`.
  // Scenes have short counts (one byte) in expressions. False when a table is damaged; code is then partly linked.
  bool LinkTables(ByteReader& links, Address code, uint32_t size, bool shortCounts = false);

  int32_t engineVariable(EngineVariable which) const;
  void setEngineVariable(EngineVariable which, int32_t value);

  ScriptContext context;
  UserVariables variables;
  BlockFlags blocks;

  std::function<void()> onUnload;  // called before scripts are unloaded

  Game& game;
  ScriptWorld& world;

  // A script did something that cannot be done: one line with the file, the place in it and the operation.
  void logScriptError(Address operation, std::string_view reason) const;

 protected:
  struct CodeRecord {
    std::string file;
    ScriptBlock code;
    uint32_t size, operationBytes;
    int block;  // of the block list, -1 without one
  };
  std::vector<CodeRecord> code_;  // the function library first, then the script files as they were called
  bool hasLibrary_ = false;

 private:
  bool linkCode(ByteReader& file, std::string name, int block);

  ScriptBlock engineVariables_;
  bool initDone_ = false;
};

}  // namespace vn
