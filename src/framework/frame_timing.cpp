#include "framework/frame_timing.h"

#include <algorithm>

#include "platform/threads.h"

namespace vn {

uint64_t FramePacer::time() const { return useCounter_ ? counter() : now(); }

void FramePacer::SetFrameRate(int32_t rate, bool allowCounter) {
  rate_ = rate;
  useCounter_ = allowCounter && rate > 0 && counterFrequency() / rate > 0;
  second_ = useCounter_ ? counterFrequency() : 1000;
  period_ = rate > 0 ? second_ / rate : 0;
  last_ = secondStart_ = time();
  measured_ = count_ = 0;
}

bool FramePacer::Tick() {
  const uint64_t time = this->time();
  // The clock has 32 bits and wraps; the counter never does.
  const auto since = [&](uint64_t start) { return useCounter_ ? time - start : static_cast<uint32_t>(time - start); };
  const uint64_t elapsed = since(last_);
  late_ = 0;
  const bool due = everyCall_ || elapsed >= period_;
  if (due) {
    if (countLate_ && period_ > 0 && elapsed >= 2 * period_) late_ = static_cast<uint32_t>(elapsed / period_ - 1);
    // A frame that comes a little late does not push back those after it, so that the rate is kept.
    const bool keepsBeat = useCounter_ && !everyCall_ && elapsed < period_ + period_ / 2;
    last_ = keepsBeat ? last_ + period_ : time;
    ++count_;
  }
  if (since(secondStart_) >= second_) {
    measured_ = count_;
    count_ = 0;
    secondStart_ = time;
  }
  return due;
}

uint64_t FramePacer::DueTick() const {
  if (everyCall_) return counter();
  if (useCounter_) return last_ + period_;
  const uint64_t elapsed = now() - static_cast<uint32_t>(last_);
  return counter() + (period_ > elapsed ? period_ - elapsed : 0) * counterFrequency() / 1000;
}

void FrameTiming::Start(const TimingSettings& settings, int32_t refreshRate) {
  settings_ = startSettings_ = settings;
  refreshRate_ = refreshRate;
}

void FrameTiming::ApplyFrameRate(int32_t rate) {
  const bool waits = settings_.mode == 2 || (settings_.mode == 0 && refreshRate_ == 60);
  blanksToWait_ = waits ? settings_.blankInterval + 1 : 0;
  unwaited_ = 0;
  pacer.SetFrameRate(rate < 0 ? pacer.frameRate() : rate, !waits && settings_.allowCounter);
  pacer.SetEveryCall(waits);
}

int FrameTiming::BeginTimingOverride() {
  if (overrides_++ == 0) blanksBefore_ = blanksToWait_;
  if (blanksToWait_ > 0 || !settings_.allowOverride) return 0;
  if (settings_.screenCanvas) {
    blanksToWait_ = 1;
  } else {
    settings_.mode = 2;
    ApplyFrameRate(-1);
  }
  return 1;
}

int FrameTiming::EndTimingOverride() {
  if (overrides_ == 0 || --overrides_ > 0 || !settings_.allowOverride) return 0;
  if (blanksToWait_ == blanksBefore_) return 0;
  if (settings_.screenCanvas) {
    blanksToWait_ = blanksBefore_;
  } else {
    settings_.mode = startSettings_.mode;
    ApplyFrameRate(-1);
  }
  return 1;
}

int FrameTiming::BeginCoarseTiming() {
  ++coarse_;
  if (!pacer.usesCounter() || !settings_.allowCounter) return 0;
  settings_.allowCounter = false;
  ApplyFrameRate(-1);
  return 1;
}

int FrameTiming::EndCoarseTiming() {
  if (coarse_ == 0 || --coarse_ > 0 || settings_.allowCounter == startSettings_.allowCounter) return 0;
  settings_.allowCounter = startSettings_.allowCounter;
  ApplyFrameRate(-1);
  return 1;
}

void FrameTiming::EndOverrides() {
  while (overrides_ > 0) EndTimingOverride();
  while (coarse_ > 0) EndCoarseTiming();
}

int FrameTiming::LowerMainThreadPriority() {
  if (settings_.keepPriority) return -1;
  return lowered_++ == 0 ? 0 : 1;
}

int FrameTiming::RestoreMainThreadPriority() {
  if (settings_.keepPriority || lowered_ == 0) return lowered_;
  return lowered_--;
}

void FrameTiming::Presented(bool waited) {
  unwaited_ = waited ? 0 : unwaited_ + 1;
  constexpr int32_t kPatience = 5;
  if (unwaited_ == kPatience && pacer.everyCall()) {
    pacer.SetFrameRate(pacer.frameRate(), settings_.allowCounter);
    pacer.SetEveryCall(false);
  }
}

}  // namespace vn
