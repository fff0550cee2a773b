/*
 * The pieces are written as text, one string for each player and section, and perform() turns them
 * into a lead-in and a loop. In the texts a note lasts one beat unless a colon gives another
 * length, "-" is a rest and "+" joins notes into a chord. All players of a piece must fill the
 * same number of beats in each section, or perform() throws, so a change to one text usually means
 * changing the others.
 */
#include "music.h"

#include <cmath>
#include <stdexcept>
#include <string>

#include "score.h"

namespace vn::demo {

namespace {

// A player's part: what is played once, what repeats, and the close of both. The lead-in ends as the loop does, so that
// the same echoes lie over the loop's first notes each time.
struct Part {
  Voice voice;
  std::string_view leadIn, loop, close;
};

// Plays the lead-in and the loop into two sounds, lays them behind each other, and cuts out the
// parts to keep. `count` compares each player's end with the one before; a length of 0 means that
// nobody has played yet. The comparison is exact, which works because the texts use only whole and
// half beats.
Piece perform(std::initializer_list<Part> parts, double beatsPerMinute, const Hall& hall) {
  const double beat = 60 / beatsPerMinute;
  Sound first, again;
  double leadIn = 0, loop = 0;
  const auto count = [](double& length, double played) {
    if (length != 0 && length != played) throw std::runtime_error("the players do not end together");
    length = played;
  };
  for (const Part& part : parts) {
    // The inner call plays the lead-in and returns the beat at which it ended; the close starts
    // there.
    count(leadIn, play(first, part.voice, part.close, play(first, part.voice, part.leadIn, 0, beat), beat));
    count(loop, play(again, part.voice, part.close, play(again, part.voice, part.loop, 0, beat), beat));
  }
  // Heard twice: the second time begins with the echoes of the first.
  const double start = std::round(leadIn * beat * kRate) / kRate, length = std::round(loop * beat * kRate) / kRate;
  Sound whole = first;
  // The starts are rounded to whole samples above, so that these places and the cuts below fall on
  // the same frames.
  whole.add(again, start);
  whole.add(again, start + length);
  // The hall and the level are applied to the whole before it is cut. Done piece by piece, the
  // echoes would stop at each cut and the loudness could differ between lead-in and loop.
  whole = inHall(whole, hall);
  level(whole, 0.8);
  // The second hearing is kept, not the first: its opening notes carry the echo of the loop's own
  // close, so its end leads into its beginning.
  return {whole.part(0, start), whole.part(start + length, start + 2 * length)};
}

// The theme, in waltz time; other pieces remember it.
constexpr std::string_view kThemeA =
    "A4 D5 F#5 | E5:2 C#5 | B4 D5 F#5 | C#5:3 | B4 D5 G5 | F#5:2 D5 | E5 D5 B4 | C#5:2 A4 |"
    "A4 D5 F#5 | E5:2 A5 | F#5:2 D5 | C#5:2 A4 | ";
// Twelve bars like kThemeA, with the same last four, so that the close fits behind either.
constexpr std::string_view kThemeB =
    "B5:2 A5 | F#5:2 C#5 | B4 D5 G5 | F#5:3 | G5:2 F#5 | D5:2 B4 | E5 D5 E5 | E5:2 C#5 |"
    "A4 D5 F#5 | E5:2 A5 | F#5:2 D5 | C#5:2 A4 | ";
constexpr std::string_view kThemeClose = "B4 D5 E5 | E5:2 C#5 | D5:3 | -:3 | ";

// Bar for bar under the melody: 12 bars of three beats, 36 in all, as in kThemeA.
constexpr std::string_view kWaltzA =
    "D3 A3 F#4 | C#3 A3 E4 | B2 F#3 D4 | A2 F#3 C#4 | G2 D3 B3 | F#2 D3 A3 | E3 B3 G4 | A2 E3 C#4 |"
    "D3 A3 F#4 | C#3 A3 E4 | B2 F#3 D4 | A2 F#3 C#4 | ";
constexpr std::string_view kWaltzB =
    "B2 F#3 D4 | F#2 C#3 A3 | G2 D3 B3 | D3 A3 F#4 | E3 B3 G4 | B2 F#3 D4 | E3 B3 G4 | A2 E3 C#4 |"
    "D3 A3 F#4 | C#3 A3 E4 | B2 F#3 D4 | A2 F#3 C#4 | ";
constexpr std::string_view kWaltzClose = "G2 D3 B3 | A2 E3 C#4 | D3 A3 F#4 | D3 A3 D4 | ";

// One chord for each bar of the waltz, 36 beats again.
constexpr std::string_view kHarmonyA =
    "D4+F#4:3 C#4+E4:3 B3+D4:3 A3+C#4:3 G3+B3:3 F#3+A3:3 G3+B3:3 A3+C#4:3 D4+F#4:3 C#4+E4:3 B3+D4:3 A3+C#4:3 ";
constexpr std::string_view kHarmonyB =
    "B3+D4:3 A3+C#4:3 B3+D4:3 D4+F#4:3 B3+E4:3 B3+D4:3 B3+E4:3 A3+C#4:3 D4+F#4:3 C#4+E4:3 B3+D4:3 A3+C#4:3 ";
constexpr std::string_view kHarmonyClose = "G3+B3:3 A3+C#4:3 A3+D4:6 ";

std::string joined(std::initializer_list<std::string_view> parts) {
  std::string all;
  for (const std::string_view part : parts) all += part;
  return all;
}

}  // namespace

// The loop is A, close, B and then the close that perform() adds: 36 + 12 + 36 + 12 = 96 beats,
// about 65 seconds at 88 a minute. The bell rests for the first 48 and enters with B.
Piece theme() {
  const std::string melody = joined({kThemeA, kThemeClose, kThemeB}), waltz = joined({kWaltzA, kWaltzClose, kWaltzB}),
                    harmony = joined({kHarmonyA, kHarmonyClose, kHarmonyB});
  return perform({{{piano, 0.62, 0.1, 0, 1.25}, "-:2 A5 | F#5:3 | -:2 A5 | D5:3 | ", melody, kThemeClose},
                  {{piano, 0.36, -0.15, 0, 2.2}, "-:12 ", waltz, kWaltzClose},
                  {{pad, 0.30, 0, 0, 1}, "-:6 D4+F#4:6 ", harmony, kHarmonyClose},
                  {{bell, 0.10, 0.35, 12, 1},
                   "A4:3 -:3 F#4:3 -:3 ",
                   joined({"-:48 ", "F#4:3 -:3 D4:3 -:3 G4:3 -:3 E4:3 -:15 "}),
                   "-:12 "}},
                 88, {2.6, 0.16, 0.4});
}

// In bars of four beats. The picked part and the chords go round twice, 28 + 8 + 28 beats before
// the last close.
Piece waitingTune() {
  constexpr std::string_view kPicked =
      "G2:0.5 D3:0.5 B3:0.5 D4:0.5 G4:0.5 D4:0.5 B3:0.5 D3:0.5 | E3:0.5 B3:0.5 D4:0.5 G4:0.5 B4:0.5 G4:0.5 D4:0.5 "
      "B3:0.5 |"
      "C3:0.5 G3:0.5 B3:0.5 E4:0.5 G4:0.5 E4:0.5 B3:0.5 G3:0.5 | D3:0.5 A3:0.5 D4:0.5 F#4:0.5 A4:0.5 F#4:0.5 D4:0.5 "
      "A3:0.5 |"
      "G2:0.5 D3:0.5 B3:0.5 D4:0.5 G4:0.5 D4:0.5 B3:0.5 D3:0.5 | B2:0.5 F#3:0.5 A3:0.5 D4:0.5 F#4:0.5 D4:0.5 A3:0.5 "
      "F#3:0.5 |"
      "C3:0.5 G3:0.5 C4:0.5 E4:0.5 G4:0.5 E4:0.5 C4:0.5 G3:0.5 | ";
  constexpr std::string_view kPickedClose =
      "A2:0.5 E3:0.5 G3:0.5 C4:0.5 D3:0.5 A3:0.5 C4:0.5 F#4:0.5 | G2:0.5 D3:0.5 B3:0.5 D4:0.5 G4:2 | ";
  // Sung once only: the flute rests for 36 beats, the first round with its close, and joins in the
  // second.
  constexpr std::string_view kSung =
      "-:1 B4 D5 B4 | A4:1.5 G4:0.5 E4:2 | -:1 G4 B4 G4 | A4:3 -:1 | -:1 B4 D5 G5 | F#5:1.5 E5:0.5 D5:2 | E5 D5 C5 E5 "
      "| ";
  constexpr std::string_view kSungClose = "D5:1.5 C5:0.5 A4 F#4 | G4:3 -:1 | ";
  constexpr std::string_view kSoft = "B3+D4:4 B3+D4:4 B3+E4:4 A3+D4:4 B3+D4:4 A3+D4:4 C4+E4:4 ",
                             kSoftClose = "C4+E4:2 C4+D4:2 B3+D4:4 ";
  const std::string picked = joined({kPicked, kPickedClose, kPicked}), soft = joined({kSoft, kSoftClose, kSoft});
  return perform(
      {{{plucked, 0.5, -0.12, 0, 2.4}, "G3:0.5 D4:0.5 G4:1 -:2 | D4:0.5 A4:0.5 D5:1 -:2 | ", picked, kPickedClose},
       {{flute, 0.30, 0.15, 0, 0.94}, "-:8 ", joined({"-:36 ", kSung}), kSungClose},
       {{bell, 0.13, 0.4, 12, 1},
        "-:8 ",
        joined({"-:1 G4:3 -:4 -:1 E4:3 -:4 -:1 D4:3 -:4 -:1 G4:3 -:8 ", "-:28 "}),
        "-:8 "},
       {{pad, 0.24, 0, 0, 1}, "B3+D4:4 A3+D4:4 ", soft, kSoftClose}},
      76, {1.8, 0.12, 0.45});
}

// Slow and without a second half: 36 beats and a close of 12, about 44 seconds at 66 a minute. The
// lead-in has only 6 beats before its close.
Piece memory() {
  constexpr std::string_view kSlow =
      "F#5:2 B4 | D5:3 | E5:2 D5 | B4:3 | D5:2 A4 | F#4:3 | G4 A4 B4 | C#5:3 | F#5:2 B4 | D5:3 | G5:2 F#5 | D5:3 | ";
  constexpr std::string_view kSlowClose = "E5 D5 B4 | C#5:2 A#4 | B4:3 | -:3 | ";
  constexpr std::string_view kLow =
      "B2:1 F#3:1 D4:1 | B2:1 F#3:1 D4:1 | G2:1 D3:1 B3:1 | G2:1 D3:1 B3:1 | D3:1 A3:1 F#4:1 | D3:1 A3:1 D4:1 | E3:1 "
      "B3:1 E4:1 | F#2:1 C#3:1 A3:1 |"
      "B2:1 F#3:1 D4:1 | B2:1 F#3:1 D4:1 | G2:1 D3:1 B3:1 | G2:1 D3:1 B3:1 | ";
  constexpr std::string_view kLowClose = "E3:1 B3:1 G4:1 | F#2:1 C#3:1 A#3:1 | B2:1 F#3:1 D4:1 | B2:3 | ";
  return perform({{{piano, 0.46, 0.1, 0, 1.5}, "-:6 ", kSlow, kSlowClose},
                  {{piano, 0.26, -0.15, 0, 2.4}, "B2 F#3 D4 | B2 F#3 D4 | ", kLow, kLowClose},
                  {{pad, 0.34, 0, 0, 1},
                   "B3+D4:6 ",
                   "B3+D4:6 B3+D4:6 A3+D4:6 B3+E4:3 A3+C#4:3 B3+D4:6 B3+D4:6 ",
                   "B3+E4:3 A#3+C#4:3 B3+D4:6 "}},
                 66, {3.4, 0.22, 0.42});
}

// The theme's own texts with other instruments: the bell takes the melody, the plucked string the
// waltz, and two pads share the harmony. At 72 beats a minute the same 96 beats last 80 seconds. A
// change to the theme's strings is therefore heard here too.
Piece seaTune() {
  const std::string melody = joined({kThemeA, kThemeClose, kThemeB}),
                    harmony = joined({kHarmonyA, kHarmonyClose, kHarmonyB});
  const std::string waltz = joined({kWaltzA, kWaltzClose, kWaltzB});
  return perform({{{bell, 0.42, 0.15, 0, 1}, "-:3 | A5 F#5 D5 | ", melody, kThemeClose},
                  {{plucked, 0.24, -0.3, 12, 2.2}, "D3 A3 D4 | A3 D4 F#4 | ", waltz, kWaltzClose},
                  {{pad, 0.52, 0, 0, 1}, "D4+F#4:6 ", harmony, kHarmonyClose},
                  {{pad, 0.30, 0, -12, 1}, "D4+A4:6 ", harmony, kHarmonyClose}},
                 72, {4.2, 0.26, 0.34});
}

}  // namespace vn::demo
