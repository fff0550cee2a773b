/*
 * Turns the time since the first call into an offset, along a sine or, when turns_ is 0, by two
 * random draws. With a duration the strength runs in a line from 1 to rest_, and a call at or
 * after its end leaves the offset at zero. Without one the strength stays 1 and the sine starts
 * over after each period.
 */
#include "effects/shake.h"

#include <cmath>
#include <cstdlib>

#include "base/number.h"
#include "base/trig.h"

namespace vn {

Shake::Shake(const Args& args)
    : amplitudeX_(args.number(1)),
      amplitudeY_(args.number(2)),
      duration_(args.word(3)),
      rest_(realOr(args.text(4), 0)) {
  const int64_t first = args.number(0);
  // 3 half-turns become 768, at 512 steps to the full turn. Without a duration this is a period,
  // so its sign is dropped.
  turns_ = clampTo32(duration_ ? first * 256 : std::abs(first));
}

bool Shake::update(uint32_t now, SubtractiveRandom& random) {
  if (!started_) start_ = now;
  started_ = true;
  uint32_t elapsed = now - start_;
  offset_ = {};
  if (duration_ != 0 && elapsed >= duration_) return false;

  double strength = 1;
  int32_t angle = 0;
  betweenPeriods_ = turns_ == 0;
  if (duration_ != 0) {
    const double part = static_cast<double>(elapsed) / duration_;
    strength = 1 - (1 - rest_) * part;
    angle = truncated(turns_ * part);
  } else if (turns_ != 0) {
    const auto period = static_cast<uint32_t>(turns_);
    if (elapsed >= period) {
      start_ = now;
      // A late call is held at the period's end, angle 511, so that the last offset is near the
      // middle, where the shaking can stop without a jump.
      elapsed = period;
      betweenPeriods_ = true;
    }
    angle = truncated(static_cast<double>(elapsed) / period * 511);
  }

  if (turns_ != 0) {
    const int64_t sine = sinFixed(angle);
    offset_ = {truncated(static_cast<double>(amplitudeX_ * sine >> 16) * strength),
               truncated(static_cast<double>(amplitudeY_ * sine >> 16) * strength)};
    return true;
  }
  // Equal amplitudes wander around the middle; else the larger one jumps to the other side each time.
  const auto draw = [&](double amplitude, double other) {
    const double way = random.next() * 1e-9 * amplitude;
    if (amplitude <= other) return truncated((way - amplitude * 0.5) * strength);
    return truncated((otherSide_ ? way : -way) * strength);
  };
  offset_.x = draw(amplitudeX_, amplitudeY_);
  offset_.y = draw(amplitudeY_, amplitudeX_);
  otherSide_ = !otherSide_;
  return true;
}

}  // namespace vn
