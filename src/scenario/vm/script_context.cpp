#include "scenario/vm/script_context.h"

#include <cstring>

#include "scenario/vm/command_names.h"
#include "scenario/vm/script_vm.h"

namespace vn {

namespace {

// Contexts step each other through commands (a scene runs scripts, which run in a command). No game nests deeper than a
// few levels; without a limit a script could use up the program's own stack.
constexpr int kDeepestNesting = 32;

Word load(const uint8_t* from) {
  Word word;
  std::memcpy(&word, from, sizeof word);
  return word;
}
void store(uint8_t* to, Word word) { std::memcpy(to, &word, sizeof word); }

int32_t divide(Word a, Word b) {
  return b == 0xFFFFFFFF ? static_cast<int32_t>(0 - a) : static_cast<int32_t>(a) / static_cast<int32_t>(b);
}
int32_t remainder(Word a, Word b) { return b == 0xFFFFFFFF ? 0 : static_cast<int32_t>(a) % static_cast<int32_t>(b); }

}  // namespace

ScriptContext::ScriptContext(ScriptVm& vm, uint32_t stackWords)
    : vm_(vm),
      memory_(vm.memory),
      stack_(memory_, stackWords * 4),
      stackEnd_(stack_.address() + stackWords * 4),
      sp_(stack_.address()) {}

bool ScriptContext::push(Word word) {
  if (sp_ > stackEnd_ - 4) return false;
  memory_.setWord(sp_, word);
  sp_ += 4;
  return true;
}

bool ScriptContext::PopInstructionPointer() {
  if (sp_ < stack_.address() + 4) return false;
  sp_ -= 4;
  ip_ = memory_.word(sp_);
  return true;
}

StepResult ScriptContext::CallFunction(Address function) {
  ip_ = function;
  if (!PushEndMarker()) return fail(function, "the stack is full");
  return Step();
}

StepResult ScriptContext::fail(Address operation, const char* reason) {
  vm_.logScriptError(operation, reason);
  return StepResult::kFailed;
}

StepResult ScriptContext::Step() {
  if (!stack_) return fail(ip_, "there is no memory for its stack");
  if (vm_.nesting >= kDeepestNesting) return fail(ip_, "scripts run inside each other without end");
  if (vm_.nesting == 0) memory_.takeFault();  // of somebody else, since the last step
  ++vm_.nesting;
  const StepResult result = run();
  --vm_.nesting;
  return result;
}

// The code changes while it runs: results are stored into operand words of later operations. So every operand is read
// when its operation runs, and nothing is decoded before.
//
// Safety costs one comparison for an address that is written or read through. The instruction pointer is checked only
// where it jumps: behind the memory that scripts may touch lie zeros, and an operation 0 yields.
//
// The compiler would fold the jumps to the next operation into one, which no processor could predict.
[[gnu::optimize("no-crossjumping")]] StepResult ScriptContext::run() {
  static const void* const kOperations[] = {
      &&yield,       &&ret,        &&retValue,  &&getResult, &&call,         &&command,  &&jump,           &&jumpTable,
      &&push,        &&pushFrom,   &&pop,       &&reserve,   &&drop,         &&add,      &&subtract,       &&multiply,
      &&quotient,    &&rest,       &&modulo,    &&bitAnd,    &&bitOr,        &&bitXor,   &&bitNot,         &&logicalNot,
      &&shiftRight,  &&shiftLeft,  &&increment, &&decrement, &&incSlot,      &&decSlot,  &&jumpIfZero,     &&set,
      &&copy,        &&setThrough, &&setSlot,   &&getSlot,   &&copyToSlot,   &&copySlot, &&getThroughSlot, &&getThrough,
      &&slotAddress, &&less,       &&lessEqual, &&greater,   &&greaterEqual, &&equal,    &&notEqual};
  constexpr Word kOperationCount = sizeof kOperations / sizeof *kOperations;
  static_assert(kOperationCount == 47);

  uint8_t* const base = memory_.base();
  const Address stackFirst = stack_.address(), stackEnd = stackEnd_;
  uint32_t span = memory_.limit() - ScriptMemory::kFirst - 4;  // grows with the memory
  const uint8_t* ip = base + ip_;
  Address sp = sp_;
  const char* reason;
  Word target;

#define W(n) load(ip + 4 + 4 * (n))
#define IS_WILD(address) (static_cast<Address>(address) - ScriptMemory::kFirst > span)
#define CHECK(address)               \
  if (IS_WILD(address)) [[unlikely]] \
  goto wildAddress
#define DISPATCH()                                 \
  do {                                             \
    const Word operation = load(ip);               \
    if (operation >= kOperationCount) [[unlikely]] \
      goto unknown;                                \
    goto* kOperations[operation];                  \
  } while (0)
#define NEXT(words)    \
  do {                 \
    ip += 4 * (words); \
    DISPATCH();        \
  } while (0)
#define JUMP(address)  \
  do {                 \
    target = address;  \
    goto jumpToTarget; \
  } while (0)
#define BINARY(expression)         \
  do {                             \
    const Word a = W(0), b = W(1); \
    const Address to = W(2);       \
    CHECK(to);                     \
    store(base + to, expression);  \
    NEXT(4);                       \
  } while (0)
#define COMPARE(operator) BINARY(static_cast<int32_t>(a) operator static_cast<int32_t>(b))

  if (IS_WILD(ip_)) return fail(ip_, "there is no code");
  DISPATCH();

yield:
  ip_ = static_cast<Address>(ip - base) + 4;
  sp_ = sp;
  return StepResult::kYielded;

ret:
  if (sp < stackFirst + 4) goto stackEmpty;
  sp -= 4;
  target = load(base + sp);
  if (target) goto jumpToTarget;
  ip_ = static_cast<Address>(ip - base) + 4;
  sp_ = sp;
  return StepResult::kEnded;
retValue:
  if (sp < stackFirst + 4) goto stackEmpty;
  sp -= 4;
  target = load(base + sp);
  if (target) {
    result_ = W(0);
    goto jumpToTarget;
  }
  ip_ = static_cast<Address>(ip - base) + 4;
  sp_ = sp;
  return StepResult::kEnded;
getResult : {
  const Address to = W(0);
  CHECK(to);
  store(base + to, result_);
  NEXT(2);
}
call:
  if (sp > stackEnd - 4) goto stackFull;
  store(base + sp, static_cast<Address>(ip - base) + 8);
  sp += 4;
  JUMP(W(0));

command : {
  const Word number = W(0) - kCommandToken;
  const Address arguments = W(1);
  if (number >= kCommandCount) {
    reason = "this is no command";
    goto failed;
  }
  const Address operation = static_cast<Address>(ip - base);
  ip_ = operation + 12;
  sp_ = sp;
  const int32_t answer = vm_.host.callCommand(static_cast<int>(number), Args(vm_.world, arguments));
  if (const auto fault = memory_.takeFault()) {
    ip_ = operation;
    return fail(operation, "the command was given a bad address");
  }
  if (vm_.host.mustStop()) [[unlikely]]
    return StepResult::kYielded;  // and is never stepped again
  span = memory_.limit() - ScriptMemory::kFirst - 4;
  sp = sp_;
  const Address to = IS_WILD(ip_) ? 0 : load(base + ip_);
  ip = base + (IS_WILD(to) ? operation : ip_);
  CHECK(to);
  store(base + to, static_cast<Word>(answer));
  NEXT(1);
}

jumpToTarget:
  if (IS_WILD(target)) [[unlikely]] {
    reason = "it jumps to where no code is";
    goto failed;
  }
  ip = base + target;
  DISPATCH();
jump:
  JUMP(W(0));
jumpTable : {
  const uint64_t at = static_cast<uint64_t>(ip - base) + 8 + uint64_t{W(0)} * 4;
  if (at > 0xFFFFFFFF) goto wildAddress;
  CHECK(at);
  JUMP(load(base + at));
}
jumpIfZero:
  if (W(0)) NEXT(3);
  JUMP(W(1));

push:
  if (sp > stackEnd - 4) goto stackFull;
  store(base + sp, W(0));
  sp += 4;
  NEXT(2);
pushFrom : {
  const Address from = W(0);
  CHECK(from);
  if (sp > stackEnd - 4) goto stackFull;
  store(base + sp, load(base + from));
  sp += 4;
  NEXT(2);
}
pop : {
  const Address to = W(0);
  CHECK(to);
  if (sp < stackFirst + 4) goto stackEmpty;
  sp -= 4;
  store(base + to, load(base + sp));
  NEXT(2);
}
reserve : {
  const Word bytes = W(0);
  if (bytes > stackEnd - sp) goto stackFull;
  sp += bytes;
  NEXT(2);
}
drop : {
  const Word bytes = W(0);
  if (bytes > sp - stackFirst) goto stackEmpty;
  sp -= bytes;
  NEXT(2);
}

add:
  BINARY(a + b);
subtract:
  BINARY(a - b);
multiply:
  BINARY(a * b);
quotient:
  if (!W(1)) goto divisionByZero;
  BINARY(static_cast<Word>(divide(a, b)));
rest:
  if (!W(1)) goto divisionByZero;
  BINARY(static_cast<Word>(remainder(a, b)));
modulo:
  if (!W(1)) goto divisionByZero;
  BINARY(remainder(a, b) < 0 ? remainder(a, b) + b : static_cast<Word>(remainder(a, b)));
bitAnd:
  BINARY(a & b);
bitOr:
  BINARY(a | b);
bitXor:
  BINARY(a ^ b);
shiftRight:
  BINARY(static_cast<Word>(static_cast<int32_t>(a) >> (b & 31)));
shiftLeft:
  BINARY(a << (b & 31));
less:
  COMPARE(<);
lessEqual:
  COMPARE(<=);
greater:
  COMPARE(>);
greaterEqual:
  COMPARE(>=);
equal:
  COMPARE(==);
notEqual:
  COMPARE(!=);

// What is left moves one word: `value` to the address `to`.
#define MOVE(value, to)         \
  do {                          \
    const Word moved = value;   \
    const Address where = to;   \
    CHECK(where);               \
    store(base + where, moved); \
  } while (0)
// The word at an address, the address checked.
#define READ(name, address)         \
  const Address name##At = address; \
  CHECK(name##At);                  \
  const Word name = load(base + name##At)

bitNot:
  MOVE(~W(0), W(1));
  NEXT(3);
logicalNot:
  MOVE(W(0) == 0, W(1));
  NEXT(3);
increment : {
  READ(value, W(0));
  store(base + valueAt, value + 1);
  NEXT(2);
}
decrement : {
  READ(value, W(0));
  store(base + valueAt, value - 1);
  NEXT(2);
}
incSlot : {
  READ(value, sp - W(0));
  store(base + valueAt, value + 1);
  NEXT(2);
}
decSlot : {
  READ(value, sp - W(0));
  store(base + valueAt, value - 1);
  NEXT(2);
}
set:
  MOVE(W(0), W(1));
  NEXT(3);
copy:  // mostly stands before an operation with two operands, one for each
  do {
    READ(value, W(0));
    MOVE(value, W(1));
    ip += 12;
  } while (load(ip) == 32);
  DISPATCH();

setThrough : {
  READ(pointer, W(1));
  MOVE(W(0), pointer);
  NEXT(3);
}
setSlot:
  MOVE(W(0), sp - W(1));
  NEXT(3);
getSlot : {
  READ(value, sp - W(0));
  MOVE(value, W(1));
  NEXT(3);
}
copyToSlot : {
  READ(value, W(0));
  MOVE(value, sp - W(1));
  NEXT(3);
}
copySlot : {
  READ(value, sp - W(0));
  MOVE(value, sp - W(1));
  NEXT(3);
}
getThroughSlot : {
  READ(pointer, sp - W(0));
  READ(value, pointer);
  MOVE(value, W(1));
  NEXT(3);
}
getThrough : {
  READ(pointer, W(0));
  READ(value, pointer);
  MOVE(value, W(1));
  NEXT(3);
}
slotAddress:
  MOVE(sp - W(0), W(1));
  NEXT(3);

unknown:
  reason = "there is no such operation";
  goto failed;
wildAddress:
  reason = "there is no memory at its address";
  goto failed;
stackFull:
  reason = "the stack is full";
  goto failed;
stackEmpty:
  reason = "the stack is empty";
  goto failed;
divisionByZero:
  reason = "it divides by 0";
failed:
  ip_ = static_cast<Address>(ip - base);
  sp_ = sp;
  return fail(ip_, reason);
}

}  // namespace vn
