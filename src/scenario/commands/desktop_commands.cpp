// What lies beyond the game's window: files that are dropped onto it, other programs, and the desktop.
#include "platform/log.h"
#include "platform/platform.h"
#include "scenario/commands/command_table.h"
#include "scenario/engine/game.h"
#include "scenario/engine/run_command.h"

namespace vn {
namespace {

int32_t CmdAcceptDroppedFiles(Game& game, const Args& args) {
  game.droppedFiles.Enable(args.flag(0));
  return 0;
}
// A negative number: how many there are.
int32_t CmdGetDroppedFile(Game& game, const Args& args) {
  const bool count = args.number(0) < 0;
  return static_cast<int32_t>(count ? game.droppedFiles.count() : game.droppedFiles.At(args.word(0)));
}
int32_t CmdClearDroppedFiles(Game& game, const Args&) {
  game.droppedFiles.Clear();
  return 0;
}

// Command line, how long to wait, file for what it prints
int32_t CmdRunProgram(Game& game, const Args& args) {
  return RunCommand(game, args.text(0), static_cast<ProgramWait>(args.byte(1)), args.text(2));
}

std::optional<HostPath> toStart(Game& game, std::string_view name) {
  std::string path;
  return game.files.paths().MakeFullPath(path, name) ? game.files.paths().forStarting(path) : std::nullopt;
}

// An address, a program of the game, or a file with the program that the player has for it.
int32_t CmdOpenDocument(Game& game, const Args& args) {
  System& system = game.platform.system();
  const std::string name(args.text(0));
  if (isAddress(name)) {
    system.openAddress(name);
  } else if (const std::optional<HostPath> file = toStart(game, name)) {
    if (RunCommand(game, '"' + name + '"', ProgramWait::kNotAtAll, {}) != 0) system.openFile(*file);
  }
  return 0;
}

int32_t CmdOpenFolderWindow(Game& game, const Args& args) {
  constexpr int kNoPath = 1, kNotOpened = 2;
  std::string path;
  if (!game.files.paths().MakeFullPath(path, args.text(0))) return kNoPath;
  const std::optional<HostPath> folder = toStart(game, path);
  const std::optional<FileFacts> facts = folder ? game.files.disk().facts(*folder) : std::nullopt;
  return facts && facts->folder && game.platform.system().openFile(*folder) ? 0 : kNotOpened;
}

// Desktops have no common way to change what lies behind the windows, and the player's screen saver is his own.
int32_t CmdSetWallpaper(Game&, const Args& args) {
  logInfo("the desktop keeps its picture: " + std::string(args.text(0)));
  return 0;
}
int32_t CmdSetScreenSaver(Game&, const Args& args) {
  logInfo("the desktop keeps its screen saver: " + std::string(args.text(0)));
  return 0;
}
int32_t CmdStartScreenSaver(Game& game, const Args&) {
  game.platform.system().startScreenSaver();
  return 0;
}

}  // namespace

CommandFamily desktopCommands() {
  return {
      COMMAND(CmdAcceptDroppedFiles), COMMAND(CmdGetDroppedFile), COMMAND(CmdClearDroppedFiles),
      COMMAND(CmdRunProgram),         COMMAND(CmdOpenDocument),   COMMAND(CmdOpenFolderWindow),
      COMMAND(CmdSetWallpaper),       COMMAND(CmdSetScreenSaver), COMMAND(CmdStartScreenSaver),
  };
}

}  // namespace vn
