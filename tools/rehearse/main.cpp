/*
 * Checks the number of arguments and hands the paths, with vn::RunProgram as the program to play,
 * to vn::Rehearse, whose result becomes the exit code.
 */
#include <cstdio>

#include "app/run_program.h"
#include "rehearse/rehearsal.h"

namespace {

// Describes by hand what kCues in cues.cpp accepts, so a cue that is added or changed there has to
// be changed here as well.
constexpr char kUsage[] =
    R"(usage: rehearse GAME CUES OUT [EARLIER]

Plays the game in the folder GAME without a screen and keeps pictures, sound.wav, events.txt and the files that the
game wrote in the new folder OUT. With EARLIER, the OUT of another rehearsal, it has the saves and settings that were
written there, and the calendar goes on.

CUES is a text in UTF-8 with one cue a line. Each begins with its time in milliseconds after the first frame:
  1000 picture title.png    keeps the picture as it is shown (PNG, or a 24-bit bitmap by its name)
  1200 move 640 360         the pointer, in pixels of the game
  1250 click left           also press and release; left, right or middle
  1300 wheel -1             steps; up is positive
  1400 tap Return           also hold and let; keys as SDL names them: Escape, PageDown, Left Ctrl
  1500 type TEXT            as an input method commits it
  1600 drop some/file.txt   a file in the game's folder, or a whole path
  2000 close                the window's close button; end ends the session instead
  9000 stop                 ends the rehearsal
Answers for dialogs have no time. They are taken in the order in which the dialogs open:
  answer yes                also no, ok, cancel, text TEXT, file NAME, or a number for a sheet

The exit code is the game's, 124 when it does not come to an end, or 125 when the rehearsal could not begin.
)";

}  // namespace

int main(int count, char** arguments) {
  // The count includes the program's own name: 4 means GAME, CUES and OUT, 5 adds EARLIER.
  if (count != 4 && count != 5) {
    std::fputs(kUsage, stderr);
    return vn::kNotRehearsed;
  }
  // An empty `earlier` stands for a fresh start, without saves to take over.
  return vn::Rehearse(
      {.game = arguments[1], .cues = arguments[2], .out = arguments[3], .earlier = count == 5 ? arguments[4] : ""},
      vn::RunProgram);
}
