/*
 * Makes a temporary GameApp, which lives until Run has returned.
 */
#include "app/run_program.h"

#include "app/game_app.h"

namespace vn {

int RunProgram(Platform& platform, const std::vector<std::string>& arguments) {
  return GameApp(platform).Run(arguments);
}

}  // namespace vn
