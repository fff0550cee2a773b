#include "framework/worker_thread.h"

#include <utility>

namespace vn {

int WorkerThread::Start() {
  Join();
  ScopedHold hold(lock_);
  stopRequested_ = false;
  stop_.reset();
  running_ = true;
  thread_ = Thread(name_, [this] { work(); });
  if (thread_.running()) return 0;
  running_ = false;
  return 1;
}

int WorkerThread::StartTask(Task task) {
  Join();
  SetTask(std::move(task));
  return Start();
}

void WorkerThread::SetTask(Task task) {
  ScopedHold hold(lock_);
  task_ = std::move(task);
}

void WorkerThread::work() {
  Task task;
  {
    ScopedHold hold(lock_);
    task = std::exchange(task_, nullptr);
  }
  if (task)
    task();
  else
    Run();
  RequestStop();
  running_ = false;
}

void WorkerThread::RequestStop() {
  stopRequested_ = true;
  stop_.set();
}

int WorkerThread::Join() {
  RequestStop();
  Thread thread;
  {
    ScopedHold hold(lock_);
    if (!thread_.running()) return 0;
    if (thread_.id() == currentThread()) return 2;
    thread = std::move(thread_);
  }
  thread.join();
  return 0;
}

}  // namespace vn
