// Makes game data from readable sources.
#include <cstdio>
#include <exception>
#include <filesystem>
#include <sstream>

#include "gamekit/gamekit.h"

// clang-format off
// One line for each sub-command: its function `int NAME(Arguments)` in vn::gamekit, its arguments, and what it makes.
// The function of "new" is newGame. What an author needs every day comes first.
#define COMMANDS(X) \
  X(newGame, "FOLDER [--title=TITLE]", "a game of one page, to begin with") \
  X(build, "GAME", "the game from the scripts and scenes in its folder source, after any change. From another folder: gamekit build SOURCES SCRIPT") \
  X(anime, "ANIMATION.TXT ANIMATION.YNG", "an animation with its pictures; as NAME.YND it only names them") \
  X(help, "script | scene | commands | effects", "what scripts and scenes can say, and the words of commands and effects") \
  X(layout, "LAYOUT.TXT LAYOUT.GMP", "a screen of pictures and buttons; the pictures lie beside the result") \
  X(pack, "FOLDER ARCHIVE.YRC [--numbers] [--units] [--scramble] [--first-words] [--share-start] [--plain] [--keys=A,B]", "an archive of all files in the folder. SCRIPT.YRC and PATCH.YRC open by themselves, others in MAIN, as CG.YRC for the folder CG: MountArchive(\"CG.YRC\", 1, 1, 1)") \
  X(picture, "PICTURE.PNG PICTURE.YMG [--offset=X,Y]", "a picture of the engine's format from a PNG file or a bitmap") \
  X(window, "SYS", "the pictures of the message window, its bar and the choices, for the game's SYS folder")
// clang-format on

namespace vn::gamekit {

#define DECLARE(name, arguments, purpose) int name(Arguments arguments_);
COMMANDS(DECLARE)

struct Command {
  const char *name, *arguments, *purpose;
  int (*run)(Arguments);
};
#define ROW(name, arguments, purpose) {std::string_view(#name) == "newGame" ? "new" : #name, arguments, purpose, name},
constexpr Command kCommands[] = {COMMANDS(ROW)};

}  // namespace vn::gamekit

int main(int count, char** words) {
  using namespace vn::gamekit;
  const bool wantsHelp = count == 2 && std::string_view(words[1]) == "help";
  std::string_view name = count > 1 && !wantsHelp ? words[1] : "";
  if (name == "script" || name == "scene") name = "build";  // build files of authors may say so
  programName = words[0];
  for (const Command& command : kCommands) {
    if (command.name != name) continue;
    try {
      return command.run(Arguments({words + 2, words + count}));
    } catch (const std::filesystem::filesystem_error& error) {
      std::fprintf(stderr, "gamekit %s: %s: %s\n", command.name, error.path1().c_str(), error.code().message().c_str());
      return 1;
    } catch (const std::exception& error) {
      std::istringstream lines(error.what());
      for (std::string line; std::getline(lines, line);)
        std::fprintf(stderr, "gamekit %s: %s\n", command.name, line.c_str());
      if (dynamic_cast<const UsageError*>(&error))
        std::fprintf(stderr, "usage: gamekit %s %s\n", command.name, command.arguments);
      return 1;
    }
  }
  std::FILE* const out = wantsHelp ? stdout : stderr;
  std::fprintf(out, "usage:\n");
  for (const Command& command : kCommands)
    std::fprintf(out, "  gamekit %s %s\n      %s\n", command.name, command.arguments, command.purpose);
  return wantsHelp ? 0 : 2;
}
