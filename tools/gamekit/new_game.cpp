#include "gamekit/new_game.h"

#include <filesystem>

#include "gamekit/gamekit.h"
#include "gamekit/new_game_scripts.h"
#include "gamekit/saved_variables.h"
#include "gamekit/scene.h"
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
  ScriptProject project;
  for (const auto& [name, source] : scripts) {
    project.add(name, name + ".script", source);
    writeFile(folder + "/source/" + name + ".script", asBytes(source));
  }
  std::vector<std::string> notes;
  if (const std::string saved = project.orderSavedVariables("", notes); !saved.empty())
    writeFile(folder + "/source/" + kSavedVariablesFile, asBytes(saved));
  for (const auto& [name, data] : project.build()) writeFile(folder + "/SCRIPT/" + name, data);
  const std::map<std::string, SceneFile> scenes = makeScenes(project, game.scenes);
  for (const auto& [name, scene] : scenes) {
    writeFile(folder + "/source/" + name + ".scene", asBytes(game.scenes.at(name)));
    writeFile(folder + "/SCRIPT/" + name + ".TOB", scene.data);
  }
  if (!scenes.empty()) writeFile(folder + "/SCRIPT/NVS_INIT.DAT", sceneList(scenes));
  writeFile(folder + "/SCRIPT/YX_APP.SYS", writeAppFile(game.settings.app));
  writeFile(folder + "/SCRIPT/YX_APP.INF", writeInfoFile(game.texts));
  writeFile(folder + "/USER.CFG", writeUserFile(game.settings, ""));
}

// What a newcomer begins with: a page of text and a question, and screens to save and load.
int newGame(Arguments arguments) {
  NewGame game;
  game.scripts["MAIN"] = "// The game begins here. After a change, from the game's folder:\n//   " +
                         commandLine("script source SCRIPT") + "\n//   " + commandLine("scene source SCRIPT") +
                         "\n// What else a script can say:\n//   " + commandLine("help script") + "\n" + kFirstMain;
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
