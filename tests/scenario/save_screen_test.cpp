// The scripts with which a new game begins, as the player uses them.
#include <filesystem>

#include "gamekit/new_game_scripts.h"
#include "objects/windows/choice_menu.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

struct SaveScreen : testing::Test {
  static constexpr Point kSave{485, 697}, kLoad{590, 697}, kSlot{600, 300}, kYes{580, 405}, kText{640, 300};

  SaveScreen() {
    game.settings.config.unreadAtOnce = 1;
    game.drawWindows();
    game.add("MAIN", gamekit::kFirstMain);
    game.add("SAVELOAD", gamekit::kSaveScreen);
    game.add("CONFIG1", gamekit::kSettingsScreen);
    game.scene("START", "[SetSceneTitle \"はじめ\"]\nあ\n\n[SetSceneTitle \"つぎ\"]\nい\n\nう");
  }
  // Half a second for each click.
  SaveScreen& click(Point place) {
    game.at(time_ += 400, [=, this] { game.move(place); });
    game.at(time_ += 100, [this] { game.click(); });
    return *this;
  }
  SaveScreen& then(std::function<void()> act) {
    game.at(time_ += 400, std::move(act));
    return *this;
  }
  SaveScreen& choose(int32_t which) {
    then([] {}).then([=, this] {
      Point place;
      game.game->scene->windows.choices().GetItemPointerPos(which, place);
      game.move(place);
    });
    return then([this] { game.click(); }).then([] {});
  }
  std::string title() {
    SaveSlots::SlotInfo info;
    return game.game->saves.ReadSlotInfo(info, 0, 4) ? "" : toUtf8(info.header.title.view());
  }
  std::string play() {
    then([this] { game.framesLeft = 0; });
    game.play();
    return game.pages();
  }

  SceneReader game;

 private:
  uint32_t time_ = 0;
};

TEST_F(SaveScreen, SavesAndLoads) {
  std::string first, kept, second;
  click(kSave).click(kSlot).then([&] { first = title(), game.tap(1); });
  click(kText);
  click(kSave).click(kSlot).then([&] { game.tap(1); });  // rather not
  then([&] { kept = title(), game.tap(1); });
  click(kLoad).click(kSlot);
  click(kText);
  click(kSave).click(kSlot).click(kYes).then([&] { second = title(), game.tap(1); });
  click(kText).click(kLoad).click(kSlot);
  EXPECT_EQ(play(), "あ\nい\nあ\nい\nう\nい\n") << game.log;
  EXPECT_EQ(first + kept + second, "はじめはじめつぎ");
}

TEST_F(SaveScreen, LoadsWhatTheGameHasSavedItself) {
  constexpr Point kAutomatic{830, 680}, kFirstSlot{200, 150};
  game.scene("START", "? 一\n? 二\n\nあ\n\nい");
  choose(0).click(kLoad).click(kAutomatic).click(kFirstSlot).choose(1);
  EXPECT_EQ(play(), "あ\nあ\n") << game.log;
}

// The player must not believe that his game is safe, or wonder about a slot that does nothing.
TEST_F(SaveScreen, TellsWhatFailed) {
  size_t unsaved = 0, unread = 0, empty = 0;
  const auto screens = [this] { return game.game->controls.savedCount(); };
  const std::string in = game.make("DATA0004.SAV/file", "");  // nothing can be written there
  click(kSave).click(kSlot).click(kYes);                      // something is there
  then([&] { unsaved = screens(), game.tap(1); }).then([&] { game.tap(1); });
  then([&] {
    std::filesystem::remove_all(std::filesystem::path(in).parent_path());
    game.make("DATA0004.SAV", "KSV0");
  });
  click(kLoad).click(kSlot).then([&] { unread = screens(), game.tap(1); });
  click({600, 150}).then([&] { empty = screens(), game.tap(1); });
  click(kText);
  EXPECT_EQ(play(), "あ\nい\n") << game.log;
  EXPECT_EQ(unsaved, 2u);
  EXPECT_EQ(unread, 2u);
  EXPECT_EQ(empty, 1u);
}

// Whatever he has answered before.
TEST_F(SaveScreen, ThePlayerBeginsAgain) {
  constexpr int32_t kTitleKey = 20, kRight = 205, kReturn = 28;
  game.keys.Bind(kActionTitle, 0, kTitleKey);
  game.scene("START", "? 一\n? 二\n\nあ");
  const auto press = [this](int32_t key) { then([=, this] { game.tap(key); }); };
  choose(1);
  for (const int32_t key : {kTitleKey, kRight, kReturn}) press(key);
  choose(0);
  EXPECT_EQ(play(), "あ\nあ\n") << game.log;
}

TEST_F(SaveScreen, TheSettingsAreMoved) {
  constexpr Point kSettings{1003, 697}, kMusic{560, 342}, kBack{1150, 680};
  const uint32_t before = game.settings.config.musicVolume;
  click(kSettings).click(kMusic).click(kBack).click(kText);
  EXPECT_EQ(play(), "あ\nい\n") << game.log;
  const uint32_t after = game.settings.config.musicVolume;
  EXPECT_LT(after, before);
  EXPECT_GT(after, 0u);
}

// Whoever leaves for the title from there finds no buttons left.
TEST_F(SaveScreen, LeavesNothingBehindWhenItIsCutOff) {
  size_t before = 0, open = 0, after = 0;
  const auto count = [this] { return game.game->controls.children().size(); };
  game.at(300, [&] { before = count(); });
  click(kSave).then([&] { open = count(), game.stop.ReturnToTitle(), game.stop.Insist(); });
  play();
  after = count();
  EXPECT_GT(open, before);
  EXPECT_LE(after, before);
}

}  // namespace
}  // namespace vn
