/*
 * Each instrument turns a note into a function of time and gives it to play(), which makes room in
 * the sound and adds the samples one by one. Piano, pad and bell are sums of Partials, the plucked
 * string is a loop of samples that feeds on itself, and the flute is a phase with a few overtones.
 * All shape their notes with envelope(), and their noise comes from fixed seeds.
 */
#include "instruments.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "../noise.h"

namespace vn::demo {

namespace {

// Twelve semitones double the frequency: 69 gives 440, 81 gives 880.
double hertzOf(double pitch) { return 440 * std::pow(2, (pitch - 69) / 12); }

// A tone that fades away: it turns, and shrinks with every sample.
struct Partial {
  // Turning a complex number replaces a sine per sample. After `decay` seconds it has shrunk to a
  // thousandth; a decay of 0 means that it never fades. next() moves on by one sample, so it must
  // be called exactly once for each.
  std::complex<double> value, step;
  Partial(double hertz, double loud, double decay, double phase = 0)
      : value(std::polar(loud, phase)),
        step(std::polar(decay > 0 ? std::pow(10, -3 / (decay * kRate)) : 1, 2 * std::numbers::pi * hertz / kRate)) {}
  double next() {
    value *= step;
    return value.imag();
  }
};

// From 0 to 1 in `in` seconds, and back within `out` seconds after `length`.
double envelope(double now, double in, double length, double out) {
  // Reaches zero at length + out. With a length of 1 and 0.5 for `out`, at 1.25 `down` is 0.5 and
  // a quarter of the loudness is left.
  const double up = std::clamp(now / in, 0.0, 1.0), down = std::clamp((length + out - now) / out, 0.0, 1.0);
  return up * up * (3 - 2 * up) * down * down;
}

template <class Next>
void play(Sound& sound, const Note& note, double seconds, Next next) {
  const auto start = static_cast<size_t>(note.at * kRate);
  const auto count = static_cast<size_t>(seconds * kRate);
  sound.grow(start + count);
  for (size_t i = 0; i < count; ++i) sound.add(start + i, next(static_cast<double>(i) / kRate), note.pan);
}

}  // namespace

void piano(Sound& sound, const Note& note) {
  // High strings ring for a shorter time: pitch 40 gets 7.5 seconds, 69 about 5.
  const double hertz = hertzOf(note.pitch), ring = std::clamp(7.5 - (note.pitch - 40) * 0.085, 1.0, 8.0);
  std::vector<Partial> partials;
  for (int n = 1; n <= 14 && hertz * n < 9000; ++n) {
    const double stiff = n * std::sqrt(1 + 0.00035 * n * n);  // a string's partials lie a little too high
    // A loud note loses less towards the top and so sounds brighter, not just louder. Every
    // seventh partial is nearly left out.
    const double hammer = std::pow(n, -1.55) * std::exp(-n * (0.42 - 0.2 * note.loud)) * (n % 7 ? 1 : 0.2);
    partials.emplace_back(hertz * stiff, hammer, ring / (0.75 + 0.25 * n));
    partials.emplace_back(hertz * stiff * 1.0006, hammer * 0.45, ring * 1.5 / (0.75 + 0.25 * n),
                          1.1);  // its second string
  }
  Filter felt(Filter::kBand, 240, 1.2);
  const double held = std::max(note.length, 0.15), out = 0.45;
  uint32_t i = 0;
  play(sound, note, std::min(held + out, ring * 1.2), [&](double now) {
    double sum = 0;
    for (Partial& partial : partials) sum += partial.next();
    const double knock = now < 0.03 ? felt(scatter(++i, 1, 5) / 2147483648.0 - 1) * (1 - now / 0.03) * 0.5 : 0;
    return 0.5 * note.loud * (sum + knock) * envelope(now, 0.004, held, out);
  });
}

void plucked(Sound& sound, const Note& note) {
  // A string as a line of samples that softens with every round.
  const double length = kRate / hertzOf(note.pitch) - 0.5;
  const auto whole = static_cast<size_t>(length);
  // The loop has a whole number of samples, which alone would put high notes out of tune; `bend`
  // makes up for the remaining fraction. The half sample taken off above is the delay of the
  // averaging below.
  const double rest = length - static_cast<double>(whole), bend = (1 - rest) / (1 + rest);
  std::vector<double> string(whole);
  Filter finger(Filter::kLow, 1400 + 2600 * note.loud);
  for (size_t i = 0; i < whole; ++i) string[i] = finger(scatter(static_cast<uint32_t>(i), 2, 9) / 2147483648.0 - 1);
  double mean = 0;
  for (const double value : string) mean += value / static_cast<double>(whole);
  // A mean other than zero would go round in the string as a constant offset.
  for (size_t i = 0; i < whole; ++i) string[i] -= mean;
  // Backwards, so that the value read at i - whole / 7 has not been changed yet.
  for (size_t i = whole; i-- > whole / 7;) string[i] -= string[i - whole / 7] * 0.8;  // where the finger stands
  // The loss for one round, of which there are as many per second as the note has hertz.
  const double loss = std::pow(10, -3 / (hertzOf(note.pitch) * std::clamp(5.5 - (note.pitch - 45) * 0.06, 1.2, 5.5)));
  double last = 0, in = 0, out = 0;
  size_t at = 0;
  Filter body(Filter::kBand, 210, 1.1);
  play(sound, note, note.length + 0.5, [&](double now) {
    const double value = string[at], soft = (value + last) * 0.5 * loss;
    last = value;
    out = bend * soft + in - bend * out;  // the part of a sample by which the string is longer
    in = soft;
    // Written back where it was read, to be heard again one round later.
    string[at] = out;
    at = (at + 1) % whole;
    return note.loud * 0.62 * (value + body(value) * 0.9) * envelope(now, 0.002, note.length, 0.5);
  });
}

void pad(Sound& sound, const Note& note) {
  // The three slightly different tunings beat against each other: at 440 Hz they lie at about
  // 438.9, 440 and 441.2. Different starting phases keep them from peaking together.
  const double hertz = hertzOf(note.pitch), out = 1.4;
  std::vector<Partial> partials;
  for (int n = 1; n <= 7; ++n)
    for (const double off : {-0.0024, 0.0, 0.0027})
      partials.emplace_back(hertz * n * (1 + off), std::pow(n, -2.0) / 3, 0, n * 2.1 + off * 900);
  play(sound, note, note.length + out, [&](double now) {
    double sum = 0;
    for (Partial& partial : partials) sum += partial.next();
    return 0.2 * note.loud * sum * envelope(now, std::min(0.9, note.length * 0.5), note.length, out);
  });
}

void bell(Sound& sound, const Note& note) {
  const double hertz = hertzOf(note.pitch);
  const double parts[][3] = {{1, 1, 3.2},       {2.002, 0.35, 2.4}, {3.01, 0.22, 1.4},
                             {4.17, 0.14, 0.9}, {6.28, 0.08, 0.4},  {9.1, 0.04, 0.2}};
  std::vector<Partial> partials;
  for (const auto& [ratio, loud, decay] : parts)
    if (hertz * ratio < 14000) partials.emplace_back(hertz * ratio, loud, decay);
  // Rings for three seconds whatever the note's length is.
  play(sound, note, 3.0, [&](double now) {
    double sum = 0;
    for (Partial& partial : partials) sum += partial.next();
    return 0.3 * note.loud * sum * envelope(now, 0.002, 2.5, 0.5);
  });
}

void flute(Sound& sound, const Note& note) {
  const double hertz = hertzOf(note.pitch);
  Filter breath(Filter::kBand, std::min(hertz * 2, 4000.0), 3);
  double phase = 0;
  uint32_t i = 0;
  play(sound, note, note.length + 0.18, [&](double now) {
    // The vibrato waits for 0.35 seconds and is full at 0.85, so short notes stay straight.
    const double swing = std::clamp((now - 0.35) * 2, 0.0, 1.0) * std::sin(now * 2 * std::numbers::pi * 4.7);
    phase += 2 * std::numbers::pi * hertz * (1 + 0.0035 * swing) / kRate;
    const double tone =
        std::sin(phase) + 0.22 * std::sin(2 * phase) + 0.1 * std::sin(3 * phase) + 0.03 * std::sin(4 * phase);
    const double air = breath(scatter(++i, 3, 4) / 2147483648.0 - 1) * 0.12;
    return 0.26 * note.loud * (tone * (1 + 0.08 * swing) + air) * envelope(now, 0.09, note.length, 0.18);
  });
}

}  // namespace vn::demo
