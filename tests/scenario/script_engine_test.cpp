/*
 * Runs small script sources in a whole game and checks how ScriptEngine moves between scripts,
 * refuses bad requests and keeps data from one run to the next. The fixture compiles the sources,
 * starts MAIN and hands back what the script left in retNvsExp, so most tests pack several values
 * into the decimal digits of one number. The tests of saved data depend on order: a game writes
 * its files when it ends, and only the game after it can load them.
 */
#include "scenario/engine/script_engine.h"

#include "scenario/game_fixture.h"

namespace vn {
namespace {

using Answer = ScriptEngine::RunResult;

TEST(ScriptEngine, CallsAndJumpsBetweenScripts) {
  GameFixture game;
  // Each stop appends a digit: A makes 1, B 12, C 129 after its yield, and A goes on with 1293
  // before MAIN jumps to D. The lines behind the jump in B and behind the end in D would spoil the
  // number if they ran.
  game.add("A", "shared trace\ntrace = trace * 10 + 1\ncall \"B\"\ntrace = trace * 10 + 3");
  game.add("B", "trace = trace * 10 + 2\njump \"C\"\ntrace = 0");
  game.add("C", "yield\ntrace = trace * 10 + 9");
  game.add("D", "retNvsExp = trace\nend\nretNvsExp = 8");
  EXPECT_EQ(game.run("call \"A\"\njump \"D\""), 1293) << "who is jumped to returns to the caller";
}

TEST(ScriptEngine, RefusesRequestsThatDoNotFit) {
  GameFixture game;
  // The divisor is written as a product because the compiler itself refuses a plain 1 / 0; this
  // way the division only fails on the machine.
  const std::pair<const char*, Answer> cases[] = {
      {"Call(\"MAIN\")", Answer::kBadScript},         // not followed by a yield
      {"Jump(\"MAIN\")\nyield", Answer::kBadScript},  // not followed by the end
      {"call \"NONE\"", Answer::kCallFailed},
      {"jump \"NONE\"", Answer::kJumpFailed},
      {"call \"BAD\"", Answer::kCallFailed},
      {"retNvsExp = 1 / (retNvsExp * 0)", Answer::kBadScript},
      {"call \"MAIN\"", Answer::kCallFailed},  // without end: the stack
      {"function f() { f() }\nf()", Answer::kBadScript},
  };
  game.make("SCRIPT/BAD.SOB", "SOB0");
  for (const auto& [source, result] : cases) {
    game.add("MAIN", source);
    ASSERT_EQ(game.restart(), 0);
    EXPECT_EQ(game.play(), result) << source;
  }
  EXPECT_NE(game.log.find("Script stopped: MAIN:1, operation "), std::string::npos);
  EXPECT_NE(game.log.find("SCRIPT\\NONE.SOB cannot be read"), std::string::npos);
  EXPECT_NE(game.log.find("SCRIPT\\BAD.SOB is damaged"), std::string::npos);
  EXPECT_NE(game.log.find("operation 1: a script that calls another must yield"), std::string::npos);
  EXPECT_NE(game.log.find("operation 0: a script that jumps must end"), std::string::npos);
}

// The machine goes on, as ever, but an author wants to know.
TEST(ScriptEngine, TellsWhereAnObjectOfAnotherKindIsGiven) {
  GameFixture game;
  game.run(
      "local image = CreateSurface(4, 4, 32)\nlocal i\nwhile i < 2 {\n  i += 1\n"
      "  SetNodePosition(image, 1, 2)\n  SetNodePosition(0, 1, 2)\n}\nFillObject(CreateCanvas(4, 4, 32), 1, 1, 1)");
  const std::string line =
      "word 1 is an image or canvas, and the command takes another kind of object there (in MAIN:5, "
      "SetNodePosition)";
  const size_t at = game.log.find(line);
  EXPECT_NE(at, std::string::npos) << game.log;
  EXPECT_EQ(game.log.find("word 1", at + 1), std::string::npos) << "once is enough: " << game.log;
}

// They calculate without end, or only for long. The program calls them when no frame has passed for a while.
TEST(ScriptEngine, ScriptsWithoutFramesCanBeLeft) {
  for (const bool native : kNativeModes) {
    for (const std::string loop :
         {"while I { i += 1 }", "again: i += 1\nif I { goto again }", "while I { i = f(i) }"}) {
      SCOPED_TRACE(loop + (native ? " as machine code" : ""));
      for (const bool ends : {false, true}) {
        GameFixture game;
        game.native = native;
        std::string source = "local i = 0\n" + loop + "\nretNvsExp = i\nend\nfunction f(x) { return x + 1 }";
        source.replace(source.find('I'), 1, ends ? "1" : "i < 1000");
        game.add("MAIN", source);
        ASSERT_EQ(game.restart(), 0);
        if (ends) game.stop.Quit();
        game.stop.Call();
        // Call alone interrupts the loop but lets it go on, so the script still counts to 1000 and
        // the call is used up. After Quit the run is left in the middle: retNvsExp has not been
        // set, and the call stays pending.
        EXPECT_EQ(game.game->scripts.Run(), ends ? Answer::kYielded : Answer::kEnded);
        EXPECT_EQ(game.result(), ends ? 0 : 1000);
        EXPECT_EQ(game.stop.called(), ends);
      }
    }
  }
}

TEST(ScriptEngine, RestartsTheMainScript) {
  GameFixture game;
  game.add("DEEP", "while 1 { yield }");
  game.add(
      "MAIN",
      "shared starts\nstarts += 1\nif ScriptBootFlg == 0 { call \"DEEP\" }\nretNvsExp = starts * 100 + ScriptBootFlg");
  game.restart();
  EXPECT_EQ(game.game->scripts.Run(), Answer::kYielded);
  game.game->restartEntry = 5;
  EXPECT_EQ(game.game->RestartMain(false), 0);
  EXPECT_EQ(game.play(), Answer::kEnded);
  // The second start sees the restart entry negated in ScriptBootFlg, which also keeps it out of
  // DEEP: 2 * 100 - 5. Had starts been cleared, the result would be 95.
  EXPECT_EQ(game.result(), 195) << "variables stay, everything that ran is forgotten";
}

// Saves hold the handles of their time.
TEST(ScriptEngine, KnowsTheHandlesOfEarlierRunsAsStale) {
  GameFixture game;
  const std::string names = "system kept\nlocal f = CreateFileObject()\nSetSystemDataName(\"SYS.DAT\")\n";
  EXPECT_EQ(game.run(names + "kept = f\nretNvsExp = TellFile(kept)"), -1);
  game.end();
  sleepFor(1000);
  game.make("a.txt", "a");
  // The new f loads its file with code 0, while the handle restored from the save gives 5. Were
  // handles given out again from the same number, kept would name the new object and the result
  // would be 0.
  EXPECT_EQ(game.run(names + "LoadSystemData()\nretNvsExp = LoadFile(f, \"a.txt\") * 10 + LoadFile(kept, \"a.txt\")"),
            5);
}

// The addresses of variables are stored in saves.
TEST(ScriptEngine, PutsVariablesAtTheSameAddressInEveryRun) {
  GameFixture game;
  EXPECT_EQ(game.run("save gold\nretNvsExp = &gold"), 0x20010) << "players have saves with such addresses";
  // A text variable stands for its own address, so one number covers the addresses of both
  // variables.
  const char* const kMain = "save gold\nsave hero = text[40] \"太郎\"\nretNvsExp = &gold ^ hero";
  const int32_t first = game.run(kMain);
  game.add("OTHER", "retNvsExp = TextLength(\"longer code\")");
  game.files.AddSearchFolder("somewhere", SearchPlace::kBack);
  EXPECT_EQ(game.run(std::string(kMain) + "\ncall \"OTHER\"\nretNvsExp = &gold ^ hero"), first);
}

TEST(ScriptEngine, KeepsSystemDataFromRunToRun) {
  GameFixture game;
  const std::string names =
      "system cleared\nsystem names = text[32]\nsave gold\nspeaker \"山田\", \"？？？\", \"YMD\"\nflags 20, 0\n";
  game.run(names +
           "SetSystemDataName(\"SYS.DAT\")\ncleared = 3\ngold = 9\nCopyText(names, \"花子\")\n"
           "SetVoiceGroupField(0, 0, 100)\nSetVoiceGroupField(0, 2, 0)");
  const std::string load = names + "SetSystemDataName(\"SYS.DAT\")\nlocal code = LoadSystemData()\n";
  // Loading gives 0 and cleared comes back as 3. gold was declared with save and not with system,
  // so its 9 is not part of this file.
  EXPECT_EQ(game.run(load + "retNvsExp = code * 1000 + cleared * 100 + gold"), 300) << "saved when the game ended";
  EXPECT_EQ(game.run(load + "retNvsExp = GetVoiceGroupField(0, 0)"), 100);
  game.run(load + "retNvsExp = names");
  EXPECT_EQ(game.text(), "花子");
  game.run(load + "retNvsExp = GetVoiceGroupField(0, 5)");
  EXPECT_EQ(game.text(), "山田");

  // A later version of the game has more variables: they keep their first values, the others come back.
  EXPECT_EQ(game.run(names + "system added = 5\nSetSystemDataName(\"SYS.DAT\")\nretNvsExp = LoadSystemData() * 1000 + "
                             "cleared * 10 + added"),
            35);

  // One with fewer variables takes what it knows; where a type differs, it has found the end of that.
  EXPECT_EQ(game.run("system cleared\nsave gold\nSetSystemDataName(\"SYS.DAT\")\n"
                     "retNvsExp = LoadSystemData() * 1000 + cleared"),
            3);
  // The game before this one knew fewer variables and saved only those at its end, so the full
  // file has to be written again for the next case.
  game.run(names + "system added = 5\nSetSystemDataName(\"SYS.DAT\")\ncleared = 3");
  // The second variable is a text in the file and a number here. Reading stops there without an
  // error: cleared is 3 already, and number keeps its 7.
  EXPECT_EQ(game.run("system cleared\nsystem number = 7\nspeaker \"a\", \"\", \"A\"\nSetSystemDataName(\"SYS.DAT\")\n"
                     "retNvsExp = LoadSystemData() * 1000 + cleared * 10 + number"),
            37);
  EXPECT_FALSE(std::filesystem::exists(game.folder.path() + "/game/SYS.DAT.BAD"));

  // A damaged file changes nothing, and is not lost when the game saves at its end.
  game.run(load);
  game.end();
  const std::string whole = game.textOf("SYS.DAT");
  for (size_t cut : {size_t{3}, size_t{9}, whole.size() - 1}) {
    // The running game must end before the cut file is put in place, or its own save would
    // overwrite it.
    game.end();
    game.make("SYS.DAT", whole.substr(0, cut));
    EXPECT_EQ(game.run(load + "retNvsExp = code * 1000 + cleared"), 2000) << cut;
    EXPECT_EQ(game.textOf("SYS.DAT.BAD"), whole.substr(0, cut));
  }
}

TEST(ScriptEngine, KeepsTheFlagsOfScripts) {
  GameFixture game;
  game.add("MAIN", "flags 20, 3\nyield");
  game.add("OTHER", "flags 9, 0");
  const auto start = [&] {
    EXPECT_EQ(game.restart(), 0);
    game.game->scripts.blockFlagFileName = "FLAGS.DAT";
    return game.game->scripts.LoadBlockFlags();
  };
  EXPECT_EQ(start(), 1) << "no file yet";
  BlockFlags* flags = &game.game->scripts.blocks;
  // MAIN has the flags 0 to 19 and 0 to 2, so 19 and 2 are the last valid ones and 20 is refused
  // with 2. Passing true picks the flags of OTHER, where 8 is the last of nine.
  EXPECT_EQ(flags->SetBlockFlagA(19), 0);
  EXPECT_EQ(flags->SetBlockFlagA(20), 2);
  EXPECT_EQ(flags->SetBlockFlagB(2), 0);
  EXPECT_EQ(flags->SetBlockFlagB(0, true), 1) << "OTHER has no such flags";
  EXPECT_EQ(flags->SetBlockFlagA(8, true), 0);

  game.add("OTHER", "flags 10, 0");  // another size: its flags begin anew
  EXPECT_EQ(start(), 0) << "written when the game ended";
  // The flags are looked up again because start() has restarted the game since the pointer was
  // taken.
  flags = &game.game->scripts.blocks;
  EXPECT_TRUE(flags->TestBlockFlagA(19) && flags->TestBlockFlagB(2));
  EXPECT_FALSE(flags->TestBlockFlagA(18) || flags->TestBlockFlagA(8, true));

  game.end();
  game.make("FLAGS.DAT", "TLOG????");
  EXPECT_EQ(start(), 2);
  EXPECT_EQ(game.game->scripts.LoadScriptFile("main"), 0) << "in any case";
  // The copy is a sound script file, so the 2 comes from its name alone.
  game.make("SCRIPT/UNKNOWN.SOB", game.textOf("SCRIPT/MAIN.SOB"));
  EXPECT_EQ(game.game->scripts.LoadScriptFile("UNKNOWN"), 2) << "not in the block list";

  BlockFlags none;
  EXPECT_TRUE(none.read(ByteReader(Bytes{0, 0})));
  EXPECT_FALSE(none.loaded()) << "an empty list is none";
}

TEST(ScriptEngine, WritesVariableFilesWithAHeader) {
  GameFixture game;
  const std::string names =
      "save gold = 5\nsave list[3] = 1, 2, 3\nsave title = text[40] \"第一章\"\nsave stamp = 77\nshared code\n"
      "system other = 8\n";
  EXPECT_EQ(game.run(names + "retNvsExp = WriteVariablesFile(\"A.VAR\", &stamp, &title, 0)"), 0);
  // gold and list[2] return from the file as 5 and 3. other is a system variable, which this file
  // leaves out, so it stays 1: 5000 + 300 + 1.
  EXPECT_EQ(game.run(names + "gold = 0\nlist[2] = 0\nother = 1\ncode = ReadVariablesFile(\"A.VAR\")\n"
                             "retNvsExp = code * 10000 + gold * 1000 + list[2] * 100 + other"),
            5301);
  EXPECT_EQ(game.run(names + "stamp = 0\ncode = ReadVariablesFileHeader(\"A.VAR\", &stamp, &title)\n"
                             "retNvsExp = code * 1000 + stamp"),
            77);
  EXPECT_EQ(game.run("save gold\nretNvsExp = ReadVariablesFile(\"A.VAR\") * 10 + gold"), 5) << "fewer variables";
  // Here gold is left at 0 although it comes before the variable that differs. Unlike system data,
  // a variables file is taken whole or not at all.
  EXPECT_EQ(game.run("save gold\nsave list = text[9]\nretNvsExp = ReadVariablesFile(\"A.VAR\") * 10 + gold"), 20)
      << "a type differs";
  game.run(names + "CopyText(title, \"\")\nReadVariablesFileHeader(\"A.VAR\", 0, &title)\nretNvsExp = title");
  EXPECT_EQ(game.text(), "第一章") << "a variable has room for more than it holds";
  // The order matters: B.VAR is written by the fifth call, and the later ones read it. It was
  // written without a header, so asking for its stamp gives 2, while its variables can still be
  // read.
  const std::pair<const char*, int> cases[] = {
      {"WriteVariablesFile(0, 0, 0, 0)", 1},
      {"WriteVariablesFile(\"none/../../out.var\", 0, 0, 0)", 1},
      {"WriteVariablesFile(\"B.VAR\", &title, 0, 0)", 4},
      {"WriteVariablesFile(\"B.VAR\", 0, &stamp, 0)", 4},
      {"WriteVariablesFile(\"B.VAR\", 0, 0, 0)", 0},
      {"ReadVariablesFileHeader(\"B.VAR\", &stamp, 0)", 2},
      {"ReadVariablesFileHeader(\"NONE.VAR\", 0, 0)", 1},
      {"ReadVariablesFileHeader(\"A.VAR\", 8, 0)", 3},
      {"ReadVariablesFile(\"NONE.VAR\")", 1},
      {"ReadVariablesFile(\"B.VAR\")", 0},
  };
  for (const auto& [call, result] : cases) {
    game.game->scripts.saveFolder = "C:\\GAME\\";
    EXPECT_EQ(game.run(names + "retNvsExp = " + call), result) << call;
  }
  const std::string whole = game.textOf("A.VAR");
  for (size_t i = 0; i < whole.size(); i += 3) {
    std::string damaged = whole;
    damaged[i] ^= 0x55;
    game.make("A.VAR", damaged);
    const int32_t result =
        game.run(names + "gold = 1\ncode = ReadVariablesFile(\"A.VAR\")\nretNvsExp = code * 10 + gold");
    // A refused file gives code 2 and leaves gold at 1, which makes 21; one that is accepted gives
    // 0 and 5. A 25 would mean that variables were changed by a file that was then refused.
    EXPECT_TRUE(result == 21 || result == 5) << "byte " << i << ": refused whole or read whole, not " << result;
  }
}

// Every file that the machine loads, with any byte changed or cut anywhere: it is refused, or runs as some script.
TEST(ScriptEngine, SurvivesDamagedFiles) {
  GameFixture game;
  game.add("FUNC_LIB", "function add(a, b) { return a + b }");
  game.add("MAIN",
           "flags 9, 3\nspeaker \"a\", \"b\", \"c\"\nsave x[2] = 1, \"text\"\nsave t = text[9] \"abc\"\n"
           "retNvsExp = add(x[0], TextLength(t))");
  EXPECT_EQ(game.restart(), 0);
  EXPECT_EQ(game.play(), Answer::kEnded);
  EXPECT_EQ(game.result(), 4);
  std::map<std::string, std::string> files;
  for (const char* name : {"MAIN.SOB", "FUNC_LIB.SOB", "USER_VAR.SOB", "SOB_INIT.DAT", "VOICEINF.DAT"})
    files[name] = game.textOf(std::string("SCRIPT/") + name);
  game.scripts.clear();  // from now on the files are ours

  // Results are ignored, because a damaged file may be refused at any of these steps. The main
  // script only runs if it was loaded, and the test passes when everything comes back.
  const auto start = [&](const std::string& name, const std::string& data) {
    game.make("SCRIPT/" + name, data);
    game.restart();
    ScriptEngine& engine = game.game->scripts;
    engine.LoadInitFiles("SCRIPT\\SOB_INIT.DAT", "SCRIPT\\USER_VAR.SOB", "SCRIPT\\FUNC_LIB.SOB");
    engine.LoadVoiceInfo("SCRIPT\\VOICEINF.DAT");
    if (engine.LoadScriptFile("MAIN") == 0) engine.Run();
  };
  for (const auto& [name, whole] : files) {
    for (size_t i = 0; i < whole.size(); ++i) {
      std::string damaged = whole;
      // Neither mask is 0, so the byte really changes. Every fourth position is also tried as the
      // end of the file, beginning with an empty one.
      damaged[i] = static_cast<char>(damaged[i] ^ (i % 2 ? 0xFF : 0x09));
      start(name, damaged);
      if (i % 4 == 0) start(name, whole.substr(0, i));
    }
    // The whole file goes back, so that the next one is damaged among intact files.
    game.make("SCRIPT/" + name, whole);
  }
}

}  // namespace
}  // namespace vn
