#include "platform/common/scheduler.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>

#include "platform/threads.h"

namespace vn {

namespace {

std::atomic<Scheduler*> theScheduler = nullptr;
thread_local Scheduler::Runner* thisRunner = nullptr;

constexpr uint32_t kReadingsPerMillisecond = 1000;

[[noreturn]] void endProcess(const std::string& reason) {
  std::fprintf(stderr, "%s\n", reason.c_str());
  std::fflush(nullptr);
  std::_Exit(1);
}

}  // namespace

Scheduler* Scheduler::active() { return theScheduler.load(std::memory_order_relaxed); }

Scheduler::Scheduler(uint64_t start, FileTime calendar) : time_(start), start_(start), calendar_(calendar) {
  thisRunner = &add("main");
  theScheduler = this;
}

Scheduler::~Scheduler() {
  theScheduler = nullptr;
  thisRunner = nullptr;
}

FileTime Scheduler::moment() const {
  constexpr uint64_t kFileTicksPerSecond = 10'000'000;
  const uint64_t passed = time_ - start_;
  return {calendar_.ticks + passed / kTicksPerSecond * kFileTicksPerSecond +
          passed % kTicksPerSecond * kFileTicksPerSecond / kTicksPerSecond};
}

void Scheduler::countReading() {
  if (thisRunner != nullptr && ++readings_ >= kReadingsPerMillisecond) wait(time_ + kTicksPerMillisecond);
}

Scheduler::Runner& Scheduler::self() {
  if (thisRunner == nullptr) endProcess("A thread that the platform layer did not start waits in virtual time.");
  return *thisRunner;
}

bool Scheduler::wait(uint64_t due) {
  Runner& own = self();
  own.due = due;
  own.woken = false;
  readings_ = 0;
  Runner& chosen = next();
  if (&chosen != &own) {
    chosen.turn.release();
    own.turn.acquire();
  }
  return own.woken;
}

void Scheduler::wake(Runner& runner) {
  runner.due = time_;
  runner.woken = true;
}

Scheduler::Runner& Scheduler::add(std::string name) {
  return *runners_.emplace_back(std::make_unique<Runner>(std::move(name), time_));
}

void Scheduler::enter(Runner& runner) {
  thisRunner = &runner;
  runner.turn.acquire();
}

void Scheduler::leave(Runner& runner) {
  const bool running = thisRunner == &runner;
  std::erase_if(runners_, [&](const auto& one) { return one.get() == &runner; });
  if (!running) return;
  thisRunner = nullptr;
  readings_ = 0;
  next().turn.release();
}

std::string Scheduler::standstill() const {
  std::string names;
  for (const auto& runner : runners_) {
    if (runner.get() == thisRunner && runner->due != kNever) continue;
    if (runner->due != kNever) return {};
    names += " " + runner->name;
  }
  return names.empty() ? names : "All threads wait for each other:" + names;
}

Scheduler::Runner& Scheduler::next() {
  for (bool told = false;; told = true) {
    const auto first = std::min_element(runners_.begin(), runners_.end(),
                                        [](const auto& a, const auto& b) { return a->due < b->due; });
    if ((*first)->due != kNever) {
      time_ = std::max(time_, (*first)->due);
      return **first;
    }
    const std::string reason = standstill();
    if (told || !onStandstill) endProcess(reason);
    onStandstill(reason);
  }
}

}  // namespace vn
