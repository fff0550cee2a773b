/*
 * Begins a timed transition: refuses a duration of zero, by which progress() divides, and rewinds
 * the clock.
 */
#include "effects/transitions/timed_transition.h"

#include "objects/compositor/stage_canvas.h"

namespace vn {

int TimedTransition::begin(const StageCanvas* screen, uint32_t duration) {
  if (!screen || duration == 0) return 1;
  if (screen->GetBits() != 32) return 2;
  duration_ = duration;
  elapsed_ = 0;
  started_ = false;
  return 0;
}

}  // namespace vn
