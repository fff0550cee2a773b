/*
 * Calculates every sound from noise and sine waves, sample by sample, with no recordings. Most
 * sounds come from a function of time given to make(), from short strikes added by hit(), or from
 * both; speak() runs its own loop over syllables. What repeats goes through closed() near the end,
 * the rest is faded or given a hall, and level() comes last everywhere, as the steps before it
 * change the loudness. Filters, phases and noise counters keep their state from one sample to the
 * next, so samples have to be made once each and in order.
 */
#include "effects.h"

#include <cmath>
#include <numbers>

#include "../noise.h"
#include "instruments.h"

namespace vn::demo {

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

class Hiss {
 public:
  // The seed alone decides the row of numbers: two with the same seed give the same noise, which
  // is why the ears get different ones. Dividing a 32-bit number by 2^31 and taking 1 away brings
  // it into the range from -1 to just below 1.
  explicit Hiss(uint32_t seed) : seed_(seed) {}
  double operator()() { return scatter(++count_, 7, seed_) / 2147483648.0 - 1; }

 private:
  uint32_t seed_, count_ = 0;
};

// `next(now)` for both ears, with their own noises.
template <class Next>
Sound make(double seconds, Next next) {
  Sound sound;
  sound.grow(static_cast<size_t>(seconds * kRate));
  // Strictly from first to last, with one call for both ears, because `next` carries filters and
  // phases along.
  for (size_t i = 0; i < sound.frames(); ++i) {
    const auto [left, right] = next(static_cast<double>(i) / kRate);
    sound.left[i] = static_cast<float>(left);
    sound.right[i] = static_cast<float>(right);
  }
  return sound;
}
struct Ears {
  double left, right;
};

// One hit: a tone that dies within `seconds`, with some noise at its start.
void hit(Sound& sound, double at, double hertz, double seconds, double loud, double noise, double pan, uint32_t seed) {
  Hiss hiss(seed);
  // The noise is centred above the tone, so a hit of 74 Hz has its noise around 118 Hz.
  Filter body(Filter::kBand, hertz * 1.6, 1.5);
  const auto start = static_cast<size_t>(at * kRate);
  for (size_t i = 0; i < static_cast<size_t>(seconds * kRate); ++i) {
    // exp(-6.9) is about 0.001, so the tone has sunk to a thousandth when `seconds` are over and
    // can stop there without a click.
    const double now = static_cast<double>(i) / kRate, fall = std::exp(-6.9 * now / seconds);
    // A rise over 1.2 ms, since a sudden start would click by itself.
    const double in = std::min(1.0, now / 0.0012);
    // The noise is multiplied by `fall` twice and so dies twice as fast as the tone: halfway
    // through, the tone is at 0.03 and the noise at 0.001.
    sound.add(start + i, loud * in * fall * (std::sin(kTurn * hertz * now) + noise * body(hiss()) * fall), pan);
  }
}

// Drops that fall close by.
void drops(Sound& sound, double seconds, int count, double lowest, double highest, double loud, uint32_t seed) {
  Random random(seed);
  for (int i = 0; i < count; ++i) {
    // The longest drop takes 0.05 seconds, so starting 0.1 before the end leaves room for each.
    // The third power makes near drops rare: 0.5 becomes 0.125, and only values close to 1 stand
    // out.
    const double at = random(0, seconds - 0.1), near = std::pow(random(0, 1), 3), pan = random(-0.9, 0.9);
    hit(sound, at, random(lowest, highest), random(0.012, 0.05), loud * (0.15 + near), 0.6, pan,
        seed + static_cast<uint32_t>(i));
  }
}

// Rain as a hiss between two frequencies, and the drops that fall close by.
struct Rain {
  double low, high;
  int drops;
  double lowestDrop, highestDrop, loudness;
  uint32_t seed;
};
Sound play(const Rain& rain) {
  constexpr double kLong = 11, kGusts = 0.4;
  // The numbers made from one seed must not meet: 11 gives 11 and 12 to the ears and 1100 to 1999
  // to its 900 drops.
  Hiss left(rain.seed), right(rain.seed + 1);
  // Two filters for each ear, as a filter shared by both would mix their histories. The high pass
  // takes away what is below `low`, the low pass what is above `high`.
  Filter cut[] = {
      {Filter::kHigh, rain.low}, {Filter::kHigh, rain.low}, {Filter::kLow, rain.high}, {Filter::kLow, rain.high}};
  Sound sound = make(kLong, [&](double now) {
    const double gust = 1 + kGusts * (noise(now / 1.7, 1, rain.seed) - 0.5);
    return Ears{gust * cut[2](cut[0](left())), gust * cut[3](cut[1](right()))};
  });
  // Levelled before the drops are added, so that their loudness is measured against a hiss of
  // known strength.
  level(sound, 0.5);
  drops(sound, kLong, rain.drops, rain.lowestDrop, rain.highestDrop, rain.loudness, rain.seed * 100);
  sound = closed(sound, 1);
  level(sound, 0.21);
  return sound;
}

}  // namespace

Sound rainOutside() { return play({500, 5200, 900, 1100, 4200, 0.22, 11}); }
Sound rainOnRoof() { return play({140, 1100, 260, 320, 900, 0.25, 21}); }

Sound trainRunning() {
  // Two axles, a rail's length, two axles.
  constexpr double kRail = 1.46, kLong = 8 * kRail + 1;
  // The bed of noise sways once per rail, in step with the axles. The length is eight rails and
  // the one second that closed() is given below.
  Hiss left(31), right(32);
  Filter rumble[] = {{Filter::kLow, 130}, {Filter::kLow, 130}},
         hum[] = {{Filter::kBand, 410, 2}, {Filter::kBand, 410, 2}};
  Sound sound = make(kLong, [&](double now) {
    const double sway = 1 + 0.25 * std::sin(kTurn * now / kRail), l = left(), r = right();
    return Ears{sway * (2.4 * rumble[0](l) + 0.35 * hum[0](l)), sway * (2.4 * rumble[1](r) + 0.35 * hum[1](r))};
  });
  level(sound, 0.22);
  // Runs to rail 8, which begins at 11.68 seconds and so fills the additional second.
  for (int rail = 0; rail * kRail + 0.6 < kLong; ++rail) {
    for (const double axle : {0.0, 0.155, 0.62, 0.775}) {
      const double at = rail * kRail + axle;
      // Rail 8 gets the seeds of rail 0 again, so the additional second strikes just as the
      // beginning does.
      const auto seed = static_cast<uint32_t>(40 + rail % 8 * 4);
      // Leaves out a strike that would not be over by the end; the longest lasts 0.16 seconds.
      if (at + 0.2 > kLong) continue;
      // The second pair of axles is softer and on the other side. Each axle is a low thud and,
      // below, a short ring of metal.
      hit(sound, at, 74, 0.16, axle > 0.5 ? 0.26 : 0.4, 1.2, axle > 0.5 ? 0.2 : -0.2, seed);
      hit(sound, at, 880, 0.035, axle > 0.5 ? 0.06 : 0.1, 2, axle > 0.5 ? 0.2 : -0.2, seed + 1);
    }
  }
  sound = sound.part(0, kLong);
  sound = closed(sound, 1);
  level(sound, 0.36);
  return sound;
}

// Gusts over the water.
Sound wind() {
  constexpr double kLong = 10;
  Hiss left(61), right(62);
  Filter low[] = {{Filter::kBand, 300, 0.6}, {Filter::kBand, 300, 0.6}},
         high[] = {{Filter::kBand, 760, 2.2}, {Filter::kBand, 820, 2.2}};
  Sound sound = make(kLong, [&](double now) {
    // The whistle grows with the square of the gust, so it is heard in strong gusts only: at 0.5 a
    // quarter of its noise is left, at 1 all of it.
    const double gust = 0.35 + noise(now / 1.3, 2, 63), whistle = gust * gust * noise(now / 0.9, 3, 64);
    const double l = left(), r = right();
    return Ears{gust * low[0](l) + 0.7 * whistle * high[0](l), gust * low[1](r) + 0.7 * whistle * high[1](r)};
  });
  sound = closed(sound, 1);
  level(sound, 0.2);
  return sound;
}

Sound surf() {
  Hiss left(51), right(52);
  Filter deep[] = {{Filter::kLow, 420}, {Filter::kLow, 420}},
         foam[] = {{Filter::kBand, 2100, 0.5}, {Filter::kBand, 2100, 0.5}};
  // Three waves of six seconds, and the one second given to closed().
  Sound sound = make(19, [&](double now) {
    // Waves come every six seconds: they rise slowly, break, and run out.
    const auto wave = [&](double at) {
      // The place within the present wave, from 0 to 1. Both branches below give 1 at 0.35, so the
      // wave breaks without a jump, 2.1 seconds after it began.
      const double phase = at / 6 - std::floor(at / 6);
      return phase < 0.35 ? std::pow(phase / 0.35, 2.2) : std::exp(-(phase - 0.35) * 5.5);
    };
    // The right ear is 0.35 seconds ahead, which lets the wave roll from one side to the other.
    const double l = wave(now), r = wave(now + 0.35), nl = left(), nr = right();
    // Foam follows the square of the wave and some deep noise always stays: at 0.5 the deep part
    // is 0.65 and the foam 0.19.
    return Ears{(0.3 + 0.7 * l) * deep[0](nl) + 0.75 * l * l * foam[0](nl),
                (0.3 + 0.7 * r) * deep[1](nr) + 0.75 * r * r * foam[1](nr)};
  });
  sound = closed(sound, 1);
  level(sound, 0.32);
  return sound;
}

Sound trainHorn() {
  Hiss hiss(61);
  Filter air(Filter::kBand, 900, 1.2), soft(Filter::kLow, 1900);
  double phases[3] = {};
  Sound sound = make(1.7, [&](double now) {
    double sum = 0.1 * air(hiss());
    // The horn starts 5 percent too low and slides up: 311.1 Hz begins at about 295.5 and is
    // nearly there after 0.2 seconds.
    const double up = 1 - 0.05 * std::exp(-now * 14), parts[] = {311.1, 370.0, 466.2};
    for (int i = 0; i < 3; ++i) {
      // Phases are summed up because the pitch moves; the sine of frequency times time would bend
      // the pitch wrongly.
      phases[i] += parts[i] * up / kRate;
      for (int n = 1; n <= 6; ++n) sum += std::sin(kTurn * phases[i] * n) / n / 3 * 0.6;
    }
    const double value = soft(sum);
    return Ears{value, value};
  });
  // Fades the dry horn first, so that the hall answers a soft end; the second fade is for the
  // echo.
  fade(sound, 0.06, 0.5);
  sound = inHall(sound, {2.6, 0.3, 0.5});
  fade(sound, 0, 1);
  level(sound, 0.34);
  return sound;
}

Sound departureBell() {
  Sound sound;
  for (int i = 0; i < 26; ++i) {
    // Strokes grow from 0.35 to full strength at the eighth, and every second one is weaker. The
    // last falls at 1.8 seconds and would ring until 4.8, hence the cut at 3.4 below.
    const double at = i * 0.072, loud = 0.5 * std::min(1.0, 0.35 + i * 0.1) * (i % 2 ? 0.8 : 1);
    bell(sound, {at, 0.3, 88, loud, -0.1});
    bell(sound, {at, 0.3, 91.3, loud * 0.4, 0.1});
  }
  sound = inHall(sound.part(0, 3.4), {1.6, 0.14, 0.4});
  fade(sound, 0, 1.5);
  level(sound, 0.34);
  return sound;
}

Sound slidingDoor() {
  Hiss hiss(71);
  Filter wood(Filter::kBand, 520, 0.9), rail(Filter::kBand, 1700, 1.4);
  Sound sound = make(0.72, [&](double now) {
    // Half a sine over 0.66 seconds: the door starts, runs and stops. Later the minimum holds it
    // at zero, just as the hit below lets it strike the frame. The rattle peaks 23 times a second,
    // twice per turn of 11.5 Hz.
    const double speed = std::sin(std::numbers::pi * std::min(1.0, now / 0.66)),
                 rattle = std::pow(std::abs(std::sin(kTurn * 11.5 * now)), 3);
    const double in = hiss(), value = speed * (wood(in) * (0.35 + 0.9 * rattle) + 0.3 * rail(in) * rattle);
    return Ears{value * 0.9, value};
  });
  level(sound, 0.5);
  hit(sound, 0.66, 118, 0.2, 0.5, 1.6, 0.1, 72);
  sound = inHall(sound.part(0, 1.0), {0.7, 0.1, 0.5});
  fade(sound, 0.02, 0.3);
  level(sound, 0.45);
  return sound;
}

Sound lampSwitch() {
  Sound sound;
  // A faint click as the switch gives, then a loud one with a low thump 2 ms behind it.
  hit(sound, 0.02, 1900, 0.02, 0.3, 3, 0, 81);
  hit(sound, 0.085, 1250, 0.03, 0.7, 3, 0, 82);
  hit(sound, 0.087, 210, 0.12, 0.5, 1, 0, 83);
  sound = inHall(sound.part(0, 0.4), {1.8, 0.12, 0.45});
  fade(sound, 0, 0.8);
  level(sound, 0.6);
  return sound;
}

Sound kettle() {
  Hiss hiss(91);
  Filter air(Filter::kBand, 2600, 5);
  double phase = 0;
  Sound sound = make(2.4, [&](double now) {
    // Climbs from 1350 Hz towards 1870 and trembles by 9 Hz; the phase is summed up as in the
    // horn.
    const double hertz = 1350 + 520 * (1 - std::exp(-now * 2.2)) + 9 * std::sin(kTurn * 6 * now);
    phase += hertz / kRate;
    const double value = 0.4 * std::sin(kTurn * phase) + 0.05 * std::sin(2 * kTurn * phase) + 0.5 * air(hiss());
    return Ears{value, value * 0.8};
  });
  fade(sound, 0.7, 0.9);
  level(sound, 0.14);
  return sound;
}

Sound knockOnWood() {
  Sound sound;
  hit(sound, 0, 740, 0.09, 0.5, 1.2, 0, 95);
  hit(sound, 0, 1480, 0.05, 0.16, 0, 0, 96);
  bell(sound, {0.03, 0.3, 86, 0.22, 0.1});
  sound = inHall(sound.part(0, 1.1), {1.2, 0.1, 0.4});
  fade(sound, 0, 0.8);
  level(sound, 0.4);
  return sound;
}

Sound paper() {
  Hiss hiss(98);
  Filter sheet(Filter::kBand, 3400, 0.7);
  Sound sound = make(0.17, [&](double now) {
    const double value = sheet(hiss()) * std::sin(std::numbers::pi * now / 0.17) * (0.5 + noise(now * 90, 3, 98));
    return Ears{value, value};
  });
  fade(sound, 0.01, 0.05);
  level(sound, 0.12);
  return sound;
}

// --- Voices.

namespace {

// Where the mouth's three resonances lie.
struct Mouth {
  double f1, f2, f3;
};
// Any letter not listed gets the nasal mouth, so an unknown one still sounds.
Mouth mouthOf(char vowel) {
  switch (vowel) {
    case 'a':
      return {740, 1250, 2550};
    case 'i':
      return {310, 2250, 3000};
    case 'u':
      return {340, 1300, 2350};
    case 'e':
      return {490, 1900, 2600};
    case 'o':
      return {480, 900, 2450};
    default:
      return {270, 1150, 2300};  // through the nose
  }
}

// A resonance whose place may move while it sounds.
class Resonance {
 public:
  // A narrow width brings r closer to 1 and lets it ring longer. a_ is chosen so that a constant
  // input comes out unchanged. The last two outputs are kept, so tuning in mid-sound does not
  // interrupt it.
  void tune(double hertz, double width) {
    const double r = std::exp(-std::numbers::pi * width / kRate);
    c_ = -r * r;
    b_ = 2 * r * std::cos(kTurn * hertz / kRate);
    a_ = 1 - b_ - c_;
  }
  double operator()(double in) {
    const double out = a_ * in + b_ * y1_ + c_ * y2_;
    y2_ = y1_, y1_ = out;
    return out;
  }

 private:
  double a_ = 1, b_ = 0, c_ = 0, y1_ = 0, y2_ = 0;
};

}  // namespace

// First cuts the text into syllables, then lets a buzzing voice and a hiss run through four
// resonances that glide from vowel to vowel. The text must give at least one syllable, as the
// mouth starts from the first one's vowel. Of a word only the first and last letters count: "ne"
// is n and e, while "o" is a vowel without a consonant.
Sound speak(const Speaker& speaker, std::string_view sounds) {
  struct Syllable {
    char consonant = 0, vowel = 'a';
    double length = 1, loud = 1;
  };
  std::vector<Syllable> syllables;
  double rise = 0;
  while (!sounds.empty()) {
    const size_t end = std::min(sounds.find(' '), sounds.size());
    const std::string_view word = sounds.substr(0, end);
    sounds.remove_prefix(std::min(end + 1, sounds.size()));
    if (word == "-" && !syllables.empty())
      syllables.back().length += 0.8;
    else if (word == ".")
      syllables.push_back({0, 'n', 1.2, 0});
    else if (word == "?")
      rise = 0.3;
    else if (word == "!")
      rise = 0.12;
    else if (!word.empty())
      syllables.push_back({word.size() > 1 ? word.front() : '\0', word.back(), 1, 1});
  }

  Hiss hiss(static_cast<uint32_t>(speaker.hertz) + static_cast<uint32_t>(syllables.size()));
  Resonance resonances[4];
  Filter teeth(Filter::kHigh, 3600), closedMouth(Filter::kLow, 700), soft(Filter::kLow, 3800 * speaker.size);
  Mouth now = mouthOf(syllables.front().vowel);
  double phase = 0, loud = 0, last = 0, fricative = 0, spoken = 0, all = 0;
  // The whole length, needed beforehand because the melody depends on how far the sentence has
  // come.
  for (const Syllable& syllable : syllables) all += syllable.length;
  Sound sound;
  size_t frame = 0;
  for (const Syllable& syllable : syllables) {
    const auto count = static_cast<size_t>(syllable.length * speaker.secondsPerSound * kRate);
    const Mouth wanted = mouthOf(syllable.vowel);
    const std::string_view stops = "ktpgdb", hissing = "szjchf", nasal = "mn";
    const auto is = [&](std::string_view kind) {
      return syllable.consonant && kind.find(syllable.consonant) != std::string_view::npos;
    };
    // `i` counts within the syllable and times its consonant; `frame` runs through the whole
    // sentence.
    for (size_t i = 0; i < count; ++i, ++frame) {
      const double at = static_cast<double>(i) / kRate,
                   part = (spoken + syllable.length * static_cast<double>(i) / static_cast<double>(count)) / all;
      // Only targets, which the smoothing below follows. A "t" nearly silences the voice for 26 ms
      // and lets out a puff of air from 22 to 34 ms.
      double voice = syllable.loud, air = 0;
      if (is(stops) && at < 0.026) voice = 0.05;
      if (is(stops) && at >= 0.022 && at < 0.034) air = 0.3;
      if (is(hissing) && at < 0.042) voice = 0.1, air = 0.34;
      if (is(nasal) && at < 0.04) voice = 0.45;
      if (syllable.consonant == 'r' && at < 0.016) voice = 0.35;
      const Mouth target = is(nasal) && at < 0.04                   ? mouthOf('n')
                           : syllable.consonant == 'y' && at < 0.03 ? mouthOf('i')
                           : syllable.consonant == 'w' && at < 0.03 ? mouthOf('u')
                                                                    : wanted;
      // Each sample closes a small part of the gap, 0.4 percent here and 0.16 percent for the
      // mouth. Jumping straight to the target would click, and the slower mouth makes sounds run
      // into each other.
      loud += (voice - loud) * 0.004;
      fricative += (air - fricative) * 0.006;
      now.f1 += (target.f1 - now.f1) * 0.0016;
      now.f2 += (target.f2 - now.f2) * 0.0016;
      now.f3 += (target.f3 - now.f3) * 0.0016;
      // Tuning needs an exponential and a cosine, so it is done every 32nd frame only. Frame 0 is
      // among them, so no resonance is used untuned.
      if (frame % 32 == 0) {
        resonances[0].tune(now.f1 * speaker.size, 90);
        resonances[1].tune(now.f2 * speaker.size, 120);
        resonances[2].tune(now.f3 * speaker.size, 190);
        resonances[3].tune(3600 * speaker.size, 320);
      }
      // The tune: up on the first sounds, down towards the end, and up again for a question.
      const double tune = 1 + 0.14 * std::sin(std::numbers::pi * std::min(1.0, part * 1.9 + 0.12)) - 0.16 * part +
                          rise * std::pow(part, 4) + rise * 0.25;
      const double wander = 1 + 0.012 * (noise(static_cast<double>(frame) / 2100, 5, 3) - 0.5) +
                            0.006 * std::sin(kTurn * 5.2 * static_cast<double>(frame) / kRate);
      phase += speaker.hertz * tune * wander / kRate;
      // Kept between 0 and 1, as the next line asks which part of the turn this is.
      phase -= std::floor(phase);
      const double open = phase < 0.62 ? std::sin(std::numbers::pi * phase / 0.62) : 0;
      // Breath is heard only while the glottis is open. 0.31 is the mean of open * open, half of
      // 0.62, and taking it away keeps the buzz centred on zero.
      const double noiseNow = hiss(), glottis = open * open * (1 + speaker.breath * 1.5 * noiseNow) - 0.31;
      double value = loud * glottis + 0.12 * fricative * noiseNow;
      // In a row, not side by side: each resonance works on what the one before left.
      for (Resonance& resonance : resonances) value = resonance(value);
      const double radiated = value - last;  // as it leaves the mouth
      last = value;
      sound.add(frame, soft(radiated * 6) + 0.035 * fricative * teeth(noiseNow), 0);
    }
    spoken += syllable.length;
  }
  sound = sound.part(0, static_cast<double>(frame) / kRate);
  fade(sound, 0.012, 0.07);
  sound = inHall(sound, {0.5, 0.05, 0.5});
  fade(sound, 0, 0.25);
  level(sound, 0.42);
  return sound;
}

}  // namespace vn::demo
