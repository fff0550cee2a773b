// The dialogs that scripts open.
#include "base/text.h"
#include "framework/frame_runner.h"
#include "platform/encoding.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/window_commands.h"

namespace vn {
namespace {

// Of a variable, or of a block that the script has asked for.
uint32_t roomAt(const Args& args, int i, uint32_t most) {
  // A block counts only when the argument points at one and textRoom had no smaller limit to give.
  // With `most` at 255, a block of 64 bytes gives 64 and one of 1000 bytes gives 255; where
  // blockSize answers 0, the room stays as textRoom found it.
  const uint32_t room = args.textRoom(i, most), block = args.memory().blockSize(args.word(i));
  return block && room == most ? std::min(block, most) : room;
}

// Texts that are not given stay as they were.
int32_t CmdSetInputDialog(Game& game, const Args& args) {
  TextRequest& dialog = game.inputDialog;
  if (args.hasText(0)) dialog.title = args.text(0);
  if (args.hasText(1)) dialog.text = args.text(1);
  dialog.doubleByteOnly = args.byte(2) != 0;
  // A limit of 0 is kept as it is, and CmdRunInputDialog then lets the size of the script's buffer
  // alone decide.
  dialog.maximumBytes = args.byte(3);  // byte 4 opened the input method, which every text field now does
  dialog.width = args.number(5);
  const Point position{args.number(6), args.number(7)};
  // Both coordinates have to be 0 or more. A pair such as (-1, 40) clears the position altogether
  // instead of keeping its usable half.
  dialog.position = position.x >= 0 && position.y >= 0 ? std::optional(position) : std::nullopt;
  return 0;
}

// The script's buffer holds what the player finds in the field, and then what he entered.
int32_t CmdRunInputDialog(Game& game, const Args& args) {
  constexpr uint32_t kLongest = 254;
  // Works on a copy, so that the default title, the tightened limit and the entered text do not
  // stay behind in the settings for the next dialog.
  TextRequest dialog = game.inputDialog;
  if (dialog.title.empty()) dialog.title = sjis("データ入力");
  // One byte is held back for the closing zero: a block of 16 bytes leaves room for 15, and no
  // buffer gets more than 254.
  const uint32_t room = roomAt(args, 0, kLongest + 1) - 1;
  // The smaller limit wins. A script that allowed 20 bytes but offers a block of 16 gets 15.
  dialog.maximumBytes = dialog.maximumBytes ? std::min(dialog.maximumBytes, room) : room;
  dialog.value = cutToBytes(args.text(0), dialog.maximumBytes);
  // The order matters: when LookAround says no, the dialog is not opened at all. An empty entry
  // counts the same as a cancelled dialog.
  const bool entered = game.frames.LookAround() && game.platform.dialogs().text(dialog) && !dialog.value.empty();
  // Tested only after the dialog has run, so the player sees it even when there is nowhere to put
  // his answer. The results are 2 without a buffer, 1 without an entry and 0 when the text was
  // stored.
  if (!args.hasText(0)) return 2;
  if (!entered) return 1;
  // Adds back the byte that was held back above, since putText is given the room with the closing
  // zero included.
  args.putText(0, dialog.value, room + 1);
  return 0;
}

// --- Boxes. Caption, text, kind of icon.

int32_t ask(Game& game, const Args& args, Buttons buttons) {
  // The script's number is the index, so the order of this list must stay: 1 is the warning and 4
  // the error. Numbers from 5 on show no icon.
  constexpr Icon kIcons[] = {Icon::kNone, Icon::kWarning, Icon::kInformation, Icon::kQuestion, Icon::kError};
  const uint8_t icon = args.byte(2);
  return game.window.ShowMessageDialog({.text = std::string(args.text(1)),
                                        .buttons = buttons,
                                        .caption = std::string(args.text(0)),
                                        .icon = icon < std::size(kIcons) ? kIcons[icon] : Icon::kNone});
}

// Drops what ask() returns, so scripts get 0 however the box was closed.
int32_t CmdShowMessage(Game& game, const Args& args) {
  ask(game, args, Buttons::kOk);
  return 0;
}
int32_t CmdAskYesNo(Game& game, const Args& args) { return ask(game, args, Buttons::kYesNo); }
int32_t CmdAskOkCancel(Game& game, const Args& args) { return ask(game, args, Buttons::kOkCancel); }

// Whether it is a question, caption, text.
int32_t CmdShowNotice(Game& game, const Args& args) {
  // Without a text no box appears, and the answer is 0.
  if (!args.hasText(2)) return 0;
  return game.window.ShowMessageDialog({.text = std::string(args.text(2)),
                                        .buttons = args.flag(0) ? Buttons::kYesNo : Buttons::kOk,
                                        .caption = std::string(args.text(1))});
}

// --- Files and folders that the player chooses. Scripts get engine paths.

constexpr uint32_t kPathRoom = kMaxPath + 1;

// Falls back to the base directory when the argument is missing or cannot be made into a full
// path. The result is empty when toExisting finds nothing for the path.
HostPath folderAt(Game& game, const Args& args, int i) {
  const PathMapper& paths = game.files.paths();
  std::string path;
  if (!args.hasText(i) || !paths.MakeFullPath(path, args.text(i))) path = paths.baseDirectory();
  return paths.toExisting(path).value_or("");
}

// "name, TAB, pattern, TAB" and so on.
std::vector<FileFilter> filtersIn(std::string_view text) {
  std::vector<FileFilter> filters;
  while (!text.empty()) {
    std::string parts[2];
    for (std::string& part : parts) {
      // Both uses of min cover a text that ends without a TAB. In "Images, TAB, *.png" the first
      // part ends at 6 and 7 bytes are removed; the second ends at 5, the rest is used up and the
      // outer loop stops. A last name without a pattern gets an empty one.
      const size_t end = std::min(findCharacter(text, '\t'), text.size());
      part = text.substr(0, end);
      text.remove_prefix(std::min(end + 1, text.size()));
    }
    // A pair without a name is dropped together with its pattern, which has been consumed by now,
    // so the following pairs stay in step.
    if (!parts[0].empty()) filters.push_back({parts[0], parts[1]});
  }
  return filters;
}

// Asks again while the player chooses what no script could name, from where he was.
template <class Ask>
std::optional<std::string> askForPath(Game& game, FileRequest& request, Ask ask) {
  while (game.frames.LookAround()) {
    const std::optional<HostPath> chosen = ask();
    // A cancelled dialog and a LookAround that says no look the same to the caller: no path.
    if (!chosen) break;
    const std::optional<std::string> path = game.files.paths().toEngine(*chosen);
    if (path) return path;
    const size_t slash = chosen->rfind('/');
    // `ask` reads the caller's request by reference, so these changes show in the next dialog.
    // "/home/a/x.png" gives the folder "/home/a" and the name "x.png"; for "/x.png" the slash is
    // at 0, and the minimum of 1 keeps "/" as the folder.
    request.folder = chosen->substr(0, std::max<size_t>(slash, 1));
    request.name = chosen->substr(slash + 1);
    game.window.ShowMessageDialog(
        {.text = sjis("この名前はゲームで使用できません。\n別の名前を選択して下さい。"), .icon = Icon::kWarning});
  }
  return std::nullopt;
}

// Title, buffer for the path, buffer for its name, first folder, filters [, extension]
int32_t chooseFile(Game& game, const Args& args, bool toSave) {
  if (!args.hasText(1) || !args.hasText(2)) return 0;
  int32_t filter = 0;
  FileRequest request{.title = std::string(args.text(0)),
                      .folder = folderAt(game, args, 3),
                      .filters = filtersIn(args.text(4)),
                      .chosenFilter = &filter};
  if (toSave) {
    // The name to propose is read from the path buffer, which has to happen before that buffer is
    // overwritten below.
    request.name = toUtf8(GetFileNamePart(args.text(1), false));
    request.extension = args.text(5);
  }
  Dialogs& dialogs = game.platform.dialogs();
  const auto path =
      askForPath(game, request, [&] { return toSave ? dialogs.saveFile(request) : dialogs.openFile(request); });
  const std::string name = path ? GetFileNamePart(*path, false) : "";
  // Equal sizes are refused too, because the closing zero needs a byte: 63 bytes fit into a block
  // of 64, while 64 do not.
  if (!path || path->size() >= roomAt(args, 1, kPathRoom) || name.size() >= roomAt(args, 2, kPathRoom)) {
    args.putText(2, {}, 1);
    // When saving, the path buffer keeps the name that the script proposed; only the name buffer
    // is emptied.
    if (!toSave) args.putText(1, {}, 1);
    return 0;
  }
  // Comes after the test of the sizes, so that a path which the script never receives is not
  // opened for writing.
  if (toSave) game.files.paths().allowWriting(*path);
  args.putText(1, *path, kPathRoom);
  args.putText(2, name, kPathRoom);
  // Saving with filters answers 2 plus the chosen filter's index, so an index of 0 gives 2.
  // Otherwise success is 1, and 0 stays free for failure.
  return toSave && !request.filters.empty() ? 2 + filter : 1;
}
int32_t CmdOpenFileDialog(Game& game, const Args& args) { return chooseFile(game, args, false); }
int32_t CmdSaveFileDialog(Game& game, const Args& args) { return chooseFile(game, args, true); }

// Title, first folder, buffer for the path
int32_t CmdFolderDialog(Game& game, const Args& args) {
  if (!args.hasText(2)) return 0;
  FileRequest request{.title = std::string(args.text(0)), .folder = folderAt(game, args, 1)};
  auto path = askForPath(game, request, [&] { return game.platform.dialogs().chooseFolder(request); });
  // The separator is added before the size is compared, so it counts towards the room.
  if (path) endWithSeparator(*path);
  const bool fits = path && path->size() < roomAt(args, 2, kPathRoom);
  // A cancelled dialog or a path that is too long empties the buffer instead of leaving its old
  // text.
  args.putText(2, fits ? *path : "", kPathRoom);
  if (fits) game.files.paths().allowWriting(*path);
  return fits;
}

}  // namespace

CommandFamily dialogCommands() {
  return {
      COMMAND(CmdRunInputDialog), COMMAND(CmdSetInputDialog), COMMAND(CmdShowMessage),
      COMMAND(CmdAskYesNo),       COMMAND(CmdAskOkCancel),    COMMAND(CmdShowNotice),
      COMMAND(CmdOpenFileDialog), COMMAND(CmdSaveFileDialog), COMMAND(CmdFolderDialog),
  };
}

}  // namespace vn
