/*
 * Checks how FileObject reads, writes, copies and gives away files, and when CopyFileIfNewer
 * copies one, all on real files in a temporary folder. GameFolder makes the files under host
 * names, the engine opens them under its own names, and textOf reads the outcome straight from
 * disk. One FileObject serves a whole test, so a step starts from the state the step before it
 * left, failed opens included. Results are bare numbers, and 0 is success for opening, creating,
 * seeking and closing.
 */
#include "resources/file_object.h"

#include <gtest/gtest.h>

#include "gamekit/pack.h"
#include "platform/full_disk.h"
#include "platform/log.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

class FileObjectTest : public testing::Test {
 protected:
  // Joins the three results, so "0 6 7" means created, 6 bytes written, Close failed with 7. Write
  // and Close are called even after a failed Create and must then both give 0.
  std::string write(FileObject& file, std::string_view name, std::string_view text,
                    WriteMode mode = WriteMode::kReplaceWhenClosed) {
    const int created = file.Create(name, true, mode);
    const uint32_t written = file.Write(text);
    const int closed = file.Close();
    return std::to_string(created) + " " + std::to_string(written) + " " + std::to_string(closed);
  }
  size_t filesIn(const std::string& folder) {
    return std::distance(std::filesystem::directory_iterator(game.folder.path() + "/" + folder), {});
  }

  GameFolder game;
  FileSystem& files = game.files;
  FileObject file{files};
};

TEST_F(FileObjectTest, ReadsLines) {
  game.make("text.txt", "one\r\n\r\nthree\x1A\r\nfour\nstill four\x1A");
  ASSERT_EQ(file.Load("TEXT.TXT"), 0);
  EXPECT_STREQ(file.GetPath(), "C:\\GAME\\TEXT.TXT");
  char line[20];
  // Without a buffer GetLine returns the room needed, "one" and its zero, and stays on the line. A
  // buffer that is too small does not move it on either.
  EXPECT_EQ(file.GetLine(nullptr, 0), 4u);
  EXPECT_EQ(file.GetLine(line, 3), 0u);  // no room for the zero
  // With enough room the result is the bytes consumed, line end included: 3 + 2 here, and 5 + 1 +
  // 2 for "three" with its \x1A.
  EXPECT_EQ(file.GetLine(line, 4), 5u);
  EXPECT_STREQ(line, "one");
  EXPECT_EQ(file.GetLine(line, 4), 2u);
  EXPECT_STREQ(line, "");
  EXPECT_EQ(file.GetLine(line, 6), 8u);
  EXPECT_STREQ(line, "three");
  EXPECT_EQ(file.GetLine(line, sizeof line), 16u);
  EXPECT_STREQ(line, "four\nstill four");
  EXPECT_EQ(file.GetLine(line, sizeof line), 0u);

  file.SeekSet(0);
  std::vector<std::string> lines;
  for (std::string text; file.ReadLine(text);) lines.push_back(text);
  EXPECT_EQ(lines, (std::vector<std::string>{"one", "", "three", "four\nstill four"}));

  // All three encodings must give the same two lines. A bare \n ends a line here, where the file
  // has no \r\n; above, in a file with both, it stayed inside the line.
  for (const std::string& source : {std::string("\xEF\xBB\xBFあ\nい"), std::string("あ\r\nい"), sjis("あ\nい")}) {
    game.make("text.txt", source);
    ASSERT_EQ(file.Load("text.txt"), 0);
    std::string first, second;
    EXPECT_TRUE(file.ReadLine(first) && file.ReadLine(second));
    EXPECT_EQ(toUtf8(first + second), "あい") << source;
  }
  game.make("text.txt", "José");
  ASSERT_EQ(file.Load("text.txt"), 0);
  std::string name, log;
  const LogListener listener([&](Level, const std::string& told) { log += told; });
  EXPECT_TRUE(file.ReadLine(name));
  EXPECT_EQ(name, "Jos?");
  EXPECT_NE(log.find("cannot show some letters of this line: Jos?"), log.npos) << log;
}

TEST_F(FileObjectTest, GivesItsBytesAway) {
  game.make("a.txt", "0123");
  ASSERT_EQ(file.Load("a.txt"), 0);
  // Kept to compare addresses: after the failed Load, GetPath must still point to the same buffer,
  // now holding an empty string.
  const char* path = file.GetPath();
  const MemoryBlock block = file.Detach();
  EXPECT_EQ(block.text(), "0123");
  EXPECT_EQ(file.GetData(), nullptr);
  EXPECT_EQ(file.GetSize(), 4u);
  EXPECT_EQ(file.Load("none"), 3);
  EXPECT_EQ(file.GetPath(), path);
  EXPECT_STREQ(path, "");
  EXPECT_EQ(file.Tell(), -1);
  EXPECT_EQ(file.SeekSet(0), 3);
}

TEST_F(FileObjectTest, ReplacesAFileOnlyWhenTheNewOneIsComplete) {
  game.make("SAVE.DAT", "old save");
  ASSERT_EQ(file.Create("save.dat", true), 0);
  EXPECT_EQ(file.Write("new "), 4u);
  EXPECT_EQ(game.textOf("SAVE.DAT"), "old save");
  EXPECT_EQ(file.Write("save!"), 5u);
  EXPECT_EQ(file.Close(), 0);
  EXPECT_EQ(game.textOf("SAVE.DAT"), "new save!");
  EXPECT_EQ(file.Create("SAVE.DAT", false), 3);

  {
    // Six of the 18 bytes fit, so Close gives 7 and the old save stays. The block ends the full
    // disk before the next steps.
    FullDisk full(6);
    EXPECT_EQ(write(file, "SAVE.DAT", "a much longer save"), "0 6 7");
  }
  EXPECT_EQ(game.textOf("SAVE.DAT"), "new save!");
  game.platform->disk().setReadOnly(game.folder.path() + "/game/SAVE.DAT", true);
  EXPECT_EQ(write(file, "SAVE.DAT", "x"), "3 0 0");
  EXPECT_EQ(write(file, "none/SAVE.DAT", "x"), "3 0 0");
  EXPECT_EQ(write(file, "Z:\\tmp\\SAVE.DAT", "x"), "3 0 0");
  EXPECT_EQ(write(file, std::string(300, 'x'), "x"), "5 0 0");
  EXPECT_EQ(filesIn("game"), 1u);  // nothing half-written is left

  // A log can be read before it is closed.
  ASSERT_EQ(file.Create("LOG.TXT", true, WriteMode::kInPlace), 0);
  file.Write("line");
  EXPECT_EQ(game.textOf("LOG.TXT"), "line");
}

TEST_F(FileObjectTest, ChangesAFileInPlace) {
  game.make("SAVE.DAT", "0123456789");
  ASSERT_EQ(file.OpenReadWrite("save.dat"), 0);
  EXPECT_EQ(file.GetSize(), 10u);
  EXPECT_EQ(file.SeekSet(2), 0);
  EXPECT_EQ(file.Write("ab"), 2u);
  // From 4, a step of -20 would end before the start: the call gives 6 and the position stays,
  // leaving 10 - 4 = 6 bytes to read.
  EXPECT_EQ(file.SeekCur(-20), 6);
  EXPECT_EQ(file.Tell(), 4);
  char rest[10];
  EXPECT_EQ(file.Read(rest, 10), 6u);
  EXPECT_TRUE(file.IsEof());
  EXPECT_EQ(file.Close(), 0);
  EXPECT_EQ(game.textOf("SAVE.DAT"), "01ab456789");
  EXPECT_EQ(file.OpenReadWrite("none"), 3);
}

TEST_F(FileObjectTest, CopiesAnArchiveEntryToDisk) {
  const Bytes data(1000, 'a');
  game.make("A.YRC", std::string(asText(gamekit::packArchive("A.YRC", {{"movie.mpg", data}}, {}))));
  ASSERT_EQ(files.MountArchive("A.YRC", 1, {}), 0);
  EXPECT_EQ(file.OpenStream("movie.mpg"), 3);  // packed
  ASSERT_EQ(file.MakeTempCopy("movie.mpg"), 0);
  // The copy lies on disk, not in memory, so there is no data pointer though the size is known.
  // Close deletes the copy.
  EXPECT_EQ(file.GetData(), nullptr);
  EXPECT_EQ(file.GetSize(), 1000u);
  const auto path = files.paths().toExisting(file.GetPath());
  ASSERT_TRUE(path);
  EXPECT_EQ(TemporaryFolder::textOf(*path), std::string(1000, 'a'));
  file.Close();
  EXPECT_EQ(filesIn("home/temporary"), 0u);
}

TEST_F(FileObjectTest, CopiesWhenNewer) {
  const auto copy = [&](std::string_view from, std::string_view to, CopyMode mode) {
    return CopyFileIfNewer(files, {.source = from, .destination = to}, mode);
  };
  const HostPath source = game.make("source.txt", "one");
  // With a fixed time on the source, writing it again below makes it newer however fast the test
  // runs.
  game.platform->disk().setWritten(source, {130000000000000000});
  EXPECT_EQ(copy("source.txt", "copy.txt", CopyMode::kWhenNewer), 0);
  EXPECT_EQ(copy("source.txt", "copy.txt", CopyMode::kWhenNewer), 1);  // the copy is as old as its source
  EXPECT_EQ(copy("source.txt", "copy.txt", CopyMode::kWhenMissing), 2);
  game.make("source.txt", "two");
  game.platform->disk().setReadOnly(game.folder.path() + "/game/copy.txt", true);
  // A read-only destination is replaced here, while Create refuses one with 3.
  EXPECT_EQ(copy("source.txt", "copy.txt", CopyMode::kWhenNewer), 0);
  EXPECT_EQ(game.textOf("copy.txt"), "two");
  // Both names lead to one file, which must be refused before its content is lost.
  EXPECT_EQ(copy("copy.txt", "COPY.TXT", CopyMode::kAlways), -1);
  EXPECT_EQ(game.textOf("copy.txt"), "two");
  EXPECT_EQ(copy("source.txt", "Z:\\tmp\\copy.txt", CopyMode::kAlways), -1);
  EXPECT_EQ(copy("none", "copy.txt", CopyMode::kAlways), -1);
  EXPECT_EQ(copy(std::string(300, 'x'), "copy.txt", CopyMode::kAlways), 2);
  EXPECT_EQ(GetFileSizeByName(files, "copy.txt"), 3);
  EXPECT_EQ(GetFileSizeByName(files, "none"), -1);
}

}  // namespace
}  // namespace vn
