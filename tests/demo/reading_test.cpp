// Ways through the sample game besides turning its pages one by one: skipping, auto play, loading in the middle of a
// story, and its own screens over a long evening.
#include <gtest/gtest.h>

#include "demo/demo_reader.h"

namespace vn {
namespace {

constexpr int32_t kAutoPlayKey = 30, kSkipKey = 31, kQuickSaveKey = 67, kQuickLoadKey = 68;

// A log of pages in the order they appeared. Only the last entry is compared, so a page that
// returns after others, as it does after loading a save, is logged and counted again.
struct Pages : std::vector<std::string> {
  // Which comes again when the player looks up again.
  bool add(const std::string& page) {
    if (!empty() && back() == page) return false;
    push_back(page);
    return true;
  }
  // Counts the pages that contain the part, not its occurrences, so a part found twice on one page
  // still gives 1.
  size_t count(const std::string& part) const {
    return static_cast<size_t>(std::ranges::count_if(*this, [&](auto& page) { return page.find(part) != page.npos; }));
  }
};

TEST(DemoReading, WhoSkipsStillHearsTheStoryThatHeChoseAndTheEnd) {
  DemoReader reader;
  Pages pages;
  reader.onPage = [&](DemoPlayer& player, const std::string& page) {
    const bool fresh = pages.add(page);
    // The two counts differ just between the page that opens the chosen story and the one that
    // closes it: 0 and 0 before, 1 and 0 inside, 1 and 1 after.
    const bool inStory = pages.count("花嫁さん") != pages.count("ほどくのが惜しくて");
    // Without fresh, a repeated call for the same page would press the key again. Nothing is
    // skipped once the signature has been logged.
    if (fresh && !inStory && pages.count("と書いた") == 0) return player.tap(kSkipKey), true;
    return false;
  };
  EXPECT_EQ(reader.read(DEMO_GAME), 0);
  EXPECT_LT(pages.size(), 40u) << "pages were skipped";
  EXPECT_EQ(pages.count("花嫁さん"), 1u);
  EXPECT_EQ(pages.count("ほどくのが惜しくて"), 1u);
  EXPECT_EQ(pages.count("と書いた"), 1u) << "once he has signed";
}

TEST(DemoReading, AutoPlayAndHistoryLastIntoTheEnd) {
  DemoReader reader;
  Pages pages;
  int32_t history = 0;
  reader.onPage = [&](DemoPlayer& player, const std::string& page) {
    // The result of add() is true just when the page is new, which keeps auto play to a single key
    // press.
    const bool signedNow = pages.add(page) && page.find("と書いた") != page.npos;
    history = player.scene()->backlog.size();
    if (signedNow) player.tap(kAutoPlayKey);
    return pages.count("と書いた") > 0;
  };
  EXPECT_EQ(reader.read(DEMO_GAME), 0);
  EXPECT_EQ(pages.count("返しに来たよ、お母さん"), 1u);
  EXPECT_GT(history, 80);
}

// He saves in the second umbrella's story, asks for the third one's, and loads there.
TEST(DemoReading, ALoadedStoryLeadsBackToTheWall) {
  DemoReader reader;
  reader.umbrellas = {2, 3};
  Pages pages;
  bool saved = false, loaded = false;
  reader.onPage = [&](DemoPlayer& player, const std::string& page) {
    player.app->settings.config.confirmLoading = 0;
    pages.add(page);
    // The exchange runs only if the page matches and yields false just once, so the same page does
    // not save again after loading.
    if (page.find("坂が川になって") != page.npos && !std::exchange(saved, true)) return player.tap(kQuickSaveKey), true;
    if (page.find("ふたりは三番をさして") != page.npos && !std::exchange(loaded, true))
      return player.tap(kQuickLoadKey), true;
    return false;
  };
  EXPECT_EQ(reader.read(DEMO_GAME), 0);
  EXPECT_EQ(pages.count("ほどくのが惜しくて"), 2u) << "before and after loading";
  EXPECT_EQ(pages.count("とっくにやんでた"), 0u) << "he went on from the wall";
}

TEST(DemoReading, TheTrainIsNotHeardAtTheTitle) {
  constexpr int32_t kTitleKey = 20, kLeft = 203, kReturn = 28, kTrain = SceneSounds::kFirstChannel;
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");
  DemoPlayer player;
  bool heard = false, ends = false;
  int calm = 0;
  player.play(folder.path(), 60'000, [&] {
    if (++calm < 12) return true;
    calm = 0;
    const bool plays = player.app->game->channels.IsChannelPlaying(kTrain);
    if (player.atTitle()) {
      // The train must have been heard in the story first; silence at the title alone would prove
      // nothing. A title reached before that only starts the game.
      ends = heard && !plays;
      if (!heard) player.tap(kReturn);
      return !heard;
    }
    if (!player.text().empty()) heard = plays;
    uint32_t time = player.platform->time();
    // The keys follow each other at 500, 1000 and 1500 after now. Each lambda copies its key
    // because it runs after the loop variable is gone.
    for (const int32_t key : {kTitleKey, kLeft, kReturn})
      player.platform->at(time += 500, [&player, key] { player.tap(key); });
    return true;
  });
  EXPECT_TRUE(heard);
  EXPECT_TRUE(ends);
}

TEST(DemoReading, ScreensLeaveNothingBehind) {
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");
  DemoPlayer player;
  std::vector<size_t> kept;  // objects in the story, each time that a screen has closed
  int calm = 0;
  player.play(folder.path(), 120'000, [&] {
    constexpr BarButton kScreens[] = {BarButton::kSave, BarButton::kLoad, BarButton::kSettings};
    if (++calm < 8) return true;
    const UiObject* back = player.control(DemoPlayer::kBack);
    // With no back control and no title the story itself is showing. The first count is taken
    // before any screen was opened and serves as the measure for the rest.
    if (!back && !player.atTitle()) {
      const ScreenObjectHost& made = player.app->game->screen;
      kept.push_back(made.images.size() + made.sprites.size() + made.fonts.size() + player.app->game->widgets.size());
    }
    // The count was pushed just before, so the first screen is number 1 % 3, the loading one.
    // Seven counts enclose six screens, each of the three twice.
    const int32_t button = kFirstBarControl + static_cast<int32_t>(kScreens[kept.size() % std::size(kScreens)]);
    const UiObject* wanted = back ? back : player.control(player.atTitle() ? DemoPlayer::kBegin : button);
    if (!wanted) return true;
    player.pointAt(*wanted);
    player.click();
    calm = 0;
    return kept.size() < 7;
  });
  ASSERT_EQ(kept.size(), 7u);
  for (const size_t count : kept) EXPECT_EQ(count, kept[0]);
}

}  // namespace
}  // namespace vn
