/*
 * Redraws a background row by row into the stage's copy, each row taken from a shifted place.
 * Start takes the copy and reads the wave. Update turns the time into a strength and a place along
 * the wave, and draw asks the subclass through sourceOf where each row comes from. The phases only
 * go forward, from swelling through staying to fading, and Control jumps ahead to the fading. The
 * two subclasses differ in how they read a wave and compute its shifts.
 */
#include "effects/layer/bg_wave_effect.h"

#include "base/number.h"
#include "base/param_reader.h"
#include "base/text.h"
#include "base/trig.h"
#include "words/args.h"

namespace vn {

int BgWaveEffect::Start(StageCanvas* page, const Args& args) {
  background_ = EffectBackground(page);
  if (!background_.image()) return refuse(2, kNoBackground);
  if (background_.stage()->backgroundCopy()) return 3;
  if (!takeWave(args)) return refuse(6, "it needs rows, and waves like (2,0,10)");
  // draw copies whole pixels as 32-bit values, so image and target must both have that depth.
  if (background_.image()->GetBits() != 32 || background_.stage()->target()->GetBits() != 32) return 5;
  if (!background_.TakeCopy()) return 4;
  period_ = std::max(args.word(2), 1u);
  stay_ = args.word(3);
  swell_ = args.word(4);
  fade_ = args.word(5);
  fills_ = args.flag(6);
  drawsWhileIdle_ = args.flag(7);
  background_.DrawSeen();
  return 0;
}

// Moves phase_ on as well as reading it, so one call can pass through several phases. With swell_
// 0 the first branch is skipped and nothing is divided by it.
double BgWaveEffect::strengthAt(uint32_t time) {
  if (phase_ == kSwelling) {
    if (time < swell_) return static_cast<double>(time) / swell_;
    phase_ = kStaying;
  }
  if (phase_ == kStaying) {
    // This frame still has full strength; the fading starts at the next call.
    if (stay_ != 0 && time - swell_ >= stay_) phase_ = kToldToEnd;
    return 1;
  }
  if (phase_ == kToldToEnd) {
    phase_ = kFading;
    fadeStart_ = time;
  }
  const uint32_t passed = time - fadeStart_;
  // The comparison comes first, so a fade_ of 0 is over at once and never divides. Fading from 0.5
  // over 400 ms gives 0.375 after 100 ms.
  return passed >= fade_ ? -1 : fadeFrom_ * (1 - static_cast<double>(passed) / fade_);
}

bool BgWaveEffect::Update(uint32_t now) {
  if (!background_.copy()) return true;
  // Time counts from the first Update, not from Start.
  if (!std::exchange(started_, true)) start_ = now;
  const uint32_t time = now - start_;
  const double strength = strengthAt(time);
  if (strength < 0) {
    Finish();
    return true;
  }
  // With a period of 2000 ms and a length of 512, 500 ms give place 128. The product is made in 64
  // bits because it can exceed 32.
  const auto place = static_cast<int32_t>(uint64_t{time % period_} * static_cast<uint32_t>(length()) / period_);
  if (place == place_ && strength == strength_) return false;
  place_ = place;
  strength_ = strength;
  if (draw()) return false;
  Finish();
  return true;
}

// False: there is nothing to draw any more.
bool BgWaveEffect::draw() {
  const auto [picture, at] = background_.seen();
  if (!picture || picture->GetBits() != 32) return false;
  DibSurface &image = *picture, &copy = *background_.copy();
  const int32_t width = copy.GetWidth(), height = copy.GetHeight();
  const uint32_t color = background_.stage()->backgroundColor();
  for (int32_t y = 0; y < height; ++y) {
    const Point source = sourceOf(place_, y, strength_);
    const int64_t row = int64_t{y} + source.y;
    auto* to = reinterpret_cast<uint32_t*>(copy.GetRowPointer(y));
    // What the picture covers of the row.
    int32_t first = clampTo32(std::clamp<int64_t>(-int64_t{source.x}, 0, width));
    int32_t last = clampTo32(std::clamp<int64_t>(int64_t{width} - source.x, 0, width));
    // A row from above or below the page covers nothing, so the first fill takes its whole width.
    if (row < 0 || row >= height) first = last = width;
    if (first < last) {
      const auto* from = reinterpret_cast<const uint32_t*>(image.GetRowPointer(at.y + static_cast<int32_t>(row)));
      std::copy_n(from + at.x + first + source.x, last - first, to + first);
    }
    if (!fills_) continue;
    std::fill(to, to + first, color);
    std::fill(to + last, to + width, color);
  }
  background_.ShowCopy();
  return true;
}

void BgWaveEffect::Finish() { background_.ReturnCopy(); }

int32_t BgWaveEffect::Control(const Args&) {
  if (phase_ >= kToldToEnd) return 1;
  // Fading from the middle of the swelling goes on from the strength last drawn; before the first
  // frame that is -1, hence the lower bound of 0.
  fadeFrom_ = phase_ == kSwelling ? std::max(strength_, 0.0) : 1;
  phase_ = kToldToEnd;
  return 0;
}

// The wave runs on without a jump.
int32_t BgWaveEffect::TakeOver(const LayerEffect& effect) {
  const auto* other = dynamic_cast<const BgWaveEffect*>(&effect);
  // The subclass checks the type again, so a wave of one kind never takes over the other.
  if (!other || !takeWave(*other)) return 1;
  period_ = other->period_;
  stay_ = other->stay_;
  swell_ = other->swell_;
  fade_ = other->fade_;
  started_ = other->started_;
  phase_ = other->phase_;
  start_ = other->start_;
  fadeStart_ = other->fadeStart_;
  fadeFrom_ = other->fadeFrom_;
  // No computed place is -1, so the next Update draws.
  place_ = -1;
  return 0;
}

// --- A sine through the rows.

bool BgRastEffect::takeWave(const Args& args) {
  size_ = args.number(0);
  rows_ = args.number(1);
  return rows_ != 0;
}

bool BgRastEffect::takeWave(const BgWaveEffect& effect) {
  const auto* other = dynamic_cast<const BgRastEffect*>(&effect);
  if (!other) return false;
  size_ = other->size_;
  rows_ = other->rows_;
  return true;
}

Point BgRastEffect::sourceOf(int32_t place, int32_t row, double strength) const {
  // A wave of 100 rows puts row 25 a quarter turn on, at 25 * 512 / 100 = 128 steps.
  const auto phase = static_cast<int32_t>((place + int64_t{row} * length() / rows_) % length());
  return {clampTo32(-(int64_t{truncated(size_ * strength)} * sinFixed(phase) >> 16)), 0};
}

// --- Heated air: the mean of several waves.

bool BgHazeEffect::takeWave(const Args& args) {
  constexpr int32_t kLongest = 0x10000, kStepsPerTurn = 512;
  const std::string_view text = args.text(0);
  const int32_t rows = args.number(1);
  int32_t waves = 0;
  // Each opening parenthesis counts as one wave, for which three numbers are read below.
  for (size_t at = findCharacter(text, '('); at != text.npos; at = findCharacter(text, '(', at + 1)) ++waves;
  if (waves == 0 || rows < 1 || rows > kLongest) return false;
  std::vector<int64_t> sums(rows);
  ParamReader reader(text);
  for (int32_t wave = 0; wave < waves; ++wave) {
    int32_t frequency = 0, phase = 0, pixels = 0;
    reader.ReadInt(frequency);
    reader.ReadInt(phase);
    reader.ReadInt(pixels);
    for (int32_t i = 0; i < rows; ++i) {
      // The frequency multiplies after the division: with 256 rows, row 64 is at step 128, and at
      // frequency 2 at step 256, half a turn.
      const int64_t step = int64_t{i} * kStepsPerTurn / rows * frequency + phase;
      sums[i] += int64_t{cosFixed(static_cast<int32_t>(step % kStepsPerTurn))} * pixels;
    }
  }
  shifts_.clear();
  // The mean over the waves, with the 16 fraction bits of the cosine dropped last.
  for (const int64_t sum : sums) shifts_.push_back(clampTo32(sum / waves >> 16));
  return true;
}

bool BgHazeEffect::takeWave(const BgWaveEffect& effect) {
  const auto* other = dynamic_cast<const BgHazeEffect*>(&effect);
  if (!other) return false;
  shifts_ = other->shifts_;
  return true;
}

Point BgHazeEffect::sourceOf(int32_t place, int32_t row, double strength) const {
  const int32_t shift = shifts_[(place + row) % length()];
  const int32_t part = strength == 1 ? shift : static_cast<int32_t>(std::floor(shift * strength));
  return {part, part};
}

}  // namespace vn
