// One run of script code: instruction pointer, value stack and result register. The machine has one for the game's main
// script; a text scene has its own, which runs inside a command of the main script.
#pragma once

#include "words/args.h"

namespace vn {

class ScriptVm;

enum class StepResult {
  kEnded = 0,
  kYielded = 1,
  kFailed = 2,  // a script error, already in the log: the run must not go on
};

class ScriptContext {
 public:
  ScriptContext(ScriptVm& vm, uint32_t stackWords);

  // Runs until the code yields, ends or does something wrong. Commands may step other contexts meanwhile, and this one.
  StepResult Step();
  // Runs a function of compiled code to its end. `ip` and `sp` are those of the function afterwards: whoever interrupts
  // a run keeps its position() and restores it.
  StepResult CallFunction(Address function);

  void SetInstructionPointer(Address address) { ip_ = address; }
  Address instructionPointer() const { return ip_; }
  // False when the stack is full or empty; nothing has changed then.
  bool PushEndMarker() { return push(0); }
  bool PushInstructionPointer() { return push(ip_); }
  bool PopInstructionPointer();
  void emptyStack() { sp_ = stack_.address(); }

  struct Position {
    Address ip, sp;
  };
  Position position() const { return {ip_, sp_}; }
  void setPosition(Position position) { ip_ = position.ip, sp_ = position.sp; }

 private:
  StepResult run();
  bool push(Word word);
  StepResult fail(Address operation, const char* reason);

  ScriptVm& vm_;
  ScriptMemory& memory_;
  ScriptBlock stack_;
  Address stackEnd_;
  Address ip_ = 0, sp_;
  Word result_ = 0;
};

}  // namespace vn
