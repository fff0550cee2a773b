/*
 * Hands work from any thread to the window thread: call() queues it, wakes that thread and sleeps
 * until serve() has run it or refuse() has turned it away.
 */
#include "platform/sdl/window_calls.h"

namespace vn {

bool WindowCalls::call(const std::function<void()>& work) {
  std::unique_lock lock(mutex_);
  if (refusing_) return false;
  if (here()) {
    lock.unlock();
    work();
    return true;
  }
  // Lives on the caller's stack, so the caller may leave only after kDone or kRefused.
  Call call{&work};
  calls_.push_back(&call);
  lock.unlock();
  wake_();
  lock.lock();
  changed_.wait(lock, [&] { return call.state == Call::kDone || call.state == Call::kRefused; });
  return call.state == Call::kDone;
}

bool WindowCalls::serve() {
  std::unique_lock lock(mutex_);
  const bool any = !calls_.empty();
  while (!calls_.empty()) {
    Call& call = *calls_.front();
    calls_.pop_front();
    call.state = Call::kRuns;
    // Unlocked, so that the work may itself use call() and other threads can queue meanwhile.
    lock.unlock();
    (*call.work)();
    lock.lock();
    call.state = Call::kDone;
    changed_.notify_all();
  }
  return any;
}

void WindowCalls::refuse(bool on) {
  const std::lock_guard lock(mutex_);
  refusing_ = on;
  if (!on) return;
  for (Call* call : calls_) call->state = Call::kRefused;
  calls_.clear();
  changed_.notify_all();
}

}  // namespace vn
