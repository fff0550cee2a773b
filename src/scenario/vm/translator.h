// Makes machine code of the operations of one loaded file. There is a translator for x86-64 on Linux alone
// (translator_x86.cpp); elsewhere all code is interpreted.
#pragma once

#include <algorithm>
#include <atomic>
#include <optional>
#include <vector>

#include "platform/memory.h"
#include "scenario/vm/script_state.h"

namespace vn {

// What is known of the words of a file's operations.
struct CodeWords {
  enum Flag : uint8_t {
    kOperation = 1,  // the word numbers an operation
    kEntry = 2,      // machine code can be entered here: something jumps to this operation, or goes on here
    kUnknown = 4,    // this is no operation that can be run
    kWritten = 8,    // scripts write there: machine code reads the word when it runs
    kFixed = 16,     // machine code relies on the word as it is; the translator finds out
  };
  Address first = 0;           // of the file's code
  uint32_t size = 0;           // of operations and data, in bytes
  std::vector<uint8_t> flags;  // of each word of the operations

  uint32_t operationBytes() const { return 4 * static_cast<uint32_t>(flags.size()); }
  // Calls `visit` with the flags of each word of the operations that the bytes touch.
  template <class Visit>
  void forEachWord(Address address, uint32_t bytes, Visit visit) {
    const int64_t from = std::max<int64_t>(int64_t{address} - first, 0);
    const int64_t to = std::min<int64_t>(int64_t{address} - first + bytes, operationBytes());
    for (int64_t at = from / 4 * 4; at < to; at += 4) visit(flags[at / 4]);
  }
  bool isEntry(Address address) const {
    const uint32_t at = address - first;
    return at % 4 == 0 && at < operationBytes() && flags[at / 4] & kEntry;
  }
};

// Why machine code came back.
enum class NativeExit : uint32_t {
  kGoOn,       // only of commands: the next operation follows
  kMoved,      // only of commands: the next operation is somewhere else
  kInterpret,  // the next operation is one for the interpreter
  kEnded,
  kYielded,
  kFailed,
  kThrown,
};

// Runs the command operation at an address, for machine code.
using NativeCommand = NativeExit (*)(ScriptState* state, Address operation);

struct NativeTables {
  const void** entries = nullptr;  // for each word of script memory: the machine code that begins there, or null
  uint32_t count = 0;
  NativeCommand command = nullptr;
  const std::atomic<bool>* called = nullptr;  // while it is set, jumps back are left to the interpreter
};

// The stack as machine code has it between two operations: what it calls returns to the address that stands below.
using MachineStack = const uint8_t* const*;

struct Translation {
  ExecutableMemory code;
  size_t size = 0;
  std::vector<uint32_t> entries;  // for each word: where in `code` it begins, 0 for none

  NativeExit enter(ScriptState& state, const void* entry, MachineStack& stack) const {
    return reinterpret_cast<NativeExit (*)(ScriptState*, const void*, MachineStack*)>(code.data())(&state, entry,
                                                                                                   &stack);
  }
};

// Nothing when there is no translator or no memory for machine code.
std::optional<Translation> translate(ScriptMemory& memory, CodeWords& words, const NativeTables& tables);

}  // namespace vn
