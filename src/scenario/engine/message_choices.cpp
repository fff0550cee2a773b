#include "scenario/engine/message_choices.h"

#include "scenario/engine/game.h"

namespace vn {

namespace {

// The flags of one script, which may be read anew at any time.
class ScriptChoiceMarks : public ChosenMarks {
 public:
  ScriptChoiceMarks(BlockFlags& flags, int block) : flags_(flags), block_(block) {}
  bool isSet(uint32_t number) const override {
    const BitArray* marks = flags_.choiceFlags(block_);
    return marks && marks->testBit(number);
  }
  void set(uint32_t number) override {
    if (BitArray* marks = flags_.choiceFlags(block_)) marks->setBit(number, true);
  }

 private:
  BlockFlags& flags_;
  const int block_;
};

}  // namespace

void SetChoiceMenu(Game& game, ChoiceMenu* menu) {
  ClearChoiceMarks(game);
  game.choiceMenu = menu;
}

void BindChoiceMarks(Game& game) {
  if (!game.choiceMenu) return;
  BlockFlags& flags = game.scripts.blocks;
  const MessageMark& first = game.textDrawer.firstChoiceMark();
  const int block = first.owner == 0 ? flags.current() : static_cast<int>(flags.blocks().size()) - 1;
  game.choiceMenu->targets = {.firstMark = first.number};
  if (first.owner < kUnmarked) game.choiceMenu->targets.marks = std::make_shared<ScriptChoiceMarks>(flags, block);
}

void ClearChoiceMarks(Game& game) {
  if (game.choiceMenu) game.choiceMenu->targets = {};
}

void ClearMessages(Game& game) {
  ClearChoiceMarks(game);
  game.textDrawer.Clear();
}

}  // namespace vn
