#include "platform/threads.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>
#include <vector>

#include "platform/common/scheduler.h"
#include "platform/host/system.h"

namespace vn {

namespace {

using RealClock = std::chrono::steady_clock;

RealClock::time_point programStart() {
  static const RealClock::time_point start = RealClock::now();
  return start;
}
const RealClock::time_point kStartOfProgram = programStart();  // as early as possible

// Games seed their random numbers with the clock, mostly while they start: it must not begin alike each time. For weeks
// it stays below the values that scripts take for negative.
uint64_t firstTick() {
  static const uint64_t tick = [] {
    constexpr uint64_t kLatest = 1 << 28;  // milliseconds, three days
    const auto moment = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::milliseconds>(moment).count() % kLatest * kTicksPerMillisecond;
  }();
  return tick;
}

std::atomic<ThreadId> lastThread = 0;
thread_local ThreadId thisThread = 0;

// A wait of that many milliseconds ends at this value of the fine counter.
uint64_t dueAfter(const Scheduler& scheduler, uint32_t milliseconds) {
  return milliseconds == kForever ? Scheduler::kNever : scheduler.time() + milliseconds * kTicksPerMillisecond;
}

}  // namespace

uint64_t counter() {
  if (Scheduler* scheduler = Scheduler::active()) {
    scheduler->countReading();
    return scheduler->time();
  }
  const auto passed = std::chrono::duration_cast<std::chrono::nanoseconds>(RealClock::now() - programStart()).count();
  constexpr uint64_t kSecond = 1'000'000'000;
  const auto nanoseconds = static_cast<uint64_t>(passed);
  return firstTick() + nanoseconds / kSecond * kTicksPerSecond + nanoseconds % kSecond * kTicksPerSecond / kSecond;
}

uint32_t now() { return static_cast<uint32_t>(counter() / kTicksPerMillisecond); }

void sleepFor(uint32_t milliseconds) {
  if (Scheduler* scheduler = Scheduler::active())
    scheduler->wait(dueAfter(*scheduler, std::max(milliseconds, 1u)));
  else
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void sleepUntil(uint64_t tick) {
  if (Scheduler* scheduler = Scheduler::active()) {
    scheduler->wait(std::max(tick, scheduler->time()));
    return;
  }
  const uint64_t time = counter();
  if (tick > time) std::this_thread::sleep_for(std::chrono::duration<double>(double(tick - time) / kTicksPerSecond));
}

ThreadId currentThread() {
  if (thisThread == 0) thisThread = ++lastThread;
  return thisThread;
}

// Taken by its owner alone (`owner` and `depth`); the mutex is only for real time. In virtual time a released lock goes
// to the thread that has waited longest, so that none can starve.
struct Lock::State {
  struct Waiter {
    Scheduler::Runner* runner;
    ThreadId thread;
  };
  std::mutex mutex;
  bool mutexHeld = false;
  std::atomic<ThreadId> owner = 0;
  uint32_t depth = 0;
  std::vector<Waiter> waiters;
};

Lock::Lock() : state_(std::make_unique<State>()) {}
Lock::~Lock() = default;

void Lock::lock() {
  State& state = *state_;
  const ThreadId self = currentThread();
  if (state.owner.load(std::memory_order_relaxed) == self) {
    ++state.depth;
    return;
  }
  if (Scheduler* scheduler = Scheduler::active()) {
    if (state.owner != 0) {
      state.waiters.push_back({&scheduler->self(), self});
      scheduler->wait(Scheduler::kNever);
      return;  // unlock() has made it ours
    }
  } else {
    state.mutex.lock();
    state.mutexHeld = true;
  }
  state.owner.store(self, std::memory_order_relaxed);
  state.depth = 1;
}

void Lock::unlock() {
  State& state = *state_;
  if (--state.depth > 0) return;
  const bool mutexHeld = std::exchange(state.mutexHeld, false);
  if (state.waiters.empty()) {
    state.owner.store(0, std::memory_order_relaxed);
  } else {
    const State::Waiter next = state.waiters.front();
    state.waiters.erase(state.waiters.begin());
    state.owner = next.thread;
    state.depth = 1;
    Scheduler::active()->wake(*next.runner);
  }
  if (mutexHeld) state.mutex.unlock();
}

struct Event::State {
  const bool manual;
  bool set = false;
  std::mutex mutex;  // this and the condition are only for real time
  std::condition_variable changed;
  std::vector<Scheduler::Runner*> waiters;
};

Event::Event(bool manual) : state_(new State{manual}) {}
Event::~Event() = default;

void Event::set() {
  State& state = *state_;
  if (Scheduler* scheduler = Scheduler::active()) {
    state.set = state.manual || state.waiters.empty();
    const size_t count = state.manual ? state.waiters.size() : std::min<size_t>(state.waiters.size(), 1);
    for (size_t i = 0; i < count; ++i) scheduler->wake(*state.waiters[i]);
    state.waiters.erase(state.waiters.begin(), state.waiters.begin() + static_cast<ptrdiff_t>(count));
    return;
  }
  // Notified under the mutex, since the waiting side may destroy the event as soon as it knows.
  std::lock_guard hold(state.mutex);
  state.set = true;
  state.manual ? state.changed.notify_all() : state.changed.notify_one();
}

void Event::reset() {
  std::lock_guard hold(state_->mutex);
  state_->set = false;
}

bool Event::wait(uint32_t milliseconds) {
  State& state = *state_;
  if (Scheduler* scheduler = Scheduler::active()) {
    if (state.set) {
      state.set = state.manual;
      return true;
    }
    if (milliseconds == 0) {
      scheduler->countReading();
      return false;
    }
    Scheduler::Runner* self = &scheduler->self();
    state.waiters.push_back(self);
    if (scheduler->wait(dueAfter(*scheduler, milliseconds))) return true;
    std::erase(state.waiters, self);
    return false;
  }
  std::unique_lock hold(state.mutex);
  const auto isSet = [&] { return state.set; };
  if (milliseconds == kForever)
    state.changed.wait(hold, isSet);
  else if (!state.changed.wait_for(hold, std::chrono::milliseconds(milliseconds), isSet))
    return false;
  state.set = state.manual;
  return true;
}

struct Thread::State {
  ThreadId id = ++lastThread;
  Event ended{true};
  std::thread thread;
};

Thread::Thread(std::string name, std::function<void()> work) : state_(std::make_shared<State>()) {
  Scheduler* scheduler = Scheduler::active();
  Scheduler::Runner* runner = scheduler ? &scheduler->add(name) : nullptr;
  // The state outlives the thread: join() waits for its end.
  auto run = [state = state_.get(), scheduler, runner, name, work = std::move(work)]() mutable {
    thisThread = state->id;
    nameThisThread(name);
    if (scheduler) scheduler->enter(*runner);
    work();
    work = nullptr;  // what it holds goes while this thread still has its turn
    state->ended.set();
    if (scheduler) scheduler->leave(*runner);
  };
  try {
    state_->thread = std::thread(std::move(run));
  } catch (const std::system_error&) {  // the system has no more threads: running() tells
    if (scheduler) scheduler->leave(*runner);
    state_ = nullptr;
  }
}

Thread::Thread(Thread&& other) noexcept = default;

Thread& Thread::operator=(Thread&& other) noexcept {
  join();
  state_ = std::move(other.state_);
  return *this;
}

ThreadId Thread::id() const { return state_ ? state_->id : 0; }

void Thread::join() {
  if (!state_) return;
  state_->ended.wait();  // in the layer's time; what follows is short
  state_->thread.join();
  state_ = nullptr;
}

VirtualTime::VirtualTime(uint32_t start, FileTime calendar)
    : scheduler_(std::make_unique<Scheduler>(start * kTicksPerMillisecond, calendar)) {}
VirtualTime::~VirtualTime() = default;

void VirtualTime::onStandstill(std::function<void(const std::string&)> handler) {
  scheduler_->onStandstill = std::move(handler);
}

std::string VirtualTime::standstill() const { return scheduler_->standstill(); }

bool timeIsVirtual() { return Scheduler::active() != nullptr; }

}  // namespace vn
