#include "framework/idle_drawing.h"

#include "framework/frame_timing.h"

namespace vn {

namespace {
FrameTiming* active = nullptr;
}  // namespace

IdleDrawing::IdleDrawing(bool wanted) : timing_(wanted ? active : nullptr) {
  if (timing_) timing_->LowerMainThreadPriority();
}

IdleDrawing::~IdleDrawing() {
  if (timing_ && timing_ == active) timing_->RestoreMainThreadPriority();
}

void IdleDrawing::SetTiming(FrameTiming* timing) { active = timing; }

}  // namespace vn
