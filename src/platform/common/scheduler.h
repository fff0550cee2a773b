// Runs the engine's threads one at a time in virtual time. The running thread keeps the turn until it waits; then the
// thread that is due first goes on, the oldest among equals, and the clock jumps to its moment. Since only the holder
// of the turn touches anything here, nothing needs a lock. Only for the sources of this folder; VirtualTime owns the
// one.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "platform/calendar.h"

namespace vn {

class Scheduler {
 public:
  static constexpr uint64_t kNever = UINT64_MAX;

  // A semaphore that sleeps at once. The standard one first yields the processor again and again, and on a busy machine
  // waits long for each time.
  class Turn {
   public:
    void release() {
      const std::lock_guard hold(mutex_);
      given_ = true;
      changed_.notify_one();
    }
    void acquire() {
      std::unique_lock hold(mutex_);
      changed_.wait(hold, [&] { return std::exchange(given_, false); });
    }

   private:
    std::mutex mutex_;
    std::condition_variable changed_;
    bool given_ = false;
  };

  struct Runner {
    explicit Runner(std::string name, uint64_t due) : name(std::move(name)), due(due) {}
    const std::string name;
    uint64_t due;        // when it wants to go on, in ticks of the fine counter
    bool woken = false;  // whether another thread ended its last wait
    Turn turn;
  };

  // The scheduler in force, null when time is real.
  static Scheduler* active();

  Scheduler(uint64_t start, FileTime calendar);  // the calling thread is the first and has the turn
  ~Scheduler();

  uint64_t time() const { return time_; }
  FileTime moment() const;
  void countReading();  // of the clock, or of anything that a thread may poll: every thousandth takes a millisecond

  Runner& self();           // of the calling thread
  bool wait(uint64_t due);  // gives the turn away until `due`; true when wake() came first
  void wake(Runner& runner);

  Runner& add(std::string name);  // for a thread that is about to start; it has not got the turn yet
  void enter(Runner& runner);     // first thing in it: waits for the turn
  void leave(Runner& runner);     // last thing in it, or when it did not start

  // What VirtualTime offers under these names.
  std::function<void(const std::string& reason)> onStandstill;
  std::string standstill() const;

  // Counts a look at the window's events and the like when time is virtual.
  static void countLook() {
    if (Scheduler* scheduler = active()) scheduler->countReading();
  }

 private:
  Runner& next();

  std::vector<std::unique_ptr<Runner>> runners_;  // by age
  uint64_t time_;
  const uint64_t start_;
  const FileTime calendar_;  // at start_
  uint32_t readings_ = 0;
};

}  // namespace vn
