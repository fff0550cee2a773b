// One run of script code: instruction pointer, value stack and result register. The machine has one for the game's main
// script; a text scene has its own, which runs inside a command of the main script.
#pragma once

#include <exception>

#include "scenario/vm/script_state.h"
#include "scenario/vm/translator.h"
#include "words/args.h"

namespace vn {

class ScriptVm;

enum class StepResult {
  kEnded = 0,
  kYielded = 1,
  kFailed = 2,  // a script error, already in the log: the run must not go on
  kGoesOn,      // only between the parts of the machine
};

class ScriptContext {
 public:
  ScriptContext(ScriptVm& vm, uint32_t stackWords);

  // Runs until the code yields, ends or does something wrong. Commands may step other contexts meanwhile, and this one.
  StepResult Step();
  // Runs a function of compiled code to its end. `ip` and `sp` are those of the function afterwards: whoever interrupts
  // a run keeps its position() and restores it.
  StepResult CallFunction(Address function);

  void SetInstructionPointer(Address address) { state_.ip = address; }
  Address instructionPointer() const { return state_.ip; }
  // False when the stack is full or empty; nothing has changed then.
  bool PushEndMarker() { return push(0); }
  bool PushInstructionPointer() { return push(state_.ip); }
  bool PopInstructionPointer();
  void emptyStack() { state_.sp = state_.stackFirst; }

  struct Position {
    Address ip, sp;
  };
  Position position() const { return {state_.ip, state_.sp}; }
  void setPosition(Position position) { state_.ip = position.ip, state_.sp = position.sp; }

  // The command operation at an address, for machine code.
  static NativeExit RunNativeCommand(ScriptState* state, Address operation);

 private:
  StepResult run();
  // Runs until the code yields, ends or fails; with machine code beside it (`native`) also until there is some to go on
  // with. The compiler would fold the jumps from one operation to the next into a few, which no processor could
  // predict; it takes the attribute from the first declaration only.
  template <bool native>
  [[gnu::optimize("no-crossjumping")]] StepResult interpret();
  StepResult runCommand(Address operation);
  bool push(Word word);
  StepResult fail(Address operation, std::string_view reason);

  ScriptVm& vm_;
  ScriptMemory& memory_;
  ScriptBlock stack_;
  ScriptState state_;
  std::exception_ptr thrown_;  // by a command that machine code has called
};

}  // namespace vn
