// What the commands and the script code in a scene's text do.
#include <random>

#include "base/text.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

TEST(SceneInterpreter, RunsTextsWithTheirCommands) {
  // An empty line in the source begins a new page, while a single line break only joins its lines.
  // Each expected page ends in a line break.
  struct Case {
    const char *source, *pages;
  };
  // Gold begins at 7. In the row with the list, the inner brackets do not close the command:
  // list[1] becomes (7 + 1) * 2 = 16, and gold takes that. The rows with NONE and 999999 expect no
  // page at all, not even the word behind the failed command.
  const Case cases[] = {
      {"一行目\n二行目\n\n次の頁", "一行目二行目\n次の頁\n"},
      {"// なにも\n所持金は[PrintNumber gold]円、[PrintText \"[ @\"]", "所持金は7円、[ @\n"},
      {"\\[ABC] \\{ @", "[ABC] { @@\n"},
      {"[if gold == 7]\nはい\n[else]\nいいえ\n[end]\n。", "はい。\n"},
      {"[if gold == 8]\nはい\n[else]\nいいえ\n[end]\n。", "いいえ。\n"},
      {"[if gold]\n[if gold > 9]\nはい\n[end]\nまた\n[end]\n。", "また。\n"},
      {"[script gold += 1\nlocal list[2]\nlist[1] = gold * 2\ngold = list[1]]\n[PrintNumber gold]", "16\n"},
      {"[Call \"part\"]二\n\n[Return]\n*part\n一[Return]", "一二\n"},
      {"[Jump \"there\"]\nいいえ\n*there\nはい", "はい\n"},
      {"[Call _, \"OTHER\"]戻った\n\n[Call \"end\", \"OTHER\"]もう一度", "別の場面戻った\n終わりもう一度\n"},
      {"[LoadScript \"OTHER\"]あ[Jump \"other\", \"OTHER\"]", "あ別\n"},
      {"[Jump _, \"NONE\"]いいえ", ""},
      {"[BranchIf 999999]いいえ", ""},
      {"[PrintNumber twice(gold) + 1]", "15\n"},
      {"[PrintText hero]", "太郎\n"},
  };
  for (const Case& each : cases) {
    SceneReader game;
    game.variables += "save hero = text[20] \"太郎\"\n";
    // It yields before it returns, so the expression has to survive a pause in its middle:
    // twice(7) + 1 gives 15.
    game.add("FUNC_LIB", "function twice(n) { yield\n return n * 2 }");
    // Three parts, entered from the top, at end and at other. The first two go back to the caller
    // by their own Return; the last simply runs out.
    game.scene("A", each.source).scene("OTHER", "別の場面[Return]\n*end\n終わり[Return]\n*other\n別");
    game.every([&] { game.click(); });
    game.read("A");
    EXPECT_EQ(game.pages(), each.pages) << each.source << "\n" << game.log;
  }
}

// What a game calculates may name something that is not there; the script then learns that the scene has failed.
TEST(SceneInterpreter, TellsWhenItCannotGoOn) {
  const std::pair<const char*, int32_t> cases[] = {{"[Jump _, \"NONE\"]", kSceneFailed},
                                                   {"[Call \"none\", \"OTHER\"]", kSceneFailed},
                                                   {"[Call _, \"OTHER\"]", kSceneFailed},
                                                   {"[Jump name]", kSceneFailed},
                                                   {"[Return]はい", kSceneOk}};
  // OTHER returns to a label that A lacks, so even a Call that finds its scene can fail. A bare
  // Return with no caller to go back to is a normal end.
  for (const auto& [source, result] : cases) {
    SceneReader game;
    game.variables += "save name = text[20] \"none\"\n";
    game.scene("A", source).scene("OTHER", "[Return \"none\"]");
    EXPECT_EQ(game.read("A"), result) << source << game.log;
    // The log names the missing thing exactly when the run fails. Lower case lets NONE and none
    // count alike.
    EXPECT_EQ(toLower(game.log).find("none") != std::string::npos, result != kSceneOk) << source << game.log;
  }
}

// Whatever stands between: the next page's pictures are decoded while this one is read, those behind it are not.
TEST(SceneInterpreter, DecodesTheNextPagesPicturesAhead) {
  // The length is given because the bytes contain zeros; made from the literal alone, the string
  // would end at the first of them.
  const std::string picture("YMG\x18\x01\0\x01\0\0\x10\x20\x30\xFF", 13);  // a single pixel
  for (const char* between : {"", "表[PrintNumber gold]", "[PrintNumber gold * 2 + 1]", "[script gold += 1]",
                              "\\[ \\[s", "[if gold == 8]\nいいえ\n[else]\nはい\n[end]\n", "[SetBgImage _, 1]"}) {
    SceneReader game;
    game.images.SetImageCacheLimit(10);
    for (const char* name : {"A.YMG", "B.YMG", "C.YMG"}) game.make(name, picture);
    game.scene("A", std::string("一\n\n") + between + "[SetBgImage \"A.YMG\", 1][SetBgImage \"B.YMG\", 1]二\n\n" +
                        "[SetBgImage \"C.YMG\", 1]三");
    size_t decoded = 0;
    // Counted at 900, before the click at 1000 turns the page. A and B belong to page two and make
    // 2; a third would mean that page three was decoded too soon.
    game.at(900, [&] { decoded = game.images.CollectCache().count(); });
    game.at(1000, [&] { game.click(); });
    game.read("A");
    EXPECT_EQ(decoded, 2u) << between << "\n" << game.log;
  }
}

// Scripts that scenes and their screens run come and go; the script that runs the scene stays where it is.
TEST(SceneInterpreter, RunsScriptsBesideTheMainOne) {
  struct Case {
    const char* source;
    int32_t result, gold;  // of the run; afterwards
  };
  // First row: 7 * 100 = 700, SUB2 adds 10, and the calling script goes on with its own 1, which
  // makes 711. In the last row CONFIG1 hands over to CONFIG3, and 7 + 2 = 9.
  const Case cases[] = {
      {"[script call \"SUB\"\ngold += 1]", 0, 711},
      {"[script jump \"SUB\"]", -4, 7},  // would leave the scene without its text
      {"[script call \"NONE\"]", -4, 7},
      {"[script end]", -1, 7},
      {"[script gold = 1 / (gold - 7)]", -4, 7},
      {"画面", 0, 9},  // whose settings are opened
  };
  for (const Case& each : cases) {
    SceneReader game;
    game.keys.Bind(kActionSettings, 0, 46);
    game.add("SUB", "yield\ngold = gold * 100\ncall \"SUB2\"").add("SUB2", "gold += 10");
    game.add("CONFIG1", "yield\njump \"CONFIG3\"").add("CONFIG3", "gold += 2");
    game.scene("A", each.source);
    game.at(320, [&] { game.tap(46); });
    game.at(1600, [&] { game.click(); });
    // The result of the run is put aside first, because retNvsExp is then overwritten with gold
    // for play() to give back.
    game.add("MAIN", game.variables +
                         "save result\nNvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"A\")\nresult = retNvsExp\n"
                         "retNvsExp = gold");
    EXPECT_EQ(game.play(), each.gold) << each.source << game.log;
    const auto& variables = game.game->scripts.variables.entries();
    // The variable result is found by its position, as the third entry, so one more declared
    // before it would shift the index.
    EXPECT_EQ(static_cast<int32_t>(game.world->memory.word(variables[2].pointer)), each.result) << each.source;
  }
}

TEST(SceneInterpreter, TellsWhichLineOfAScriptItRunsIsWrong) {
  SceneReader game;
  game.add("SUB", "gold = 8\nLoadSoundChannel(99, \"A.OGG\")");
  game.scene("A", "[script LoadSoundChannel(98, \"A.OGG\")]\n[script call \"SUB\"]\n「[PrintText \"画面\"]だ」");
  game.at(1600, [&] { game.click(); });
  game.read("A");
  // Channels 98 and 99 tell the two messages apart. Code inside a scene is located by the scene
  // and a piece of its text, a separate script by name and line: the bad call is the second line
  // of SUB.
  EXPECT_NE(game.log.find("channel 98 for A.OGG (in A, [script] at \"だ」\")"), std::string::npos) << game.log;
  EXPECT_NE(game.log.find("channel 99 for A.OGG (in SUB:2, LoadSoundChannel)"), std::string::npos) << game.log;
}

TEST(SceneInterpreter, ASceneEndsAtItsZeroByte) {
  SceneReader game;
  game.read("NONE");
  gamekit::ScriptProject project;
  std::string file(asText(gamekit::makeScene(project, "A", "あ\n\n\\[い").data));
  // The escaped bracket is stored as two, and the zero replaces the second, so the text breaks off
  // within the escape. The pair must be found: npos + 1 is 0 and would hit the first byte.
  file[file.find("[[") + 1] = '\0';
  game.make("SCRIPT/A.TOB", file);
  game.every([&] { game.click(); });
  NvsScene scene(*game.game);
  ASSERT_EQ(scene.Open(nullptr), 0);
  scene.files.SetFolder("SCRIPT");
  ASSERT_EQ(scene.files.Start("A"), 0);
  EXPECT_EQ(scene.Run(false), 0);
  EXPECT_EQ(scene.backlog.size(), 1);
}

// Whatever a file holds, the scene ends or lets frames pass, and the program goes on.
TEST(SceneInterpreter, SurvivesDamagedScenes) {
  SceneReader game;
  game.read("NONE");  // the commands stay where they are
  gamekit::ScriptProject project;
  project.add("MAIN", "main", game.variables);
  const std::string source =
      "[SetBgColor 255, 1][Cross 50][WaitTransition 1]【山田|YMD】{漢字|かんじ}[SetFont 30, 255, 0, \"user\"]。\n"
      "[if gold > 3]\n[PrintNumber gold * 2]\n[end]\n\n? 一 -> a\n? 二\n*a\n[script gold += 1]"
      "[Call \"b\"][SetSprite 0, \"X\", 0][PlaySound \"X\", 0, 0, 0][Wait 30]\n\n[Return]\n*b\n[LoadScript \"A\"]"
      "[BgBlurA 1, 2, \"1\", \"2\", \"3\", \"4\", 5][Weather 0, 1, 2][Return]";
  const Bytes good = gamekit::makeScene(project, "A", source).data;
  // A fixed seed repeats the same damage and the same input, so a failing round can be found
  // again.
  std::mt19937 random(7);
  game.every([&] { random() % 3 ? game.click() : game.tap(SceneReader::kDecideKey); });
  for (int round = 0; round < 80; ++round) {
    Bytes bad = good;
    // Starts at 0 to 3 and counts down through 0, so one to four bytes are hit.
    for (int i = random() % 4; i >= 0; --i)
      bad[random() % bad.size()] = static_cast<uint8_t>(random() % 3 ? random() : 0);
    game.make("SCRIPT/A.TOB", std::string(asText(bad)));
    NvsScene scene(*game.game);
    ASSERT_EQ(scene.Open(nullptr), 0);
    scene.files.SetFolder("SCRIPT");
    // A damaged scene may wait without end. The limit closes the round and has to be set anew, as
    // the round before may have used it up.
    game.framesLeft = 60;
    // A file that is refused is as good as one that runs, and the result of Run is left unchecked:
    // what counts is that it comes back.
    if (scene.files.Start("A") == 0) scene.Run(false);
  }
}

}  // namespace
}  // namespace vn
