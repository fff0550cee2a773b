// Plays a game without a screen: runs a program on the offline platform, does what the cues say, and keeps pictures,
// sound, files and events. The same game with the same cues gives the same result, bit for bit.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "platform/offline/offline.h"

namespace vn {

struct Rehearsal {
  std::string game;                   // host folder; it stays untouched
  std::string cues;                   // file of cues (cues.cpp lists them)
  std::string out;                    // folder to make: game/, home/, pictures, sound.wav, events.txt, calendar.txt
  std::string earlier;                // `out` of a rehearsal whose saves, settings and calendar this one has; or empty
  std::chrono::seconds patience{60};  // of real time without a frame
};

using Program = std::function<int(Platform&, const std::vector<std::string>& arguments)>;

constexpr int kNotRehearsed = 125;  // the rehearsal could not begin; standard error says why

// The program's exit code, 128 and the signal when it crashed, kStandstillCode when it did not come to an end, or the
// above. The program runs in a process of
// its own, which begins as a copy of this one: call it while no other thread runs.
int Rehearse(const Rehearsal& rehearsal, const Program& program);

}  // namespace vn
