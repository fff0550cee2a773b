// What scripts set and ask of the program around them.
#include <gtest/gtest.h>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

struct AppCommands : testing::Test {
  GameFixture game;
};

// Every place of the player's settings, by what the same place holds at first and by its neighbours staying as they
// are.
TEST_F(AppCommands, PlayerSettingsLieInTheirPlaces) {
  struct Place {
    // Group and index are what the script passes. Offset and width say which bytes of AppConfig
    // they stand for, and first is the value before anything was set.
    int group, index, offset, width, first;
  };
  const Place places[] = {
      {0, 0, 3, 1, 0},     {0, 6, 9, 1, 1},        {0, 8, 10, 1, 0},   {0, 13, 15, 1, 1},   {0, 14, 16, 1, 1},
      {0, 15, 20, 4, 750}, {1, 0, 24, 1, 0},       {1, 5, 29, 1, 150}, {1, 7, 32, 4, 1000}, {1, 8, 31, 1, 0},
      {2, 7, 74, 1, 255},  {2, 8, 76, 4, 1076904}, {3, 0, 81, 1, 0},   {3, 4, 86, 1, 1},    {3, 8, 104, 4, 256},
      {3, 14, 113, 1, 65}, {3, 15, 87, 1, 0},      {3, 16, 82, 1, 1},  {3, 17, 88, 4, 256}, {4, 0, 130, 1, 1},
      {4, 2, 114, 1, 44},  {4, 17, 129, 1, 209},   {5, 5, 153, 1, 1},  {5, 21, 148, 1, 0},  {6, 1, 173, 1, 1},
      {6, 3, 159, 1, 1},   {6, 5, 168, 4, 256},    {6, 6, 167, 1, 1},  {7, 0, 186, 1, 0},   {8, 4, 191, 1, 1}};
  const auto bytes = [&] { return reinterpret_cast<uint8_t*>(&game.settings.config); };
  for (const Place& place : places) {
    SCOPED_TRACE(std::to_string(place.group) + "." + std::to_string(place.index));
    const std::string at = std::to_string(place.group) + ", " + std::to_string(place.index);
    // Starting from the defaults each time, the expected bytes differ from them in this one place
    // alone.
    game.settings.config = {};
    std::vector<uint8_t> expected(bytes(), bytes() + sizeof(AppConfig));
    // The low byte comes first. Place 0, 15 starts as 750, which is 0x2EE, and must become 34 00
    // 00 00, so a write of one byte instead of four would leave the 2 behind.
    for (int i = 0; i < place.width; ++i) expected[place.offset + i] = static_cast<uint8_t>(0x34 >> (8 * i));
    EXPECT_EQ(game.run("retNvsExp = GetAppConfig(" + at + ")"), place.first);
    // The setter must answer 0, or its thousandfold would spoil the sum.
    EXPECT_EQ(game.run("retNvsExp = SetAppConfig(" + at + ", 0x34) * 1000 + GetAppConfig(" + at + ")"), 0x34);
    // Comparing the whole structure catches a write that is too wide or lands beside its place.
    EXPECT_EQ(std::vector<uint8_t>(bytes(), bytes() + sizeof(AppConfig)), expected);
  }
  EXPECT_EQ(game.run("retNvsExp = SetAppConfig(4, 18, 1)"), -1);
  EXPECT_EQ(game.run("retNvsExp = SetAppConfig(0, 7, 1) * 10 + SetAppConfig(7, 1, 1) + SetAppConfig(9, 0, 1)"), 10);
  // This setting has to reach the window too, not just the stored configuration.
  game.run("SetAppConfig(6, 7, 2)");
  EXPECT_EQ(game.window.sizePreset, 2);
}

TEST_F(AppCommands, TheFontFaceIsCutBetweenCharacters) {
  // Counted in Shift-JIS, the name has 1 + 18 * 2 = 37 bytes. Fifteen of the wide characters are
  // kept, 31 bytes in all, and one more would make 33.
  game.run("SetAppConfig(2, 0, \"a日本語日本語日本語日本語日本語日本語\")\n retNvsExp = GetAppConfig(2, 0)");
  EXPECT_EQ(game.text(), "a日本語日本語日本語日本語日本語");
  EXPECT_EQ(game.settings.config.fontSmooth, 1);
}

TEST_F(AppCommands, SettingsOfTheProgram) {
  // Each half of the answer is one digit, so 11 means both hold. What is read is not simply what
  // was set: setting 1 takes 5 and answers 1, and setting 13 answers 1 after a 0.
  EXPECT_EQ(game.run(R"(
    SetAppSetting(0, 0)
    SetAppSetting(1, 5)
    SetAppSetting(3, 700)
    SetAppSetting(6, 300)
    SetAppSetting(8, 1)
    SetAppSetting(13, 0)
    retNvsExp = GetAppSetting(0) == 0 and GetAppSetting(1) == 1 and GetAppSetting(3) == 700 and GetAppSetting(13) == 1
    retNvsExp = retNvsExp * 10 + (GetAppSetting(8) == 1 and GetAppSetting(7) == 0 and GetAppSetting(14) == 0)
  )"),
            11);
  // The script doesn't read setting 6 back; its 300 shows here, in the glyph cache.
  EXPECT_EQ(game.fonts.glyphCacheCapacity, 300);
  EXPECT_TRUE(game.window.enabled[static_cast<int>(MenuCommand::kSave)]);
}

TEST_F(AppCommands, TextsOfTheProgramFitTheirBuffer) {
  game.add("MAIN", R"(
    system line = text[40]
    retNvsExp = GetAppText(2, 0, 0) * 10 + (GetAppText(3, 0, 0) == 0 and GetAppText(4, line, 40) == -1)
    yield
    GetAppText(2, line, 6)
    retNvsExp = line
  )");
  game.restart();
  // Must be set before the first Run, in which the script asks how long this text is.
  game.game->scripts.saveFolder = "C:\\GAME\\";
  game.game->scripts.Run();
  // The folder has 8 characters and its end makes 9, which is the first digit; the 1 stands for
  // the other two answers.
  EXPECT_EQ(game.result(), 91);
  // The script stopped at its yield, so the first result could be read before this run replaces
  // it. A buffer of 6 then holds five characters and the end.
  game.game->scripts.Run();
  EXPECT_EQ(game.text(), "C:\\GA");
}

TEST_F(AppCommands, TheWindowIsAskedOnlyForWhatItKnows) {
  EXPECT_EQ(game.run("retNvsExp = InvokeMenuCommand(6, 1) * 10 + InvokeMenuCommand(7, 1)"), 10);
  // Command 7 was answered with 0 and must not show up here.
  EXPECT_EQ(game.window.invoked, std::vector{WindowCommand::kTitle});
  EXPECT_EQ(game.run("SetWindowOption(1, 6)\n retNvsExp = ChangeScreenMode(-1)"), 0);
  EXPECT_TRUE(game.window.fullScreen);
  EXPECT_EQ(game.window.systemKeyMode, 2);
  EXPECT_EQ(game.run("SetWindowOption(0, 0)\n retNvsExp = ChangeScreenMode(3)"), 1);
  // Mode 3 is refused with 1 and leaves the full screen of the call before as it was.
  EXPECT_TRUE(game.window.fullScreen);
}

TEST_F(AppCommands, AScriptThatNeverNoticesTheEndIsLeft) {
  game.add("MAIN", "while 1 { GetMeasuredFrameRate() }");
  game.restart();
  // Has to come before Run: the loop has no yield, so nothing after Run would be reached if the
  // engine did not check for the end by itself.
  game.stop.Insist();
  EXPECT_EQ(game.game->scripts.Run(), ScriptEngine::kYielded);
}

}  // namespace
}  // namespace vn
