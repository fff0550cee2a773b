/*
 * Checks the dialogs a script can open, with a test platform in the player's place. The player's
 * answer is laid down before the script runs, because the dialog is opened and closed within that
 * one run. Scripts return the command's code times 10 plus 1 if the text or path left in their
 * memory is the expected one, so one number covers both. Each row of a table gets a fresh game,
 * which keeps answers and files from reaching the next.
 */
#include <gtest/gtest.h>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(DialogCommands, ThePlayerEntersAText) {
  // The options are pasted into the script as the last arguments of SetInputDialog; text is what
  // the script's memory must hold afterwards, whether or not the player's entry was taken.
  struct Case {
    std::string options, answer, text;
    int32_t code;
  };
  // With a limit of 3, 山田 is cut to 山: each character takes two bytes in code page 932, and half
  // of one is not kept. An empty entry and a cancelled dialog both give 1 and leave 名前 in place.
  for (const Case& each : {Case{"0, 0, 0, 0, -1, -1", "text abc", "abc", 0},
                           {"0, 3, 0, 0, -1, -1", "text 山田", "山", 0},  // whole characters
                           {"1, 0, 1, 200, 10, 20", "text 山田1", "名前", 1},
                           {"0, 0, 0, 0, -1, -1", "ok", "名前", 0},
                           {"0, 0, 0, 0, -1, -1", "text ", "名前", 1},
                           {"0, 0, 0, 0, -1, -1", "cancel", "名前", 1}}) {
    SCOPED_TRACE(each.answer);
    GameFixture game;
    game.platform->answer(fromUtf8(each.answer));
    EXPECT_EQ(game.run(R"(
      local name
      name = AllocateMemory(9)
      CopyText(name, "名前")
      SetInputDialog("登録", "お名前", )" +
                       each.options + R"()
      retNvsExp = RunInputDialog(name) * 10 + (CompareText(name, ")" +
                       each.text + R"(") == 0)
    )"),
              each.code * 10 + 1);
  }
  GameFixture game;
  // Without memory for the text the command gives 2; no answer was prepared for it.
  EXPECT_EQ(game.run("retNvsExp = RunInputDialog(0)"), 2);
}

TEST(DialogCommands, AsksInEveryWay) {
  GameFixture game;
  // The sum 111 is 0 * 1000 + 1 * 100 + 1 * 10 + 1. The last notice has no text and adds no entry
  // to what the window was told.
  EXPECT_EQ(game.run(R"(
    retNvsExp = ShowMessage("注意", "一", 1) * 1000 + AskYesNo(0, "二", 3) * 100 + AskOkCancel(0, "三", 9) * 10
    retNvsExp = retNvsExp + ShowNotice(5, 0, "四") + ShowNotice(0, 0, 0)
  )"),
            111);
  EXPECT_EQ(game.window.told, (std::vector<std::string>{"一", "二", "三", "四"}));
}

TEST(DialogCommands, ThePlayerChoosesFilesAndFolders) {
  struct Case {
    const char *call, *answer, *path;
    int32_t code;
  };
  // Paths have doubled backslashes because they are pasted into a script's string. A missing
  // extension is added, and a name that differs from an existing file only in case comes back as
  // the file is spelled: log becomes Log.TXT. Cancelling empties the path, and a chosen folder
  // ends in a backslash.
  for (const Case& each :
       {Case{R"(OpenFileDialog("開く", path, name, "SAVE", "絵\t*.txt\t"))", "file 表.txt", R"(C:\\GAME\\SAVE\\表.txt)",
             1},
        {R"(OpenFileDialog("開く", path, name, 0, 0))", "cancel", "", 0},
        {R"(OpenFileDialog("開く", path, 0, 0, 0))", "ok", "old.txt", 0},
        {R"(SaveFileDialog("保存", path, name, "SAVE", "絵\t*.txt\t音\t*.ogg\t", "txt"))", "ok",
         R"(C:\\GAME\\SAVE\\old.txt)", 2},
        {R"(SaveFileDialog("保存", path, name, "SAVE", 0, "txt"))", "file new", R"(C:\\GAME\\SAVE\\new.txt)", 1},
        {R"(SaveFileDialog("保存", path, name, "SAVE", 0, "txt"))", "file log", R"(C:\\GAME\\SAVE\\Log.TXT)", 1},
        {R"(OpenFileDialog("開く", path, name, "SAVE", 0))", "file log.txt", R"(C:\\GAME\\SAVE\\Log.TXT)", 1},
        {R"(FolderDialog("選択", 0, path))", "file SAVE", R"(C:\\GAME\\SAVE\\)", 1},
        {R"(FolderDialog("選択", 0, path))", "no", "", 0}}) {
    SCOPED_TRACE(each.call);
    GameFixture game;
    game.make("SAVE/表.txt", "x");
    game.make("SAVE/Log.TXT", "x");
    game.platform->answer(fromUtf8(each.answer));
    // The path starts as old.txt, so an "ok" without a choice has a name to work with.
    EXPECT_EQ(game.run(R"(
      local path
      local name
      path = AllocateMemory(260)
      name = AllocateMemory(260)
      CopyText(path, "old.txt")
      retNvsExp = )" + std::string(each.call) +
                       R"( * 10 + (CompareText(path, ")" + each.path + R"(") == 0))"),
              each.code * 10 + 1);
  }
}

// Who has chosen a name that no script could take finds himself where he was.
TEST(DialogCommands, ThePlayerChoosesAnotherNameInTheSameFolder) {
  GameFixture game;
  game.make("SAVE/deep/x", "x");
  game.platform->answer("file SAVE/deep/" + std::string(245, 'x'));
  game.platform->answer("file new");
  game.run(R"(
    shared path = text[260]
    shared name = text[260]
    SaveFileDialog("保存", path, name, 0, 0, "txt")
    retNvsExp = path
  )");
  EXPECT_EQ(game.text(), "C:\\GAME\\SAVE\\deep\\new.txt");
  // The one message is about the name that was too long.
  EXPECT_EQ(game.window.told.size(), 1u);
}

}  // namespace
}  // namespace vn
