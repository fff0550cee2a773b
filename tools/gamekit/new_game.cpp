#include "gamekit/new_game.h"

#include <filesystem>

#include "gamekit/build.h"
#include "gamekit/new_game_scripts.h"
#include "gamekit/script_syntax.h"
#include "gamekit/window_pictures.h"
#include "platform/encoding.h"

namespace vn::gamekit {

namespace {

constexpr char kMain[] = R"(FillObject(GetScreenImage(), 40, 60, 90)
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
  for (const auto& [name, source] : scripts) writeFile(folder + "/source/" + name + ".script", asBytes(source));
  for (const auto& [name, source] : game.scenes) writeFile(folder + "/source/" + name + ".scene", asBytes(source));
  build(Arguments({folder}));
  writeFile(folder + "/SCRIPT/YX_APP.SYS", writeAppFile(game.settings.app));
  writeFile(folder + "/SCRIPT/YX_APP.INF", writeInfoFile(game.texts));
  writeFile(folder + "/USER.CFG", writeUserFile(game.settings, ""));
}

// What a newcomer begins with: a page of text and a question, and screens to save and load.
int newGame(Arguments arguments) {
  NewGame game;
  game.scripts["MAIN"] = "// The game begins here. After every change, from the game's folder:\n//   " +
                         commandLine("build .") + "\n// What else a script can say:\n//   " +
                         commandLine("help script") + "\n" + kFirstMain;
  game.scripts["SAVELOAD"] = kSaveScreen;
  game.scripts["CONFIG1"] = kSettingsScreen;
  game.scenes["START"] = kFirstScene;
  if (const std::string title = arguments.value("--title"); !title.empty()) {
    check(fromUtf8Exactly(title, game.texts.title), "games cannot show " + unknownInName(title) + " in a title");
    game.texts.name = game.texts.title;
  }
  const std::string folder = arguments.files(1)[0];
  if (std::filesystem::exists(folder) && !std::filesystem::is_empty(folder))
    throw std::runtime_error(folder + " exists already");
  writeGame(folder, game);
  for (const auto& [name, data] : drawWindowPictures()) writeFile(folder + "/SYS/" + name, data);
  // What a new player begins with: slots tell the page on which they were saved.
  writeFile(folder + "/SAVEDATA/APP_CFG.DAT", writeConfigFile({.textAsSaveComment = 1}));
  return 0;
}

}  // namespace vn::gamekit
