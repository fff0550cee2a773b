// Work that other threads hand to the window thread and wait for.
#pragma once

#include <condition_variable>
#include <functional>
#include <list>
#include <mutex>
#include <thread>

namespace vn {

class WindowCalls {
 public:
  // Made on the window thread. `wake` makes it call serve() soon; it is called from any thread.
  explicit WindowCalls(std::function<void()> wake) : wake_(std::move(wake)) {}

  bool here() const { return std::this_thread::get_id() == windowThread_; }
  // False, and nothing is done, while refusing.
  bool call(const std::function<void()>& work);
  bool serve();  // true when there was something to do
  // From now on, and for those that wait already.
  void refuse(bool on);

 private:
  struct Call {
    const std::function<void()>* work;
    enum { kWaits, kRuns, kDone, kRefused } state = kWaits;
  };

  const std::thread::id windowThread_ = std::this_thread::get_id();
  const std::function<void()> wake_;
  std::mutex mutex_;
  std::condition_variable changed_;
  std::list<Call*> calls_;
  bool refusing_ = false;
};

}  // namespace vn
