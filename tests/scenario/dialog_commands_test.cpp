#include <gtest/gtest.h>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(DialogCommands, ThePlayerEntersAText) {
  struct Case {
    std::string options, answer, text;
    int32_t code;
  };
  for (const Case& each : {Case{"0, 0, 0, 0, -1, -1", "text abc", "abc", 0},
                           {"0, 3, 0, 0, -1, -1", "text 山田", "山", 0},  // whole characters
                           {"1, 0, 1, 200, 10, 20", "text 山田1", "名前", 1},
                           {"0, 0, 0, 0, -1, -1", "ok", "名前", 0},
                           {"0, 0, 0, 0, -1, -1", "text ", "名前", 1},
                           {"0, 0, 0, 0, -1, -1", "cancel", "名前", 1}}) {
    SCOPED_TRACE(each.answer);
    GameFixture game;
    game.platform->answer(fromUtf8(each.answer));
    EXPECT_EQ(game.run(R"(
      local name
      name = AllocateMemory(9)
      CopyText(name, "名前")
      SetInputDialog("登録", "お名前", )" +
                       each.options + R"()
      retNvsExp = RunInputDialog(name) * 10 + (CompareText(name, ")" +
                       each.text + R"(") == 0)
    )"),
              each.code * 10 + 1);
  }
  GameFixture game;
  EXPECT_EQ(game.run("retNvsExp = RunInputDialog(0)"), 2);
}

}  // namespace
}  // namespace vn
