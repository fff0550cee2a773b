// The operations of compiled scripts. The words of the code number them in this order; the operands follow in the next
// words. What each does stands in script_context.cpp.
#pragma once

#include <cstdint>

// Name, number of operands, and whether the last of them is the address where the result goes. A slot is a word of the
// stack, counted in bytes from its top.
#define SCRIPT_OPERATIONS(OPERATION)  \
  OPERATION(kYield, 0, false)         \
  OPERATION(kReturn, 0, false)        \
  OPERATION(kReturnValue, 1, false)   \
  OPERATION(kGetResult, 1, true)      \
  OPERATION(kCallCode, 1, false)      \
  OPERATION(kCommand, 3, true)        \
  OPERATION(kJump, 1, false)          \
  OPERATION(kJumpTable, 1, false)     \
  OPERATION(kPush, 1, false)          \
  OPERATION(kPushFrom, 1, false)      \
  OPERATION(kPop, 1, true)            \
  OPERATION(kReserve, 1, false)       \
  OPERATION(kDrop, 1, false)          \
  OPERATION(kAdd, 3, true)            \
  OPERATION(kSubtract, 3, true)       \
  OPERATION(kMultiply, 3, true)       \
  OPERATION(kDivide, 3, true)         \
  OPERATION(kRemainder, 3, true)      \
  OPERATION(kModulo, 3, true)         \
  OPERATION(kBitAnd, 3, true)         \
  OPERATION(kBitOr, 3, true)          \
  OPERATION(kBitXor, 3, true)         \
  OPERATION(kBitNot, 2, true)         \
  OPERATION(kNot, 2, true)            \
  OPERATION(kShiftRight, 3, true)     \
  OPERATION(kShiftLeft, 3, true)      \
  OPERATION(kIncrement, 1, true)      \
  OPERATION(kDecrement, 1, true)      \
  OPERATION(kIncrementSlot, 1, false) \
  OPERATION(kDecrementSlot, 1, false) \
  OPERATION(kJumpIfZero, 2, false)    \
  OPERATION(kSet, 2, true)            \
  OPERATION(kCopy, 2, true)           \
  OPERATION(kSetThrough, 2, false)    \
  OPERATION(kSetSlot, 2, false)       \
  OPERATION(kGetSlot, 2, true)        \
  OPERATION(kCopyToSlot, 2, false)    \
  OPERATION(kCopySlot, 2, false)      \
  OPERATION(kGetThroughSlot, 2, true) \
  OPERATION(kGetThrough, 2, true)     \
  OPERATION(kSlotAddress, 2, true)    \
  OPERATION(kLess, 3, true)           \
  OPERATION(kLessEqual, 3, true)      \
  OPERATION(kGreater, 3, true)        \
  OPERATION(kGreaterEqual, 3, true)   \
  OPERATION(kEqual, 3, true)          \
  OPERATION(kNotEqual, 3, true)

namespace vn::code {

#define NAME(name, operands, stores) name,
enum Operation : uint32_t { SCRIPT_OPERATIONS(NAME) kOperationCount };
#undef NAME

struct OperationShape {
  uint8_t operands;
  bool stores;
};
#define SHAPE(name, operands, stores) {operands, stores},
constexpr OperationShape kShapes[] = {SCRIPT_OPERATIONS(SHAPE)};
#undef SHAPE

constexpr uint32_t kListEnd = 0xFFFFFFFF;  // closes the targets behind kJumpTable's operand

}  // namespace vn::code
