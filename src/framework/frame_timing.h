// Decides when the next frame is due. FramePacer measures; FrameTiming is the game's policy: frames are paced by the
// pacer, or by a display that waits for its vertical blank, with nested overrides of scripts and effects.
#pragma once

#include <cstdint>
#include <optional>

namespace vn {

class FramePacer {
 public:
  explicit FramePacer(int32_t rate = 60, bool allowCounter = true) { SetFrameRate(rate, allowCounter); }

  // 0 or less: every call is a frame. The counter paces exactly, the clock in whole milliseconds.
  void SetFrameRate(int32_t rate, bool allowCounter);
  // With this on every call of Tick is a frame, because showing one waits for the display.
  void SetEveryCall(bool on) { everyCall_ = on; }
  void SetCountLateFrames(bool on) { countLate_ = on; }

  bool Tick();               // true when a frame is due
  uint64_t DueTick() const;  // value of the fine counter at which the next one is
  int32_t frameRate() const { return rate_; }
  bool usesCounter() const { return useCounter_; }
  bool everyCall() const { return everyCall_; }
  uint32_t lateFrames() const { return late_; }        // missed before the last due frame
  uint32_t measuredRate() const { return measured_; }  // frames in the last full second

 private:
  uint64_t time() const;  // in units of the counter or of the clock
  int32_t rate_ = 0;
  bool useCounter_ = false, everyCall_ = false, countLate_ = false, first_ = true;
  uint32_t late_ = 0, measured_ = 0, count_ = 0;
  uint64_t second_ = 1000, period_ = 0;  // both in units of time()
  uint64_t last_ = 0, secondStart_ = 0;
};

struct TimingSettings {
  uint8_t mode = 0;           // 0 wait for the blank on 60 Hz displays, 1 never, 2 always
  uint8_t blankInterval = 0;  // refreshes to wait for, less one
  bool allowCounter = true;
  bool allowOverride = true;
  bool screenCanvas = true;  // the screen is a composed picture (else primitives are drawn)
  bool keepPriority = false;
};

class FrameTiming {
 public:
  void Start(const TimingSettings& settings, int32_t refreshRate);  // as loaded at start-up
  void SetRefreshRate(int32_t refreshRate) { refreshRate_ = refreshRate; }
  void ApplyFrameRate(int32_t rate);  // a negative rate keeps the present one

  // Nested; each answers 1 when it changed something.
  int BeginTimingOverride();  // frames wait for the display
  int EndTimingOverride();
  int BeginCoarseTiming();  // no fine counter
  int EndCoarseTiming();
  void EndOverrides();  // all that are open

  // While lowered, the game draws in its idle time instead of sleeping.
  int LowerMainThreadPriority();    // 0 the first time, 1 nested, -1 when the setting keeps it
  int RestoreMainThreadPriority();  // the count before
  bool drawsWhileIdle() const { return lowered_ > 0; }

  // Refreshes that showing a frame should wait for, and what came of it: while a display does not wait, as when the
  // window is minimised, the pacer does.
  int32_t blanksToWait() const;
  void SetBlanksToWait(int32_t blanks) { chosenBlanks_ = blanks; }  // until the frame rate is applied again
  void Presented(bool waited);

  FramePacer pacer;
  bool vblankPauseSuspended = false;  // no rest for the processor while the display shows drawn primitives

 private:
  bool waitsBySettings() const;
  bool overridden() const { return overrides_ > 0 && settings_.allowOverride; }
  void applyPace();

  TimingSettings settings_;
  int32_t refreshRate_ = 60;
  std::optional<int32_t> chosenBlanks_;
  int32_t overrides_ = 0, coarse_ = 0, lowered_ = 0, unwaited_ = 0;
  bool fine_ = true;  // the pacer may use the counter
};

}  // namespace vn
