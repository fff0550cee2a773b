/*
 * Checks where FileSystem finds a name: on disk, in its search folders or in the mounted archives,
 * and which one wins when several have it. Each mounted archive is packed by the test, written
 * into the game folder and then mounted, so the path runs from packArchive through the disk to the
 * decoder. The lists of archives and search folders are ordered and belong to the file system, so
 * the order of the calls decides the results. Loaded text or "error N" shows which source
 * answered.
 */
#include "resources/file_system.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "gamekit/pack.h"
#include "platform/encoding.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

using gamekit::PackEntry;

class FileSystemTest : public testing::Test {
 protected:
  // Makes and mounts an archive whose entries hold their archive's name.
  int mount(const std::string& archive, const std::vector<std::string>& names, MountOptions options, int id = -2) {
    std::vector<PackEntry> entries;
    for (const std::string& name : names) {
      // Since the content is the archive's own name, a test sees from the loaded text which
      // archive answered, such as "PATCH2.YRC".
      const std::string text = sjis(archive);
      entries.push_back({sjis(name), Bytes(text.begin(), text.end())});
    }
    const Bytes data = gamekit::packArchive(sjis(archive), entries, {});
    game.make(archive, std::string(asText(data)));
    return files.MountArchive(sjis(archive), id, options);
  }
  // Checks the code itself and returns the path as UTF-8, so a caller interested in the code alone
  // can ignore the result.
  std::string find(std::string_view name, int expected) {
    std::string path;
    EXPECT_EQ(files.FindFileAnywhere(path, sjis(name)), expected) << name;
    return toUtf8(path);
  }

  GameFolder game;
  FileSystem& files = game.files;
};

TEST_F(FileSystemTest, DiskWinsThenSearchFoldersThenArchives) {
  ASSERT_EQ(mount("PATCH.YRC", {"a.txt", "more\\b.txt", "c.txt", "表\\ソ.txt"}, {.append = true}), 0);
  game.make("a.txt", "disk");
  game.make("MORE/a.txt", "more");
  game.make("MORE/d.txt", "more");
  game.make("Other/d.txt", "other");
  // "Other" is added later but at the front, so d.txt, which both folders have, comes from there.
  EXPECT_EQ(files.AddSearchFolder("more", SearchPlace::kBack), 0);
  EXPECT_EQ(files.AddSearchFolder("Other/", SearchPlace::kFront), 0);

  const struct {
    const char *name, *text;
  } cases[] = {
      {"A.TXT", "disk"},
      {"B.txt", "PATCH.YRC"},  // in the archive, below a search folder
      {"d.txt", "other"},
      {"C:\\game\\c.txt", "PATCH.YRC"},
      {"C:\\game\\d.txt", "error 3"},  // an absolute name is not looked for in search folders
      {"x\\..\\.\\c.txt", "PATCH.YRC"},
      {"表\\ソ.TXT", "PATCH.YRC"},  // second bytes are backslashes
      {"none.txt", "error 3"},
  };
  for (const auto& c : cases) EXPECT_EQ(game.load(sjis(c.name)), c.text) << c.name;
  EXPECT_EQ(game.load(std::string(300, 'x')), "error 5");
  game.make("empty.txt", "");
  EXPECT_EQ(game.load("empty.txt"), "error 8");

  // The code tells the kind of place: 0 for a file on disk, -1 for an archive entry, 2 for
  // nothing. The folder comes back in lower case, while the name on disk keeps the letters that
  // were asked for.
  EXPECT_EQ(find("D.txt", 0), "c:\\game\\other\\D.txt");
  EXPECT_EQ(find("B.TXT", -1), "c:\\game\\more\\b.txt");
  find("none", 2);
  std::string path;
  // FindFile looks neither into search folders nor into archives, so b.txt is missing here. A
  // relative name then gives 3, an absolute one 2.
  EXPECT_EQ(files.FindFile(path, "b.txt"), 3);
  EXPECT_EQ(files.FindFile(path, "C:\\GAME\\b.txt"), 2);
}

TEST_F(FileSystemTest, NewerPatchesWin) {
  // Mounting without append puts an archive at the front, so the order becomes PATCH3, PATCH2,
  // PATCH, SCRIPT, and the first that has the entry wins.
  ASSERT_EQ(mount("PATCH.YRC", {"script\\a", "script\\b", "script\\c"}, {.append = true}), 0);
  ASSERT_EQ(mount("PATCH2.YRC", {"script\\b", "script\\c"}, {}), 0);
  ASSERT_EQ(mount("PATCH3.YRC", {"script\\c"}, {}), 0);
  ASSERT_EQ(mount("SCRIPT.YRC", {"a", "b", "c", "d"}, {.ownFolder = true, .append = true}, 7), 0);
  EXPECT_EQ(game.load("SCRIPT\\A"), "PATCH.YRC");
  EXPECT_EQ(game.load("SCRIPT\\B"), "PATCH2.YRC");
  EXPECT_EQ(game.load("SCRIPT\\C"), "PATCH3.YRC");
  EXPECT_EQ(game.load("SCRIPT\\D"), "SCRIPT.YRC");
  EXPECT_EQ(game.load("SCRIPTX\\D"), "error 3");

  EXPECT_EQ(files.GetArchiveCount(), 4u);
  // As an id, -1 stands for any archive; as an index, it stands for the last one. Other ids count
  // among their own archives, so 7 and 0 mean the same archive here.
  EXPECT_EQ(files.GetArchivePrefix(-1, -1), "c:\\game\\script\\");
  EXPECT_EQ(files.GetArchivePrefix(7, 0), "c:\\game\\script\\");
  EXPECT_EQ(files.GetArchiveReader(-1, 0)->GetEntryCount(), 1u);
  EXPECT_EQ(files.GetArchiveReader(-1, 4), nullptr);
  MemoryBlock block;
  std::string path;
  // Read by number, an entry gets a name made from that number. With -1 as number it is looked up
  // by name instead.
  EXPECT_EQ(files.ReadArchiveEntry(7, 2, {}, heapBlocks(), block, &path), 0);
  EXPECT_EQ(path, "c:\\game\\script\\000002.DAT");
  EXPECT_EQ(files.ReadArchiveEntry(7, -1, "D", heapBlocks(), block, &path), 0);
  EXPECT_EQ(files.ReadArchiveEntry(8, 0, {}, heapBlocks(), block), 3);

  // The first archive with id -2 is PATCH3, mounted last with the default id, so PATCH2 answers
  // next.
  files.UnmountArchive(-2, 0);
  EXPECT_EQ(game.load("SCRIPT\\C"), "PATCH2.YRC");
  files.UnmountArchive("SCRIPT");
  EXPECT_EQ(game.load("SCRIPT\\D"), "error 3");
  files.ClearArchives();
  EXPECT_EQ(files.GetArchiveCount(), 0u);
}

TEST_F(FileSystemTest, MountingReportsWhatIsWrong) {
  game.make("text.txt");
  game.make("other.yrc", "no archive at all");
  EXPECT_EQ(files.MountArchive("none.yrc", 1, {}), 5);
  EXPECT_EQ(files.MountArchive("text.txt", 1, {}), 1);
  EXPECT_EQ(files.MountArchive("other.yrc", 1, {}), 1);
  EXPECT_EQ(files.GetArchiveCount(), 0u);
  // Without a decoder for its extension an archive is offered to all.
  mount("PATCH.DAT", {"a"}, {});
  EXPECT_EQ(game.load("a"), "PATCH.DAT");
  // Without decoders no archive can be mounted any more, but one that is mounted already keeps its
  // reader and can still be read.
  files.UnloadYadPlugins();
  EXPECT_EQ(files.MountArchive("PATCH.DAT", 1, {}), 1);
  EXPECT_EQ(game.load("a"), "PATCH.DAT");
}

TEST_F(FileSystemTest, StreamsComeFromDiskAndFromPlainEntries) {
  game.make("disk.txt", "0123456789");
  // Ten different digits are stored plain, while a thousand equal ones get packed, which gives the
  // test one entry of each kind.
  const std::string text = "0123456789", zeros(1000, '0');
  const Bytes archive = gamekit::packArchive(
      "A.YRC", {{"plain", Bytes(text.begin(), text.end())}, {"packed", Bytes(zeros.begin(), zeros.end())}}, {});
  game.make("A.YRC", std::string(asText(archive)));
  ASSERT_EQ(files.MountArchive("A.YRC", 1, {}), 0);

  for (const char* name : {"disk.txt", "plain"}) {
    const auto stream = files.OpenStream(name, PackedEntries::kRefuse);
    ASSERT_TRUE(stream) << name;
    files.ClearArchives();  // a stream outlives its archive
    char buffer[20];
    // Streams keep the position within the data: 4 - 10 ends at 0, and 100 further below ends at
    // 10. SeekEnd counts back from the end, so 3 leads to "789".
    stream->SeekCur(4);
    stream->SeekCur(-10);
    EXPECT_EQ(stream->Tell(), 0u);
    stream->SeekEnd(3);
    EXPECT_EQ(stream->Read(buffer, sizeof buffer), 3u);
    EXPECT_EQ(std::string(buffer, 3), "789");
    EXPECT_TRUE(stream->IsEof());
    stream->SeekSet(100);
    EXPECT_EQ(stream->Tell(), 10u);
    EXPECT_EQ(stream->Read(buffer, 1), 0u);
    // Mounted again for the next round, and after the last round for "packed" below.
    files.MountArchive("A.YRC", 1, {});
  }
  int error = 0;
  EXPECT_EQ(files.OpenStream("packed", PackedEntries::kRefuse, nullptr, &error), nullptr);
  EXPECT_EQ(error, 3);
  const auto stream = files.OpenStream("packed", PackedEntries::kIntoMemory, nullptr, &error);
  ASSERT_TRUE(stream);
  EXPECT_EQ(error, 0);
  EXPECT_EQ(stream->GetBuffer()->text(), zeros);
}

TEST_F(FileSystemTest, KeepsSearchFoldersInOrder) {
  for (const char* folder : {"a", "b", "c"}) files.AddSearchFolder(folder, SearchPlace::kBack);
  EXPECT_EQ(files.GetSearchFolderCount(), 3u);
  EXPECT_EQ(files.GetSearchFolder(-1), "c:\\game\\c\\");
  EXPECT_EQ(files.GetSearchFolder(3), std::nullopt);
  // Names are compared as full folder paths, so case and the kind of slash do not matter. Two
  // folders remain, which makes index 2 invalid below.
  EXPECT_EQ(files.RemoveSearchFolder("B/"), 0);
  EXPECT_EQ(files.RemoveSearchFolder("B"), -1);
  EXPECT_EQ(files.RemoveSearchFolder(2), -1);
  EXPECT_EQ(files.RemoveSearchFolder(-1), 0);
  EXPECT_EQ(files.GetSearchFolder(0), "c:\\game\\a\\");
  files.ClearSearchFolders();
  EXPECT_EQ(files.RemoveSearchFolder(-1), -1);
}

TEST_F(FileSystemTest, FindsFoldersAndPatterns) {
  game.make("save/SAVE01.DAT", "12345");
  // This makes the last folder only, so it has to follow the make above, which needs the game
  // folder too.
  std::filesystem::create_directory(game.folder.path() + "/game/empty");
  const struct {
    const char* name;
    int result;
  } cases[] = {{"SAVE", 0},      {"SAVE\\", 3},     {"save\\*.dat", 0}, {"save\\*.txt", 3},
               {"save\\*.*", 0}, {"empty\\*.*", 0}, {"empty\\*.a", 3},  {"none\\*.*", 3}};
  for (const auto& c : cases) {
    std::string path;
    EXPECT_EQ(files.FindFile(path, c.name), c.result) << c.name;
    // The full path is filled in even when nothing is found, and it keeps the pattern instead of
    // the name that matched.
    EXPECT_EQ(path, std::string("C:\\GAME\\") + c.name);
  }
  std::string path;
  FileFacts facts;
  EXPECT_EQ(files.FindFile(path, "save\\save??.dat", &facts), 0);
  EXPECT_EQ(facts.size, 5u);
}

}  // namespace
}  // namespace vn
