/*
 * Exercises the host's disk on real files in a temporary folder, and the conversion between UTF-8
 * and the double-byte encoding of games. The disk tests cover finding names in any case, listing,
 * replacing files in one step, links, leftovers of ended processes, moves between drives and file
 * times. Many of them change files directly, past the disk object, and then ask it what it sees.
 * The encoding tests need no files: they convert texts both ways and check what becomes of
 * characters without a counterpart.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "base/bytes.h"
#include "base/text.h"
#include "platform/encoding.h"
#include "platform/full_disk.h"
#include "platform/host/disk.h"
#include "platform/temporary_folder.h"

namespace vn {
namespace {

class DiskTest : public testing::Test {
 protected:
  HostPath make(const std::string& name, const std::string& text = "x") { return home.make(name, text); }
  static std::string textOf(const HostPath& path) { return TemporaryFolder::textOf(path); }
  std::vector<std::string> names(const HostPath& path) {
    std::vector<std::string> result;
    // Listed names come in the encoding of games and are turned to UTF-8, to compare with the
    // literals here.
    for (const FileFacts& entry : disk->list(path)) result.push_back(toUtf8(entry.name));
    return result;
  }

  // Must be declared before folder, which is initialised from its path.
  TemporaryFolder home;
  const HostPath folder = home.path();
  std::unique_ptr<Disk> disk = makeHostDisk();
};

TEST_F(DiskTest, FindsNamesInAnyCase) {
  make("Game/Data/Main.sob");
  make("Game/表示/ソａ.txt");  // second bytes that are backslashes, and a full-width letter with two cases
  make("Game/nami〜.txt");     // the wave dash of other systems
  // Two files that differ only in case: an exact spelling must win, and a third spelling must give
  // Two.txt.
  make("Game/two.txt");
  make("Game/Two.txt");
  const struct {
    const char *wanted, *found;
  } cases[] = {
      {"/GAME/data/MAIN.SOB", "/Game/Data/Main.sob"},
      {"/game/DATA/", "/Game/Data"},
      {"/game/表示/ソＡ.TXT", "/Game/表示/ソａ.txt"},
      {"/GAME/NAMI～.TXT", "/Game/nami〜.txt"},
      {"/Game/two.txt", "/Game/two.txt"},
      {"/GAME/TWO.TXT", "/Game/Two.txt"},
      {"/Game/three.txt", nullptr},
      {"/Game/two.txt/x", nullptr},
      {"/none/x", nullptr},
  };
  for (const auto& [wanted, found] : cases) {
    const auto path = disk->find(folder + wanted);
    // A dash stands for not found, on both sides of the comparison.
    EXPECT_EQ(path.value_or("-"), found ? folder + found : "-") << wanted;
  }
}

TEST_F(DiskTest, SeesEveryChangeOfAFolder) {
  make("first");
  for (int i = 0; i < 200; ++i) {
    const std::string name = "file" + std::to_string(i);
    // Asking for the missing name first gives the disk the chance to remember the folder without
    // it; the file made next must be found all the same.
    EXPECT_FALSE(disk->find(folder + "/FILE" + std::to_string(i)));
    make(name);  // behind the disk's back, mostly within one tick of the folder's clock
    EXPECT_TRUE(disk->find(folder + "/FILE" + std::to_string(i))) << i;
  }
}

TEST_F(DiskTest, ListsByUpperCaseWithoutForeignNames) {
  // The last three must not be listed: two hold a character that the games' encoding lacks, one a
  // backslash, which separates folders there.
  for (const char* name : {"b.txt", "C.txt", "a.txt", "表", "caf\u00E9", "yen\u00A5", "back\\slash"}) make(name);
  std::filesystem::create_directory(folder + "/Sub");
  EXPECT_EQ(names(folder), (std::vector<std::string>{"a.txt", "b.txt", "C.txt", "Sub", "表"}));
  EXPECT_TRUE(disk->facts(folder + "/Sub")->folder);
  EXPECT_TRUE(disk->list(folder + "/none").empty());
}

TEST_F(DiskTest, ReplacesAFileWholeOrNotAtAll) {
  const HostPath path = make("セーブ表.sav", "old");
  ASSERT_TRUE(replaceFile(*disk, path, asBytes("fresh")));
  EXPECT_EQ(textOf(path), "fresh");
  // 255 bytes is the usual limit for a name on Linux, so a temporary name made by lengthening this
  // one would fail.
  ASSERT_TRUE(replaceFile(*disk, folder + "/" + std::string(255, 'n'), asBytes("longest name")));

  {
    // The limit holds only within this block. The 5000 bytes do not fit, and the old contents must
    // survive the failed attempt.
    const FullDisk full(1000);
    EXPECT_FALSE(replaceFile(*disk, path, asBytes(std::string(5000, 'x'))));
  }
  EXPECT_EQ(textOf(path), "fresh");

  disk->setReadOnly(path, true);
  EXPECT_FALSE(replaceFile(*disk, path, asBytes("more"))) << "read-only";
  EXPECT_FALSE(replaceFile(*disk, folder + "/none/file", asBytes("more")));
  // The two are the save file and the one with the longest name; the failed attempts must have
  // removed their temporary files.
  EXPECT_EQ(disk->list(folder).size(), 2u) << "nothing is left behind";
}

TEST_F(DiskTest, KeepsTheLinksOfThePlayer) {
  std::filesystem::create_directory(folder + "/cloud");
  const HostPath there = make("cloud/there", "old"), soon = folder + "/cloud/soon", first = folder + "/first",
                 second = folder + "/second";
  // One link is relative and leads to a file, the other is absolute and leads to a file that does
  // not exist yet. Both must be resolved and written through.
  std::filesystem::create_symlink("cloud/there", first);
  std::filesystem::create_symlink(soon, second);
  for (const auto& [link, target] : {std::pair(first, there), {second, soon}}) {
    EXPECT_EQ(disk->target(link), target);
    ASSERT_TRUE(replaceFile(*disk, link, asBytes("new"), Links::kFollow));
    EXPECT_TRUE(std::filesystem::is_symlink(link));
    EXPECT_EQ(textOf(target), "new");
  }
  // Without kFollow the link itself is replaced by a file, and the file it led to keeps its text.
  ASSERT_TRUE(replaceFile(*disk, first, asBytes("own")));
  EXPECT_FALSE(std::filesystem::is_symlink(first)) << "a game that brought the link would reach the player's files";
  EXPECT_EQ(textOf(there), "new");
}

TEST_F(DiskTest, RemovesWhatDeadProgramsLeft) {
  const pid_t dead = fork();
  // Leaves at once, without running the destructors and exit handlers copied from the parent,
  // which could touch the folder still in use.
  if (dead == 0) _exit(0);
  // Once the child has been waited for, its number no longer belongs to a process.
  waitpid(dead, nullptr, 0);
  const HostPath left = make(".new-" + std::to_string(dead) + "-1"),
                 busy = make(".new-" + std::to_string(getppid()) + "-1"),
                 own = make(".new-" + std::to_string(dead) + " photos/picture");  // the player's
  // Replacing any file in the folder is what sets off the cleaning.
  ASSERT_TRUE(replaceFile(*disk, folder + "/file", asBytes("x")));
  EXPECT_FALSE(std::filesystem::exists(left));
  EXPECT_TRUE(std::filesystem::exists(busy));
  EXPECT_TRUE(std::filesystem::exists(own));
}

TEST_F(DiskTest, MovesFilesToAnotherDrive) {
  if (!std::filesystem::is_directory("/dev/shm")) GTEST_SKIP() << "this machine has one drive only";
  const HostPath other = "/dev/shm/stagerun-move-test";
  const std::string text(600'000, 'm');
  const HostPath path = make("file", text);
  disk->setWritten(path, {132'000'000'000'000'000});
  // A plain rename cannot cross file systems, so the contents have to be copied, the time of
  // writing carried over and the old file removed.
  ASSERT_TRUE(disk->rename(path, other));
  EXPECT_EQ(textOf(other), text);
  EXPECT_EQ(disk->facts(other)->written.ticks, 132'000'000'000'000'000u);
  EXPECT_FALSE(disk->facts(path));
  // This file lies outside the temporary folder, which would not clear it away.
  EXPECT_TRUE(disk->remove(other));
}

TEST_F(DiskTest, KeepsTimesAndRefusesWhatIsNoFile) {
  const HostPath path = make("file");
  // The low digits are not zero, so that a time rounded to coarser steps would show.
  const FileTime time{132'000'000'012'345'670};
  ASSERT_TRUE(disk->setWritten(path, time));
  EXPECT_EQ(disk->facts(path)->written, time);
  EXPECT_EQ(disk->open(folder, OpenMode::kRead), nullptr);
  EXPECT_EQ(disk->open(path, OpenMode::kCreateNew), nullptr);
  // Opening for reading and writing must not create the file.
  EXPECT_EQ(disk->open(folder + "/none", OpenMode::kReadWrite), nullptr);
  // Makes all the missing parents as well, and accepts the slash at the end.
  EXPECT_TRUE(disk->makeFolder(folder + "/a/b/c/"));
  EXPECT_FALSE(disk->makeFolder(path));
  EXPECT_FALSE(disk->remove(folder + "/a")) << "not empty";
}

TEST(Encoding, KeepsEveryCharacterThatTheConverterKnows) {
  size_t known = 0;
  for (int lead = 0x81; lead <= 0xFC; ++lead) {
    for (int trail = 0x40; trail <= 0xFC; ++trail) {
      const std::string text{static_cast<char>(lead), static_cast<char>(trail)};
      const std::string utf8 = toUtf8(text);
      // No trail byte in this range is a question mark, so one in the result means that the
      // converter does not know the pair.
      if (!isLeadByte(static_cast<unsigned char>(lead)) || utf8.find('?') != std::string::npos) continue;
      ++known;
      // Compares the UTF-8 forms, not the bytes: some characters have more than one double-byte
      // code, and only one of them can come back.
      EXPECT_EQ(toUtf8(fromUtf8(utf8)), utf8);
    }
  }
  // Guards against a converter that knows nothing, with which the loop would skip every pair and
  // pass.
  EXPECT_GT(known, 9000u);
}

TEST(Encoding, ConvertsAsTheOldSystemDid) {
  const struct {
    std::string utf8, text;
  } same[] = {{"～∥－￠￡￢―", "\x81\x60\x81\x61\x81\x7C\x81\x91\x81\x92\x81\xCA\x81\x5C"},
              {"ｱ表①", "\xB1\x95\x5C\x87\x40"},
              {std::string(3000, 'a') + "ソ", std::string(3000, 'a') + "\x83\x5C"}};
  for (const auto& [utf8, text] : same) {
    EXPECT_EQ(fromUtf8(utf8), text);
    EXPECT_EQ(toUtf8(text), utf8);
  }
  EXPECT_EQ(fromUtf8("〜‖−"), "\x81\x60\x81\x61\x81\x7C") << "forms of other systems";
  EXPECT_EQ(fromUtf8("a\u00E9b\xFF"), "a?b?");
  // A lead byte at the very end has no partner and becomes a question mark too.
  EXPECT_EQ(toUtf8("a\xFF\x81"), "a??");
  std::string out = "kept";
  EXPECT_FALSE(fromUtf8Exactly("a\u00E9", out));
  EXPECT_FALSE(fromUtf8Exactly("a\u00A5", out)) << "a yen sign is no backslash";
  // Both refusals must leave the output as it was.
  EXPECT_EQ(out, "kept");
  EXPECT_TRUE(shownFromUtf8("a\u00A5", out)) << "but it looks like one in games";
  EXPECT_EQ(out, "a\\");
}

}  // namespace
}  // namespace vn
