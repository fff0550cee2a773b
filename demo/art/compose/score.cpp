/*
 * Turns note text into calls on a voice's instrument, which gets the sound to write to. The
 * returned beat can start a following phrase. The small shifts in time and loudness come from
 * scatter with fixed seeds, so the same text is played the same way each time.
 */
#include "score.h"

#include <cmath>
#include <cstdlib>
#include <stdexcept>
#include <string>

#include "../noise.h"

namespace vn::demo {

// The letter's place in kSteps is its semitones above C, and the last character is the octave:
// "A4" gives 9 + 12 * 5 = 69, "F#5" gives 5 + 1 + 12 * 6 = 78.
static double pitchOf(std::string_view name) {
  constexpr std::string_view kSteps = "C D EF G A B";
  const size_t step = kSteps.find(name.at(0));
  if (step == std::string_view::npos) throw std::runtime_error("not a note: " + std::string(name));
  return static_cast<double>(step) + (name[1] == '#') + 12 * (name.back() - '0' + 1);
}

double play(Sound& sound, const Voice& voice, std::string_view notes, double beat, double beatSeconds) {
  uint32_t count = 0;
  while (!notes.empty()) {
    const size_t end = std::min(notes.find_first_of(" |"), notes.size());
    std::string_view word = notes.substr(0, end);
    notes.remove_prefix(std::min(end + 1, notes.size()));
    if (word.empty()) continue;
    double length = 1;
    if (const size_t colon = word.find(':'); colon != std::string_view::npos) {
      length = std::atof(std::string(word.substr(colon + 1)).c_str());
      word = word.substr(0, colon);
    }
    // Takes one note of a chord per round. A rest runs no round, but its length still moves the
    // beat on below.
    for (int string = 0; word != "-" && !word.empty(); ++string) {
      const size_t plus = std::min(word.find('+'), word.size());
      // Nobody plays like a clock: a little late, a little softer, and chords from below.
      const double late = 0.004 + 0.009 * (scatter(count, 1, 3) / 4294967296.0) + 0.014 * string;
      const double soft = 0.86 + 0.14 * (scatter(count, 2, 3) / 4294967296.0);
      const double accent = std::fmod(beat, 1) == 0 ? 1 : 0.88;
      voice.instrument(sound, {beat * beatSeconds + late, length * beatSeconds * voice.hold,
                               pitchOf(word.substr(0, plus)) + voice.shift, voice.loud * soft * accent, voice.pan});
      word.remove_prefix(std::min(plus + 1, word.size()));
    }
    beat += length;
    ++count;
  }
  return beat;
}

}  // namespace vn::demo
