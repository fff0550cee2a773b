/*
 * Mixes stereo samples into growing buffers and then shapes them with hall, filter, loop seam,
 * fades and level. Both channels are resized together, because frames() looks only at the left
 * one. The free functions either return a new sound (inHall, closed) or change the given one in
 * place (fade, level).
 */
#include "sound.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vn::demo {

void Sound::grow(size_t frames) {
  if (frames <= left.size()) return;
  left.resize(frames);
  right.resize(frames);
}

void Sound::add(size_t frame, double value, double pan) {
  // Grows by a quarter and a second more, so that adding sample after sample seldom resizes. The
  // spare room stays behind as silence and counts in frames().
  if (frame >= left.size()) grow(frame + frame / 4 + kRate);
  // The nearer side keeps its full level and the other is turned down: pan 0.5 gives left 0.5 and
  // right 1.
  left[frame] += static_cast<float>(value * std::min(1.0, 1 - pan));
  right[frame] += static_cast<float>(value * std::min(1.0, 1 + pan));
}

void Sound::add(const Sound& other, double at, double level) {
  const auto start = static_cast<size_t>(at * kRate);
  grow(start + other.frames());
  for (size_t i = 0; i < other.frames(); ++i) {
    left[start + i] += other.left[i] * static_cast<float>(level);
    right[start + i] += other.right[i] * static_cast<float>(level);
  }
}

Sound Sound::part(double from, double to) const {
  Sound whole = *this;
  const auto start = static_cast<ptrdiff_t>(std::llround(from * kRate)),
             end = static_cast<ptrdiff_t>(std::llround(to * kRate));
  // A range that ends behind the sound is filled up with silence, so the result has the length
  // asked for.
  whole.grow(static_cast<size_t>(end));
  return {{whole.left.begin() + start, whole.left.begin() + end},
          {whole.right.begin() + start, whole.right.begin() + end}};
}

Sound inHall(const Sound& dry, const Hall& hall) {
  // Eight delay lines feed each other; all of them lose the same share of loudness per second.
  constexpr int kLines = 8;
  // The lengths are primes, so the echoes of different lines seldom fall together.
  constexpr int kLengths[kLines] = {1423, 1759, 2053, 2399, 2749, 3181, 3571, 4099};
  std::vector<float> lines[kLines];
  float soft[kLines] = {}, feedback[kLines];
  size_t at[kLines] = {};
  for (int i = 0; i < kLines; ++i) {
    lines[i].resize(kLengths[i]);
    // After hall.seconds a line has fallen to a thousandth (-60 dB), whatever its length: 1423
    // samples at 2.4 seconds give about 0.91 per pass.
    feedback[i] = static_cast<float>(std::pow(10, -3.0 * kLengths[i] / kRate / hall.seconds));
  }
  const auto dark = static_cast<float>(hall.darkness), wet = static_cast<float>(hall.level);
  Sound result = dry;
  result.grow(dry.frames() + static_cast<size_t>(hall.seconds * kRate));
  for (size_t frame = 0; frame < result.frames(); ++frame) {
    const float inLeft = result.left[frame], inRight = result.right[frame];
    float heard[kLines], sum = 0;
    for (int i = 0; i < kLines; ++i) {
      soft[i] += (lines[i][at[i]] - soft[i]) * (1 - dark);
      heard[i] = soft[i] * feedback[i];
      sum += heard[i];
    }
    for (int i = 0; i < kLines; ++i) {
      // Taking a quarter of the sum from each line mixes them without adding energy. It needs the
      // sum over all lines, hence the second loop.
      lines[i][at[i]] = heard[i] - sum * 2 / kLines + (i % 2 ? inRight : inLeft);
      at[i] = (at[i] + 1) % lines[i].size();
    }
    result.left[frame] += wet * (heard[0] - heard[2] + heard[4] - heard[6]);
    result.right[frame] += wet * (heard[1] - heard[3] + heard[5] - heard[7]);
  }
  return result;
}

Filter::Filter(Kind kind, double hertz, double sharpness) {
  // The frequency is held to 19845 Hz, below half the sample rate.
  const double w = 2 * std::numbers::pi * std::min(hertz, kRate * 0.45) / kRate;
  const double c = std::cos(w), alpha = std::sin(w) / (2 * sharpness), all = 1 + alpha;
  switch (kind) {
    case kLow:
      b1_ = (1 - c) / all, b0_ = b2_ = b1_ / 2;
      break;
    case kHigh:
      b1_ = -(1 + c) / all, b0_ = b2_ = -b1_ / 2;
      break;
    case kBand:
      b0_ = alpha / all, b1_ = 0, b2_ = -b0_;
      break;
  }
  a1_ = -2 * c / all;
  a2_ = (1 - alpha) / all;
}

// Remembers the last two inputs and outputs, so each channel needs a Filter of its own, fed in
// order.
double Filter::operator()(double in) {
  const double out = b0_ * in + b1_ * x1_ + b2_ * x2_ - a1_ * y1_ - a2_ * y2_;
  x2_ = x1_, x1_ = in, y2_ = y1_, y1_ = out;
  return out;
}

// The result is shorter by the overlap: 10 seconds with 2 of overlap become 8. Its first sample
// equals the one that followed its last in the source, so the seam is smooth. The sound must be at
// least as long as the overlap.
Sound closed(const Sound& sound, double overlap) {
  const auto over = static_cast<size_t>(overlap * kRate);
  Sound result = sound;
  for (auto* side : {&result.left, &result.right}) {
    for (size_t i = 0; i < over; ++i) {
      const double part = double(i) / static_cast<double>(over) * std::numbers::pi / 2;
      float& first = (*side)[i];
      first = static_cast<float>(first * std::sin(part) + (*side)[side->size() - over + i] * std::cos(part));
    }
    side->resize(side->size() - over);
  }
  return result;
}

void fade(Sound& sound, double in, double out) {
  const double length = static_cast<double>(sound.frames()) / kRate;
  for (size_t i = 0; i < sound.frames(); ++i) {
    const double now = static_cast<double>(i) / kRate;
    // The lower of the two ramps wins where they meet, and a time of 0 leaves that end alone.
    const double part = std::clamp(std::min(in > 0 ? now / in : 1, out > 0 ? (length - now) / out : 1), 0.0, 1.0);
    sound.left[i] *= static_cast<float>(part);
    sound.right[i] *= static_cast<float>(part);
  }
}

void level(Sound& sound, double peak) {
  // Starts above zero so that silence is not divided by zero.
  float most = 1e-9f;
  for (const auto* side : {&sound.left, &sound.right})
    for (const float value : *side) most = std::max(most, std::abs(value));
  for (auto* side : {&sound.left, &sound.right})
    for (float& value : *side) value *= static_cast<float>(peak) / most;
}

}  // namespace vn::demo
