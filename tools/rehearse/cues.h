// The cues of a rehearsal: what the player does, and when. They come from a text whose form the program's help
// describes.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/offline/offline.h"

namespace vn {

// What a cue acts on.
struct Stage {
  OfflinePlatform& platform;
  std::string out;                           // host folder that takes the pictures
  std::string game;                          // host folder in which the game plays
  std::function<void(int exitCode)> finish;  // ends the rehearsal at once
  int32_t heldKey = 0;                       // which keyboards repeat: the one pressed last
  uint32_t presses = 0;
};

struct Cue {
  uint32_t time;  // milliseconds after the first frame
  std::function<void(Stage&)> act;
};

struct Cues {
  std::vector<Cue> list;
  std::vector<std::string> answers;  // for the dialogs, as the offline platform takes them
};

// False, and `error` says which line is wrong.
bool readCues(std::string_view text, Cues& cues, std::string& error);

}  // namespace vn
