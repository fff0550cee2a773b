// What the compiler of script sources makes, run on the machine.
#include "gamekit/script_code.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(ScriptLanguage, RunsStatements) {
  GameFixture game;
  // The library's functions can be called from MAIN without an include. calls belongs to the
  // library script and keeps its value between calls: counted(1) makes 5 into 6, and counted(10)
  // then makes it 16.
  game.add("FUNC_LIB",
           "local calls = 5\n"
           "function fib(n) {\n if n < 2 { return n }\n return fib(n - 1) + fib(n - 2)\n}\n"
           "function counted(by) { calls += by\n return calls }\n");
  struct Case {
    const char* source;
    int32_t result;
  };
  // Operators of one rank go from left to right: 20 / 3 % 4 is 6 % 4 = 2. For -7 and 3, mod gives
  // 2, % gives -1 and / gives -2, hence 200 - 10 - 2 = 188. The result of "and" is 1 or 0, not the
  // last operand. Locals without a value are 0 at every call: f(1) leaves 5 in b[8], and f(2) must
  // still find 0 there, so that 200 + 10 + 5 is 215.
  const Case cases[] = {
      {"retNvsExp = 2 + 3 * 4 - 20 / 3 % 4", 12},
      {"local a = -7\nretNvsExp = (a mod 3) * 100 + (a % 3) * 10 + (a / 3)", 188},
      {"local a = 5\nretNvsExp = (a & 4 | 2 ^ 3) + (a << 2) + (a >> 1) + ~a + -a", 16},
      {"local a = 3\nretNvsExp = (a > 2 and a < 9) * 100 + (a == 1 or a != 3) * 10 + not a", 100},
      {"local a = 3\na = a == 3 and a\nretNvsExp = a", 1},
      {"local n = 0\nlocal i = 0\nwhile i < 10 {\n i += 1\n if i == 3 { continue }\n if i > 6 { break }\n n = n * 10 + "
       "i\n}\n"
       "retNvsExp = n",
       12456},
      {"local i = 3\nif i == 1 {\n retNvsExp = 1\n} else if i == 2 {\n retNvsExp = 2\n} else {\n retNvsExp = 3\n}", 3},
      {"local i = 0\nagain: i += 1\nif i < 5 { goto again }\nretNvsExp = i", 5},
      {"retNvsExp = fib(15) + counted(1) + counted(10)", 610 + 6 + 16},
      {"function max(a, b) {\n if a > b { return a }\n return b\n}\nretNvsExp = max(3, max(9, 4)) * 10 + max(1, 2)",
       92},
      {"function sum(n) {\n local list[3]\n local i\n while i < 3 {\n  list[i] = n + i\n  i += 1\n }\n"
       " return list[0] + list[1] + list[2]\n}\nretNvsExp = sum(10)",
       33},
      {"function f(n) {\n if n == 0 { return 0 }\n return IndexOfMaximum(3, n, n * 10 + f(n - 1), 5) + n * "
       "2\n}\nretNvsExp = f(4)",
       9},
      {"function set(at) { at[0] = 8 }\nlocal a\nset(&a)\nretNvsExp = a", 8},
      {"const LOW = 2 // a comment\nconst HIGH = LOW * 10\nretNvsExp = HIGH +\n  LOW", 22},
      {"save list[4] = 1, 2, 3\nlist[3] = list[2] * 10\nlocal i = 1\nretNvsExp = list[i + 2] + list[i]", 32},
      {"local a[4] = 1, 2 + 3\nfunction f(n) {\n local b[9] = n\n n = b[0] * 100 + b[1] + b[8]\n b[8] = 5\n return "
       "n\n}\n"
       "f(1)\nretNvsExp = f(2) + a[0] * 10 + a[1] + a[3]",
       215},
      {"save names[2] = \"ab\", \"cde\"\nretNvsExp = TextLength(names[1]) * 10 + TextLength(names[0])", 32},
      {"retNvsExp = 0xFFFFFFFF", -1},
      {"retNvsExp = 7 / -2 * 10 + 7 mod -1", -30},
  };
  for (const Case& each : cases) EXPECT_EQ(game.run(each.source), each.result) << each.source;
}

TEST(ScriptLanguage, CompilesForScenes) {
  GameFixture game;
  game.run("save gold = 7");
  gamekit::ScriptProject project;
  project.add("MAIN", "main", "save other\nsave gold = 7");
  // Indexes count from 0 in the order of declaration, and an unknown name gives -1.
  EXPECT_EQ(project.variableIndex("gold"), 1);
  EXPECT_EQ(project.variableIndex("none"), -1);
  // The machine must hold the same variables in the same order as the project, or the index
  // compiled into the scene's code would lead to other.
  game.run("save other\nsave gold = 7");

  // Code blocks of scenes lie in the scene's text, at any address.
  ScriptEngine& engine = game.game->scripts;
  const auto run = [&](const gamekit::ScriptCode& code) {
    // Each table of links is written as a count in one byte, followed by pairs of position and
    // value, four bytes each. Counts::kBytes tells LinkTables to expect that form, which leaves
    // room for at most 255 links in a table.
    ByteWriter links;
    for (const auto& table : code.links) {
      links.u8(static_cast<uint8_t>(table.size()));
      for (const auto& [at, value] : table) {
        links.u32(at);
        links.u32(value);
      }
    }
    const auto size = static_cast<uint32_t>(code.code.size());
    // The code starts one byte into the block, so it does not lie on a word boundary. It is copied
    // first and linked afterwards, because LinkTables works on the bytes at their final address.
    ScriptBlock block(engine.memory, size + 1);
    std::copy(code.code.begin(), code.code.end(), engine.memory.at(block.address() + 1, size));
    ByteReader reader(links.data());
    EXPECT_TRUE(engine.LinkTables(reader, block.address() + 1, size, ScriptVm::Counts::kBytes));
    ScriptContext context(engine, 100);
    EXPECT_EQ(context.CallFunction(block.address() + 1), StepResult::kEnded);
    // An expression leaves its value in retNvsExp. For statements that do not set it, the returned
    // number means nothing.
    return game.result();
  };
  EXPECT_EQ(run(project.compileExpression("scene", 3, "gold * 2 + TextLength(\"abc\")")), 17);
  // gold becomes 8 and then twice that, which the next expression reads as 16: variables outlive
  // the code blocks that change them.
  run(project.compileStatements("scene", 4, "gold += 1\nlocal twice = gold * 2\ngold = twice"));
  EXPECT_EQ(run(project.compileExpression("scene", 5, "gold")), 16);
}

TEST(ScriptLanguage, NamesTheLineOfAMistake) {
  const std::pair<const char*, const char*> cases[] = {
      {"local a\na = b", "t:2: there is no variable or constant 'b'"},
      {"b = 1", "t:1: there is no variable 'b'; 'local b = 0' makes one"},
      {"\n\nfoo(1)", "t:3: there is no command or function 'foo'"},
      {"function f(a) { }\nf()", "t:2: 'f' takes 1 arguments"},
      {"if 1 {\n yield", "t:1: this '{' has no '}'"},
      {"local a = (1 + ", "a value is expected before"},
      {"local a = 1 2", "the end of the line is expected before '2'"},
      {"local a = \"x", "t:1: a text has no end"},
      {"local a = 12ab", "'12ab' is no number"},
      {"local a = 5000000000", "5000000000 is too large"},
      {"save a\nsave a", "t:2: 'a' is there already: t:1"},
      {"const A = B + 1\nconst B = -A", "t:2: 'B' would stand for itself"},
      {"const A = 1\nconst A = 2", "t:2: 'A' is there already: t:1"},
      {"save a[2]\na[Random(2)] += 1", "t:2: what stands in these brackets would run twice"},
      {"flags 1, 65536", "at most 65535 flags"},
      {"local a\nlocal a", "'a' is there already"},
      {"goto away", "there is no label 'away' here"},
      {"break", "there is no loop around this"},
      {"\nCopyText(\"😀\", 0)", "t:2: games cannot show the character '😀' (U+1F600) in column 11"},
      {"save a = text[4]\na = 1", "copy texts with CopyText(a, ...)"},
      {"local a = text[40]", "room for a text is an array here: 'local a[10]'"},
      {"local a[2] = 1, 2, 3", "there are more values than words"},
      {"local a[10] = \"x\"", "a text gets into its room with CopyText(a, \"...\")"},
      {"local a = text[40] \"x\"", "room for a text is an array here: 'local a[10]'"},
      {"save a = text[4] \"four\"", "the text has more than 3 bytes"},
      {"retNvsExp = 1 / 0", "this divides by 0"},
      {"function TextLength(a) { }", "'TextLength' is a command"},
      {"function f() { jump \"X\" }", "a function cannot jump"},
      {"1 + 2", "this does nothing"},
      {"if 1 {\n}\nelse { }", "t:3: 'else' stands in one line with the '}' before it"},
      {"var x = 1", "'local x = 1' makes a variable"},
      {"Random 6", "no statement begins with 'Random'; a command has its words in brackets"},
      {"const A = 1\nA = 2", "t:2: 'A' is a constant"},
      {"const A = Random(6)\nlocal a = A", "t:2: 'A' is a constant, and its value is only known in the game"},
      {"save a = text[4]\nif a == \"x\" { }", "t:2: '==' compares numbers; CompareText"},
      {"local a = \"x\" + 5", "'+' adds numbers; AppendText"},
      {"local a[10]\nFormatText(a, \"%5d%% of %s\", 1)", "t:2: this format takes 2 values behind it"},
      {"save gold = 5\nlocal a[9]\nFormatText(a, \"%s%%\", gold)",
       "t:3: 'gold' is a number, which %d shows, and not %s"},
      {"save hero = text[9]\nlocal a[9]\nFormatText(a, \"%s %02d\", a, hero)", "'hero' is a text, which %s shows"},
      {"CreateGlyphFont(MS Gothic, 5)", "',' is expected before 'Gothic'; a text stands in quotes"},
      {"local a = GetTime", "'GetTime' is a command, which has brackets: GetTime()"},
      {"SetFrameRate(６０)", "'６０' has wide digits: write narrow ones"},
      {"MoveSpriteAlongText(0, 500, \"(1, 2, 255) (3, 4)\")", "each of the points has three numbers"},
      {"Wait(500)", "scripts wait with 'while GetTime() < until"},
      {"local a = 2\na *= 1.5", "t:2: '*' works on whole numbers, and 1.5 has a fraction"},
      {"const HALF = 0.5\nlocal a = 2 * HALF", "t:2: '*' works on whole numbers, and HALF has a fraction"},
      {"if 0.5 > 1 { }", "t:1: '>' works on whole numbers, and 0.5 has a fraction"},
      {"local a = 0.5\nif AddFloat(a, 1) < GetTime() { }", "t:2: '<' works on whole numbers, and AddFloat has a"},
      {"StartLayerEffect(0, \"bg_zoom\", 1, 2, 3, 4, 5, 6)", "what it begins is bg_zoom(x, y,"},
      {"jump TITLE", "there is no variable or constant 'TITLE'; a text stands in quotes"},
      {"wihle 1 { }", "no statement begins with 'wihle'; is 'while' meant?"},
      {"local gold\nif gold = 5 { }", "t:2: '=' gives a variable a value; '==' compares"},
      {"save gold\ngold = Gold", "t:2: there is no variable or constant 'Gold'; is 'gold' meant?"},
      {"save gold = 100\nSetMessageText(message(\"{gold}\"))", "'gold' is a number: FormatText"},
      {"if 1 { save b = 2 }", "'save' stands outside of functions and blocks"},
      {"local a = @", "'@' means nothing here"},
      {"yield\nfunction f() {\n if 1 {\n yield\n}\nfunction g() { }", "t:2: this '{' has no '}'"},
      {"if 1 {\n function f() { }\n}", "t:1: this '{' has no '}' before the function in line 2: those stand in no"},
      {"yield\n}", "t:2: this '}' has no '{'"},
      {"SetTextColor(0, 2,\n 3, (4 + 5)\nyield", "t:1: this '(' has no ')'"},
      {"local a = Txtlength(\"x\")", "there is no command or function 'Txtlength'; is 'TextLength' meant?"},
      {"DrawText(0, 2, \"x\", 3)", "'y' takes no text in quotes: the command is DrawText("},
      {"const DONE = 10\nSetControlId(DONE, 0)", "t:2: 'control' takes what a command has made, and no 10: "},
      {"CopyText(0, 5)", "'text' takes a text in quotes"},
      {"StartLayerEffect(0, \"bg_zoom\", 640, 360, 1.5, \"slow\", 500)", "'acceleration' takes a number"},
      {"StartCanvasTransition(0, \"scroll\", 1, 1, 0.5, 0, 0, 0)", "'time' takes a whole number"},
      {"GetPointerPosition(\"x\", \"y\")", "'x' takes the address of a variable, &name"},
      {"local x\nGetPointerPosition(x, &x)", "'x' takes the address of a variable: &x, or &x[0] when"},
      {"save a = text[9]\nStoreVariable(a)", "'variable' takes the address of a variable: &a: "},
      {"save a = text[9]\nFindFile(&a, \"x\")", "'path' takes a text without &: a"},
      {"save a = 5\nCopyText(a, \"x\")", "'to' takes a variable with room for a text, and 'a' is a number"},
      {"local a\nCopyText(&a, \"x\")", "'to' takes a variable with room for a text, and 'a' is a number"},
      {"save a = text[9]\nSetFrameRate(a)", "'framesPerSecond' takes a number, and 'a' is a text"},
      {"local a\nSetFrameRate(&a)", "'framesPerSecond' takes a number, without &"},
      {"SetMessageText(\"はい\")", "'message' takes what message(\"...\") makes"},
      {"local a = \"x\"\nCopyText(a, \"long\")", "a variable with room for a text, and 'a' only names one"},
      {"BgZoom(1)", "'BgZoom' is a command of scenes"},
      {"save a[3]\na[3] = 1", "t:2: 'a' ends with a[2]"},
      {"function f() {\n local a[3]\n return a[5]\n}", "t:3: 'a' ends with a[2]"},
      {"save a\nif a == 5 && a == 1 { }", "t:2: '&&' means nothing here: write 'and'"},
      {"local i\ni++", "t:2: '++' means nothing here: write += 1"},
      {"local a = 'x'", "texts stand in double quotes"},
      {"if 1 {\n} elseif 2 { }", "t:2: 'elseif' means nothing here: write 'else if'"},
      {"yield()", "'yield' is no command, and has no brackets"},
      {"local a = false", "there is no 'false': write 0"},
      {"SetChoiceList(choices(\"右\" \"左\"))", "',' is expected before '左'"},
      {"CopyText(1、2)", "'、' is a wide sign: write ','"},
  };
  for (const auto& [source, message] : cases) {
    // Each case gets a new project, so that names from a source that failed cannot clash with the
    // next one.
    gamekit::ScriptProject project;
    try {
      // Both calls stand inside the try, as a mistake may be found while a source is added or only
      // when everything is put together.
      project.add("MAIN", "t", source);
      project.build();
      ADD_FAILURE() << "no mistake found in: " << source;
    } catch (const gamekit::ScriptSourceError& error) {
      EXPECT_NE(std::string(error.what()).find(message), std::string::npos)
          << error.what() << "\ninstead of " << message;
    }
  }
}

// Whatever may hold a whole number meanwhile, and fractions that are compared with each other.
TEST(ScriptLanguage, TakesFractionsWhereTheyWork) {
  GameFixture game;
  // The compiler must not conclude from a fractional first value that a variable holds a fraction
  // for good: a command, an assignment or a call may have put a whole number there since. 0.0 has
  // no bits set, so adding 1 to it gives a plain 1. The loop up to 2.5 runs with a at 0.5, 1, 1.5
  // and 2, which makes n 4. In the last case b has taken the 3 before a becomes 0.5, so the result
  // is 30 + 1.
  const std::pair<const char*, int32_t> cases[] = {
      {"local a = 0.0\na = a + 1\nretNvsExp = a", 1},
      {"local a = 0.5\nlocal b\nGetPointerPosition(&a, &b)\na = 6\nretNvsExp = a + 1", 7},
      {"shared a = 0.5\nfunction set(to) { a = to }\nset(3)\nretNvsExp = a + 1", 4},
      {"function f() {\n local a = 0.5\n return a\n}\nfunction g(a) { return a + 1 }\nf()\nretNvsExp = g(3)", 4},
      {"local a = 0.5\nlocal n = 0\nwhile a < 2.5 {\n a = AddFloat(a, 0.5)\n n += 1\n}\nretNvsExp = n", 4},
      {"local a = -1\na = 0.5\nretNvsExp = a > -1", 1},
      {"function low(a) { return a < 1.5 }\nretNvsExp = low(0.5) * 10 + low(2.5)", 10},
      {"local a = 0\nwhile a < 3 { a += 1 }\nlocal b = a\na = 0.5\nretNvsExp = b * 10 + (a != 0)", 31}};
  for (const auto& [source, result] : cases) EXPECT_EQ(game.run(source), result) << source;
}

TEST(ScriptLanguage, IncludesSharedNames) {
  // Any name but "names" gives a source that includes "names" in turn, so B gets the shared
  // declarations through one more step than A.
  const auto read = [](const std::string& name) {
    return name == "names" ? "const FIVE = 5\nsave gold = FIVE\n" : "include \"names\"\n";
  };
  gamekit::ScriptProject project(read);
  project.add("A", "a", "include \"names\"\ngold = FIVE");
  project.add("B", "b", "include \"more\"\ngold = FIVE");
  EXPECT_EQ(project.build().size(), 3u);
  // Both scripts include the declaration of gold, yet it counts as one variable. The separate
  // declaration in C below is a second one and is refused.
  EXPECT_EQ(project.variableIndex("gold"), 0);
  EXPECT_THROW(project.add("C", "c", "save gold"), gamekit::ScriptSourceError);
  // Every include asks for the same name again. The error has to come from add itself, or reading
  // would go on without end.
  gamekit::ScriptProject circle([](const std::string&) { return "include \"again\""; });
  EXPECT_THROW(circle.add("A", "a", "include \"again\""), gamekit::ScriptSourceError);
}

TEST(ScriptLanguage, MakesMessages) {
  GameFixture game;
  // The message is put between quotes in a script source, so \\n in the calls below reaches the
  // compiler as a backslash and an n. The script copies the plain text into to and returns it,
  // where game.text() can read it.
  const auto plain = [&](const std::string& message) {
    game.run("shared hero = text[40] \"太<郎\"\nconst TOWN = \"港町\"\nshared to = text[200]\nlocal word = TOWN\n" +
             ("SetMessageText(message(\"" + message + "\"))\nGetPlainMessageText(to)\nretNvsExp = to"));
    return game.text();
  };
  // The < in the value of hero is filled in while the game runs and stays an ordinary character;
  // only one written in the message itself would begin a tag. The plain text stops at the $.
  EXPECT_EQ(plain("おはよう、{hero}。$次"), "おはよう、太<郎。");
  EXPECT_EQ(plain("{TOWN}{word}"), "港町港町");
  // A doubled $, &, { or < stands for a single one, and the line break comes out as \r\n.
  EXPECT_EQ(plain("50%[1] $$5 a&&b {{x} << #\\n次"), "50%[1] $5 a&b {x} < #\r\n次");
  // In Shift-JIS the second byte of 表 and of ソ is that of a backslash, which must not be taken for
  // the beginning of an escape. The tags in <> vanish, while #1 stays.
  EXPECT_EQ(plain("#1<8>大<-8>\\n小表ソ"), "#1大\r\n小表ソ");
  // The name in front goes to the name fields and not into the plain text: field 1 gets what is
  // shown, with hero filled in, and field 2 what stands behind the |.
  EXPECT_EQ(plain("【{hero}|YMD】「はい」"), "「はい」");
  EXPECT_EQ(game.game->textDrawer.GetNameField(1), sjis("太<郎"));
  EXPECT_EQ(game.game->textDrawer.GetNameField(2), "YMD");

  // Three choices make 300, equal texts compare as 0, and {{100% shrinks to the five characters of
  // {100%.
  EXPECT_EQ(game.run(R"(
    shared hero = text[40] "太郎"
    SetChoiceList(choices("{hero}へ", "100%", "{{100%"))
    retNvsExp = GetChoiceCount() * 100 + CompareText(GetChoiceText(0), "太郎へ") * 10 + TextLength(GetChoiceText(2))
  )"),
            305);
}

// For each script, and in one place for those of the library.
TEST(ScriptLanguage, RemembersWhatWasRead) {
  GameFixture game;
  game.add("FUNC_LIB", R"(
    function greet() {
      SetMessageText(message("やあ"))
      SkipMessageText(-1, 0)
      return IsMessageRead()
    }
  )");
  // Each pass appends four bits to seen: two messages, one choice and the message in greet. The
  // first pass gives 0000 and the second 1111, which is 15. greet asks only after it has skipped
  // its message and still gets 0 the first time, so the answer tells of earlier showings and not
  // of the present one.
  EXPECT_EQ(game.run(R"(
    local seen = 0
    local i = 0
    while i < 2 {
      SetMessageText(message("一つ"))
      seen = seen * 2 + IsMessageRead()
      SkipMessageText(-1, 0)
      SetMessageText(message("二つ$"))
      seen = seen * 2 + IsMessageRead()
      SkipMessageText(-1, 0)
      SetChoiceList(choices("a", "b"))
      seen = seen * 2 + WasChoiceTaken(1)
      SelectChoice(1)
      seen = seen * 2 + greet()
      i += 1
    }
    retNvsExp = seen
  )"),
            15);
  const std::vector<BlockFlags::Block>& blocks = game.game->scripts.blocks.blocks();
  // The checks below index into the list, so the test has to stop here if its size is wrong.
  ASSERT_EQ(blocks.size(), 2u);
  // MAIN has one flag for each of its two messages and one for each of its two choices. They are
  // counted from the source, not from how often the loop shows them.
  EXPECT_EQ(blocks[0].flagsA.size(), 2u);
  EXPECT_EQ(blocks[0].flagsB.size(), 2u);
  EXPECT_EQ(blocks[1].name, "FUNC_LIB");
}

// What a script has asked belongs to its last message once another one has run.
TEST(ScriptLanguage, ChoicesGoWithTheScriptThatAsked) {
  GameFixture game;
  game.add("OTHER", "yield");
  // The second list of choices is refused with -2 and the two choices of the first stay: -2 * 10 +
  // 2 = -18. The call has to stand between the two lists, since it is running OTHER that closes
  // the question.
  EXPECT_EQ(game.run(R"(
    SetStoreTexts(1)
    SetStoredTextCount(5)
    SetMessageText(message("a"))
    SetChoiceList(choices("x", "y"))
    call "OTHER"
    retNvsExp = SetChoiceList(choices("z")) * 10 + GetChoiceCount()
  )"),
            -18);
}

TEST(ScriptLanguage, RefusesBadMessages) {
  // The name behind the | has 16 bytes, one more than fits. A list of choices needs at least one,
  // and message is reserved, so a script cannot define a function of that name.
  const std::pair<const char*, const char*> cases[] = {
      {"SetMessageText(message(\"a<b\"))", "is no tag; '<<' is a '<'"},
      {"SetMessageText(message(\"a{b\"))", "a text of the game stands in {}"},
      {"SetMessageText(message(\"a{b}\"))", "there is no text 'b'"},
      {"SetMessageText(message(\"【山田\"))", "the name has no end"},
      {"SetMessageText(message(\"【山田|0123456789abcdef】\"))", "more than 15 bytes"},
      {"SetMessageText(message(1))", "'message' takes texts"},
      {"SetChoiceList(choices())", "1 to 255 choices"},
      {"function message() { }", "'message' is a command"},
  };
  for (const auto& [source, expected] : cases) {
    gamekit::ScriptProject project;
    try {
      project.add("MAIN", "t", source);
      // Compiling is enough here: these mistakes must be found before a game runs the message.
      project.build();
      ADD_FAILURE() << "no mistake found in: " << source;
    } catch (const gamekit::ScriptSourceError& error) {
      EXPECT_NE(std::string(error.what()).find(expected), std::string::npos) << error.what();
    }
  }
}

}  // namespace
}  // namespace vn
