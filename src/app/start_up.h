// Starts the program in its fixed order. Later steps rely on earlier ones: plug-ins open archives, archives hold the
// settings, the settings say what the window looks like, and the scripts need everything.
#pragma once

#include <string>
#include <vector>

namespace vn {

class GameApp;

// Why a start ended; also the program's exit code, but for kOtherCopyRuns.
enum StartResult : int {
  kStarted = 0,
  kNoSettings = 1,
  kOtherCopyRuns = 3,  // it has come to the front
  kBadDesktop = 5,
  kNoLog = 6,
  kNoCanvas = 7,
  kNoWindow = 11,
  kNoScreenMode = 12,
  kScriptsFailed = 14,  // at the start or later
  kSceneStopped = 15    // of what ended well: a scene could not go on, as the log tells
};

// Everything up to the first frame but the scripts. The player has been told why a start fails.
StartResult StartProgram(GameApp& app, const std::vector<std::string>& arguments);
// On the thread that runs the game.
StartResult StartScripts(GameApp& app);

}  // namespace vn
