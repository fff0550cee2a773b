#include "scenario/vm/script_context.h"

#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(Script, Runs) {
  GameFixture game;
  EXPECT_EQ(game.run("local i = 0\nlocal s = 0\nwhile i < 10 {\n s = s + i\n i = i + 1\n}\nretNvsExp = s"), 45);
}

}  // namespace
}  // namespace vn
