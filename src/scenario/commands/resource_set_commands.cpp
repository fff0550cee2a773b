// Whole screens from layout files, and what they have made: set A holds pictures with their sprites, set B controls.
#include "platform/log.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

int32_t handleOf(const Args& args, const Watched* object, Family family) {
  return static_cast<int32_t>(args.handles().handleOf(object, family));
}

// What a set tells of an item: handles, and its size and frames. Set B has one handle.
std::vector<int32_t> valuesOf(const Args& args, const ResourceSetA::Item& item) {
  return {handleOf(args, item.image.get(), Family::kImage), handleOf(args, item.sprite.get(), Family::kNode),
          item.size.width, item.size.height, item.size.frames};
}
std::vector<int32_t> valuesOf(const Args& args, const ResourceSetB::Item& item) {
  return {handleOf(args, item.object.get(), Family::kControl), item.size.width, item.size.height, item.size.frames};
}

// Number of the item, then a variable for each value. 0: there is no such item.
template <class Set>
int32_t getEntry(const Set& set, const Args& args) {
  if (args.word(0) >= set.items().size()) return 0;
  int i = 1;
  for (const int32_t value : valuesOf(args, set.items()[args.word(0)])) {
    args.out(i++).set(value);
  }
  return 1;
}

// First item, their number (0: to the end), then an array of words for each value. How many there were.
template <class Set>
int32_t getEntries(const Set& set, const Args& args) {
  const auto size = static_cast<int64_t>(set.items().size());
  const int64_t first = std::clamp<int64_t>(args.number(0), 0, size);
  const int64_t count = args.number(1) == 0 ? size - first : std::clamp<int64_t>(args.number(1), 0, size - first);
  for (int64_t n = 0; n < count; ++n) {
    int i = 2;
    for (const int32_t value : valuesOf(args, set.items()[first + n])) {
      if (const Address array = args.out(i++).address()) {
        args.memory().setWord(array + static_cast<Address>(4 * n), static_cast<Word>(value));
      }
    }
  }
  return static_cast<int32_t>(count);
}

// Canvas, file, priority, whether into its second list, whether the background has 8 bits.
int32_t CmdLoadResourceSetA(Game& game, const Args& args) {
  constexpr int32_t kNoCanvas = -2;
  DrawStage* stage = ResolveStage(args.object<EngineBitmap>(0));
  return stage ? game.spriteSet.Load(stage, args.text(1), args.word(2), args.flag(3), args.flag(4)) : kNoCanvas;
}
int32_t CmdClearResourceSetA(Game& game, const Args&) {
  game.spriteSet.Clear();
  return 0;
}
int32_t CmdGetResourceSetACount(Game& game, const Args&) { return static_cast<int32_t>(game.spriteSet.items().size()); }
int32_t CmdGetResourceSetAEntry(Game& game, const Args& args) { return getEntry(game.spriteSet, args); }
int32_t CmdGetResourceSetAEntries(Game& game, const Args& args) {
  getEntries(game.spriteSet, args);
  return 1;
}

// File, id of the first control (below 0: none), priority, whether the pictures have a green that is see-through.
int32_t CmdLoadResourceSetB(Game& game, const Args& args) {
  if (!game.widgets.stage()) logWarning("no buttons are made: SetControlCanvas comes first");
  return game.controlSet.Load(args.text(0), args.number(1), args.word(2), args.flag(3));
}
int32_t CmdClearResourceSetB(Game& game, const Args&) {
  game.controlSet.Clear();
  return 0;
}
int32_t CmdGetResourceSetBCount(Game& game, const Args&) {
  return static_cast<int32_t>(game.controlSet.items().size());
}
int32_t CmdGetResourceSetBEntry(Game& game, const Args& args) { return getEntry(game.controlSet, args); }
int32_t CmdGetResourceSetBEntries(Game& game, const Args& args) { return getEntries(game.controlSet, args) > 0; }

}  // namespace

CommandFamily resourceSetCommands() {
  return {
      COMMAND(CmdLoadResourceSetA),       COMMAND(CmdClearResourceSetA),      COMMAND(CmdGetResourceSetACount),
      COMMAND(CmdGetResourceSetAEntry),   COMMAND(CmdGetResourceSetAEntries), COMMAND(CmdLoadResourceSetB),
      COMMAND(CmdClearResourceSetB),      COMMAND(CmdGetResourceSetBCount),   COMMAND(CmdGetResourceSetBEntry),
      COMMAND(CmdGetResourceSetBEntries),
  };
}

}  // namespace vn
