#include "scenario/vm/script_context.h"

#include <cstring>

#include "scenario/vm/command_names.h"
#include "scenario/vm/operations.h"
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

// Whether no word has room at the address. The span grows with the memory.
uint32_t spanOf(const ScriptMemory& memory) { return memory.limit() - ScriptMemory::kFirst - 4; }
bool isWild(Address address, uint32_t span) { return address - ScriptMemory::kFirst > span; }

int32_t divide(Word a, Word b) {
  return b == 0xFFFFFFFF ? static_cast<int32_t>(0 - a) : static_cast<int32_t>(a) / static_cast<int32_t>(b);
}
int32_t remainder(Word a, Word b) { return b == 0xFFFFFFFF ? 0 : static_cast<int32_t>(a) % static_cast<int32_t>(b); }

// Out of line, or the interpreter's loop would keep registers for these texts.
[[gnu::noinline]] std::string tellWild(Address wild) {
  return "the command was given " + (HandleTable::isHandle(wild) ? HandleTable::kindOf(wild) : std::to_string(wild)) +
         ", where a text or variable belongs";
}

}  // namespace

ScriptContext::ScriptContext(ScriptVm& vm, uint32_t stackWords)
    : vm_(vm), memory_(vm.memory), stack_(memory_, stackWords * 4) {
  state_.sp = state_.stackFirst = stack_.address();
  state_.stackEnd = state_.stackFirst + stackWords * 4;
  state_.context = this;
}

bool ScriptContext::push(Word word) {
  if (state_.sp > state_.stackEnd - 4) return false;
  memory_.setWord(state_.sp, word);
  state_.sp += 4;
  return true;
}

bool ScriptContext::PopInstructionPointer() {
  if (state_.sp < state_.stackFirst + 4) return false;
  state_.sp -= 4;
  state_.ip = memory_.word(state_.sp);
  return true;
}

StepResult ScriptContext::CallFunction(Address function) {
  state_.ip = function;
  if (!PushEndMarker()) return fail(function, "the stack is full");
  return Step();
}

StepResult ScriptContext::fail(Address operation, std::string_view reason) {
  vm_.logScriptError(operation, reason);
  return StepResult::kFailed;
}

StepResult ScriptContext::Step() {
  if (!stack_) return fail(state_.ip, "there is no memory for its stack");
  if (vm_.nesting >= kDeepestNesting) return fail(state_.ip, "scripts run inside each other without end");
  if (vm_.nesting == 0) memory_.takeFault();  // of somebody else, since the last step
  ++vm_.nesting;
  const StepResult result = run();
  --vm_.nesting;
  return result;
}

StepResult ScriptContext::run() {
  ScriptNativeCode* const native = vm_.native();
  if (!native) return interpret<false>();
  for (;;) {
    if (const void* code = native->find(state_.ip)) {
      switch (native->run(state_, code)) {
        case NativeExit::kEnded:
          return StepResult::kEnded;
        case NativeExit::kYielded:
          return StepResult::kYielded;
        case NativeExit::kFailed:
          return StepResult::kFailed;
        case NativeExit::kThrown:
          std::rethrow_exception(std::exchange(thrown_, nullptr));
        case NativeExit::kInterpret:
          break;
        default:
          continue;
      }
    }
    if (const StepResult result = interpret<true>(); result != StepResult::kGoesOn) return result;
  }
}

[[gnu::always_inline]] inline StepResult ScriptContext::runCommand(Address operation) {
  const uint8_t* const words = memory_.base() + operation;
  const Word number = load(words + 4) - kCommandToken;
  const Address arguments = load(words + 8);
  const auto refuse = [&](std::string_view reason) {
    state_.ip = operation;
    return fail(operation, reason);
  };
  if (number >= kCommandCount) return refuse("this is no command");
  state_.ip = operation + 12;
  vm_.world.rightKind = vm_.world.wrongKind = 0;
  const int32_t answer = vm_.host.callCommand(static_cast<int>(number), Args::at(vm_.world, arguments));
  if (const Address wrong = std::exchange(vm_.world.wrongKind, 0)) [[unlikely]]
    vm_.logWrongKind(operation, (wrong - arguments) / 4, memory_.word(wrong));
  if (const std::optional<Address> wild = memory_.takeFault()) [[unlikely]]
    return refuse(tellWild(*wild));
  if (vm_.stop.called() && vm_.interrupt(operation)) [[unlikely]]
    return StepResult::kYielded;  // and is never stepped again
  // The command may have changed where the answer goes, and what comes next.
  const uint32_t span = spanOf(memory_);
  const Address target = isWild(state_.ip, span) ? 0 : load(memory_.base() + state_.ip);
  if (isWild(target, span)) return refuse("there is no memory at its address");
  if (ScriptNativeCode* native = vm_.native(); native && load(memory_.marks() + target)) native->beforeWrite(target, 4);
  store(memory_.base() + target, static_cast<Word>(answer));
  state_.ip += 4;
  return StepResult::kGoesOn;
}

NativeExit ScriptContext::RunNativeCommand(ScriptState* state, Address operation) {
  ScriptContext& context = *state->context;
  const ScriptNativeCode& native = *context.vm_.native();
  const uint32_t changes = native.changes();
  try {
    const StepResult result = context.runCommand(operation);
    if (result != StepResult::kGoesOn)
      return result == StepResult::kYielded ? NativeExit::kYielded : NativeExit::kFailed;
  } catch (...) {  // which cannot pass through machine code
    context.thrown_ = std::current_exception();
    return NativeExit::kThrown;
  }
  native.refresh(*state);
  return state->ip == operation + 16 && native.changes() == changes ? NativeExit::kGoOn : NativeExit::kMoved;
}

// The code changes while it runs: results are stored into operand words of later operations. So every operand is read
// when its operation runs, and nothing is decoded before.
//
// Safety costs one comparison for an address that is written or read through. The instruction pointer is checked only
// where it jumps: behind the memory that scripts may touch lie zeros, and an operation 0 yields.
template <bool native>
StepResult ScriptContext::interpret() {
  static const void* const kOperations[] = {
      &&yield,       &&ret,        &&retValue,  &&getResult, &&call,         &&command,  &&jump,           &&jumpTable,
      &&push,        &&pushFrom,   &&pop,       &&reserve,   &&drop,         &&add,      &&subtract,       &&multiply,
      &&quotient,    &&rest,       &&modulo,    &&bitAnd,    &&bitOr,        &&bitXor,   &&bitNot,         &&logicalNot,
      &&shiftRight,  &&shiftLeft,  &&increment, &&decrement, &&incSlot,      &&decSlot,  &&jumpIfZero,     &&set,
      &&copy,        &&setThrough, &&setSlot,   &&getSlot,   &&copyToSlot,   &&copySlot, &&getThroughSlot, &&getThrough,
      &&slotAddress, &&less,       &&lessEqual, &&greater,   &&greaterEqual, &&equal,    &&notEqual};
  constexpr Word kOperationCount = sizeof kOperations / sizeof *kOperations;
  static_assert(kOperationCount == code::kOperationCount);

  uint8_t* const base = memory_.base();
  const uint8_t* const marks = memory_.marks();
  const Address stackFirst = state_.stackFirst, stackEnd = state_.stackEnd;
  uint32_t span = spanOf(memory_);
  const uint8_t* ip = base + state_.ip;
  Address sp = state_.sp;
  const char* reason;
  Word target;

#define W(n) load(ip + 4 + 4 * (n))
#define IS_WILD(address) isWild(static_cast<Address>(address), span)
#define CHECK(address)               \
  if (IS_WILD(address)) [[unlikely]] \
  goto wildAddress
// The address is checked already. Machine code hears of a change before it is made.
#define STORE(address, value)                \
  do {                                       \
    const Address place = address;           \
    if constexpr (native)                    \
      if (load(marks + place)) [[unlikely]]  \
        vm_.native()->beforeWrite(place, 4); \
    store(base + place, value);              \
  } while (0)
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
#define BINARY(expression)              \
  do {                                  \
    const Word a = W(0), b = W(1);      \
    const Address to = W(2);            \
    CHECK(to);                          \
    const Word calculated = expression; \
    STORE(to, calculated);              \
    NEXT(4);                            \
  } while (0)
#define COMPARE(operator) BINARY(static_cast<int32_t>(a) operator static_cast<int32_t>(b))

  if (IS_WILD(state_.ip)) return fail(state_.ip, "there is no code");
  DISPATCH();

yield:
  state_.ip = static_cast<Address>(ip - base) + 4;
  state_.sp = sp;
  return StepResult::kYielded;

ret:
  if (sp < stackFirst + 4) goto stackEmpty;
  sp -= 4;
  target = load(base + sp);
  if (target) goto jumpToTarget;
  state_.ip = static_cast<Address>(ip - base) + 4;
  state_.sp = sp;
  return StepResult::kEnded;
retValue:
  if (sp < stackFirst + 4) goto stackEmpty;
  sp -= 4;
  target = load(base + sp);
  if (target) {
    state_.result = W(0);
    goto jumpToTarget;
  }
  state_.ip = static_cast<Address>(ip - base) + 4;
  state_.sp = sp;
  return StepResult::kEnded;
getResult : {
  const Address to = W(0);
  CHECK(to);
  STORE(to, state_.result);
  NEXT(2);
}
call:
  if (sp > stackEnd - 4) goto stackFull;
  store(base + sp, static_cast<Address>(ip - base) + 8);
  sp += 4;
  target = W(0);
  goto jumpToTarget;

command:
  state_.sp = sp;
  if (const StepResult result = runCommand(static_cast<Address>(ip - base)); result != StepResult::kGoesOn)
    return result;
  span = spanOf(memory_);
  sp = state_.sp;
  ip = base + state_.ip;
  DISPATCH();

// No code goes round in a circle without coming by here.
jumpToTarget:
  if (vm_.stop.called()) [[unlikely]] {
    state_.ip = target;
    state_.sp = sp;
    if (vm_.interrupt(target)) return StepResult::kYielded;  // and is never stepped again
    span = spanOf(memory_);
  }
  if (IS_WILD(target)) [[unlikely]] {
    reason = "it jumps to where no code is";
    goto failed;
  }
  ip = base + target;
  if constexpr (native) {
    if (vm_.native()->find(target)) {
      state_.ip = target;
      state_.sp = sp;
      return StepResult::kGoesOn;
    }
  }
  DISPATCH();
jump:
  target = W(0);
  goto jumpToTarget;
jumpTable : {
  const uint64_t at = static_cast<uint64_t>(ip - base) + 8 + uint64_t{W(0)} * 4;
  if (at > 0xFFFFFFFF) goto wildAddress;
  CHECK(at);
  target = load(base + at);
  goto jumpToTarget;
}
jumpIfZero:
  if (W(0)) NEXT(3);
  target = W(1);
  goto jumpToTarget;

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
  STORE(to, load(base + sp));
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
#define MOVE(value, to)       \
  do {                        \
    const Word moved = value; \
    const Address where = to; \
    CHECK(where);             \
    STORE(where, moved);      \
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
  STORE(valueAt, value + 1);
  NEXT(2);
}
decrement : {
  READ(value, W(0));
  STORE(valueAt, value - 1);
  NEXT(2);
}
incSlot : {
  READ(value, sp - W(0));
  STORE(valueAt, value + 1);
  NEXT(2);
}
decSlot : {
  READ(value, sp - W(0));
  STORE(valueAt, value - 1);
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
  state_.ip = static_cast<Address>(ip - base);
  state_.sp = sp;
  return fail(state_.ip, reason);
}

}  // namespace vn
