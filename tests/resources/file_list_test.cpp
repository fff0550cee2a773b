#include "resources/file_list.h"

#include <gtest/gtest.h>

#include "resources/game_folder.h"

namespace vn {
namespace {

TEST(FileList, ListsFoldersWithTheirContents) {
  GameFolder game;
  game.make("data/a/x.sav", "123");
  game.make("data/a/deep/old.sav/z.sav");
  game.make("data/y.SAV");
  game.make("data/b.txt");
  game.make("top.txt");
  // Links that lead upwards would never end.
  std::filesystem::create_directory_symlink("..", game.folder.path() + "/game/data/a/up");
  std::filesystem::create_directory_symlink(game.folder.path() + "/game", game.folder.path() + "/game/data/back");

  FileList list(game.files);
  const auto scan = [&](std::optional<std::string_view> folder, std::optional<std::string_view> pattern,
                        FolderMode mode, bool recursive) {
    std::string result;
    const uint32_t count = list.Scan(folder, pattern, mode, recursive);
    for (uint32_t i = 0; i < count; ++i) result += std::string(list.GetName(i)) + " ";
    EXPECT_EQ(list.GetName(count), nullptr);
    return result;
  };
  EXPECT_EQ(scan(std::nullopt, std::nullopt, FolderMode::kFilesOnly, false), "top.txt ");
  EXPECT_EQ(scan("DATA", "*.sav", FolderMode::kBoth, true),
            "a\\ a\\deep\\ a\\deep\\old.sav\\ a\\deep\\old.sav\\z.sav a\\up\\ a\\x.sav back\\ y.SAV ");
  EXPECT_EQ(scan("data/", "*.*", FolderMode::kFilesOnly, true), "a\\deep\\old.sav\\z.sav a\\x.sav b.txt y.SAV ");
  EXPECT_EQ(scan(std::nullopt, "Data\\A\\*.sav", FolderMode::kFilesOnly, false), "x.sav ");
  EXPECT_EQ(scan("data", std::nullopt, FolderMode::kFoldersOnly, false), "a\\ back\\ ");
  EXPECT_EQ(scan("data\\a", std::nullopt, FolderMode::kBoth, false), "deep\\ up\\ x.sav ");
  EXPECT_EQ(list.GetEntry(0)->attributes, 16);
  EXPECT_EQ(list.GetEntry(2)->attributes, 8);
  EXPECT_EQ(list.GetEntry(2)->size, 3u);
  EXPECT_EQ(list.Scan(std::string(300, 'x'), {}, FolderMode::kBoth, true), 0u);
  EXPECT_NE(list.GetEntry(0), nullptr);  // a bad path keeps the old list
  EXPECT_EQ(list.Scan("none", {}, FolderMode::kBoth, true), 0u);
  EXPECT_EQ(list.GetEntry(0), nullptr);
}

}  // namespace
}  // namespace vn
