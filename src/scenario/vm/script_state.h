// The state of a run of script code, as interpreter and machine code share it. ScriptContext has one.
#pragma once

#include "words/script_memory.h"

namespace vn {

class ScriptContext;

struct ScriptState {
  Address ip = 0, sp = 0;  // the next operation; the first free word of the stack, which grows upwards
  Word result = 0;         // of the function that has returned last
  Address stackFirst = 0, stackEnd = 0;

  // For machine code alone.
  ScriptContext* context = nullptr;
  uint32_t span = 0;     // a word has room at the addresses from ScriptMemory::kFirst to this much behind it
  uint32_t entries = 0;  // how many words of memory the table of machine code covers
};

}  // namespace vn
