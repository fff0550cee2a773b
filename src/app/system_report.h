// What the version dialog tells of the game, the program and the machine, for whoever helps a player.
#pragma once

#include <string>

namespace vn {

class GameApp;

// Lines that end in CR LF, in code page 932. The detailed report measures the processor's clock first.
std::string SystemReport(GameApp& app, bool detailed);

}  // namespace vn
