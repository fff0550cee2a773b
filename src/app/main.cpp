// stagerun /L GAME: plays the game in the folder GAME; without it, the one beside the program.
#include "app/run_program.h"
#include "platform/platform.h"

int main(int count, char** words) {
  const auto platform = vn::makeSdlPlatform();
  return vn::RunProgram(*platform, {words + 1, words + count});
}
