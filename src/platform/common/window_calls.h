// Work that other threads hand to the window thread and wait for. Every platform's window has one.
#pragma once

#include <deque>
#include <functional>

#include "platform/threads.h"

namespace vn {

class WindowCalls {
 public:
  // Made on the window thread. `wake` makes it call serve() soon; it is called from any thread.
  explicit WindowCalls(std::function<void()> wake) : wake_(std::move(wake)) {}

  bool here() const { return currentThread() == windowThread_; }
  // False, and nothing is done, while refusing.
  bool call(const std::function<void()>& work);
  bool serve();  // on the window thread; true when there was something to do
  // From now on, and for those that wait already.
  void refuse(bool on);
  bool refuses() const;

 private:
  struct Call {
    const std::function<void()>& work;
    Event ended{};
    bool done = false;
  };

  const ThreadId windowThread_ = currentThread();
  const std::function<void()> wake_;
  mutable Lock lock_;  // of what follows
  std::deque<Call*> calls_;
  bool refusing_ = false;
};

}  // namespace vn
