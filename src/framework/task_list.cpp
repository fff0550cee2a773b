#include "framework/task_list.h"

#include <algorithm>

#include "platform/threads.h"

namespace vn {

bool TimedTask::Cancel() { return list_ && list_->Cancel(this); }

TaskList::~TaskList() { Clear(); }

int TaskList::Add(std::unique_ptr<TimedTask> task, uint32_t delay, uint32_t interval, uint32_t runs) {
  if (!task) return 1;
  if (task->OnAdd(*this)) return 2;
  task->list_ = this;
  task->due_ = now() + delay;
  task->interval_ = interval;
  task->runsLeft_ = runs;
  tasks_.push_back(std::move(task));
  return 0;
}

void TaskList::cancel(TimedTask& task) {
  task.finished_ = true;
  task.Finish();
}

bool TaskList::Cancel(TimedTask* task) {
  if (!Contains(task) || task->finished_) return false;
  cancel(*task);
  return true;
}

// Finishing one task may add others: only those that stand here now are meant.
void TaskList::CancelTag(int32_t tag) {
  for (size_t i = 0, count = tasks_.size(); i < std::min(count, tasks_.size()); ++i)
    if (tasks_[i] && !tasks_[i]->finished_ && tasks_[i]->GetTag() == tag) cancel(*tasks_[i]);
}

void TaskList::CancelUsing(const Watched* object) {
  for (size_t i = 0, count = tasks_.size(); object && i < std::min(count, tasks_.size()); ++i)
    if (tasks_[i] && !tasks_[i]->finished_ && tasks_[i]->Uses(object)) cancel(*tasks_[i]);
}

void TaskList::Clear() {
  for (size_t i = 0; i < tasks_.size(); ++i)
    if (tasks_[i] && !tasks_[i]->finished_) cancel(*tasks_[i]);
  if (ticking_ == 0) std::vector<std::unique_ptr<TimedTask>>().swap(tasks_);
}

bool TaskList::Contains(const TimedTask* task) const {
  return task && std::any_of(tasks_.begin(), tasks_.end(), [&](const auto& own) { return own.get() == task; });
}

void TaskList::Reschedule(TimedTask* task, uint32_t delay) {
  if (Contains(task)) task->due_ = now() + delay;
}

bool TaskList::Pause(TimedTask* task) {
  if (!Contains(task)) return false;
  task->Pause(now());
  return true;
}

bool TaskList::Resume(TimedTask* task) {
  if (!Contains(task)) return false;
  task->Resume(now());
  return true;
}

void TaskList::PauseTag(int32_t tag) {
  for (const auto& task : tasks_)
    if (task && (tag < 0 || task->GetTag() == tag)) task->Pause(now());
}

void TaskList::ResumeTag(int32_t tag) {
  for (const auto& task : tasks_)
    if (task && (tag < 0 || task->GetTag() == tag)) task->Resume(now());
}

TimedTask* TaskList::FindActive(int32_t tag) const {
  for (const auto& task : tasks_)
    if (task && !task->finished_ && task->GetTag() == tag) return task.get();
  return nullptr;
}

void TaskList::Tick(uint32_t now) { tick(now, false); }
void TaskList::TickCatchUp(uint32_t now) { tick(now, true); }

bool TaskList::runDue(TimedTask& task, uint32_t now, bool catchUp) {
  if (task.finished_) return true;
  while (task.pauseCount_ == 0 && hasCome(task.due_, now)) {
    task.updating_ = true;
    const bool done = task.Update(now);
    task.updating_ = false;
    if (task.runsLeft_ > 0 && --task.runsLeft_ == 0) task.finished_ = true;
    if (done || task.finished_) return true;
    if (task.interval_ == 0) return false;
    task.due_ += task.interval_;
    if (catchUp) continue;
    if (hasCome(task.due_, now)) task.due_ = now + task.interval_;
    return false;
  }
  return false;
}

void TaskList::tick(uint32_t now, bool catchUp) {
  ++ticking_;
  for (size_t i = 0; i < tasks_.size(); ++i) {
    // A task that lets frames run while it is updated is not updated again by them.
    TimedTask* task = tasks_[i].get();
    if (task && !task->updating_ && runDue(*task, now, catchUp)) {
      const std::unique_ptr<TimedTask> ended = std::move(tasks_[i]);  // its end may look at this list
      ended->list_ = nullptr;
    }
  }
  if (--ticking_ == 0) std::erase(tasks_, nullptr);
}

}  // namespace vn
