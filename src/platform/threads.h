// Time and threads. Every thread of the engine waits, sleeps, locks and signals through these, never through the
// standard library, so that a rehearsal can run them one at a time in virtual time and repeat itself exactly.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/calendar.h"

namespace vn {

// Milliseconds; the first value differs from start to start. It wraps after 49 days: compare differences, never values.
uint32_t now();
// The fine counter. A millisecond, a sample at 44100 Hz and a sixtieth of a second are whole numbers of its ticks.
constexpr uint64_t kTicksPerSecond = 4'410'000, kTicksPerMillisecond = kTicksPerSecond / 1000;
uint64_t counter();
constexpr uint64_t counterFrequency() { return kTicksPerSecond; }
void sleepFor(uint32_t milliseconds);
// Sleeps until the fine counter has reached `tick`: pacing needs more than whole milliseconds.
void sleepUntil(uint64_t tick);

constexpr uint32_t kForever = 0xFFFFFFFF;

// True when `time` has come at `now`, also across the wrap.
constexpr bool hasCome(uint32_t time, uint32_t now) { return static_cast<int32_t>(now - time) >= 0; }

using ThreadId = uint32_t;  // never 0
ThreadId currentThread();

// A lock that its owner may take again.
class Lock {
 public:
  Lock();
  ~Lock();
  Lock(const Lock&) = delete;
  void lock();
  void unlock();

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// Holds a lock for the length of a scope.
class ScopedHold {
 public:
  explicit ScopedHold(Lock& lock) : lock_(lock) { lock_.lock(); }
  ~ScopedHold() { lock_.unlock(); }
  ScopedHold(const ScopedHold&) = delete;

 private:
  Lock& lock_;
};

// Stays set until one wait takes it (or, with `manual`, until reset).
class Event {
 public:
  explicit Event(bool manual = false);
  ~Event();
  Event(const Event&) = delete;
  void set();
  void reset();
  bool wait(uint32_t milliseconds = kForever);  // false when the time ran out

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// A running thread. Destroying it waits for its end.
class Thread {
 public:
  Thread() = default;
  Thread(std::string name, std::function<void()> work);
  ~Thread() { join(); }
  Thread(Thread&& other) noexcept;
  Thread& operator=(Thread&& other) noexcept;
  bool running() const { return state_ != nullptr; }  // started and not joined
  ThreadId id() const;
  void join();

 private:
  struct State;
  std::shared_ptr<State> state_;
};

// Chooses virtual time for the whole process: only one thread runs at a time, and when all wait, time jumps to the
// earliest due moment. A sleep of 0 takes 1 ms, and so does every thousandth reading of a clock or look at an event
// without a wait between. Made before any other thread starts and destroyed after all have ended; the offline platform
// holds one, and tests of timed code may. Without one, time and threads are real.
class VirtualTime {
 public:
  // `start` is the first value of the clock, `calendar` the first moment of the calendar, whose local time is
  // universal.
  explicit VirtualTime(uint32_t start = 0, FileTime calendar = kFirstMoment);
  ~VirtualTime();
  VirtualTime(const VirtualTime&) = delete;
  // Called with the reason when all threads wait for each other. It may mend that or end the process; when it does
  // neither, or is not set, the process ends with the reason as its message.
  void onStandstill(std::function<void(const std::string& reason)> handler);
  // The reason when all threads but the calling one wait for each other, else an empty text.
  std::string standstill() const;

  static constexpr FileTime kFirstMoment{132'539'328'000'000'000};  // 2021-01-01 00:00

 private:
  std::unique_ptr<class Scheduler> scheduler_;
};
bool timeIsVirtual();

}  // namespace vn
