#include "framework/frame_timing.h"

#include <algorithm>
#include <utility>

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
  const bool first = std::exchange(first_, false);  // it has nothing to wait for
  const bool due = everyCall_ || first || elapsed >= period_;
  if (due) {
    if (countLate_ && period_ > 0 && elapsed >= 2 * period_) late_ = static_cast<uint32_t>(elapsed / period_ - 1);
    // A frame that comes a little late does not push back those after it, so that the rate is kept.
    const bool keepsBeat = useCounter_ && !everyCall_ && !first && elapsed < period_ + period_ / 2;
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
  if (everyCall_ || first_) return counter();
  if (useCounter_) return last_ + period_;
  const uint64_t elapsed = now() - static_cast<uint32_t>(last_);
  return counter() + (period_ > elapsed ? period_ - elapsed : 0) * counterFrequency() / 1000;
}

void FrameTiming::Start(const TimingSettings& settings, int32_t refreshRate) {
  settings_ = settings;
  refreshRate_ = refreshRate;
}

bool FrameTiming::waitsBySettings() const { return settings_.mode == 2 || (settings_.mode == 0 && refreshRate_ == 60); }

int32_t FrameTiming::blanksToWait() const {
  const int32_t blanks = chosenBlanks_.value_or(waitsBySettings() ? settings_.blankInterval + 1 : 0);
  if (blanks > 0 || !overridden()) return blanks;
  return settings_.screenCanvas ? 1 : settings_.blankInterval + 1;
}

// Every call of the pacer is a frame while showing one waits for the display.
void FrameTiming::applyPace() {
  constexpr int32_t kPatience = 5;
  const bool display = (waitsBySettings() || (overridden() && !settings_.screenCanvas)) && unwaited_ < kPatience;
  const bool fine = !display && settings_.allowCounter && coarse_ == 0;
  if (display == pacer.everyCall() && fine == fine_) return;
  fine_ = fine;
  pacer.SetFrameRate(pacer.frameRate(), fine);
  pacer.SetEveryCall(display);
}

void FrameTiming::ApplyFrameRate(int32_t rate) {
  chosenBlanks_.reset();
  unwaited_ = 0;
  applyPace();
  pacer.SetFrameRate(rate < 0 ? pacer.frameRate() : rate, fine_);
}

int FrameTiming::BeginTimingOverride() {
  const int32_t before = blanksToWait();
  ++overrides_;
  unwaited_ = 0;
  applyPace();
  return blanksToWait() != before;
}

int FrameTiming::EndTimingOverride() {
  const int32_t before = blanksToWait();
  if (overrides_ > 0) --overrides_;
  applyPace();
  return blanksToWait() != before;
}

int FrameTiming::BeginCoarseTiming() {
  const bool before = pacer.usesCounter();
  ++coarse_;
  applyPace();
  return pacer.usesCounter() != before;
}

int FrameTiming::EndCoarseTiming() {
  const bool before = pacer.usesCounter();
  if (coarse_ > 0) --coarse_;
  applyPace();
  return pacer.usesCounter() != before;
}

void FrameTiming::EndOverrides() {
  overrides_ = coarse_ = 0;
  applyPace();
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
  if (blanksToWait() == 0) return;
  unwaited_ = waited ? 0 : unwaited_ + 1;
  applyPace();
}

}  // namespace vn
