/*
 * Runs small game scripts against a temporary game folder and checks how they deal with the
 * desktop: files dropped on the window, programs started, documents and web pages opened. A test
 * puts its files or shell scripts into the folder, lets a script run, and packs the answers of the
 * commands into retNvsExp, which game.run hands back. What a number cannot tell is looked up
 * afterwards in the files a program wrote or in the game's log. The started programs are real
 * processes, so some checks have to allow for their timing.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "scenario/engine/run_command.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

struct DesktopCommands : testing::Test {
  // The file becomes a shell script with its own first line, since execution needs both that line
  // and the owner's execute bit. The permissions are replaced, not added to, so group and others
  // get none.
  void makeProgram(const std::string& name, const std::string& lines) {
    std::filesystem::permissions(game.make(name, "#!/bin/sh\n" + lines), std::filesystem::perms::owner_all);
  }
  GameFixture game;
};

// The script stops at each yield, and the test drops files between those stops. A drop is taken
// only after AcceptDroppedFiles has run and while no earlier drop is waiting.
TEST_F(DesktopCommands, DroppedFilesWaitForTheScript) {
  const std::string picture = game.make("表.png", "x"), foreign = game.folder.make("caf\u00E9.txt", "menu");
  game.add("MAIN", R"(
    AcceptDroppedFiles(1)
    yield
    retNvsExp = GetDroppedFile(-1) * 10 + (CompareText(GetDroppedFile(0), "C:\\GAME\\表.png") == 0)
    if GetDroppedFile(2) != 0 { retNvsExp = 0 }
    yield
    ClearDroppedFiles()
  )");
  ASSERT_EQ(game.restart(), 0);
  DroppedFiles& drops = game.game->droppedFiles;
  EXPECT_EQ(drops.TakeDrop({picture}), -1) << "nobody wants them";
  game.game->scripts.Run();
  EXPECT_EQ(drops.TakeDrop({picture, foreign}), 0);
  EXPECT_EQ(drops.TakeDrop({picture}), -1) << "the first ones were not read";
  game.game->scripts.Run();
  // Two files times 10, plus 1 because the first path reads as a C: path of the game. Index 2 lies
  // behind the last file and has to give 0, or the script would reset the sum.
  EXPECT_EQ(game.result(), 21);
  // The path of one that code page 932 cannot spell leads to the file all the same.
  const std::string lent(game.world->memory.text(drops.At(1)));
  MemoryBlock file;
  ASSERT_EQ(game.files.LoadFile(lent, heapBlocks(), file), 0) << lent;
  EXPECT_EQ(asText(file.bytes()), "menu");
  EXPECT_TRUE(lent.ends_with(".txt"));
  // This runs past ClearDroppedFiles, so the lent path had to be read before it; the next drop is
  // accepted again because the list is empty.
  EXPECT_EQ(game.play(), ScriptEngine::kEnded);
  EXPECT_EQ(drops.TakeDrop({picture}), 0);
}

TEST_F(DesktopCommands, CommandLinesHaveNoShell) {
  using Words = std::vector<std::string>;
  // Quotes only group: "c d"e joins to one word, "" stays as an empty word, and a backslash, $(x)
  // or backticks are plain characters.
  EXPECT_EQ(splitCommandLine(R"(  a\b "c d"e  "" $(x);`y`)"), (Words{R"(a\b)", "c de", "", "$(x);`y`"}));
  // Both characters end in the byte 0x5C, which is also the backslash. Taken for an escape, the
  // one in quotes would swallow the closing quote.
  EXPECT_EQ(splitCommandLine("\x95\x5C \"\x83\x5C\""), (Words{"\x95\x5C", "\x83\x5C"}));
  EXPECT_EQ(splitCommandLine(""), Words{});
}

TEST_F(DesktopCommands, ProgramsOfTheGameRun) {
  makeProgram("tool/print", "for word; do echo \"[$word]\"; done; pwd");
  makeProgram("quiet", "exit 3");
  const struct {
    const char* call;
    int32_t code;
    const char* file;
    // What the file has to hold afterwards; "-" stands for a file that does not exist, which keeps
    // it apart from one created empty.
    std::string printed;
  } cases[] = {
      {R"(RunProgram("tool\\print 表 \"a b\" *", 1, "out.txt"))", 0, "out.txt",
       "[表]\n[a b]\n[*]\n" + game.folder.path() + "/game\n"},
      {R"(RunProgram("quiet", 1, "empty.txt"))", 0, "empty.txt", ""},
      {R"(RunProgram("quiet", 2, "x.txt"))", 2, "x.txt", "-"},
      {R"(RunProgram("quiet", 1, "Z:\\etc\\x.txt"))", 4, "x.txt", "-"},
      {R"(RunProgram("nowhere", 1, 0))", 1, "x.txt", "-"},
      {R"(RunProgram("Z:\\bin\\sh -c true", 1, 0))", 1, "x.txt", "-"},
      {R"(RunProgram("quiet", 0, 0))", 0, "x.txt", "-"},
  };
  // The program quiet exits with 3 and the call still gives 0, so the code tells about the start
  // and not about the program's own result. The star arrives unexpanded, as there is no shell in
  // between.
  for (const auto& each : cases) {
    EXPECT_EQ(game.run(std::string("retNvsExp = ") + each.call), each.code) << each.call;
    const bool there = std::filesystem::exists(game.folder.path() + "/game/" + each.file);
    EXPECT_EQ(there ? game.textOf(each.file) : "-", each.printed) << each.call;
  }
}

TEST_F(DesktopCommands, NobodyWaitsForWhatAProgramLeavesBehind) {
  // The background yes inherits the output and would keep it open forever. The call has to return
  // when the program itself exits, and as yes may already have written, only the start of the file
  // is certain.
  makeProgram("leaving", "echo first; yes & exit 0");
  EXPECT_EQ(game.run(R"(retNvsExp = RunProgram("leaving", 1, "out.txt"))"), 0);
  EXPECT_TRUE(game.textOf("out.txt").starts_with("first\n"));
  // Loops for as long as its own file exists, so a call that waited for its end would hang the
  // test.
  makeProgram("staying", "while [ -e staying ]; do sleep 0.01; done");
  EXPECT_EQ(game.run(R"(retNvsExp = RunProgram("staying", 0, 0))"), 0);
}

TEST_F(DesktopCommands, OpensOnlyWhatBelongsToTheGame) {
  makeProgram("my tool", "echo started > done.txt");
  // The link lies in the game's folder but leads out of it, so looking at the name alone would not
  // be enough to refuse it.
  std::filesystem::create_symlink("/bin/true", game.folder.path() + "/game/foreign");
  game.make("manual.txt", "x");
  game.run(R"(
    OpenDocument("manual.txt")
    OpenDocument("my tool")
    OpenDocument("foreign")
    OpenDocument("Z:\\etc\\passwd")
    OpenDocument("https://example.invalid/a?b")
    OpenDocument("javascript:1")
    SetWallpaper("a.bmp", 0)
  )");
  const std::string folder = game.folder.path() + "/game";
  EXPECT_NE(game.log.find("opened: " + folder + "/manual.txt"), std::string::npos);
  EXPECT_EQ(game.log.find("opened: /etc"), std::string::npos);
  EXPECT_EQ(game.log.find("opened: " + folder + "/my tool"), std::string::npos);
  // The tool runs beside the test, so its file is awaited for up to 1000 times 10 ms, about ten
  // seconds.
  for (int i = 0; i < 1000 && game.textOf("done.txt") != "started\n"; ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_EQ(game.textOf("done.txt"), "started\n");
  EXPECT_NE(game.log.find("a game may not start this: C:\\GAME\\foreign"), std::string::npos);
  EXPECT_NE(game.log.find("web page: https://example.invalid/a?b"), std::string::npos);
  // The folder gives 0 and the plain file 2, hence 0 * 10 + 2.
  EXPECT_EQ(game.run("retNvsExp = OpenFolderWindow(\".\\\\\") * 10 + OpenFolderWindow(\"manual.txt\")"), 2);
}

}  // namespace
}  // namespace vn
