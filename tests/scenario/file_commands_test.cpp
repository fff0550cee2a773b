/*
 * Runs short scripts that work on paths, folders, archives and file objects, and compares the
 * number or text they leave in retNvsExp, and often the files on disk, with what is expected. Each
 * run() builds the world and the Game anew, so script variables and file handles end with it,
 * while the fixture's folder and FileSystem stay. Search folders, mounted archives and written
 * files therefore carry over to later runs of the same test, and the order of the runs matters.
 * Many scripts pack several answers into one number, one to a decimal place or group of places.
 */
#include "gamekit/pack.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(PathCommands, ChangeTexts) {
  GameFixture game;
  struct Case {
    const char *call, *path, *result, *output;
  };
  // Paths are unescaped twice, by C++ and by the script: four backslashes here are one in the
  // game. `result` is what `path` holds after the call, and "-" is the first text of `out`, which
  // remains when the command writes nothing there. In Shift_JIS the second byte of ソ is 0x5C, the
  // same as a backslash, and must not split the name.
  const Case cases[] = {
      {"SplitFileName(path, out)", "dir\\\\file.txt", "dir\\", "file.txt"},
      {"SplitFileName(path, out)", "dir\\\\", "dir\\", ""},
      {"SplitFileName(path, 0)", "a/ソ", "a/", "-"},
      {"RemoveFileExtension(path, out)", "a\\\\b.txt", "a\\b", "txt"},
      {"GetFileExtension(path, out)", "ソ.ogg", "ソ.ogg", "ogg"},
      {"GetFileNamePart(path, out)", "a\\\\b\\\\", "a\\b\\", "b"},
      {"RemoveLastPathComponent(path)", "c:\\\\a\\\\b", "c:\\a\\", "-"},
  };
  for (const Case& each : cases) {
    const std::string source = "shared path = text[260] \"" + std::string(each.path) +
                               "\"\nshared out = text[260] \"-\"\n" + each.call + "\nretNvsExp = ";
    // A script leaves only one text address, so every case runs twice from fresh texts, once for
    // each variable.
    game.run(source + "path");
    EXPECT_EQ(game.text(), each.result) << each.call << " " << each.path;
    game.run(source + "out");
    EXPECT_EQ(game.text(), each.output) << each.call << " " << each.path;
  }
}

TEST(PathCommands, FindFilesAndFolders) {
  GameFixture game;
  game.make("more/a.txt", "12345");
  const std::string head = "shared out = text[260]\nlocal x = 0\n";
  // The rows build on each other and cannot be reordered. "a.txt" is not found until "more" has
  // been added, which a later run still profits from: GetFileSize answers 1 and puts 5 into x,
  // giving 15. Likewise the second MoveFile fails because the first took its source away, and the
  // current folder is set back before the last rows.
  const std::pair<const char*, int32_t> cases[] = {
      {"FindFile(out, \"a.txt\")", 3},
      {"FindFile(0, \"more\\\\a.txt\") * 10 + FindFileAnywhere(0, \"more\\\\a.txt\")", 11},
      {"AddSearchFolder(\"more\", 1) + FindFile(out, \"a.txt\") * 10", 0},
      {"GetSearchFolder(-2)", 1},
      {"GetSearchFolder(5)", 0},
      {"GetFileSize(\"a.txt\", &x) * 10 + x", 15},
      {"GetFileSize(\"b.txt\", &x) * 10 + x", 0},
      {"FindFileAnywhere(out, \"b.txt\")", 2},
      {"RemoveLastPathComponent(out)", 0},
      {"RemoveSearchFolder(0, 7)", -1},
      {"RemoveSearchFolder(\"more\", 0)", 0},
      {"CreateDirectory(\"new\")", 0},
      {"CreateDirectory(\"new\")", 2},
      {"CreateDirectory(\"Z:\\\\tmp\\\\stagerun-forbidden\")", 2},
      {"MoveFile(\"more\\\\a.txt\", \"new\\\\b.txt\")", 0},
      {"MoveFile(\"more\\\\a.txt\", \"new\\\\c.txt\")", 3},
      {"CopyFileIfNewer(\"new\\\\b.txt\", \"new\\\\c.txt\", 2)", 0},
      {"CopyFileIfNewer(\"new\\\\b.txt\", \"new\\\\c.txt\", 2)", 2},
      {"CopyFileOut(\"new\\\\b.txt\", \"d.txt\")", 0},
      {"CopyFileOut(\"none\", \"d.txt\")", 1},
      {"CopyFileOut(\"d.txt\", \"Z:\\\\d.txt\")", 2},
      {"GetFileWriteTime(\"d.txt\", &x, 0, 0, 0, 0, 0, 0) + x", 2021},
      {"GetSpecialFolder(out, 5)", 0},
      {"GetSpecialFolder(out, 1)", 1},
      {"SetCurrentDirectory(\"new\")", 1},
      {"SetCurrentDirectory(GetBaseDirectory())", 1},
      {"SetCurrentDirectory(\"d.txt\")", 0},
      {"CallArchivePluginAssist(99, 0)", -2},
      {"GetArchiveEntryCount(9)", 0},
      {"CallArchiveReaderOption(9, 0)", -3},
  };
  for (const auto& [call, result] : cases)
    EXPECT_EQ(game.run(head + "retNvsExp = " + std::string(call)), result) << call;
  // The text came from more/a.txt by way of new/b.txt, so it also shows that the refused copies
  // left d.txt alone.
  EXPECT_EQ(game.textOf("d.txt"), "12345");
  // `out` is filled even though the file is not found.
  game.run(head + "FindFile(out, \"none.txt\")\nretNvsExp = out");
  EXPECT_EQ(game.text(), "C:\\GAME\\none.txt") << "where it would be";
  game.run("retNvsExp = GetBaseDirectory()");
  EXPECT_EQ(game.text(), "C:\\GAME\\");
}

// What came with a game leads out of its folder, and into the folder whose libraries become a part of the program.
TEST(PathCommands, ChangeNothingOutsideOfTheGame) {
  GameFixture game;
  namespace fs = std::filesystem;
  // Link targets are relative to the folder that holds the link: "../other" leads out of game/,
  // while "plugin" stays beside the link and gives the libraries a second name.
  const std::string inside = game.folder.path() + "/game/";
  game.make("a.txt", "mine");
  game.make("lib/evil.ygp", "code");
  game.make("plugin/good.ygp", "good");
  game.folder.make("other/start.desktop", "other");
  fs::create_directory_symlink("../other", inside + "out");
  fs::create_symlink("../other/start.desktop", inside + "file");
  fs::create_directory_symlink("plugin", inside + "library");
  const std::string head = "local f = CreateFileObject()\nlocal s = CreateSurface(8, 8, 32)\n";
  for (const std::string call :
       {"CreateFile(f, \"out/new\", 1)", "OpenFileReadWrite(f, \"file\")",
        "OpenFileReadWrite(f, \"out/start.desktop\")", "CreateDirectory(\"out/new\")",
        "MoveFile(\"a.txt\", \"out/new\")", "MoveFile(\"out/start.desktop\", \"b.txt\")",
        "CopyFileIfNewer(\"a.txt\", \"out/new\", 1)", "CopyFileOut(\"a.txt\", \"out/start.desktop\")",
        "SaveSurface(s, \"out/new.bmp\", 0, 0)", "MoveFile(\"out\", \"plugin/out\")", "MoveFile(\"plugin\", \"old\")",
        "MoveFile(\"lib/evil.ygp\", \"PlugIn/evil.ygp\")", "CopyFileOut(\"lib/evil.ygp\", \"library/good.ygp\")",
        "CreateFile(f, \"plugin/good.ygp\", 1)", "LoadImagePlugin(\"lib/evil.ygp\")"}) {
    // WriteFile runs even after a refused open. Had the file been opened all the same, "harm"
    // would show up in the texts compared below.
    EXPECT_NE(game.run(head + "retNvsExp = " + call + "\nWriteFile(f, \"harm\", 4)"), 0) << call;
  }
  EXPECT_EQ(TemporaryFolder::textOf(game.folder.path() + "/other/start.desktop"), "other");
  // One entry means that nothing was created beside the first file; a default directory_iterator
  // is the end of the listing.
  EXPECT_EQ(std::distance(fs::directory_iterator(game.folder.path() + "/other"), {}), 1);
  EXPECT_EQ(game.textOf("plugin/good.ygp"), "good");
  EXPECT_EQ(std::distance(fs::directory_iterator(inside + "plugin"), {}), 1);
  // Without the folder none can be made.
  fs::remove_all(inside + "plugin");
  // CreateDirectory answers 2 and MoveFile 3, and the other spelling "PLUGIN" changes nothing: 2 *
  // 10 + 3 = 23.
  EXPECT_EQ(game.run("retNvsExp = CreateDirectory(\"PLUGIN\") * 10 + MoveFile(\"lib\", \"plugin\")"), 23);
  // A link is moved like a file, and what is written in its place stays here.
  EXPECT_EQ(game.run("retNvsExp = MoveFile(\"file\", \"moved\") + CopyFileOut(\"a.txt\", \"moved\")"), 0);
  // Reading follows links, so this alone would also hold if the copy had gone through the link;
  // the next check rules that out.
  EXPECT_EQ(game.textOf("moved"), "mine");
  EXPECT_EQ(TemporaryFolder::textOf(game.folder.path() + "/other/start.desktop"), "other");
}

// What scripts save by name: the save folder and the system data may be links of the player, nothing else leads out.
TEST(PathCommands, SaveThroughThePlayersLinksAlone) {
  GameFixture game;
  namespace fs = std::filesystem;
  // The save folder is really disk/, reached through the link SAVEDATA, so links made in `saves`
  // are links within the save folder.
  const std::string root = game.folder.path(), saves = root + "/disk/";
  game.make("a.txt", "mine");
  game.folder.make("disk/a.txt", "mine");
  game.folder.make("other/a.txt", "other");
  fs::create_directory_symlink("../disk", root + "/game/SAVEDATA");
  fs::create_directory_symlink("../other", saves + "out");
  fs::create_symlink("../other/a.txt", saves + "linked.var");
  fs::create_symlink("../other/new.txt", saves + "later.var");
  fs::create_symlink("../other/system.dat", saves + "SYSTEM.DAT");
  fs::create_hard_link(root + "/other/a.txt", root + "/game/hard.txt");
  game.game->scripts.saveFolder = "C:\\GAME\\SAVEDATA\\";
  const std::string head = "save gold = 5\nsystem count = 1\n";
  // A folder link below the save folder is refused. The two .var links answer 0 but are not
  // written through: other/a.txt keeps its text and other/new.txt is not made. SYSTEM.DAT alone is
  // followed, so other/system.dat appears.
  const std::pair<std::string, int> cases[] = {
      {"WriteVariablesFile(\"out/a.txt\", 0, 0, 0)", 1},
      {"WriteVariablesFile(\"linked.var\", 0, 0, 0)", 0},
      {"WriteVariablesFile(\"later.var\", 0, 0, 0)", 0},
      {"SetSystemDataName(\"out/a.txt\") + SaveSystemData()", 3},
      {"SetSystemDataName(\"SYSTEM.DAT\") + SaveSystemData()", 0},
  };
  for (const auto& [call, result] : cases) {
    EXPECT_EQ(game.run(head + "retNvsExp = " + call), result) << call;
    // saveFolder is part of the Game, which every run() replaces, so it is set again on the one
    // now alive.
    game.game->scripts.saveFolder = "C:\\GAME\\SAVEDATA\\";
  }
  EXPECT_EQ(game.run("local f = CreateFileObject()\nretNvsExp = OpenFileReadWrite(f, \"hard.txt\")\n"
                     "WriteFile(f, \"harm\", 4)\nCloseFile(f)"),
            0);
  // Four bytes written over "other" leave its last letter, which makes "harmr". The file's second
  // name still reads "other", so the hard link was parted before the write.
  EXPECT_EQ(game.textOf("hard.txt"), "harmr");
  EXPECT_EQ(TemporaryFolder::textOf(root + "/other/a.txt"), "other");
  EXPECT_TRUE(fs::exists(root + "/other/system.dat"));
  EXPECT_FALSE(fs::exists(root + "/other/new.txt"));
}

TEST(PathCommands, ReadArchives) {
  GameFixture game;
  // The sizes differ, 100 bytes and 1, so that an answer tells which entry it came from.
  const std::vector<gamekit::PackEntry> entries = {{"one.txt", Bytes(100, 'a')}, {"two.txt", {'b'}}};
  game.make("X.YRC", std::string(asText(gamekit::packArchive("X.YRC", entries, {}))));
  const std::string head =
      "local a = 0\nlocal b = 0\nlocal t = 9\nlocal k = 0\nCallArchivePluginAssist(1, 0, 1)\nMountArchive(\"X.YRC\", "
      "5, 0, 1)\n";
  // One archive with two entries gives 1 * 10 + 2. Mounted archives outlast a run, hence the
  // ClearArchives() at the end.
  EXPECT_EQ(game.run(head + "retNvsExp = GetArchiveCount() * 10 + GetArchiveEntryCount(5)\nClearArchives()"), 12);
  // The size b is 100 and makes 10000. The 9 that is left shows that t was overwritten, for its
  // first value would add 90.
  EXPECT_EQ(game.run(head + "GetArchiveEntryInfo(5, 0, &a, &b, &t, &k, 0)\nretNvsExp = b * 100 + t * 10 + k + (a < b)\n"
                            "UnmountArchive(5, 0)"),
            10009);
  game.run(head + "retNvsExp = GetArchiveEntryName(5, 1)\nClearArchives()");
  EXPECT_EQ(game.text(), "two.txt");
  // Entry 2 is one past the last. This script leaves X.YRC mounted, and the next one needs it: it
  // mounts nothing itself, yet finds "TWO.txt" in the archive, whatever the case of the letters,
  // and gets -1.
  EXPECT_EQ(game.run(head + "retNvsExp = GetArchiveEntryName(5, 2) + GetArchiveEntryInfo(5, 2, 0, 0, 0, 0, 0)"), 2);
  EXPECT_EQ(game.run("shared out = text[260]\nretNvsExp = FindFileAnywhere(out, \"TWO.txt\")\nClearArchives()"), -1);
}

TEST(FileCommands, ReadAndWriteFiles) {
  GameFixture game;
  game.make("lines.txt", "first\r\nsecond");
  const std::string head = "shared room = text[300]\nlocal f = CreateFileObject()\nlocal code = 0\n";
  // Only two bytes of "abc" are asked for. CreateFile adds 0 and WriteFileFormatted the four bytes
  // of "<42>".
  EXPECT_EQ(game.run(head + "code = CreateFile(f, \"out.txt\", 1)\nWriteFile(f, \"abc\", 2)\n"
                            "code += WriteFileFormatted(f, \"<%d>\", 42)\nCloseFile(f)\nretNvsExp = code"),
            4);
  EXPECT_EQ(game.textOf("out.txt"), "ab<42>");
  // Writing five bytes at 5 stretches the file from 6 to 10 bytes, so 9 can be read from 1 on,
  // however much is asked for. The 6 in front is the answer to the seek to -1.
  EXPECT_EQ(
      game.run(head + "OpenFileReadWrite(f, \"out.txt\")\nSeekFile(f, 5)\nWriteFile(f, \"3>...\", 5)\n"
                      "code = SeekFile(f, -1)\nSeekFile(f, 1)\nretNvsExp = code * 100 + ReadFile(f, room, 10000)"),
      609)
      << "what was added can be read, and nothing lies before the beginning";
  // The file has 5 + 2 + 6 = 13 bytes, 11 of them after position 2. The last digit is the low bit
  // of 'f' (0x66), which is 0.
  EXPECT_EQ(game.run(head + "LoadFile(f, \"lines.txt\")\nSeekFile(f, 2)\ncode = ReadFile(f, room, 10000)\n"
                            "retNvsExp = code * 1000 + GetFileObjectSize(f) * 10 + (GetFileData(f)[0] & 1)"),
            11130);
  game.run(head + "LoadFile(f, \"lines.txt\")\nReadFileLine(f, room, 0)\nReadFileLine(f, room, 7)\nretNvsExp = room");
  EXPECT_EQ(game.text(), "second");
  // Without a target the answer is the room needed, 6 for "first" and its end mark; a room of 5 is
  // too small and gives 0. In the same way 7 was just enough for "second".
  EXPECT_EQ(
      game.run(head + "LoadFile(f, \"lines.txt\")\nretNvsExp = ReadFileLine(f, 0, 0) * 10 + ReadFileLine(f, room, 5)"),
      60);
  game.run(head + "OpenFileStream(f, \"lines.txt\")\nretNvsExp = GetFileObjectPath(f)");
  EXPECT_EQ(game.text(), "C:\\GAME\\lines.txt");
  // 4 - 3 leaves position 1, and a stream has no data in memory to point to, so the last digit is
  // 0.
  EXPECT_EQ(game.run(head + "OpenFileStream(f, \"lines.txt\")\nSeekFile(f, 4)\nSeekFileRelative(f, -3)\n"
                            "retNvsExp = TellFile(f) * 10 + (GetFileData(f) != 0)"),
            10);
  // Handles: the variable is cleared; a stale one counts as none.
  EXPECT_EQ(game.run(head + "local old = f\ncode = DeleteFileObject(&f)\nretNvsExp = (f == 0) * 1000 + code * 100 + "
                            "DeleteFileObject(&f) * 10 + LoadFile(old, \"lines.txt\")"),
            1015);
  // Here f still holds its old number, unlike the cleared variable above: TellFile answers -1 and
  // DeleteFileObject 2 instead of 1, so -10 + 2 = -8.
  EXPECT_EQ(game.run(head + "DeleteAllFileObjects()\nretNvsExp = TellFile(f) * 10 + DeleteFileObject(&f)"), -8);
  EXPECT_EQ(game.run(head + "retNvsExp = CreateFile(f, \"Z:\\\\forbidden.txt\", 1)"), 3);
}

TEST(FileCommands, LoadAheadAndListFolders) {
  GameFixture game;
  game.make("data/a.txt", "aa");
  game.make("data/sub/b.txt", "bbb");
  game.make("data/c.dat", "c");
  // WaitPreload() has to come before the sizes and data are read. Then 3 from the allocation, 1
  // from the queue, 2 bytes and a matching 'a' make 3121; the missing file has no data and adds 0.
  EXPECT_EQ(game.run("retNvsExp = AllocatePreloader(3) * 1000 + QueuePreload(1, 2, \"data\\\\a.txt\", \"none\") * 100\n"
                     "WaitPreload()\nretNvsExp += GetPreloadSize(1) * 10 + (GetPreloadData(1)[0] & 255 == 0x61)\n"
                     "retNvsExp += GetPreloadData(2) + QueuePreload(2, 2, 0, 0) * 100 + ReleasePreload(0, 0)"),
            3121);
  const std::string scan = "local n = ScanFiles(\"data\", \"*.txt\", 1, 1)\n";
  // Three entries, since the folder "sub" is listed too although it does not match "*.txt": entry
  // 0 has the directory attribute 16, and entry 1 is b.txt with 3 bytes.
  EXPECT_EQ(game.run(scan + "retNvsExp = n * 1000 + GetFileListSize(1) * 100 + GetFileListAttributes(0)"), 3316);
  game.run(scan + "retNvsExp = GetFileListName(1)");
  EXPECT_EQ(game.text(), "sub\\b.txt");
  // The answer 1 and the true comparison make 2; once the list is cleared, the same command
  // answers 0.
  EXPECT_EQ(game.run(scan + "local year = 0\nretNvsExp = GetFileListTime(2, &year, 0, 0, 0, 0, 0, 0) + (year > 2020)\n"
                            "ClearFileList()\nretNvsExp += GetFileListTime(0, 0, 0, 0, 0, 0, 0, 0) * 10"),
            2);
}

}  // namespace
}  // namespace vn
