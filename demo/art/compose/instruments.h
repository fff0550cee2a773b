// The players of the little band. Each adds one note to the sound; the same note always sounds the same.
#pragma once

#include "sound.h"

namespace vn::demo {

struct Note {
  double at = 0, length = 1;  // in seconds
  double pitch = 69;          // in semitones; 69 is the A of 440 Hz
  double loud = 1, pan = 0;
};

using Instrument = void (*)(Sound& sound, const Note& note);

void piano(Sound& sound, const Note& note);
void plucked(Sound& sound, const Note& note);
void pad(Sound& sound, const Note& note);
void bell(Sound& sound, const Note& note);
void flute(Sound& sound, const Note& note);

}  // namespace vn::demo
