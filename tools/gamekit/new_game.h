// The smallest game that starts: settings, the information about it, and a main script. Tests begin with it and change
// what they are about.
#pragma once

#include <map>
#include <string>

#include "framework/settings_files.h"

namespace vn::gamekit {

struct NewGame {
  GameTexts texts{.name = "New game", .title = "New game"};
  Settings settings;                           // `app` and what the player begins with
  std::map<std::string, std::string> scripts;  // sources by name; without MAIN, a screen of one colour
  std::map<std::string, std::string> scenes;   // sources by name

  NewGame();
};

// Fills the folder, in which the sources lie in "source".
void writeGame(const std::string& folder, const NewGame& game);

}  // namespace vn::gamekit
