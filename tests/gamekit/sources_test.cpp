// The commands of authors with files as editors and systems leave them.
#include <gtest/gtest.h>

#include <filesystem>

#include "gamekit/build.h"
#include "platform/encoding.h"
#include "platform/temporary_folder.h"

namespace vn::gamekit {

// Declared outside the unnamed namespace below, because a declaration in there would name another
// function, one with internal linkage.
int pack(Arguments arguments);

namespace {

class GamekitSources : public testing::Test {
 protected:
  // Each test gets a fixture of its own, so it starts from a folder that holds just this script,
  // with a byte order mark, a Windows line end and an extension in capitals. Tests that need other
  // declarations overwrite it.
  GamekitSources() { folder.make("source/Main.SCRIPT", "\xEF\xBB\xBFshared answer\r\n"); }
  // What is wrong, or nothing.
  std::string build(const std::string& sources = "") {
    std::vector<std::string> folders = {folder.path()};
    // `sources` is appended to the folder's path and so needs its leading slash: "/more" hands
    // over the folder "more" first and the game's folder second.
    if (!sources.empty()) folders = {folder.path() + sources, folder.path()};
    try {
      // The qualified name is needed, since the member build() hides the function. Exceptions
      // other than runtime_error pass through and fail the test.
      return gamekit::build(Arguments(folders)) == 0 ? "" : "failed";
    } catch (const std::runtime_error& error) {
      return error.what();
    }
  }
  std::map<std::string, std::string> files() const {
    std::map<std::string, std::string> all;
    // Folders are entered with an empty text, so two results also differ when only an empty folder
    // has come or gone.
    for (const auto& each : std::filesystem::recursive_directory_iterator(folder.path()))
      all[each.path().lexically_relative(folder.path())] =
          each.is_directory() ? "" : folder.textOf(each.path().string());
    return all;
  }
  TemporaryFolder folder;
};

TEST_F(GamekitSources, TakeWhatEditorsWrite) {
  // Between Wait and 500 stands an ideographic space, and the two choices are indented once with
  // spaces and once with a tab.
  folder.make("source/海.scene",
              "\xEF\xBB\xBF// 海\r\n\t[Wait　500]\r\n[if answer]\r\n  ? はい\r\n\t? いいえ\r\n[end]\r\n");
  folder.make("source/空.scene", "");
  // A folder whose name ends like a scene's must not be read as a scene; OLD.YRC below is the same
  // trap for archives.
  folder.make("source/folder.scene/file", "");
  folder.make("USER.CFG", "");  // a game, with an archive that was unpacked beside it
  folder.make("OLD.YRC/file", "");
  EXPECT_EQ(build(), "");
  EXPECT_TRUE(std::filesystem::exists(folder.path() + "/SCRIPT/海.TOB"));
  EXPECT_NE(folder.textOf(folder.path() + "/SCRIPT/NVS_INIT.DAT").find(sjis("海")), std::string::npos);
  // What would not be seen between two words.
  folder.make("source/海.scene", "one\vtwo\tthree\u00A0four\rfive");
  EXPECT_EQ(build(), "");
  const std::string scene = folder.textOf(folder.path() + "/SCRIPT/海.TOB");
  // The vertical tab, the tab and the no-break space each come out as one plain space. Of the lone
  // carriage return the test asks only that it is gone.
  EXPECT_NE(scene.find("one two three four"), std::string::npos);
  EXPECT_EQ(scene.find('\r'), std::string::npos);
}

TEST_F(GamekitSources, SayWhichFileIsWrong) {
  folder.make("source/a.scene", "はい\n" + sjis("いいえ"));
  folder.make("source/b.scene", sjis("いいえ"));
  EXPECT_EQ(build(), "a.scene:2: this is no UTF-8: save the file in that encoding; the same in b.scene:1");
  folder.make("source/b.scene", "");
  folder.make("source/B2.script", "ShowMessage(\"é\", \"½\") // é");
  folder.make("source/B3.script", "\nShowMessage(\"é\", 0)");
  // Columns count characters, not bytes: é is the 14th and ½ the 19th, though é takes two bytes.
  // The é in the comment is not told, and neither is a.scene, which still holds its bad bytes.
  EXPECT_EQ(build(),
            "B2.script:1: games cannot show the character 'é' (U+00E9) in column 14; the same in B3.script:2\n"
            "B2.script:1: games cannot show the character '½' (U+00BD) in column 19");
  folder.make("source/Main.SCRIPT", "\ninclude \"names.txt\"");
  EXPECT_EQ(build(), "Main.SCRIPT:2: there is no file " + folder.path() + "/source/names.txt");
  // Differs from a.scene only in case, which is enough for a clash. Both can lie side by side only
  // where the file system tells cases apart.
  folder.make("source/A.scene", "");
  EXPECT_NE(build().find("have the same name"), std::string::npos);
}

// Half a build is another game than the author's.
TEST_F(GamekitSources, BecomeOneGameOrNone) {
  folder.make("source/A.scene", "[PrintNumber answer]");
  EXPECT_EQ(build(), "");
  const std::string scene = files()["SCRIPT/A.TOB"];
  // Puts `coins` in front of `answer`, which moves it, and adds a saved variable, while B.scene
  // makes the build fail. The snapshots span the whole folder, so neither scripts nor the list of
  // saved variables may change.
  folder.make("source/Main.SCRIPT", "shared coins\nsave gold\nshared answer");
  folder.make("source/B.scene", "[Jmp]");
  std::map<std::string, std::string> before = files();
  EXPECT_NE(build(), "");
  EXPECT_EQ(files(), before);
  folder.make("source/B.scene", "");
  // A filled folder takes the place of the file that B.scene becomes. The sources are good now, as
  // the build after its removal shows, so this failure has nothing to do with their text.
  folder.make("SCRIPT/B.TOB/in the way", "");
  before = files();
  EXPECT_NE(build(), "");
  EXPECT_EQ(files(), before);
  std::filesystem::remove_all(folder.path() + "/SCRIPT/B.TOB");
  EXPECT_EQ(build(), "");
  // A.scene itself was not touched; its result differs because `answer` now comes after `coins`.
  EXPECT_NE(files()["SCRIPT/A.TOB"], scene) << "the variable has another place";
}

// What has lost its source is played no more. Whatever else lies there is somebody's, and told as long as it does.
TEST_F(GamekitSources, TakeWithThemWhatTheyHaveMade) {
  folder.make("more/MAP.script", "");
  folder.make("more/MAP.scene", "");
  folder.make("SCRIPT/start.tob", "of a source whose name was written so");  // and no list tells who has made it
  EXPECT_EQ(build("/more"), "");
  folder.make("source/START.scene", "");
  folder.make("source/LOST.scene", "");
  folder.make("source/SUB.script", "speaker \"A\"");
  folder.make("SCRIPT/OTHER.TOB", "");
  EXPECT_EQ(build(), "");
  // LOST.TOB is no longer what the build wrote, so it must stay when its source goes, whereas the
  // result of SUB.script has to vanish.
  folder.make("SCRIPT/LOST.TOB", "by another tool");
  for (const char* name : {"START.scene", "LOST.scene", "SUB.script"})
    std::filesystem::remove(folder.path() + "/source/" + name);
  // The same name in another case: the old START.TOB must give way to Start.TOB and not stay
  // beside it.
  folder.make("source/Start.scene", "");
  testing::internal::CaptureStderr();
  EXPECT_EQ(build("/source"), "");
  EXPECT_NE(testing::internal::GetCapturedStderr().find("/SCRIPT/OTHER.TOB"), std::string::npos);
  std::string names;
  for (const auto& [name, text] : files())
    if (name.starts_with("SCRIPT/") && !name.ends_with(".DAT")) names += name.substr(7) + " ";
  // The map sorts by bytes, which puts .built first. MAP stays although this build was not given
  // "more", where its sources still lie.
  EXPECT_EQ(names, ".built LOST.TOB MAIN.SOB MAP.SOB MAP.TOB OTHER.TOB Start.TOB USER_VAR.SOB ");
  EXPECT_FALSE(files().contains("SCRIPT/VOICEINF.DAT"));
}

// Else values in saves would belong to other variables.
TEST_F(GamekitSources, KeepThePlacesInSavesWithoutTheirList) {
  const std::string list = folder.path() + "/source/saved_variables.txt", scripts = folder.path() + "/SCRIPT";
  folder.make("source/Main.SCRIPT", "save gold\nsave silver\ngold = 1");
  EXPECT_EQ(build(), "");
  const std::string before = folder.textOf(list);
  // `fame` is declared first but must be appended last: the list becomes gold, silver, fame, so
  // the older two keep their places.
  folder.make("source/Main.SCRIPT", "save fame\nsave gold\nsave silver\ngold = 1");
  std::filesystem::remove(list);
  EXPECT_EQ(build(), "");
  EXPECT_EQ(folder.textOf(list), before + "save fame\n");

  // Where nobody knows them any more, also out of an archive.
  const std::string wrong = list + " is missing, which tells whose values older saves hold";
  std::filesystem::remove(list);
  std::filesystem::remove(scripts + "/.built");
  // Only the beginning is compared, as more text may follow it.
  EXPECT_EQ(build().substr(0, wrong.size()), wrong);
  const std::string lowest = folder.path() + "/SCRIPT.YRC", highest = folder.path() + "/PATCH4.YRC";
  for (const std::string& archive : {lowest, highest}) pack(Arguments({scripts, archive}));
  std::filesystem::remove_all(scripts);
  EXPECT_EQ(build().substr(0, wrong.size()), wrong);
  // These archives hold sources and no compiled scripts. With SCRIPT.YRC moved away as well,
  // PATCH4.YRC alone must still make the build refuse.
  for (const char* const patch : {"/PATCH.YRC", "/PATCH2.YRC", "/PATCH3.YRC"})
    pack(Arguments({folder.path() + "/source", folder.path() + patch}));
  std::filesystem::rename(lowest, folder.path() + "/old");
  EXPECT_EQ(build().substr(0, wrong.size()), wrong);
  std::filesystem::rename(folder.path() + "/old", lowest);
  std::filesystem::remove(highest);
  // A list that exists is accepted even when empty, although SCRIPT.YRC still holds the older
  // scripts.
  folder.make("source/saved_variables.txt", "");
  EXPECT_EQ(build(), "");
  // Nothing has changed since, and what no save holds may change.
  std::filesystem::remove(list);
  std::filesystem::remove(scripts + "/.built");
  EXPECT_EQ(build(), "");
  folder.make("source/Main.SCRIPT", "shared gold");
  folder.make("source/saved_variables.txt", "");
  EXPECT_EQ(build(), "");
  // This archive still holds scripts with saved variables, so it has to go before the list does.
  // After that only shared variables are left, and these may change without a list.
  std::filesystem::remove_all(folder.path() + "/SCRIPT.YRC");
  std::filesystem::remove(list);
  std::filesystem::remove(scripts + "/.built");
  folder.make("source/Main.SCRIPT", "shared silver[2]");
  EXPECT_EQ(build(), "");
}

TEST_F(GamekitSources, GoWhereTheGameFindsThem) {
  // The output goes into the folder that exists, however its name is written, and Source is found
  // in spite of its capital. No second folder SCRIPT may appear beside Script.
  folder.make("Script/YX_APP.SYS", "");
  std::filesystem::rename(folder.path() + "/source", folder.path() + "/Source");
  EXPECT_EQ(build(), "");
  EXPECT_TRUE(files().contains("Script/MAIN.SOB"));
  EXPECT_FALSE(files().contains("SCRIPT"));
}

}  // namespace
}  // namespace vn::gamekit
