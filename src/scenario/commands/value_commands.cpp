// Memory that scripts ask for, angles, random numbers, and single-precision arithmetic on the bits of words.
#include <bit>

#include "base/trig.h"
#include "platform/threads.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t CmdAllocateMemory(Game& game, const Args& args) {
  if (args.number(0) < 1) return 0;
  ScriptBlock block(game.world.memory, args.word(0));
  const Address address = block.address();
  if (address) game.allocated.emplace(address, std::move(block));
  return static_cast<int32_t>(address);
}

int32_t CmdFreeMemory(Game& game, const Args& args) { return static_cast<int32_t>(game.allocated.erase(args.word(0))); }

// `count` items of `size` bytes at the address in argument `i`; null and a fault when they leave the memory.
uint8_t* range(const Args& args, int i, uint64_t count, uint32_t size) {
  const uint64_t bytes = count * size;
  return args.memory().at(args.word(i), static_cast<uint32_t>(std::min<uint64_t>(bytes, 0xFFFFFFFF)));
}

int32_t CmdFillWords(Game&, const Args& args) {
  if (!args.word(0)) return 0;
  const Word value = args.word(1), count = args.word(2);
  if (uint8_t* to = range(args, 0, count, 4))
    for (Word i = 0; i < count; ++i) std::memcpy(to + size_t{i} * 4, &value, 4);
  return 1;
}

int32_t CmdFillBytes(Game&, const Args& args) {
  if (!args.word(0)) return 0;
  const Word count = args.word(2);
  if (uint8_t* to = range(args, 0, count, 1)) std::memset(to, args.byte(1), count);
  return 1;
}

// Forwards and byte by byte: scripts repeat a pattern by copying a block onto what follows it.
int32_t CmdCopyBytes(Game&, const Args& args) {
  if (!args.word(0) || !args.word(1)) return 0;
  const Word count = args.word(2);
  volatile uint8_t* to = range(args, 0, count, 1);
  const uint8_t* from = range(args, 1, count, 1);
  if (to && from)
    for (Word i = 0; i < count; ++i) to[i] = from[i];
  return 1;
}

int32_t CmdSine(Game&, const Args& args) { return sinFixed(args.number(0)); }
int32_t CmdCosine(Game&, const Args& args) { return cosFixed(args.number(0)); }

int32_t CmdPolarToPoint(Game&, const Args& args) {
  const auto times = [&](int32_t factor) {
    return static_cast<Word>(static_cast<int32_t>(static_cast<Word>(factor) * args.word(1)) >> 16);
  };
  const Word x = args.word(2) + times(cosFixed(args.number(0))), y = args.word(3) - times(sinFixed(args.number(0)));
  args.out(4).set(static_cast<int32_t>(x));
  args.out(5).set(static_cast<int32_t>(y));
  return 0;
}

int32_t CmdRandom(Game& game, const Args& args) {
  const Word bound = args.word(0);
  return bound ? static_cast<int32_t>(static_cast<Word>(game.random.next()) % bound) : 0;
}
int32_t CmdSeedRandom(Game& game, const Args& args) {
  game.random.seed(args.word(0));
  return 0;
}

int32_t CmdTwisterRandom(Game& game, const Args& args) {
  if (!game.twister) game.twister.emplace().seed(now());
  const Word bound = args.word(0);
  return bound ? static_cast<int32_t>(game.twister->next() % bound) : 0;
}
int32_t CmdSeedTwister(Game& game, const Args& args) {
  game.twister.emplace().seed(args.word(0));
  return 1;
}

int32_t bits(float value) { return std::bit_cast<int32_t>(value); }
int32_t CmdAddFloat(Game&, const Args& args) { return bits(args.single(0) + args.single(1)); }
int32_t CmdSubtractFloat(Game&, const Args& args) { return bits(args.single(0) - args.single(1)); }
int32_t CmdMultiplyFloat(Game&, const Args& args) { return bits(args.single(0) * args.single(1)); }
int32_t CmdDivideFloat(Game&, const Args& args) { return bits(args.single(0) / args.single(1)); }

// The index of the first of `count` numbers that no other beats.
template <class Beats>
int32_t indexOfBest(const Args& args, Beats beats) {
  const int32_t count = args.number(0);
  if (count < 2 || !args.memory().at(args.address(1), static_cast<uint32_t>(std::min(count, 0x10000000)) * 4)) return 0;
  int32_t best = 0;
  for (int32_t i = 1; i < count; ++i)
    if (beats(args.number(1 + i), args.number(1 + best))) best = i;
  return best;
}
int32_t CmdIndexOfMaximum(Game&, const Args& args) { return indexOfBest(args, std::greater<int32_t>()); }
int32_t CmdIndexOfMinimum(Game&, const Args& args) { return indexOfBest(args, std::less<int32_t>()); }

}  // namespace

CommandFamily valueCommands() {
  return {
      COMMAND(CmdAllocateMemory), {"CmdAllocateZeroedMemory", CmdAllocateMemory},
      COMMAND(CmdFreeMemory),     COMMAND(CmdFillWords),
      COMMAND(CmdFillBytes),      COMMAND(CmdCopyBytes),
      COMMAND(CmdSine),           COMMAND(CmdCosine),
      COMMAND(CmdPolarToPoint),   COMMAND(CmdRandom),
      COMMAND(CmdSeedRandom),     COMMAND(CmdTwisterRandom),
      COMMAND(CmdSeedTwister),    COMMAND(CmdAddFloat),
      COMMAND(CmdSubtractFloat),  COMMAND(CmdMultiplyFloat),
      COMMAND(CmdDivideFloat),    COMMAND(CmdIndexOfMaximum),
      COMMAND(CmdIndexOfMinimum),
  };
}

}  // namespace vn
