// A thread that can be started again and again and is asked to stop before it is joined. It runs the task that was set,
// or else Run of a derived class, whose destructor must call Join itself: the base's comes too late for its members.
#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/threads.h"

namespace vn {

class WorkerThread {
 public:
  using Task = std::function<void()>;

  explicit WorkerThread(std::string name = "worker") : name_(std::move(name)) {}
  virtual ~WorkerThread() { Join(); }
  WorkerThread(const WorkerThread&) = delete;

  virtual void Run() {}
  int Start();               // stops and joins a thread that still runs; 0 once the new one runs, 1 when none was made
  int StartTask(Task task);  // the task runs once and is then forgotten
  void SetTask(Task task);
  int Join();  // asks it to stop and waits: 0; 2 from the thread itself
  void RequestStop();
  bool WaitForStopRequest(uint32_t milliseconds) { return stop_.wait(milliseconds); }  // false when the time ran out
  bool ShouldContinue() const { return !stopRequested_; }
  bool IsRunning() const { return running_; }

 private:
  void work();

  const std::string name_;
  Lock lock_;  // guards the task and the thread
  Event stop_{true};
  std::atomic<bool> stopRequested_ = false, running_ = false;
  Task task_;
  Thread thread_;
};

}  // namespace vn
