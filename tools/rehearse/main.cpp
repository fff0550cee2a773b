#include <cstdio>

#include "app/run_program.h"
#include "rehearse/rehearsal.h"

int main(int count, char** arguments) {
  if (count != 4 && count != 5) {
    std::fputs(
        "usage: rehearse GAME CUES OUT [EARLIER]\n"
        "Plays the game in the folder GAME as the file CUES says and keeps pictures, sound, files and events in the "
        "new\n"
        "folder OUT. With EARLIER, the OUT of another rehearsal, it goes on from there.\n",
        stderr);
    return vn::kNotRehearsed;
  }
  return vn::Rehearse(
      {.game = arguments[1], .cues = arguments[2], .out = arguments[3], .earlier = count == 5 ? arguments[4] : ""},
      vn::RunProgram);
}
