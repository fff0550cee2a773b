// The sample game is read to each of its ends, and looks as it did. The stored pictures are small, so that another font
// makes no difference. When a picture was changed on purpose, the new one lies beside the program.
#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

#include "demo/demo_reader.h"
#include "gamekit/picture.h"
#include "platform/keys.h"
#include "rehearse/picture.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720, kCell = 20;

// The mean colours of cells.
std::vector<uint32_t> small(const std::vector<uint32_t>& picture) {
  std::vector<uint32_t> result;
  for (int32_t top = 0; top < kHeight; top += kCell) {
    for (int32_t left = 0; left < kWidth; left += kCell) {
      uint32_t sums[3] = {};
      for (int32_t i = 0; i < kCell * kCell; ++i) {
        const uint32_t pixel = picture[size_t(top + i / kCell) * kWidth + left + i % kCell];
        for (int part = 0; part < 3; ++part) sums[part] += pixel >> 8 * part & 255;
      }
      uint32_t mean = 0;
      for (int part = 0; part < 3; ++part) mean |= sums[part] / (kCell * kCell) << 8 * part;
      result.push_back(mean);
    }
  }
  return result;
}

// `rows`: those from the top that always look the same.
void expectAsBefore(const std::string& name, const std::vector<uint32_t>& seen, int32_t rows = kHeight) {
  ASSERT_EQ(seen.size(), size_t(kWidth) * kHeight) << name;
  constexpr int kNearly = 24;  // levels, of a cell with letters
  const std::vector<uint32_t> now = small(seen);
  const std::string stored = std::string(DEMO_PICTURES) + "/" + name + ".png";
  int worst = 255;
  double mean = 255;
  if (std::filesystem::exists(stored)) {
    const std::vector<uint32_t> before = gamekit::readPicture(stored).pixels;
    ASSERT_EQ(before.size(), now.size());
    worst = 0, mean = 0;
    for (size_t i = 0; i < now.size() * rows / kHeight; ++i) {
      for (int shift = 0; shift < 24; shift += 8) {
        const int off = std::abs(static_cast<int>(now[i] >> shift & 255) - static_cast<int>(before[i] >> shift & 255));
        worst = std::max(worst, off);
        mean += off / 3.0 / static_cast<double>(now.size());
      }
    }
  }
  if (worst <= kNearly && mean < 1) return;
  savePicture(name + ".png", {kWidth / kCell, kHeight / kCell}, now);
  savePicture(name + "_large.png", {kWidth, kHeight}, seen);
  ADD_FAILURE() << "differs from " << stored << " by " << worst << ", " << mean << " in the mean. Now it looks like "
                << std::filesystem::absolute(name + ".png");
}

TEST(Demo, EndsInTheDark) {
  DemoReader reader;
  reader.answer = 0;
  reader.looks = {"犬にかじられて", "いちばんいい席で", "ミナトさん"};
  EXPECT_EQ(reader.read(DEMO_GAME), 0);
  expectAsBefore("title", reader.seen["title"]);
  expectAsBefore("waiting_room", reader.seen[reader.looks[0]]);
  constexpr int32_t kHorizon = 300;  // below it a movie moves
  expectAsBefore("sea", reader.seen[reader.looks[1]], kHorizon);
  EXPECT_TRUE(reader.seen.contains(reader.looks[2])) << "the name that was written into the book";
}

TEST(Demo, EndsWithTheLampLit) {
  DemoReader reader;
  reader.answer = 1;
  reader.looks = {"元気な人は", "返しに来なきゃいけないな"};
  EXPECT_EQ(reader.read(DEMO_GAME), 0);
  expectAsBefore("dawn", reader.seen[reader.looks[0]]);
  expectAsBefore("return", reader.seen[reader.looks[1]]);
}

// The mouse rests in the window, where the game leads its pointer from question to question.
TEST(Demo, IsReadWithReturnAlone) {
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");
  DemoPlayer player;
  bool pointed = false, read = false, ended = false;
  player.play(folder.path(), 300'000, [&] {
    if (!std::exchange(pointed, true)) player.point({640, 400});
    read = read || toUtf8(player.text()).find("いちばんいい席で") != std::string::npos;
    ended = read && player.atTitle();
    player.tap(kKeyReturn);
    return !ended;
  });
  EXPECT_TRUE(read);
  EXPECT_TRUE(ended);
}

// Who goes to the title from the save screen begins anew, as if that had never been open. What he has seen stays seen.
TEST(Demo, ReturnsToTheTitleFromItsOwnScreens) {
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");
  DemoPlayer player;
  std::vector<std::string> pages;
  std::vector<size_t> pictures;  // at the title
  int calm = 0;
  bool looked = false, photographed = false;
  player.play(folder.path(), 120'000, [&] {
    const UiObject* title = player.control(DemoPlayer::kBegin);
    const UiObject* card = player.control(DemoPlayer::kFirstCard);
    const UiObject* bar = player.control(kFirstBarControl + static_cast<int32_t>(BarButton::kSave));
    const UiObject* photographs = pages.empty() || looked ? nullptr : player.control(DemoPlayer::kPictures);
    const UiObject* wanted = photographs ? photographs : title ? title : bar;
    if (++calm < 10) return true;
    if (title && calm == 10) pictures.push_back(player.app->game->screen.images.size());
    if (player.control(DemoPlayer::kBack) && !card) {
      photographed = player.control(DemoPlayer::kFirstPicture);
      looked = true;
      player.click(1);
      calm = 0;
    } else if (card) {
      player.app->stop.ReturnToTitle();
      calm = 0;
    } else if (wanted) {
      player.pointAt(*wanted);
      if (calm == 10 || calm % 4 != 0) return true;
      if (!title && pages.emplace_back(player.text()).empty()) pages.pop_back();
      player.click();
      if (title) calm = 0;
    }
    return pages.size() < 2;
  });
  ASSERT_EQ(pages.size(), 2u);
  EXPECT_EQ(pages[0], pages[1]);
  EXPECT_GE(pictures.front(), pictures.back());
  EXPECT_TRUE(photographed);
}

// What lies behind them is not seen from one page to the next.
TEST(Demo, ItsSettingsStayWhileTheirPageTurns) {
  constexpr int kOpen = 12, kTurn = 20, kEnd = 28;  // four a second
  constexpr size_t kBesideTheSheet = size_t{360} * kWidth + 20;
  const TemporaryFolder folder;
  std::filesystem::copy(DEMO_GAME, folder.path() + "/game");
  DemoPlayer player;
  std::set<uint32_t> seen;
  int step = 0;
  player.play(folder.path(), 20'000, [&] {
    ++step;
    if (step == kOpen || step == kTurn) {
      const UiObject* tag = player.control(step == kOpen ? DemoPlayer::kSettings : DemoPlayer::kSounds);
      EXPECT_TRUE(tag);
      if (!tag) return false;
      player.pointAt(*tag);
      player.click();
    }
    if (step >= kTurn) seen.insert(player.picture()[kBesideTheSheet]);
    return step < kEnd;
  });
  EXPECT_EQ(step, kEnd);
  EXPECT_EQ(seen.size(), 1u);
}

// The beginning is enough: title, transitions, pages. Some pictures of each second.
TEST(Demo, ReadsTheSameAsMachineCode) {
  std::vector<size_t> pictures[2];
  for (const bool native : {false, true}) {
    DemoReader reader;
    reader.nativeCode = native;
    reader.longest = 20'000;
    int frames = 0;
    reader.onFrame = [&] {
      if (++frames % 13 != 0) return;
      const std::vector<uint32_t> screen = reader.screen();
      const std::string_view bytes(reinterpret_cast<const char*>(screen.data()), screen.size() * 4);
      pictures[native].push_back(std::hash<std::string_view>()(bytes));
    };
    reader.read(DEMO_GAME);
  }
  EXPECT_GT(std::set(pictures[0].begin(), pictures[0].end()).size(), 25u) << "something was to be seen";
  EXPECT_EQ(pictures[0], pictures[1]);
}

}  // namespace
}  // namespace vn
