#include "framework/priority_registry.h"
#include "framework/still_member.h"

#include <gtest/gtest.h>

#include <string>

namespace vn {
namespace {

class Member : public StillMember {
 public:
  explicit Member(std::string& calls, char name) : calls_(calls), name_(name) {}
  int Draw(PixelSurface&, const Rect&) override {
    calls_ += name_;
    victim.reset();
    return result;
  }

  int result = 0;
  std::unique_ptr<Member> victim;  // goes when this one is called

 private:
  std::string& calls_;
  char name_;
};

struct PriorityRegistryTest : testing::Test {
  int draw() {  // nobody looks at the surface here
    alignas(16) std::byte surface[16];
    return registry.DrawAll(reinterpret_cast<PixelSurface&>(surface), {});
  }
  std::string order() {
    calls.clear();
    draw();
    return calls;
  }
  std::string calls;
  PriorityRegistry registry;
  Member a{calls, 'a'}, b{calls, 'b'}, c{calls, 'c'};
};

TEST_F(PriorityRegistryTest, HigherPrioritiesComeFirst) {
  EXPECT_EQ(registry.AddAfterEqual(nullptr, 0, 0), 1);
  registry.AddAfterEqual(&a, 5, 0);
  registry.AddAfterEqual(&b, 3, 2);
  registry.AddAfterEqual(&c, 5, 2);
  EXPECT_EQ(registry.AddAfterEqual(&c, 5, 2), 2);
  EXPECT_EQ(order(), "acb");
  EXPECT_FALSE(registry.SetPriorityBeforeEqual(&c, 5, true));
  EXPECT_TRUE(registry.SetPriorityBeforeEqual(&c, 5, false));
  EXPECT_EQ(order(), "cab");
  registry.CallAll(false, PriorityRegistry::kAnyPriority, 2);
  EXPECT_TRUE(a.IsVisible() && !b.IsVisible() && !c.IsVisible());
  registry.RemovePriority(5);
  EXPECT_EQ(order(), "b");
  EXPECT_EQ(a.registry(), nullptr);
}

TEST_F(PriorityRegistryTest, MembersMayGoWhileTheyAreCalled) {
  a.victim = std::make_unique<Member>(calls, 'x');
  registry.AddAfterEqual(&a, 9, 0);
  registry.AddAfterEqual(a.victim.get(), 8, 0);
  registry.AddAfterEqual(&b, 7, 0);
  registry.AddAfterEqual(&c, 6, 0);
  EXPECT_EQ(order(), "abc");
  b.result = 2;
  calls.clear();
  EXPECT_EQ(draw(), 2);
  EXPECT_EQ(calls, "abc");  // whoever cannot be drawn hides nobody
}

}  // namespace
}  // namespace vn
