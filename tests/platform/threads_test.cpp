#include <gtest/gtest.h>

#include <mutex>

#include "platform/threads.h"

namespace vn {
namespace {

// What several threads do, written down as "name@time".
class Story {
 public:
  void tell(const std::string& what) { text_ += what + "@" + std::to_string(now()) + " "; }
  const std::string& text() const { return text_; }

 private:
  std::string text_;
};

TEST(VirtualTime, RunsOneThreadAfterTheOtherByDueTimeThenAge) {
  VirtualTime time;
  Story story;
  Event start;
  Thread a("a", [&] {
    for (int i = 0; i < 3; ++i) {
      story.tell("a");
      sleepFor(10);
    }
    start.set();
  });
  Thread b("b", [&] {
    story.tell("b");
    sleepFor(20);
    story.tell("b");
    EXPECT_FALSE(start.wait(5));
    story.tell("late");
    EXPECT_TRUE(start.wait());
    story.tell("b");
  });
  story.tell("main");
  a.join();
  b.join();
  sleepFor(3'600'000);
  story.tell("main");
  EXPECT_EQ(story.text(), "main@0 a@0 b@0 a@10 a@20 b@20 late@25 b@30 main@3600030 ");
}

TEST(VirtualTime, PassesWhenThreadsOnlyLookAtIt) {
  VirtualTime time;
  const uint32_t start = now();
  while (now() - start < 5) {
  }
  sleepFor(0);
  EXPECT_EQ(now() - start, 6u);
  Event never;
  while (now() - start < 8) {
    while (!never.wait(0) && now() - start < 8) {
    }
  }
}

TEST(VirtualTime, HandsALockOverWhenItsOwnerSleptWithIt) {
  static Lock global;  // made while time was real
  global.lock();
  VirtualTime time;
  Story story;
  Thread other("other", [&] {
    for (int i = 0; i < 2; ++i) {
      std::lock_guard hold(global);
      story.tell("other");
      sleepFor(10);
    }
  });
  sleepFor(5);
  global.unlock();
  for (int i = 0; i < 2; ++i) {
    std::lock_guard hold(global), again(global);
    story.tell("main");
    sleepFor(10);
  }
  other.join();
  EXPECT_EQ(story.text(), "other@5 main@15 other@25 main@35 ");
}

TEST(VirtualTime, TellsWhenNothingGoesOn) {
  VirtualTime time;
  Event first, second;
  std::vector<std::string> reasons;
  time.onStandstill([&](const std::string& reason) {
    reasons.push_back(reason);
    first.set();
  });
  Thread other("other", [&] { second.wait(); });
  EXPECT_EQ(time.standstill(), "") << "it has not had its turn";
  first.wait();
  EXPECT_NE(time.standstill(), "");
  second.set();
  EXPECT_EQ(time.standstill(), "");
  other.join();
  EXPECT_EQ(reasons, std::vector<std::string>{"All threads wait for each other: main other"});
}

TEST(VirtualTimeDeathTest, EndsTheProcessWhenAllWaitForever) {
  EXPECT_EXIT(
      {
        VirtualTime time;
        Event().wait();
      },
      testing::ExitedWithCode(1), "wait for each other: main");
}

TEST(VirtualTime, HasACalendar) {
  VirtualTime time;
  sleepFor(((31 * 24 + 13) * 60 * 60) * 1000u + 250);
  const CalendarTime local = localTime();
  EXPECT_EQ(local.year, 2021);
  EXPECT_EQ(local.month, 2);
  EXPECT_EQ(local.day, 1);
  EXPECT_EQ(local.hour, 13);
  EXPECT_EQ(local.weekday, 1);
  EXPECT_EQ(local.millisecond, 250);
}

TEST(RealTime, EventsAndLocksWork) {
  Event ping, pong, all(true);
  Lock lock;
  int count = 0;
  Thread a("a", [&] {
    all.wait();
    for (int i = 0; i < 1000; ++i) {
      ping.wait();
      pong.set();
    }
  });
  const auto add = [&] {
    all.wait();
    for (int i = 0; i < 10000; ++i) {
      std::lock_guard hold(lock), again(lock);
      ++count;
    }
  };
  Thread b("b", add), c("c", add);
  EXPECT_FALSE(pong.wait(1));
  all.set();
  for (int i = 0; i < 1000; ++i) {
    ping.set();
    EXPECT_TRUE(pong.wait(10000));
  }
  b.join();
  c.join();
  EXPECT_EQ(count, 20000);
  EXPECT_NE(a.id(), currentThread());
  const uint64_t start = counter();
  sleepFor(20);
  EXPECT_GE(counter() - start, 20 * kTicksPerMillisecond);
}

}  // namespace
}  // namespace vn
