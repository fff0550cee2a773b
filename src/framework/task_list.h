// Everything that moves with time is a timed task on one of two lists: `passTasks`, ticked in every pass before the
// script step, and `frameTasks`, ticked once a frame right before showing. The list owns a task from a successful Add
// until it deletes it; everybody else holds a Weak<TimedTask>. Tasks may add, cancel and clear on the same list while
// it ticks.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "base/weak.h"

namespace vn {

class TaskList;

class TimedTask : public Watched {
 public:
  // What effects of plug-ins inherit stands here: they link nothing of the engine.
  virtual int32_t GetTag() const { return 0; }     // the kind, for operations on all tasks of one kind
  virtual bool Update(uint32_t now) = 0;           // true when done
  virtual void Finish() {}                         // called when cancelled before its end
  virtual bool OnAdd(TaskList&) { return false; }  // true refuses the list
  virtual int32_t Pause(uint32_t now) {            // nests; the new count
    if (pauseCount_ == 0) pausedAt_ = now;
    return ++pauseCount_;
  }
  virtual int32_t Resume(uint32_t now) {  // the last one moves the due time later by the paused time, and answers that
    if (pauseCount_ == 0) return 0;
    if (--pauseCount_ > 0) return pauseCount_;
    due_ += now - pausedAt_;
    return static_cast<int32_t>(now - pausedAt_);
  }
  virtual bool Uses(const Watched* /*object*/) const {
    return false;
  }  // and must end before the object changes or goes
  bool finished() const { return finished_; }
  bool paused() const { return pauseCount_ > 0; }
  TaskList* list() const { return list_; }  // the list it stands on, null before and after
  bool Cancel();                            // on whichever list it stands; false when it is on none

 private:
  friend class TaskList;
  TaskList* list_ = nullptr;
  uint32_t due_ = 0, interval_ = 0, runsLeft_ = 0, pausedAt_ = 0;
  int32_t pauseCount_ = 0;
  bool finished_ = false, updating_ = false;
};

class TaskList {
 public:
  TaskList() = default;
  TaskList(const TaskList&) = delete;
  ~TaskList();

  // First run `delay` ms from now, then every `interval` ms (0: at every tick), `runs` times (0: without end). 0 when
  // added; 1 for null; 2 when the task refuses (it is then deleted).
  int Add(std::unique_ptr<TimedTask> task, uint32_t delay = 0, uint32_t interval = 0, uint32_t runs = 0);
  bool Cancel(TimedTask* task);  // marks it finished and calls Finish; the next tick deletes it
  void CancelTag(int32_t tag);
  void CancelUsing(const Watched* object);  // null: none
  void Clear();
  bool Contains(const TimedTask* task) const;
  void Reschedule(TimedTask* task, uint32_t delay);
  bool Pause(TimedTask* task);
  bool Resume(TimedTask* task);
  void PauseTag(int32_t tag);  // a negative tag: all
  void ResumeTag(int32_t tag);
  TimedTask* FindActive(int32_t tag) const;
  void Tick(uint32_t now);         // each due task at most once; missed runs are dropped
  void TickCatchUp(uint32_t now);  // each until it is no longer behind
  bool empty() const { return tasks_.empty(); }

 private:
  void tick(uint32_t now, bool catchUp);
  bool runDue(TimedTask& task, uint32_t now, bool catchUp);  // true when the task has ended
  void cancel(TimedTask& task);
  std::vector<std::unique_ptr<TimedTask>> tasks_;
  int ticking_ = 0;  // depth: a task may let frames run while it is updated
};

}  // namespace vn
