// The dialogs that scripts open.
#include "base/text.h"
#include "platform/encoding.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// Texts that are not given stay as they were.
int32_t CmdSetInputDialog(Game& game, const Args& args) {
  TextRequest& dialog = game.inputDialog;
  if (args.hasText(0)) dialog.title = args.text(0);
  if (args.hasText(1)) dialog.text = args.text(1);
  dialog.doubleByteOnly = args.byte(2) != 0;
  dialog.maximumBytes = args.byte(3);  // byte 4 opened the input method, which every text field now does
  dialog.width = args.number(5);
  const Point position{args.number(6), args.number(7)};
  dialog.position = position.x >= 0 && position.y >= 0 ? std::optional(position) : std::nullopt;
  return 0;
}

// The script's buffer holds what the player finds in the field, and then what he entered.
int32_t CmdRunInputDialog(Game& game, const Args& args) {
  constexpr uint32_t kLongest = 254;
  TextRequest dialog = game.inputDialog;
  if (dialog.title.empty()) dialog.title = sjis("データ入力");
  const uint32_t block = args.memory().blockSize(args.word(0));
  const uint32_t room = block ? std::min(block - 1, kLongest) : kLongest;
  dialog.maximumBytes = dialog.maximumBytes ? std::min(dialog.maximumBytes, room) : room;
  dialog.value = cutToBytes(args.text(0), dialog.maximumBytes);
  const bool entered = game.platform.dialogs().text(dialog) && !dialog.value.empty();
  if (!args.hasText(0)) return 2;
  if (!entered) return 1;
  args.putText(0, dialog.value, room + 1);
  return 0;
}

}  // namespace

CommandFamily dialogCommands() {
  return {
      COMMAND(CmdRunInputDialog),
      COMMAND(CmdSetInputDialog),
  };
}

}  // namespace vn
