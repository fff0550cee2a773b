/*
 * Checks how paths are built, cut and matched as text, and how PathMapper leads between engine
 * paths such as C:\GAME\a and paths of the host. The text functions work on Shift-JIS, where the
 * second byte of a character may be a backslash, so many cases use such letters. The mapper tests
 * go through a real folder with files and links, because the answer depends on what exists there.
 * They ask for three things: where a path leads, whether a game may write there, and which older
 * folders stay in use.
 */
#include "resources/paths.h"

#include <gtest/gtest.h>

#include <atomic>

#include "platform/encoding.h"
#include "platform/host/system.h"
#include "platform/threads.h"
#include "resources/file_list.h"
#include "resources/file_object.h"
#include "resources/game_folder.h"

namespace vn {
namespace {

TEST(Paths, MakeFullPath) {
  // "C:\GAME\" has 8 characters, so this name fills a path to exactly kMaxPath, which still works.
  // One more letter fails, and so does "C:\" with six more, at 3 - 8 + 6 = 1 above the limit.
  const std::string longName(kMaxPath - 8, 'x');
  // The result is 2 for a name joined to the base, 1 for one that was full already and 0 for
  // failure, which leaves the output empty. Steps are resolved at the start of a name only:
  // "a/../b" keeps its "..", while leading ones climb no higher than the drive.
  const struct {
    std::string path, full;
    int result;
  } cases[] = {
      {"..\\save\\a.dat", "C:\\save\\a.dat", 2},
      {"./a/b.txt", "C:\\GAME\\a\\b.txt", 2},
      {"/a.txt", "C:\\GAME\\a.txt", 2},
      {"", "C:\\GAME\\", 2},
      {".config", "C:\\GAME\\.config", 2},
      {"..x", "C:\\GAME\\..x", 2},
      {"a/../b", "C:\\GAME\\a\\..\\b", 2},
      {"..\\..\\..\\a", "C:\\a", 2},
      {sjis("表/ソ.txt"), sjis("C:\\GAME\\表\\ソ.txt"), 2},
      {"x:y/z", "x:y\\z", 1},
      {"\\\\server/a", "\\\\server\\a", 1},
      {longName, "C:\\GAME\\" + longName, 2},
      {longName + "x", "", 0},
      {"C:\\" + longName + "123456", "", 0},
  };
  for (const auto& c : cases) {
    std::string full;
    EXPECT_EQ(MakeFullPath(full, c.path, "C:\\GAME\\"), c.result) << c.path;
    EXPECT_EQ(full, c.full);
  }
  std::string full;
  // A base without a drive gives a leading ".." nothing to climb to, and an empty base cannot make
  // any name full.
  EXPECT_EQ(MakeFullPath(full, "..\\a", "ab"), 0);
  EXPECT_EQ(MakeFullPath(full, "a", ""), 0);
}

TEST(Paths, CutsPathsBetweenCharacters) {
  // A "-" in withoutLast means that there is nothing to cut and the path must stay as it was. A
  // root is different: it counts as cut but does not change. The extension is whatever follows the
  // last dot, even a dot in a folder name, so "c:\dir.old\name" gives "old\name".
  const struct {
    std::string path, withoutLast, name, lastFolder, extension, folder, fileName;
  } cases[] = {
      {"c:\\a\\b\\", "c:\\a\\", "", "b", "", "c:\\a\\b\\", ""},
      {"c:\\a\\file", "c:\\a\\", "file", "file", "", "c:\\a\\", "file"},
      {"c:\\", "c:\\", "", "c:\\", "", "c:\\", ""},
      {"c:\\x/y.yrc", "c:\\x/", "y.yrc", "y.yrc", "yrc", "c:\\x/", "y.yrc"},
      {"c:\\dir.old\\name", "c:\\dir.old\\", "name", "name", "old\\name", "c:\\dir.old\\", "name"},
      {"\\\\server", "\\\\server", "", "\\\\server", "", "\\\\server", ""},
      {"\\\\server\\", "\\\\server\\", "", "\\\\server\\", "", "\\\\server\\", ""},
      {"\\\\server\\a", "\\\\server\\", "a", "a", "", "\\\\server\\", "a"},
      {sjis("c:\\ソ\\表"), sjis("c:\\ソ\\"), sjis("表"), sjis("表"), "", sjis("c:\\ソ\\"), sjis("表")},
      {"name", "-", "name", "name", "", "name", ""},
      {"a\\", "-", "", "a\\", "", "a\\", ""},
      {"", "-", "", "", "", "", ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(toUtf8(c.path));
    std::string path = c.path;
    EXPECT_EQ(RemoveLastPathComponent(path), c.withoutLast == "-" ? PathCut::kNothingToCut : PathCut::kCut);
    EXPECT_EQ(path, c.withoutLast == "-" ? c.path : c.withoutLast);
    EXPECT_EQ(GetFileNamePart(c.path, false), c.name);
    EXPECT_EQ(GetFileNamePart(c.path, true), c.lastFolder);
    EXPECT_EQ(GetFileExtension(c.path), c.extension);
    // RemoveLastPathComponent has changed the copy, so SplitFileName needs a fresh one. It returns
    // the name and leaves the folder behind; without any separator it leaves everything in the
    // path and returns nothing.
    path = c.path;
    EXPECT_EQ(SplitFileName(path), c.fileName);
    EXPECT_EQ(path, c.folder);
  }
  std::string path = "a.b.txt";
  EXPECT_EQ(RemoveFileExtension(path), "txt");
  EXPECT_EQ(path, "a.b");
  path = sjis("表");  // its second byte is a backslash
  endWithSeparator(path);
  EXPECT_EQ(path, sjis("表\\"));
}

TEST(Paths, MatchesPatternsLikeTheOldSystem) {
  const struct {
    std::string pattern, matching, other;
  } cases[] = {
      {"*.sav", "OLD.SAV", "old.save"},    {"save??.dat", "SAVE01.DAT", "save1234.dat"},
      {"save??.dat", "save1.dat", "save"}, {"a*b*c", "axxbyybzc", "axxbyyb"},
      {"name.*", "name", "names.txt"},     {sjis("ソ*"), sjis("ソａ.txt"), "a\\"},
  };
  for (const auto& c : cases) {
    EXPECT_TRUE(matchesPattern(c.matching, c.pattern)) << c.pattern;
    EXPECT_FALSE(matchesPattern(c.other, c.pattern)) << c.pattern;
  }
  EXPECT_TRUE(matchesPattern("name", "*.*"));
  std::string stars;
  // With 120 stars and 250 equal letters there are far too many ways to share out the letters. A
  // matcher that tried them all before missing the final "b" would not finish.
  for (int i = 0; i < 120; ++i) stars += "*a";
  EXPECT_FALSE(matchesPattern(std::string(250, 'a'), stars + "b"));  // at once, not after an age
}

class PathMapperTest : public testing::Test {
 protected:
  // Gives the host path without the temporary folder in front, the whole path if it lies
  // elsewhere, such as /dev/null, and "-" if there is none.
  std::string host(std::string_view path) {
    std::string result = game.files.paths().toHost(path).value_or("-");
    const std::string& root = game.folder.path();
    return result.starts_with(root) ? result.substr(root.size()) : result;
  }
  bool mayWrite(const std::string& path) { return game.files.paths().forWriting(path).has_value(); }
  GameFolder game;
};

TEST_F(PathMapperTest, LeadsToHostPathsAndBack) {
  game.make("Data/表/Main.sob");
  // Existing parts take the spelling found on disk, while a missing one keeps what was asked:
  // "new.txt". Steps beyond the top of D: stop there, but on C: whatever leaves the game folder
  // has no host path. Full-width dots are an ordinary name, not a step up.
  const struct {
    std::string path, host;
  } cases[] = {
      {"C:\\GAME\\DATA\\表\\MAIN.SOB", "/game/Data/表/Main.sob"},
      {"c:\\game\\data\\.\\x\\..\\\\表/new.txt", "/game/Data/表/new.txt"},
      {"C:\\GAME", "/game"},
      {"C:\\GAME\\..\\..\\..\\Windows", "-"},
      {"C:\\OTHER\\a", "-"},
      {"C:GAME\\a", "-"},
      {"\\\\server\\a", "-"},
      {"D:\\Save\\..\\..\\a.dat", "/home/documents/a.dat"},
      {"D:\\", "/home/documents"},
      {"C:\\GAME\\．．\\home", "/game/．．/home"},
      {"Z:\\dev\\null", "/dev/null"},
      {"Z:\\", "/"},
      {"B:\\a", "-"},
  };
  for (const auto& c : cases) EXPECT_EQ(host(sjis(c.path)), c.host) << c.path;

  PathMapper& paths = game.files.paths();
  const std::string& root = game.folder.path();
  EXPECT_EQ(paths.toEngine(root + "/game/Data/表/Main.sob"), sjis("C:\\GAME\\Data\\表\\Main.sob"));
  EXPECT_EQ(paths.toEngine(root + "/game/"), "C:\\GAME");
  EXPECT_EQ(paths.toEngine(root + "/home/pictures/a.bmp"), "E:\\a.bmp");
  EXPECT_EQ(paths.toEngine("/"), "Z:\\");
  // Hangul has no place in Shift-JIS, and the next name is too long. Both give no path at all
  // rather than a damaged or shortened one.
  EXPECT_EQ(paths.toEngine(root + "/game/한국어"), std::nullopt);
  EXPECT_EQ(paths.toEngine(root + "/" + std::string(250, 'x')), std::nullopt);
}

// Scripts cut paths at the last dot, wherever it stands.
TEST_F(PathMapperTest, HidesTheDotsOfFolderNames) {
  const std::string file = game.make("my.saves/v1.2/name");
  const std::optional<std::string> path = game.files.paths().toEngine(file);
  ASSERT_TRUE(path);
  // With its dots kept, the path would end in "v1.2\name" and the extension would be "2\name".
  EXPECT_EQ(GetFileExtension(*path), "");
  // The hidden form must lead back to the same file, also with an extension added for a file that
  // does not exist yet. The plain form with dots works as well.
  EXPECT_EQ(game.files.paths().toHost(*path), file);
  EXPECT_EQ(host(*path + ".new"), "/game/my.saves/v1.2/name.new");
  EXPECT_EQ(host("C:\\GAME\\MY.SAVES\\V1.2"), "/game/my.saves/v1.2");
}

TEST_F(PathMapperTest, KnowsWhereAGameMayWrite) {
  const std::string outside = game.folder.make("chosen/a.txt");
  EXPECT_TRUE(mayWrite("C:\\GAME\\SAVEDATA\\SAVE01.DAT"));
  EXPECT_TRUE(mayWrite("D:\\Game SaveData\\USER.CFG"));
  EXPECT_FALSE(mayWrite("C:\\GAME"));
  EXPECT_FALSE(mayWrite("C:\\GAME\\..\\a"));
  EXPECT_FALSE(mayWrite("D:\\.ssh\\authorized_keys"));
  EXPECT_FALSE(mayWrite("H:\\browser.desktop"));
  // Capitals and trailing dots or spaces must not hide the ending, as Windows drops such trailing
  // characters from a name.
  EXPECT_FALSE(mayWrite("H:\\browser.Desktop. "));
  EXPECT_FALSE(mayWrite("W:\\a"));
  EXPECT_FALSE(mayWrite("Z:\\etc\\passwd"));

  // This folder lies outside the game, so writing there starts out refused. Permission for a file
  // covers that file in any case of letters; permission for a folder covers what is below it, but
  // not a sibling whose name merely begins alike.
  const std::string folder = *game.files.paths().toEngine(game.folder.path() + "/chosen");
  EXPECT_FALSE(mayWrite(folder + "\\b.txt"));
  game.files.paths().allowWriting(folder + "\\a.txt");
  EXPECT_TRUE(mayWrite(folder + "\\A.TXT"));
  EXPECT_FALSE(mayWrite(folder + "\\b.txt"));
  game.files.paths().allowWriting(folder);
  EXPECT_TRUE(mayWrite(folder + "\\b.txt"));
  EXPECT_FALSE(mayWrite(folder + "2\\b.txt"));
}

// Links that came with a game, or that the player has made. What is written lies inside all the same, or nothing is.
TEST_F(PathMapperTest, JudgesThePlaceThatIsReallyMeant) {
  const std::string root = game.folder.path(), inside = root + "/game/";
  game.folder.make("config/autostart/other.desktop", "other");
  game.folder.make("bashrc", "shell");
  game.make("real/a.txt", "a");
  game.make("Data/a.txt", "a");
  // A relative target counts from the folder that holds the link, so "../config" leads out of the
  // game folder and ".." in "real" leads back to the top of it.
  const auto link = [&](const std::string& target, const std::string& name) {
    std::filesystem::create_symlink(target, inside + name);
  };
  link("../config/autostart", "out");
  link("out", "chain");
  link("../bashrc", "file.txt");
  // Nothing makes config/new.txt, so this link leads to a missing file. It still has to be
  // recognised as a link.
  link("../config/new.txt", "soon.txt");
  link("real", "near");
  link(root + "/game/real/a.txt", "near.txt");
  link("..", "real/up");
  link("../config/autostart", "DATA");  // stands before "Data" for whoever writes "data"
  const std::string outside = "-";
  // forWriting is for a file that is replaced: a link at the end of the path is replaced itself,
  // so "near.txt" stays "near.txt". forChanging is for a file changed in place, so it follows the
  // link to "real/a.txt", or refuses if that lies outside. Links among the folders are followed by
  // both.
  const struct {
    std::string path, written, changed;
  } cases[] = {
      {"out\\evil.desktop", outside, outside},
      {"OUT\\other.desktop", outside, outside},
      {"chain\\new\\evil.desktop", outside, outside},
      {"out\\..\\a.txt", "a.txt", "a.txt"},  // steps are resolved as text
      {"file.txt", "file.txt", outside},     // the link goes, what it leads to stays
      {"soon.txt", "soon.txt", outside},
      {"near\\b.txt", "real/b.txt", "real/b.txt"},
      {"near.txt", "near.txt", "real/a.txt"},
      {"real\\up\\up.txt", "up.txt", "up.txt"},
      {"real\\up\\real\\up\\out\\a", outside, outside},
      {"DATA\\a.txt", outside, outside},
      {"Data\\a.txt", "Data/a.txt", "Data/a.txt"},
      {"data\\a.txt", outside, outside},
      {"dAta\\a.txt", outside, outside},
  };
  PathMapper& paths = game.files.paths();
  // A host path outside the game folder is shown whole, so it can never pass for the "-" of a
  // refusal.
  const auto shown = [&](const std::optional<HostPath>& path) {
    return !path ? "-" : path->starts_with(inside) ? path->substr(inside.size()) : *path;
  };
  for (const auto& each : cases) {
    EXPECT_EQ(shown(paths.forWriting("C:\\GAME\\" + each.path)), each.written) << each.path;
    EXPECT_EQ(shown(paths.forChanging("C:\\GAME\\" + each.path)), each.changed) << each.path;
  }
  // The engine's own files follow the player's links.
  EXPECT_EQ(shown(paths.forWriting("C:\\GAME\\out\\SAVE01.DAT", Links::kFollow)), "out/SAVE01.DAT");
}

// In whatever way its folder is named or reached.
TEST_F(PathMapperTest, KeepsTheProgramsCode) {
  const std::string root = game.folder.path();
  game.make("plugin/old.ygp");
  std::filesystem::create_symlink("plugin", root + "/game/other");
  // Leads to the folder above the game, so "around\game\plugin" reaches the plugin folder by a
  // detour.
  std::filesystem::create_symlink(root, root + "/game/around");
  game.files.AddSearchFolder("plugin", SearchPlace::kFront);
  game.files.paths().allowWriting("Z:" + root);  // the player chose what holds the game
  for (const std::string path : {"C:\\GAME\\plugin\\a.ygp", "C:\\GAME\\PlugIn\\sub\\a.ygp", "C:\\GAME\\PLUGIN",
                                 "C:\\GAME\\plugin.\\a.ygp", "C:\\GAME\\plugin .\\a.ygp", "C:\\GAME\\other\\a.ygp",
                                 "C:\\GAME\\x\\..\\plugin\\a.ygp", "C:\\GAME\\around\\game\\plugin\\a.ygp"}) {
    EXPECT_FALSE(mayWrite(path)) << path;
    // Following links, which opens other places to the engine, does not open this one.
    EXPECT_FALSE(game.files.paths().forWriting(path, Links::kFollow)) << path;
  }
  EXPECT_FALSE(mayWrite("Z:" + root + "/game/plugin/a.ygp"));
  EXPECT_FALSE(mayWrite("Z:" + root + "/game")) << "it could be moved away";
  // Only the whole name is protected, so "plugins" falls under the permission given above.
  EXPECT_TRUE(mayWrite("Z:" + root + "/game/plugins/a.ygp"));
  // The name stays refused while the folder is missing, or a game could make a new one in its
  // place.
  std::filesystem::remove_all(root + "/game/plugin");
  EXPECT_FALSE(mayWrite("C:\\GAME\\PLUGIN"));
}

// Application data: games have a folder of this program in common. What earlier versions left beside it stays in use.
TEST_F(PathMapperTest, SharesAFolderForApplicationData) {
  PathMapper& paths = game.files.paths();
  const std::string data = "home/userdata/";
  game.folder.make(data + "applications/browser.desktop", "other");
  game.folder.make(data + "Old SaveData/USER.CFG", "settings");
  game.folder.make(data + "Old SaveData/SAVE01.DAT", "save");
  game.folder.make(data + "notes/one.txt", "1");
  game.folder.make(data + "notes/two.txt", "2");
  // New data goes into the shared folder, while reading falls back to the older place beside it.
  // Merely finding a folder there, like "applications", does not redirect writing.
  EXPECT_EQ(host("F:\\Game\\a.dat"), "/home/userdata/stagerun/Game/a.dat");
  EXPECT_EQ(game.load("F:\\Old SaveData\\SAVE01.DAT"), "save") << "a sequel reads it";
  EXPECT_EQ(host("F:\\applications\\browser.desktop"), "/home/userdata/stagerun/applications/browser.desktop");

  // No USER.CFG lies in "applications", so the call changes nothing. "Old SaveData" has one, and
  // from then on that folder itself is used, whatever the case of the letters.
  paths.keepOldFolder("F:\\applications\\", "USER.CFG");
  EXPECT_EQ(host("F:\\applications\\a"), "/home/userdata/stagerun/applications/a");
  paths.keepOldFolder("F:\\Old SaveData\\", "USER.CFG");
  EXPECT_EQ(host("F:\\old savedata\\NEW.DAT"), "/home/userdata/Old SaveData/NEW.DAT");
  EXPECT_TRUE(mayWrite("F:\\Old SaveData\\NEW.DAT"));
  EXPECT_EQ(host("F:\\Old SaveData2\\NEW.DAT"), "/home/userdata/stagerun/Old SaveData2/NEW.DAT");

  FileObject file(game.files);
  // Opening for change first brings the old file over, so "3" overwrites the "1" of the copy. The
  // original keeps its "1", as checked below.
  ASSERT_EQ(file.OpenReadWrite("F:\\NOTES\\One.txt"), 0);
  file.Write("3");
  file.Close();
  EXPECT_EQ(game.load("F:\\notes\\one.txt") + game.load("F:\\notes\\two.txt"), "32");
  // A file present in both places counts once, so there are 2 files and not 3.
  EXPECT_EQ(FileList(game.files).Scan("F:\\notes", std::nullopt, FolderMode::kFilesOnly, false), 2u);
  EXPECT_EQ(TemporaryFolder::textOf(game.folder.path() + "/" + data + "notes/one.txt"), "1");
  // Removing the new copy must not bring the old file back into view.
  EXPECT_EQ(game.files.disk().remove(*paths.forWriting("F:\\notes\\one.txt")), true);
  EXPECT_EQ(paths.toExisting("F:\\notes\\one.txt"), std::nullopt) << "the old one stays where it was, unseen";

  // Games make their folder before they look into it, and begin anywhere in it.
  game.folder.make(data + "maker/all.txt", "all");
  game.folder.make(data + "maker/first/a.txt", "a");
  // Asking where to write is enough to bring the folder over, before the game has made anything.
  // Starting at the subfolder must not hide all.txt one level up.
  EXPECT_TRUE(game.files.disk().facts(*paths.forWriting("F:\\MAKER\\First"))) << "there already";
  EXPECT_EQ(game.load("F:\\maker\\first\\a.txt") + game.load("F:\\maker\\all.txt"), "aall");
  EXPECT_EQ(file.OpenReadWrite("F:\\maker\\all.txt"), 0);
  EXPECT_EQ(file.OpenReadWrite("F:\\maker\\first\\a.txt"), 0);
}

// Where a system has one folder for both kinds of data, an old one stays in use by either name.
TEST_F(PathMapperTest, TwoDrivesMayBeOneFolder) {
  // Gives the common data folder the same place as the user's own, so F: and G: lead to one
  // folder. The other overrides do nothing.
  struct OneFolder : HostSystem {
    using HostSystem::HostSystem;
    std::string specialFolder(SpecialFolder folder) override {
      return HostSystem::specialFolder(folder == SpecialFolder::kCommonData ? SpecialFolder::kUserData : folder);
    }
    std::optional<std::string> clipboardText() override { return {}; }
    bool setClipboardText(const std::string&) override { return false; }
    void keepAwake(bool) override {}
    bool openAddress(const std::string&) override { return false; }
    bool openFile(const std::string&) override { return false; }
    std::vector<std::string> windowTitles() override { return {}; }
  } system(game.folder.path() + "/home");
  // A separate mapper is needed because the one in the fixture was built on the platform's own
  // system.
  PathMapper paths(game.files.disk(), system);
  game.folder.make("home/userdata/Name SaveData/USER.CFG", "settings");
  paths.keepOldFolder("G:\\Name SaveData\\", "USER.CFG");
  for (const char* path : {"F:\\NAME SaveData\\A.DAT", "G:\\Name SaveData\\A.DAT"})
    EXPECT_EQ(paths.forWriting(path), game.folder.path() + "/home/userdata/Name SaveData/A.DAT") << path;
}

TEST_F(PathMapperTest, BringsAFolderOverForAllWhoWriteAtOnce) {
  for (int round = 0; round < 3; ++round) {
    // Every round takes a new name, since a folder that has been brought over once no longer tests
    // the first access.
    const std::string name = "both" + std::to_string(round);
    for (int i = 0; i < 5; ++i) game.folder.make("home/userdata/" + name + "/" + std::to_string(i), "old");
    std::atomic<int> refused = 0;
    {
      // The block destroys the threads before the results are read, which relies on Thread waiting
      // for its function to end. The counter is atomic because all four may add to it at once.
      std::vector<Thread> threads;
      for (int i = 0; i < 4; ++i)
        threads.emplace_back("writer", [&] { refused += !mayWrite("F:\\" + name + "\\NEW.DAT"); });
    }
    EXPECT_EQ(refused, 0);
    // NEW.DAT is only asked for and never written, so exactly the 5 old files must be there, none
    // lost or listed twice.
    EXPECT_EQ(FileList(game.files).Scan("F:\\" + name, std::nullopt, FolderMode::kFilesOnly, false), 5u);
  }
}

TEST_F(PathMapperTest, ChangesTheBaseDirectory) {
  PathMapper& paths = game.files.paths();
  game.make("disc/a.txt", "on the disc");
  // A relative folder is resolved against the present base and keeps the spelling given, though
  // the folder on disk is "disc".
  EXPECT_EQ(paths.SetBaseDirectory("DISC"), 0);
  EXPECT_EQ(paths.baseDirectory(), "C:\\GAME\\DISC\\");
  EXPECT_EQ(game.load("a.txt"), "on the disc");
  // A name that is too long gives 1 and leaves the former base in force.
  EXPECT_EQ(paths.SetBaseDirectory(std::string(300, 'x')), 1);
  EXPECT_EQ(paths.baseDirectory(), "C:\\GAME\\DISC\\");
}

}  // namespace
}  // namespace vn
