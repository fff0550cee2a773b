// How a picture is shaken: along a sine, or at random. The effect "quake" moves backgrounds by it, the transition of
// the same name the picture as shown. Whoever shakes something owns one.
#pragma once

#include "base/random.h"
#include "base/rect.h"
#include "words/args.h"

namespace vn {

class Shake {
 public:
  // Words 0 to 4 of both: the half-turns of the sine in the whole time, or without a duration the period in ms, 0: at
  // random; the amplitudes to the side and down, in pixels; the duration in ms, 0: without end; as a text, the share of
  // the amplitudes that is left at the end.
  Shake() = default;
  explicit Shake(const Args& args);

  // Time begins with the first call. False: it is over, and the picture at rest.
  bool update(uint32_t now, SubtractiveRandom& random);
  Point offset() const { return offset_; }
  // Where one without end can stop, seen at the last update: between two periods, or anywhere when there are none.
  bool betweenPeriods() const { return betweenPeriods_; }

 private:
  int32_t turns_ = 0;  // 512ths in the whole time, or the period
  int32_t amplitudeX_ = 0, amplitudeY_ = 0;
  uint32_t duration_ = 0, start_ = 0;
  double rest_ = 0;
  bool started_ = false, otherSide_ = false, betweenPeriods_ = false;
  Point offset_;
};

}  // namespace vn
