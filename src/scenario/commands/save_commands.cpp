// Save slots, the held state, and what the game's own screens need of the system.
#include <algorithm>

#include "objects/compositor/stage_canvas.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"

namespace vn {
namespace {

// --- What a save says. The title and the switch may change until then.

int32_t CmdSetSaveInfo(Game& game, const Args& args) {
  // Zero is turned away before anything is stored, so a refused call leaves the entry, title and
  // switch of the last accepted call in place.
  if (args.word(0) == 0) return 0;
  game.restartEntry = static_cast<uint16_t>(args.word(0));
  game.saves.title = args.word(1);
  game.saves.messageSwitch = args.word(2);
  return 1;
}
// Nothing ever asks for the marks.
int32_t CmdMarkSaveVariable(Game&, const Args& args) { return args.word(0) != 0; }
int32_t CmdSetSaveCapture(Game& game, const Args& args) {
  game.saves.canvas = args.word(0);
  game.saves.pictureName = args.word(1);
  return 1;
}

// --- Slots: page and slot first.

int32_t CmdSetLoadSlot(Game& game, const Args& args) {
  // Nothing is loaded here: the call only notes the path in pendingFile. If no path can be made
  // for the page and slot, the answer is 1 and an earlier pendingFile stays as it was.
  std::string path;
  if (game.saves.SlotFilePath(path, args.number(0), args.number(1)) != 0) return 1;
  game.saves.pendingFile = path;
  return 0;
}
int32_t CmdSaveSlot(Game& game, const Args& args) { return game.saves.SaveSlotFile(args.number(0), args.number(1)); }
int32_t CmdLoadSlot(Game& game, const Args& args) { return game.saves.LoadSlotFile(args.number(0), args.number(1)); }

// Unlike the other slot commands, this one has the output buffer first, with page and slot behind
// it at 1 and 2. A zero buffer address answers 1 before the slot is looked at.
int32_t CmdGetSlotCaption(Game& game, const Args& args) {
  constexpr uint32_t kLongest = 160;
  if (args.word(0) == 0) return 1;
  const uint8_t kind = args.byte(3);
  // Kinds 0 and 1 are cast straight to the enum, so its values 0 and 1 must keep their meaning for
  // scripts. Every larger byte, say 2 or 7, becomes kReturnAndLine, which keeps the cast from
  // making a value outside the enum.
  const auto separator = kind > 1 ? SaveSlots::Separator::kReturnAndLine : static_cast<SaveSlots::Separator>(kind);
  std::string text;
  const int code = game.saves.GetSlotCaption(text, args.number(1), args.number(2), separator);
  // The script's buffer is written only on success; with any other code it keeps its old content.
  if (code == 0) args.putText(0, text, kLongest);
  return code;
}

// Copies without scaling or converting depth, so the target must have 32 bits and exactly the size
// of SaveHeader::kPicture. Otherwise it returns false before touching a pixel. The pixels must
// hold width * height * 3 bytes.
bool drawPicture(const Bytes& pixels, DibSurface* target) {
  const Size size = SaveHeader::kPicture;
  if (!target || target->GetBits() != 32 || target->GetWidth() != size.width || target->GetHeight() != size.height)
    return false;
  // The source is one packed run of 3-byte pixels, so this pointer runs on from row to row. The
  // target's row pointer is fetched anew for each row, so its rows need not lie directly behind
  // each other.
  const uint8_t* from = pixels.data();
  for (int32_t y = 0; y < size.height; ++y) {
    uint8_t* to = target->GetRowPointer(y);
    for (int32_t x = 0; x < size.width; ++x, from += 3, to += 4) {
      std::copy_n(from, 3, to);
      // The saved picture has no fourth byte; 0xFF makes each pixel opaque.
      to[3] = 0xFF;
    }
  }
  target->MarkAllChanged();
  return true;
}

// Page, slot [picture, title (44 bytes), message (144 bytes), date; whether the message is broken into lines].
int32_t CmdReadSlotInfo(Game& game, const Args& args) {
  constexpr int kPicture = 2, kTitle = 3, kMessage = 4, kDate = 5, kLines = 6;
  constexpr uint32_t kTitleBytes = 44, kMessageBytes = 144, kDateBytes = 32;
  SaveSlots::SlotInfo info;
  // A nonzero code goes to the script as it is, before any output is written. The picture comes
  // next, so a target that does not fit answers 1 with all text buffers still untouched.
  if (const int code = game.saves.ReadSlotInfo(info, args.number(0), args.number(1))) return code;
  if (args.hasText(kPicture) && !drawPicture(info.header.picture, ResolveSurface(args.object<EngineBitmap>(kPicture))))
    return 1;
  if (args.hasText(kTitle)) args.putText(kTitle, info.header.title.view(), kTitleBytes);
  const std::string_view message = info.header.message.view();
  if (args.hasText(kMessage))
    args.putText(kMessage, args.flag(kLines) ? info.header.MessageInLines() : std::string(message), kMessageBytes);
  if (args.hasText(kDate)) args.putText(kDate, info.date, kDateBytes);
  return 0;
}

int32_t CmdWriteSlotMessage(Game& game, const Args& args) {
  // Without a text at argument 2 nothing is written: the call then only tests whether page and
  // slot give a path, with 0 for yes and -1 for no.
  if (args.hasText(2)) return game.saves.WriteSlotMessage(args.number(0), args.number(1), args.text(2));
  std::string path;
  return game.saves.SlotFilePath(path, args.number(0), args.number(1)) ? -1 : 0;
}
int32_t CmdCopySlot(Game& game, const Args& args) {
  return game.saves.CopySlotFile(args.number(0), args.number(1), args.number(2), args.number(3));
}
int32_t CmdDeleteSlot(Game& game, const Args& args) {
  return game.saves.DeleteSlotFile(args.number(0), args.number(1));
}

// --- The state that is held in memory.

int32_t CmdHoldState(Game& game, const Args&) { return game.saves.HoldGameState(); }
int32_t CmdRestoreHeldState(Game& game, const Args&) { return game.saves.RestoreHeldGameState(); }
int32_t CmdHasHeldState(Game& game, const Args&) { return game.saves.holdsState(); }
int32_t CmdDropHeldState(Game& game, const Args&) {
  game.saves.DropHeldGameState();
  return 0;
}

}  // namespace

// The handlers have internal linkage, so a new one can be reached from outside only once it is
// listed here.
CommandFamily saveCommands() {
  return {
      COMMAND(CmdSetSaveInfo),      COMMAND(CmdMarkSaveVariable), COMMAND(CmdSetSaveCapture), COMMAND(CmdSetLoadSlot),
      COMMAND(CmdSaveSlot),         COMMAND(CmdLoadSlot),         COMMAND(CmdGetSlotCaption), COMMAND(CmdReadSlotInfo),
      COMMAND(CmdWriteSlotMessage), COMMAND(CmdCopySlot),         COMMAND(CmdDeleteSlot),     COMMAND(CmdHoldState),
      COMMAND(CmdRestoreHeldState), COMMAND(CmdHasHeldState),     COMMAND(CmdDropHeldState),
  };
}

}  // namespace vn
