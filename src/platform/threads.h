// Time and threads. Every thread of the engine waits, sleeps, locks and signals through these, never through the
// standard library, so that a rehearsal can run them one at a time in virtual time and repeat itself exactly.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

namespace vn {

// Milliseconds since the program's start. It wraps after 49 days: compare differences, never values.
uint32_t now();
// The fine counter and its ticks a second.
uint64_t counter();
uint64_t counterFrequency();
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
  bool heldHere() const;  // by the calling thread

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
// earliest due moment. Made before any other object of this header, destroyed after all of them; the offline platform
// holds one, and tests of timed code may. Without one, time and threads are real.
class VirtualTime {
 public:
  // `start` is the first value of the clock.
  explicit VirtualTime(uint32_t start = 0);
  ~VirtualTime();
  VirtualTime(const VirtualTime&) = delete;
  // Called when all threads wait for each other; ends the process with a message when not set.
  void onDeadlock(std::function<void()> handler);
};
bool timeIsVirtual();

}  // namespace vn
