#include "gamekit/new_game.h"

#include <filesystem>

#include "gamekit/gamekit.h"
#include "gamekit/script.h"
#include "platform/encoding.h"

namespace vn::gamekit {

namespace {

constexpr char kMain[] = R"(// The game begins here. "gamekit script source SCRIPT" makes it anew after a change.
FillObject(GetScreenImage(), 40, 60, 90)
while 1 {
  yield
}
)";

}  // namespace

NewGame::NewGame() {
  settings.app.screenWidth = 1280;
  settings.app.screenHeight = 720;
  settings.app.menu = 1;
}

void writeGame(const std::string& folder, const NewGame& game) {
  std::map<std::string, std::string> scripts = game.scripts;
  scripts.emplace("MAIN", kMain);
  ScriptProject project;
  for (const auto& [name, source] : scripts) {
    project.add(name, name + ".script", source);
    writeFile(folder + "/source/" + name + ".script", asBytes(source));
  }
  for (const auto& [name, data] : project.build()) writeFile(folder + "/SCRIPT/" + name, data);
  writeFile(folder + "/SCRIPT/YX_APP.SYS", writeAppFile(game.settings.app));
  writeFile(folder + "/SCRIPT/YX_APP.INF", writeInfoFile(game.texts));
  writeFile(folder + "/USER.CFG", writeUserFile(game.settings, ""));
}

int newGame(Arguments arguments) {
  NewGame game;
  if (const std::string title = arguments.value("--title"); !title.empty())
    game.texts.name = game.texts.title = fromUtf8(title);
  const std::string folder = arguments.files(1)[0];
  if (std::filesystem::exists(folder) && !std::filesystem::is_empty(folder))
    throw std::runtime_error(folder + " exists already");
  writeGame(folder, game);
  return 0;
}

}  // namespace vn::gamekit
