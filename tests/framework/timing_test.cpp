#include <gtest/gtest.h>

#include <functional>

#include "framework/frame_timing.h"
#include "framework/stopwatch.h"
#include "framework/task_list.h"
#include "framework/worker_thread.h"

namespace vn {
namespace {

struct TestTask : TimedTask {
  explicit TestTask(std::function<bool(uint32_t)> update = nullptr, int32_t tag = 0) : update(update), tag(tag) {}
  ~TestTask() override { ++ended; }
  int32_t GetTag() const override { return tag; }
  bool Update(uint32_t now) override {
    ++runs;
    return update && update(now);
  }
  void Finish() override { ++finishes; }
  std::function<bool(uint32_t)> update;
  int32_t tag;
  static inline int runs, finishes, ended;
};

class Timing : public testing::Test {
 protected:
  Timing() { TestTask::runs = TestTask::finishes = TestTask::ended = 0; }
  VirtualTime time_{0xFFFFFF00};  // the clock wraps during the tests
};

TEST_F(Timing, RunsTasksWhenTheyAreDue) {
  TaskList list;
  list.Add(std::make_unique<TestTask>(), 100, 100, 3);
  list.Tick(now());
  EXPECT_EQ(TestTask::runs, 0);
  for (int i = 0; i < 5; ++i) {
    sleepFor(100);
    list.Tick(now());
  }
  EXPECT_EQ(TestTask::runs, 3);
  EXPECT_EQ(TestTask::ended, 1);
  EXPECT_TRUE(list.empty());
}

TEST_F(Timing, DropsOrCatchesUpMissedRuns) {
  for (bool catchUp : {false, true}) {
    TaskList list;
    TestTask::runs = 0;
    list.Add(std::make_unique<TestTask>(), 0, 100);
    sleepFor(350);
    catchUp ? list.TickCatchUp(now()) : list.Tick(now());
    EXPECT_EQ(TestTask::runs, catchUp ? 4 : 1);
    sleepFor(60);
    list.Tick(now());
    EXPECT_EQ(TestTask::runs, catchUp ? 5 : 1);
  }
}

TEST_F(Timing, LetsTasksChangeTheListWhileItTicks) {
  TaskList list;
  Weak<TimedTask> second;
  list.Add(std::make_unique<TestTask>([&](uint32_t) {
    list.Add(std::make_unique<TestTask>([&](uint32_t) {
      list.Clear();
      return false;
    }));
    list.Tick(now());  // a frame in the middle of a task
    return false;
  }));
  auto other = std::make_unique<TestTask>(nullptr, 7);
  second = other.get();
  list.Add(std::move(other));
  EXPECT_EQ(second->list(), &list);
  list.Tick(now());
  EXPECT_TRUE(list.empty());
  EXPECT_FALSE(second);
  EXPECT_EQ(TestTask::finishes, 3);
}

TEST_F(Timing, CancelsAndPausesByTaskAndByTag) {
  TaskList list;
  auto owned = std::make_unique<TestTask>(nullptr, 5);
  TimedTask* task = owned.get();
  list.Add(std::move(owned), 10);
  EXPECT_EQ(list.FindActive(5), task);
  list.PauseTag(5);
  sleepFor(50);
  list.Tick(now());
  EXPECT_EQ(TestTask::runs, 0);
  list.ResumeTag(-1);
  list.Tick(now());
  EXPECT_EQ(TestTask::runs, 0) << "due later by the paused time";
  EXPECT_TRUE(task->Cancel());
  EXPECT_TRUE(list.Contains(task)) << "until the next tick";
  EXPECT_FALSE(list.Cancel(task));
  EXPECT_EQ(list.FindActive(5), nullptr);
  list.Tick(now());
  EXPECT_FALSE(list.Contains(task));
  EXPECT_EQ(list.Add(nullptr), 1);
}

TEST_F(Timing, StopwatchesPauseNested) {
  StopwatchArray watches;
  EXPECT_EQ(watches.Create(0), 1);
  EXPECT_EQ(watches.Create(3), 0);
  sleepFor(100);
  watches.PauseAll();
  watches.Pause(1);
  sleepFor(50);
  watches.ResumeAll();
  sleepFor(20);
  EXPECT_EQ(watches.Elapsed(0), 120u);
  EXPECT_EQ(watches.Elapsed(static_cast<uint16_t>(65536 + 1)), 100u);
  EXPECT_EQ(watches.Elapsed(3), 0u);
  EXPECT_FALSE(watches.Reset(3));
  watches.SetElapsed(1, 7);
  watches.Resume(1);
  sleepFor(1);
  EXPECT_EQ(watches.Elapsed(1), 8u);
}

TEST_F(Timing, PacesFramesEvenly) {
  for (bool useCounter : {true, false}) {
    FramePacer pacer(50, useCounter);
    pacer.SetCountLateFrames(true);
    int frames = 0;
    for (const uint32_t start = now(); now() - start < 1000;) {
      sleepUntil(pacer.DueTick());
      frames += pacer.Tick();
      if (frames % 7 == 0) sleepFor(3);  // work that makes some frames a little late
    }
    EXPECT_NEAR(frames, 50, useCounter ? 1 : 6);
    EXPECT_NEAR(pacer.measuredRate(), frames, 2);
    sleepFor(70);
    EXPECT_TRUE(pacer.Tick());
    EXPECT_EQ(pacer.lateFrames(), 2u);
    EXPECT_FALSE(pacer.Tick());
  }
}

TEST_F(Timing, LeavesThePaceToTheDisplayOnlyWhileItWaits) {
  FrameTiming timing;
  timing.Start({.mode = 0, .allowOverride = true, .screenCanvas = false}, 144);
  timing.ApplyFrameRate(60);
  EXPECT_EQ(timing.blanksToWait(), 0);
  EXPECT_EQ(timing.EndTimingOverride(), 0) << "without a beginning";
  EXPECT_EQ(timing.BeginTimingOverride(), 1);
  EXPECT_EQ(timing.BeginTimingOverride(), 0);
  EXPECT_EQ(timing.blanksToWait(), 1);
  EXPECT_TRUE(timing.pacer.everyCall());
  for (int i = 0; i < 10; ++i) timing.Presented(false);
  EXPECT_FALSE(timing.pacer.everyCall()) << "the display does not wait, since the window is minimised";
  timing.Presented(true);
  EXPECT_TRUE(timing.pacer.everyCall());
  timing.EndTimingOverride();
  EXPECT_EQ(timing.blanksToWait(), 1);
  EXPECT_EQ(timing.EndTimingOverride(), 1);
  EXPECT_EQ(timing.blanksToWait(), 0);

  // The player's own wish to wait outlives an override.
  timing.Start({.mode = 2, .screenCanvas = true}, 144);
  timing.ApplyFrameRate(60);
  timing.BeginTimingOverride();
  timing.EndTimingOverride();
  EXPECT_EQ(timing.blanksToWait(), 1);

  // On a display of 60 Hz frames wait anyway, and on the one that the window moves to meanwhile they do not.
  timing.Start({.mode = 0, .screenCanvas = true}, 60);
  EXPECT_EQ(timing.BeginTimingOverride(), 0);
  timing.SetRefreshRate(144);
  EXPECT_EQ(timing.EndTimingOverride(), 1);
  EXPECT_EQ(timing.blanksToWait(), 0);
}

TEST(WorkerThread, StartsStopsAndStartsAgain) {
  WorkerThread thread;
  EXPECT_EQ(thread.Join(), 0);
  EXPECT_FALSE(thread.ShouldContinue());
  int rounds = 0, joinInside = 0;
  for (int i = 0; i < 3; ++i)
    ASSERT_EQ(thread.StartTask([&, i] {
      joinInside = i == 1 ? thread.Join() : 0;
      ++rounds;
      thread.WaitForStopRequest(kForever);
    }),
              0);
  EXPECT_TRUE(thread.IsRunning());
  EXPECT_EQ(thread.Join(), 0);
  EXPECT_FALSE(thread.IsRunning());
  EXPECT_EQ(rounds, 3);

  struct Own : WorkerThread {
    ~Own() override { Join(); }
    void Run() override {
      while (ShouldContinue()) ++turns, WaitForStopRequest(1);
    }
    std::atomic<int> turns = 0;
  } own;
  own.Start();
  while (own.turns < 3) sleepFor(1);
}

}  // namespace
}  // namespace vn
