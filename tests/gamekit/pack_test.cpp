#include "gamekit/pack.h"

#include <gtest/gtest.h>

#include "gamekit/gamekit.h"
#include "platform/encoding.h"
#include "resources/game_folder.h"

namespace vn::gamekit {

int pack(Arguments arguments);

namespace {

TEST(Pack, MakesAnArchiveOfAFolder) {
  GameFolder game;
  game.folder.make("sources/Data/表/Main.txt", "main");
  game.folder.make("sources/top.txt", std::string(1000, 'a'));
  const std::string sources = game.folder.path() + "/sources", target = game.folder.path() + "/game/new/DATA.YRC";
  ASSERT_EQ(pack(Arguments({sources, "--scramble", target, "--keys=0x10,20"})), 0);
  ScriptWorld world;
  game.files.GetYadAssistFunc2(1)({world, {1, 0x10, 20}});
  ASSERT_EQ(game.files.MountArchive("new\\data.yrc", 1, {}), 0);
  EXPECT_EQ(game.load(sjis("NEW\\DATA\\表\\MAIN.TXT")), "main");
  EXPECT_EQ(game.load("new\\top.txt"), std::string(1000, 'a'));

  const std::string inside = sources + "/DATA.YRC";  // holds no older one
  ASSERT_EQ(pack(Arguments({sources, inside})), 0);
  const auto size = std::filesystem::file_size(inside);
  game.folder.make("sources/.built");  // only for the next build
  ASSERT_EQ(pack(Arguments({sources, inside})), 0);
  EXPECT_EQ(std::filesystem::file_size(inside), size);

  EXPECT_THROW(pack(Arguments({sources})), std::runtime_error);
  EXPECT_THROW(pack(Arguments({sources, target, "--unknown"})), std::runtime_error);
  game.folder.make("sources/TOP.TXT");
  EXPECT_THROW(pack(Arguments({sources, target})), std::runtime_error);
}

}  // namespace
}  // namespace vn::gamekit
