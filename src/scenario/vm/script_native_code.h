// Loaded scripts as machine code, beside the words that scripts see. Those stay as they are, so interpreter and machine
// code can take over from each other at any operation. The script machine has one when its native mode is on.
//
// Compiled code changes itself: it stores results into operand words of later operations. Machine code reads the words
// that a file writes itself, and takes the others as constants. These are marked in the script memory. A store through
// a pointer leaves the machine code when it meets a mark, and commands that write there are heard of: the file is then
// translated again, with the changed words among those that are read.
#pragma once

#include <memory>
#include <vector>

#include "scenario/vm/translator.h"

namespace vn {

class ScriptNativeCode final : MemoryWatcher {
 public:
  ScriptNativeCode(ScriptMemory& memory, NativeCommand command, const std::atomic<bool>& called);
  ~ScriptNativeCode() override;
  // Whether there is a translator, and memory for what it makes.
  bool available() const { return wayIn_.has_value(); }

  // Loaded code: operations, then data. Released before its memory is.
  void Compile(Address code, uint32_t operationBytes, uint32_t size);
  void Release(Address code);

  // The machine code that begins at the address, or null.
  const void* find(Address address);
  // Runs it. Afterwards the state is that of the interpreter, which can go on.
  NativeExit run(ScriptState& state, const void* code);
  // What machine code looks up in the state, for a command that returns to it.
  void refresh(ScriptState& state) const {
    state.span = memory_.limit() - ScriptMemory::kFirst - 4;
    state.entries = tables_.count;
  }
  // Another number whenever machine code was dropped.
  uint32_t changes() const { return changes_; }

  void beforeWrite(Address address, uint32_t size) override;

 private:
  struct File {
    CodeWords words;
    Translation made;
    int translations = 0;
  };
  void translateFile(File& file);
  void drop(File& file);
  bool isRunning(const Translation& made) const;
  const void** entry(Address address) const { return tables_.entries + address / 4; }

  ScriptMemory& memory_;
  ReservedMemory entries_;
  NativeTables tables_;
  std::optional<Translation> wayIn_;
  std::vector<File> files_;
  std::vector<Translation> dropped_;  // while a run still has to leave them

  struct Run {
    MachineStack stack = nullptr;
    const Run* outer = nullptr;  // which waits for this one
  };
  const Run* run_ = nullptr;
  uint32_t changes_ = 0;
  bool outdated_ = false;  // a file was dropped and not translated again
};

}  // namespace vn
