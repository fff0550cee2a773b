/*
 * Fills numbered slots with files in the background and checks when and where the bytes appear.
 * Allocate has to come before Queue, and Wait is called until it returns false, because a slot may
 * still be empty before that. The last test changes the search lists while a batch is loading, so
 * that two threads read one archive together.
 */
#include "resources/preloader.h"

#include <gtest/gtest.h>

#include "gamekit/pack.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

using Names = std::vector<std::string>;

class PreloaderTest : public testing::Test {
 protected:
  // An empty slot gives "-", so gaps stay visible when slots are joined into one string.
  std::string slot(uint16_t number) {
    const uint8_t* data = preloader.GetData(number);
    return data ? std::string(reinterpret_cast<const char*>(data), preloader.GetSize(number)) : "-";
  }
  GameFolder game;
  FilePreloader preloader{game.files};
};

TEST_F(PreloaderTest, LoadsABatchBesideTheGame) {
  game.make("anime/1.bmp", "one");
  game.make("anime/two.bmp", "two");
  EXPECT_EQ(preloader.Queue(0, Names{"a"}), 1);
  EXPECT_EQ(preloader.ReleaseRange(0, 1), -1);
  EXPECT_FALSE(preloader.Wait());
  ASSERT_EQ(preloader.Allocate(4), 0);
  preloader.SetFolder("anime/");
  // Four slots end at 3, so two names from 3 on would need a slot 4 and the batch is refused.
  EXPECT_EQ(preloader.Queue(3, Names{"1.bmp", "two.bmp"}), 1);
  EXPECT_EQ(preloader.Queue(1, Names{"1.bmp", "none", "two.bmp"}), 0);
  while (preloader.Wait()) {
  }
  // Slot 0 was not asked for, 1 has "one", 2 belongs to the missing file, 3 has "two" and 4 does
  // not exist.
  EXPECT_EQ(slot(0) + slot(1) + slot(2) + slot(3) + slot(4), "-one-two-");
  EXPECT_EQ(preloader.ReleaseRange(1, 2), 0);
  EXPECT_EQ(slot(1) + slot(3), "-two");
  preloader.SetFolder({});
  EXPECT_EQ(preloader.Queue(0, Names{"anime\\1.bmp"}), 0);
  preloader.Release();
  EXPECT_EQ(slot(0), "-");
}

TEST(Preloader, EndsInVirtualTime) {
  GameFolder game(true);
  game.make("a.txt", "text");
  FilePreloader preloader(game.files);
  preloader.Allocate(1);
  ASSERT_EQ(preloader.Queue(0, Names{"a.txt"}), 0);
  EXPECT_EQ(preloader.GetData(0), nullptr);  // the loader has its turn when this thread waits
  EXPECT_TRUE(preloader.Wait());
  EXPECT_EQ(preloader.GetSize(0), 4u);
}

// Reads never disturb each other, nor does a change of the lists disturb a read.
TEST_F(PreloaderTest, SharesArchivesBetweenThreads) {
  std::vector<gamekit::PackEntry> entries;
  Names names;
  for (int i = 0; i < 50; ++i) {
    names.push_back(std::to_string(i));
    // Each entry repeats its own character, so bytes of a wrong entry would show.
    entries.push_back({names.back(), Bytes(1000 + 100 * i, static_cast<uint8_t>('0' + i))});
  }
  const auto archive = gamekit::packArchive("A.YRC", entries, {.scramble = true});
  game.make("A.YRC", std::string(asText(archive)));
  ASSERT_EQ(game.files.MountArchive("A.YRC", 1, {}), 0);
  preloader.Allocate(50);
  for (int round = 0; round < 20; ++round) {
    ASSERT_EQ(preloader.Queue(0, names), 0);
    for (int i = 0; i < 50; ++i) {
      game.files.AddSearchFolder(names[i], SearchPlace::kBack);
      // The second mount is made before the first is taken away, and likewise on the way back, so
      // the loader can find the names at each moment of the exchange.
      game.files.MountArchive("A.YRC", 2, {});
      game.files.UnmountArchive(1, 0);
      ASSERT_EQ(game.load(names[i]), asText(entries[i].data));
      game.files.MountArchive("A.YRC", 1, {});
      game.files.UnmountArchive(2, 0);
      game.files.ClearSearchFolders();
    }
    while (preloader.Wait()) {
    }
    for (uint16_t i = 0; i < 50; ++i) ASSERT_EQ(slot(i), asText(entries[i].data));
  }
}

}  // namespace
}  // namespace vn
