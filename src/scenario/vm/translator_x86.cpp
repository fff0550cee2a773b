// Script code becomes code for x86-64.
//
// Before every operation the memory is as the interpreter would have left it, so that every operation can be left to
// it: what machine code cannot do, or what is an error, it finds out before it has changed anything. Within straight
// code the translator remembers which register or constant a word of the file holds, and the word is not read again.
#include "scenario/vm/translator.h"

#if defined(__x86_64__) && defined(__linux__)

#include <asmjit/x86.h>

#include <algorithm>
#include <array>

#include "scenario/vm/operations.h"

namespace vn {
namespace {

using namespace code;
namespace x86 = asmjit::x86;
using asmjit::Label;
using x86::eax;
using x86::ecx;
using x86::edx;
using x86::Gp;
using x86::Mem;

// eax, ecx and edx serve within an operation, the pool holds known words, and the others keep their meaning.
constexpr Gp kMemory = x86::rbx, kState = x86::rbp, kStack = x86::r12, kMarks = x86::r13, kEntries = x86::r14;
constexpr Gp kSaved[] = {x86::rbx, x86::rbp, x86::r12, x86::r13, x86::r14, x86::r15};
constexpr Gp kPool[] = {x86::esi, x86::edi, x86::r8d, x86::r9d, x86::r10d, x86::r11d, x86::r15d};

#define STATE(member) x86::dword_ptr(kState, offsetof(ScriptState, member))
Mem memoryAt(Address address) { return x86::dword_ptr(kMemory, static_cast<int32_t>(address)); }
Mem memoryAt(Gp address) { return x86::dword_ptr(kMemory, address.r64()); }
Mem stackAt(int32_t distance) { return x86::dword_ptr(kMemory, kStack, 0, distance); }

// A word as the translator knows it: a constant, or where it lies in the pool.
struct Value {
  int place = -1;
  Word constant = 0;
  bool isConstant() const { return place < 0; }
  Gp gp() const { return kPool[place]; }
};

class Translator {
 public:
  Translator(ScriptMemory& memory, CodeWords& words, const NativeTables& tables)
      : memory_(memory), words_(words), tables_(tables), labels_(words.flags.size()) {}
  std::optional<Translation> run();

 private:
  void emitWayIn();
  void emitWaysOut();
  void emitOperation(Word operation);
  void emitCalculation(Word operation);
  void emitDivision(Word operation, Value a, Value b, Gp to);
  void emitCommand();

  // Leaves the operation at hand to the interpreter.
  Label otherwise();
  void checkCall();  // before a jump that may lead round in a circle
  template <class Before>
  void jumpTo(Value target, Before before);
  template <class Before>
  void jumpTo(Gp target, Before before);  // changes it
  void leaveAt(Address next, NativeExit exit);

  Address operandAddress(uint32_t number) const { return at_ + 4 + 4 * number; }
  Value operand(uint32_t number);
  Value load(Value address);
  void store(Value address, Value value);
  // Where the slot at this distance from the top of the stack lies: in ecx.
  Mem slot(Value distance);
  void checkAddress(Gp address);
  void checkRoom();    // for a word on the stack
  void checkFilled();  // a word lies on it
  template <class Emit>
  void emitWith(Emit emit, Value value) {  // an instruction takes a register or a constant
    value.isConstant() ? emit(asmjit::Imm(static_cast<int32_t>(value.constant))) : emit(value.gp());
  }
  void move(const Mem& to, Value value);
  void move(Gp to, Value value);

  bool isOwn(Address address) const { return address - words_.first <= words_.size - 4; }  // all words of the file
  Value newPlace();
  Value use(Value value);
  void remember(Address address, Value value);
  void forget(Address address);

  asmjit::CodeHolder code_;
  x86::Assembler a_;
  ScriptMemory& memory_;
  CodeWords& words_;
  const NativeTables& tables_;
  Address at_ = 0, next_ = 0;  // the operation at hand, and what follows it
  std::vector<Label> labels_;  // of the operations that can be entered
  Label leave_, interpret_, otherwise_;
  std::vector<std::pair<Label, Address>> leftOver_;

  struct Known {
    Address address;
    Value value;
  };
  std::vector<Known> known_;  // words of the file, the latest last
  std::array<uint32_t, std::size(kPool)> lastUse_{};
  uint32_t uses_ = 0;
};

// --- Known words.

// The place that was not used for the longest time. No operation needs as many as there are.
Value Translator::newPlace() {
  const auto oldest = std::min_element(lastUse_.begin(), lastUse_.end());
  const Value value{static_cast<int>(oldest - lastUse_.begin())};
  std::erase_if(known_, [&](const Known& known) { return known.value.place == value.place; });
  return use(value);
}

Value Translator::use(Value value) {
  if (!value.isConstant()) lastUse_[value.place] = ++uses_;
  return value;
}

void Translator::remember(Address address, Value value) {
  constexpr size_t kMost = 16;
  if (known_.size() == kMost) known_.erase(known_.begin());
  known_.push_back({address, value});
}

void Translator::forget(Address address) {
  std::erase_if(known_, [&](const Known& known) { return known.address + 3 - address <= 6; });
}

// --- Operands and memory.

Value Translator::operand(uint32_t number) {
  const Address address = operandAddress(number);
  uint8_t& flags = words_.flags[(address - words_.first) / 4];
  if (flags & CodeWords::kWritten) return load({.constant = address});
  flags |= CodeWords::kFixed;
  return {.constant = memory_.word(address)};
}

void Translator::checkAddress(Gp address) {
  a_.lea(eax, x86::ptr(address.r64(), -static_cast<int32_t>(ScriptMemory::kFirst)));
  a_.cmp(eax, STATE(span));
  a_.ja(otherwise());
}

Value Translator::load(Value address) {
  if (!address.isConstant()) {
    checkAddress(address.gp());
    const Value value = newPlace();
    a_.mov(value.gp(), memoryAt(address.gp()));
    return value;
  }
  const auto known =
      std::find_if(known_.rbegin(), known_.rend(), [&](const Known& each) { return each.address == address.constant; });
  if (known != known_.rend()) return use(known->value);
  if (!memory_.contains(address.constant, 4)) a_.jmp(otherwise());
  const Value value = newPlace();
  a_.mov(value.gp(), memoryAt(address.constant));
  if (isOwn(address.constant)) remember(address.constant, value);
  return value;
}

void Translator::move(const Mem& to, Value value) {
  emitWith([&](const auto& from) { a_.mov(to, from); }, value);
}
void Translator::move(Gp to, Value value) {
  emitWith([&](const auto& from) { a_.mov(to, from); }, value);
}

// The last thing that an operation does.
void Translator::store(Value address, Value value) {
  const auto checkMarks = [&](const Mem& marks) {
    a_.cmp(marks, 0);
    a_.jne(otherwise());
  };
  if (!address.isConstant()) {
    checkAddress(address.gp());
    checkMarks(x86::dword_ptr(kMarks, address.gp().r64()));
    move(memoryAt(address.gp()), value);
    known_.clear();
    return;
  }
  const Address to = address.constant;
  if (!memory_.contains(to, 4)) return static_cast<void>(a_.jmp(otherwise()));
  bool safe = isOwn(to);
  words_.forEachWord(to, 4, [&](uint8_t flags) { safe &= (flags & CodeWords::kWritten) != 0; });
  if (!safe) checkMarks(x86::dword_ptr(kMarks, static_cast<int32_t>(to)));
  move(memoryAt(to), value);
  forget(to);
  if (isOwn(to)) remember(to, value);
}

Mem Translator::slot(Value distance) {
  a_.mov(ecx, kStack.r32());
  emitWith([&](const auto& bytes) { a_.sub(ecx, bytes); }, distance);
  a_.cmp(ecx, STATE(stackFirst));
  a_.jb(otherwise());
  a_.mov(eax, STATE(stackEnd));
  a_.sub(eax, 4);
  a_.cmp(ecx, eax);
  a_.ja(otherwise());
  return memoryAt(ecx);
}

void Translator::checkRoom() {
  a_.lea(eax, x86::ptr(kStack, 4));
  a_.cmp(eax, STATE(stackEnd));
  a_.ja(otherwise());
}
void Translator::checkFilled() {
  a_.lea(eax, x86::ptr(kStack, -4));
  a_.cmp(eax, STATE(stackFirst));
  a_.jb(otherwise());
}

// --- Ways in, out and elsewhere.

Label Translator::otherwise() {
  if (!otherwise_.isValid()) leftOver_.emplace_back(otherwise_ = a_.newLabel(), at_);
  return otherwise_;
}

void Translator::checkCall() {
  a_.mov(x86::rax, reinterpret_cast<uint64_t>(tables_.called));
  a_.cmp(x86::byte_ptr(x86::rax), 0);
  a_.jne(otherwise());
}

void Translator::emitWayIn() {
  for (const Gp& saved : kSaved) a_.push(saved);
  a_.sub(x86::rsp, 8);
  a_.mov(x86::qword_ptr(x86::rdx), x86::rsp);
  a_.mov(kState, x86::rdi);
  a_.mov(kMemory, reinterpret_cast<uint64_t>(memory_.base()));
  a_.mov(kMarks, reinterpret_cast<uint64_t>(memory_.marks()));
  a_.mov(kEntries, reinterpret_cast<uint64_t>(tables_.entries));
  a_.mov(kStack.r32(), STATE(sp));
  a_.jmp(x86::rsi);
}

void Translator::emitWaysOut() {
  for (const auto& [label, operation] : leftOver_) {
    a_.bind(label);
    a_.mov(eax, operation);
    a_.jmp(interpret_);
  }
  a_.bind(interpret_);
  a_.mov(STATE(ip), eax);
  a_.mov(eax, static_cast<uint32_t>(NativeExit::kInterpret));
  a_.bind(leave_);
  a_.mov(STATE(sp), kStack.r32());
  a_.add(x86::rsp, 8);
  for (size_t i = std::size(kSaved); i > 0; --i) a_.pop(kSaved[i - 1]);
  a_.ret();
}

void Translator::leaveAt(Address next, NativeExit exit) {
  a_.mov(STATE(ip), next);
  a_.mov(eax, static_cast<uint32_t>(exit));
  a_.jmp(leave_);
}

// `before` changes the stack, once it is sure that there is machine code to go to.
template <class Before>
void Translator::jumpTo(Gp target, Before before) {
  checkCall();
  a_.ror(target, 2);  // what is no multiple of 4 becomes too large
  a_.cmp(target, STATE(entries));
  a_.jae(otherwise());
  a_.mov(x86::rax, x86::qword_ptr(kEntries, target.r64(), 3));
  a_.test(x86::rax, x86::rax);
  a_.jz(otherwise());
  before();
  a_.jmp(x86::rax);
}

template <class Before>
void Translator::jumpTo(Value target, Before before) {
  if (target.isConstant() && words_.isEntry(target.constant)) {
    if (target.constant <= at_) checkCall();
    before();
    a_.jmp(labels_[(target.constant - words_.first) / 4]);
    return;
  }
  move(ecx, target);
  jumpTo(ecx, before);
}

// --- Operations.

void Translator::emitDivision(Word operation, Value a, Value b, Gp to) {
  const Label byMinusOne = a_.newLabel(), done = a_.newLabel();
  move(ecx, b);
  if (!b.isConstant() || b.constant == 0) {
    a_.test(ecx, ecx);
    a_.jz(otherwise());
  }
  move(eax, a);
  a_.cmp(ecx, -1);  // the processor refuses the most negative value
  a_.je(byMinusOne);
  a_.cdq();
  a_.idiv(ecx);
  if (operation == kDivide) {
    a_.mov(to, eax);
  } else {
    a_.mov(to, edx);
    if (operation == kModulo) {
      a_.add(edx, ecx);
      a_.test(to, to);
      a_.cmovs(to, edx);
    }
  }
  a_.jmp(done);
  a_.bind(byMinusOne);
  if (operation == kDivide) {
    a_.neg(eax);
    a_.mov(to, eax);
  } else {
    a_.mov(to, 0);
  }
  a_.bind(done);
}

// Two values, and where the result goes.
void Translator::emitCalculation(Word operation) {
  const Value a = operand(0), b = operand(1), target = operand(2), result = newPlace();
  const Gp to = result.gp();
  const auto combine = [&](auto emit) {
    move(to, a);
    emitWith(emit, b);
  };
  const auto shift = [&](auto emit) {
    move(to, a);
    if (b.isConstant()) return emit(asmjit::Imm(b.constant & 31));
    a_.mov(ecx, b.gp());
    emit(x86::cl);
  };
  const auto compare = [&](x86::CondCode condition) {
    move(eax, a);
    a_.xor_(to, to);
    emitWith([&](const auto& with) { a_.cmp(eax, with); }, b);
    a_.set(condition, to.r8());
  };
  switch (operation) {
    case kAdd:
      combine([&](const auto& with) { a_.add(to, with); });
      break;
    case kSubtract:
      combine([&](const auto& with) { a_.sub(to, with); });
      break;
    case kMultiply:
      combine([&](const auto& with) { a_.imul(to, with); });
      break;
    case kBitAnd:
      combine([&](const auto& with) { a_.and_(to, with); });
      break;
    case kBitOr:
      combine([&](const auto& with) { a_.or_(to, with); });
      break;
    case kBitXor:
      combine([&](const auto& with) { a_.xor_(to, with); });
      break;
    case kShiftRight:
      shift([&](const auto& by) { a_.sar(to, by); });
      break;
    case kShiftLeft:
      shift([&](const auto& by) { a_.shl(to, by); });
      break;
    case kLess:
      compare(x86::CondCode::kL);
      break;
    case kLessEqual:
      compare(x86::CondCode::kLE);
      break;
    case kGreater:
      compare(x86::CondCode::kG);
      break;
    case kGreaterEqual:
      compare(x86::CondCode::kGE);
      break;
    case kEqual:
      compare(x86::CondCode::kE);
      break;
    case kNotEqual:
      compare(x86::CondCode::kNE);
      break;
    default:
      emitDivision(operation, a, b, to);
  }
  store(target, result);
}

void Translator::emitCommand() {
  a_.mov(STATE(sp), kStack.r32());
  a_.mov(x86::rdi, kState);
  a_.mov(x86::esi, at_);
  a_.mov(x86::rax, reinterpret_cast<uint64_t>(tables_.command));
  a_.call(x86::rax);
  a_.mov(kStack.r32(), STATE(sp));
  a_.test(eax, eax);
  a_.jnz(leave_);
}

void Translator::emitOperation(Word operation) {
  const auto nothing = [] {};
  const auto popWord = [&] { a_.sub(kStack.r32(), 4); };
  switch (operation) {
    case kYield:
      return leaveAt(next_, NativeExit::kYielded);

    case kReturn:
    case kReturnValue: {
      const Label ended = a_.newLabel();
      const Value value = operation == kReturnValue ? operand(0) : Value();
      checkFilled();
      a_.mov(ecx, stackAt(-4));
      a_.test(ecx, ecx);
      a_.jz(ended);
      jumpTo(ecx, [&] {
        if (operation == kReturnValue) move(STATE(result), value);
        popWord();
      });
      a_.bind(ended);
      popWord();
      return leaveAt(at_ + 4, NativeExit::kEnded);
    }
    case kGetResult: {
      const Value target = operand(0), value = newPlace();
      a_.mov(value.gp(), STATE(result));
      return store(target, value);
    }
    case kCallCode: {
      const Value target = operand(0);
      checkRoom();
      return jumpTo(target, [&] {
        a_.mov(stackAt(0), next_);
        a_.add(kStack.r32(), 4);
      });
    }
    case kCommand:
      return emitCommand();
    case kJump:
      return jumpTo(operand(0), nothing);
    case kJumpTable: {
      const Value index = operand(0);
      const uint32_t targets = (next_ - at_) / 4 - 3;  // between the operand and the end of the list
      move(ecx, index);
      a_.cmp(ecx, targets);
      a_.jae(otherwise());
      a_.mov(ecx, x86::dword_ptr(kMemory, x86::rcx, 2, static_cast<int32_t>(operandAddress(1))));
      return jumpTo(ecx, nothing);
    }
    case kJumpIfZero: {
      const Value value = operand(0), target = operand(1);
      const Label next = a_.newLabel();
      if (value.isConstant()) {
        if (value.constant == 0) jumpTo(target, nothing);
        return;
      }
      a_.test(value.gp(), value.gp());
      if (target.isConstant() && target.constant > at_ && words_.isEntry(target.constant))
        return static_cast<void>(a_.jz(labels_[(target.constant - words_.first) / 4]));
      a_.jnz(next);
      jumpTo(target, nothing);
      a_.bind(next);
      return;
    }

    case kPush:
    case kPushFrom: {
      const Value value = operation == kPush ? operand(0) : load(operand(0));
      checkRoom();
      move(stackAt(0), value);
      a_.add(kStack.r32(), 4);
      return;
    }
    case kPop: {
      const Value target = operand(0), value = newPlace();
      checkFilled();
      a_.mov(value.gp(), stackAt(-4));
      store(target, value);
      return popWord();
    }
    case kReserve: {
      const Value bytes = operand(0);
      a_.mov(eax, STATE(stackEnd));
      a_.sub(eax, kStack.r32());
      emitWith([&](const auto& with) { a_.cmp(eax, with); }, bytes);
      a_.jb(otherwise());
      return emitWith([&](const auto& with) { a_.add(kStack.r32(), with); }, bytes);
    }
    case kDrop: {
      const Value bytes = operand(0);
      a_.mov(eax, kStack.r32());
      a_.sub(eax, STATE(stackFirst));
      emitWith([&](const auto& with) { a_.cmp(eax, with); }, bytes);
      a_.jb(otherwise());
      return emitWith([&](const auto& with) { a_.sub(kStack.r32(), with); }, bytes);
    }

    case kBitNot: {
      const Value value = operand(0), target = operand(1), result = newPlace();
      move(result.gp(), value);
      a_.not_(result.gp());
      return store(target, result);
    }
    case kNot: {
      const Value value = operand(0), target = operand(1), result = newPlace();
      move(eax, value);
      a_.xor_(result.gp(), result.gp());
      a_.test(eax, eax);
      a_.sete(result.gp().r8());
      return store(target, result);
    }
    case kIncrement:
    case kDecrement: {
      const Value target = operand(0), value = load(target), result = newPlace();
      move(result.gp(), value);
      a_.add(result.gp(), operation == kIncrement ? 1 : -1);
      return store(target, result);
    }
    case kIncrementSlot:
      return static_cast<void>(a_.inc(slot(operand(0))));
    case kDecrementSlot:
      return static_cast<void>(a_.dec(slot(operand(0))));

    case kSet: {
      const Value value = operand(0);
      return store(operand(1), value);
    }
    case kCopy: {
      const Value value = load(operand(0));
      return store(operand(1), value);
    }
    case kSetThrough: {
      const Value value = operand(0);
      return store(load(operand(1)), value);
    }
    case kGetThrough: {
      const Value value = load(load(operand(0)));
      return store(operand(1), value);
    }
    case kSetSlot: {
      const Value value = operand(0);
      return move(slot(operand(1)), value);
    }
    case kGetSlot: {
      const Value distance = operand(0), target = operand(1), value = newPlace();
      a_.mov(value.gp(), slot(distance));
      return store(target, value);
    }
    case kCopyToSlot: {
      const Value value = load(operand(0));
      return move(slot(operand(1)), value);
    }
    case kCopySlot: {
      const Value from = operand(0), to = operand(1), value = newPlace();
      a_.mov(value.gp(), slot(from));
      return move(slot(to), value);
    }
    case kGetThroughSlot: {
      const Value distance = operand(0), target = operand(1), pointer = newPlace();
      a_.mov(pointer.gp(), slot(distance));
      return store(target, load(pointer));
    }
    case kSlotAddress: {
      const Value distance = operand(0), target = operand(1), result = newPlace();
      a_.mov(result.gp(), kStack.r32());
      emitWith([&](const auto& bytes) { a_.sub(result.gp(), bytes); }, distance);
      return store(target, result);
    }
    default:
      return emitCalculation(operation);
  }
}

std::optional<Translation> Translator::run() {
  if (code_.init(asmjit::Environment::host()) != 0 || code_.attach(&a_) != 0) return std::nullopt;
  for (size_t i = 0; i < labels_.size(); ++i)
    if (words_.flags[i] & CodeWords::kEntry) labels_[i] = a_.newLabel();
  leave_ = a_.newLabel(), interpret_ = a_.newLabel();

  emitWayIn();
  for (uint32_t i = 0; i < words_.flags.size();) {
    uint32_t next = i + 1;
    while (next < words_.flags.size() && !(words_.flags[next] & CodeWords::kOperation)) ++next;
    at_ = words_.first + 4 * i;
    next_ = words_.first + 4 * next;
    otherwise_.reset();
    if (words_.flags[i] & CodeWords::kEntry) {
      known_.clear();
      a_.bind(labels_[i]);
    }
    if (words_.flags[i] & (CodeWords::kWritten | CodeWords::kUnknown)) {
      a_.jmp(otherwise());
    } else {
      words_.flags[i] |= CodeWords::kFixed;
      emitOperation(memory_.word(at_));
    }
    i = next;
  }
  at_ = next_;
  otherwise_.reset();
  a_.jmp(otherwise());  // what lies behind the operations
  emitWaysOut();

  Translation result;
  if (code_.flatten() != 0) return std::nullopt;
  result.size = code_.codeSize();
  result.code = ExecutableMemory(result.size);
  uint8_t* const data = result.code.data();
  if (!data || code_.relocateToBase(reinterpret_cast<uint64_t>(data)) != 0 ||
      code_.copyFlattenedData(data, result.size) != 0 || !result.code.seal())
    return std::nullopt;
  for (const Label& label : labels_)
    result.entries.push_back(label.isValid() ? static_cast<uint32_t>(code_.labelOffset(label)) : 0);
  return result;
}

}  // namespace

std::optional<Translation> translate(ScriptMemory& memory, CodeWords& words, const NativeTables& tables) {
  return Translator(memory, words, tables).run();
}

}  // namespace vn

#else

namespace vn {
std::optional<Translation> translate(ScriptMemory&, CodeWords&, const NativeTables&) { return std::nullopt; }
}  // namespace vn

#endif
