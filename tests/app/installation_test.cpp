// What a player gets: the installed program in a game's folder, in a real window.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "gamekit/new_game.h"
#include "platform/temporary_folder.h"
#include "platform/virtual_screen.h"

namespace vn {
namespace {

namespace fs = std::filesystem;

TEST(InstallationTest, HoldsAllThatAGameNeedsAndNothingElse) {
  const VirtualScreen screen;
  if (!screen.running()) GTEST_SKIP() << "needs Xvfb and xdotool";
  const TemporaryFolder folder;
  const std::string game = folder.path() + "/私の game", log = folder.path() + "/log";
  ASSERT_EQ(std::system((INSTALL " '" + game + "' >/dev/null").c_str()), 0);
  for (const auto& file : fs::recursive_directory_iterator(game)) {
    const std::string name = file.path().filename();
    EXPECT_TRUE(name == "stagerun" || (name.ends_with(".so") && !name.starts_with("libtest"))) << file.path();
  }

  gamekit::NewGame made;
  made.settings.app.singleInstance = 0;  // others may play on this machine
  made.scripts["MAIN"] = R"(
    OpenMovie("NONE.MPG")  // needs the outside decoders before it can be refused
    yield
    SetSystemDataName("SYSTEM.DAT")
    SaveSystemData()
    end
  )";
  gamekit::writeGame(game, made);
  folder.make("私の game/NONE.MPG");
  // A message to the player would wait for him. The desktop's libraries leak.
  const std::string start =
      "cd / && SDL_AUDIODRIVER=dummy ASAN_OPTIONS=detect_leaks=0 timeout 60 '" + game + "/stagerun' 2>'" + log + "'";
  EXPECT_EQ(std::system(start.c_str()), 0);
  const std::string told = TemporaryFolder::textOf(log);
  EXPECT_TRUE(fs::exists(game + "/SAVEDATA/SYSTEM.DAT")) << told;
  EXPECT_NE(told.find("NONE.MPG"), told.npos) << told;
  EXPECT_EQ(told.find(".so: cannot open"), told.npos) << told;
}

}  // namespace
}  // namespace vn
