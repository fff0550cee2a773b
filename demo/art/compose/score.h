// Music as text: notes with their lengths in beats.
#pragma once

#include <string_view>

#include "instruments.h"

namespace vn::demo {

// "F#5:2 E5 | -:3 D4+A4:1.5": notes, rests and chords, one beat long unless said otherwise; bars are for the eye. Every
// note rings for `hold` times its length.
struct Voice {
  Instrument instrument;
  double loud = 0.5, pan = 0;
  int shift = 0;  // in semitones
  double hold = 1;
};

// Adds the notes from the given beat on, and answers the beat behind the last one.
double play(Sound& sound, const Voice& voice, std::string_view notes, double beat, double beatSeconds);

}  // namespace vn::demo
