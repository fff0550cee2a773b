/*
 * Runs short scripts in a game and checks what they leave behind, for commands on texts, numbers
 * and memory. A script assigns its answer to retNvsExp; run gives it back as a number, and text()
 * reads the last one as a text. Lengths and offsets of texts count bytes of Shift-JIS, where 表
 * takes two and has the backslash's code for its second, so many cases lie where a character could
 * be halved or misread. Cases about the room of variables run in each of kNativeModes.
 */
#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(TextCommands, WriteTexts) {
  GameFixture game;
  // The two copies of 3 bytes and 1 put together a 示 that was cut after its first byte, so a part
  // may end in half a character. The search for 0x5C must pass over the second bytes of ソ and 表,
  // and the outer AppendText reads the very text that it writes: ab becomes abab.
  const std::pair<const char*, const char*> cases[] = {
      {"CopyText(out, \"山田\")", "山田"},
      {"CopyTextPart(out, 1, \"ABCDE\", 3)", "BCD"},
      {"CopyTextPart(out, 1, \"ABCDE\", 10)", "BCDE"},
      {"CopyTextPart(out, 0, \"ABCDE\", -1)", ""},
      {"CopyTextPart(out, 0, \"表示\", 3)\nCopyTextPart(out + 3, 3, \"表示\", 1)", "表示"},
      {"CopyTextUntil(out, 0, \"AB,CD\", 0x2C)", "AB"},
      {"CopyTextUntil(out, 1, \"AB,CD\", 0)", "B,CD"},
      {"CopyTextUntil(out, 0, \"ソ表\\\\x\", 0x5C)", "ソ表"},
      {"CopyText(out, \"a\")\nAppendText(AppendText(out, \"b\"), out)", "abab"},
      {"CopyText(out, \"ソabcＡz\")\nToUpper(out)", "ソABCＡZ"},
      {"CopyText(out, \"ソABCＡ\")\nToLower(out)", "ソabcａ"},
      {"FormatText(out, \"%03d|%-4s|%X|%%|%c\", 7, \"表\", 255, 65)", "007|表  |FF|%|A"},
  };
  for (const auto& [source, text] : cases) {
    // The room begins as "old", so a command that forgot to write the closing zero, say for a
    // length of -1, would show it.
    game.run("shared room = text[200] \"old\"\nlocal out = room\n" + std::string(source) + "\nretNvsExp = out");
    EXPECT_EQ(game.text(), text) << source;
  }
}

// Behind a text lie the next variables.
TEST(TextCommands, EndWithTheirVariable) {
  // text[6] holds 5 bytes and the closing zero. 日本語 needs 6, so its last character is dropped
  // whole; abあ takes 4 and leaves one byte for the c of cd.
  const std::pair<const char*, const char*> cases[] = {
      {"CopyText(a, \"日本語\")", "日本"},
      {"CopyText(a, \"ab\")\nAppendText(a, \"あい\")\nAppendText(a, \"cd\")", "abあc"},
      {"FormatText(a, \"%d\", 1234567)", "12345"},
      {"CopyTextPart(a, 1, \"123456789\", 7)", "23456"},
      {"a[0] = 0\nFindFile(a, \"long_name.txt\")", ""},  // half a path would name something else
      {"CopyText(array, \"1234567890\")\nCopyText(a, array)", "12345"},
  };
  for (const bool native : kNativeModes) {
    GameFixture game;
    game.native = native;
    for (const auto& [call, text] : cases) {
      const std::string head = "save a = text[6]\nsave next = text[8] \"next\"\nsave array[2]\nsave last = 7\n";
      game.run(head + call + "\nretNvsExp = a");
      EXPECT_EQ(game.text(), text) << call;
      game.run(head + call + "\nretNvsExp = next");
      EXPECT_EQ(game.text(), "next") << call;
      EXPECT_EQ(game.run(head + call + "\nretNvsExp = last"), 7) << call;
    }
    EXPECT_NE(game.log.find("too long for its variable, which has room for 5 here: 日本語 (in MAIN:5, CopyText)"),
              std::string::npos)
        << game.log;
  }
  // So it is with a script's own array, and with a function's, behind which lies where it returns to.
  for (const bool native : kNativeModes) {
    GameFixture game;
    game.native = native;
    // Two numbers make 8 bytes, which is 7 characters and the zero.
    game.run("local a[2]\nlocal next = 5\nCopyText(a, \"1234567890\")\nif next == 5 { retNvsExp = a }");
    EXPECT_EQ(game.text(), "1234567");
    // Each call returns 1 + 5 + x + 7, so 113 + 1013 = 1126. A copy that ran on would change next
    // or the way back.
    EXPECT_EQ(game.run("function f(x) {\nlocal before = 1\nlocal a[2]\nlocal next = 5\nCopyText(a, \"1234567890\")\n"
                       "return before + next + x + TextLength(a)\n}\nretNvsExp = f(100) + f(1000)"),
              1126);
  }
  GameFixture game;
  game.run("local p = AllocateMemory(20)\nsave a = text[4]\nCopyText(p, \"1234567890\")\nretNvsExp = p");
  EXPECT_EQ(game.text(), "1234567890") << "room that the game knows nothing of";
}

TEST(TextCommands, AnswerNumbers) {
  GameFixture game;
  // Letters are compared without their case first; case decides between texts that are otherwise
  // equal, small before capital. The results of MatchTextPart are the count asked for less the
  // characters that matched: 2 - 2, 3 - 2 and 9 - 2.
  const std::pair<const char*, int32_t> cases[] = {
      {"TextLength(\"表a\")", 3},
      {"TextLength(0)", 0},
      {"CompareText(\"abc\", \"ABD\")", -1},
      {"CompareText(\"abc\", \"ABC\")", -1},
      {"CompareText(\"b\", \"ABC\")", 1},
      {"CompareText(\"表\", \"表\")", 0},
      {"CompareTextNoCase(\"abc\", \"ABC\")", 0},
      {"CompareTextNoCase(\"abc\", \"ab\")", 1},
      {"MatchTextPart(\"ABCD\", \"XBCE\", 1, 1, 2)", 0},
      {"MatchTextPart(\"ABCD\", \"XBCE\", 1, 1, 3)", 1},
      {"MatchTextPart(\"AB\", \"AB\", 0, 0, 9)", 7},
      {"TextToInteger(\" -42x\")", -42},
      {"TextToInteger(\"+7\")", 7},
      {"TextToInteger(0)", 0},
      {"TextToFloat(\"-2.5e1 \") == -25.0", 1},
      {"TextToFloat(\"x\")", 0},
  };
  for (const auto& [call, result] : cases) EXPECT_EQ(game.run("retNvsExp = " + std::string(call)), result) << call;
}

TEST(TextCommands, FillTheClipboard) {
  GameFixture game;
  // Five bytes end in the middle of す, which is left out.
  EXPECT_EQ(game.run("retNvsExp = CopyToClipboard(\"表示する\", 5)"), 0);
  EXPECT_EQ(game.platform->system().clipboardText(), sjis("表示"));
  EXPECT_EQ(game.run("retNvsExp = CopyToClipboard(\"表示する\", 100000)"), 0);
  EXPECT_EQ(game.platform->system().clipboardText(), sjis("表示する"));
  EXPECT_EQ(game.run("retNvsExp = CopyToClipboard(0, 0)"), 1);
}

TEST(ValueCommands, AnswerNumbers) {
  GameFixture game;
  // A full turn is 512, and 65536 stands for 1.0. Floats come back as their bits, hence 0x7F800000
  // for infinity. Of equal numbers the first one's index counts.
  const std::pair<const char*, int32_t> cases[] = {
      {"Sine(128)", 65536},
      {"Cosine(256)", -65536},
      {"Cosine(-512)", 65536},
      {"Random(0)", 0},
      {"Random(1)", 0},
      {"TwisterRandom(1)", 0},
      {"AddFloat(1.5, 2.25) == 3.75", 1},
      {"AddFloat(1.5, 2) == 3.5", 1},
      {"SubtractFloat(1.5, 2.25) == -0.75", 1},
      {"MultiplyFloat(1.5, -2.0) == -3.0", 1},
      {"DivideFloat(1.0, 4.0) == 0.25", 1},
      {"DivideFloat(1.0, 0.0)", 0x7F800000},
      {"IndexOfMaximum(3, 5, 9, 9)", 1},
      {"IndexOfMinimum(4, 5, -1, 9, -1)", 1},
      {"IndexOfMaximum(1, 7)", 0},
      {"AllocateMemory(0)", 0},
      {"FreeMemory(&retNvsExp)", 0},
      {"FillWords(0, 1, 1)", 0},
      {"CopyBytes(0, &retNvsExp, 1)", 0},
  };
  for (const auto& [call, result] : cases) EXPECT_EQ(game.run("retNvsExp = " + std::string(call)), result) << call;
}

TEST(ValueCommands, ComputePoints) {
  GameFixture game;
  const std::string head = "local x\nlocal y\n", tail = "\nretNvsExp = x * 1000 + y";
  EXPECT_EQ(game.run(head + "PolarToPoint(0, 10, 100, 100, &x, &y)" + tail), 110100);
  // A quarter turn goes up, and y grows downwards: 100 - 10 = 90.
  EXPECT_EQ(game.run(head + "PolarToPoint(128, 10, 100, 100, &x, &y)" + tail), 100090);
  EXPECT_EQ(game.run(head + "PolarToPoint(64, 0x7FFFFFFF, 0, 0, &x, 0)" + tail) % 1000, 0) << "wraps";
}

TEST(ValueCommands, RepeatRandomSequences) {
  GameFixture game;
  for (const std::string name : {"Random", "Twister"}) {
    const std::string seed = "Seed" + name + "(5)\n", next = (name == "Twister" ? "TwisterRandom" : "Random");
    // After the same seed the next number must be the same, whatever was drawn before, so the
    // difference of two such numbers is 0.
    EXPECT_EQ(game.run("local a = 0\nlocal i = 0\n" + seed + "while i < 100 { a = a * 3 + " + next +
                       "(1000)\ni += 1 }\n" + seed + "while i > 0 { a = a * 3 + " + next + "(1000)\ni -= 1 }\n" + seed +
                       "local b = " + next + "(100000)\n" + seed + "retNvsExp = b - " + next + "(100000)"),
              0);
  }
}

TEST(ValueCommands, GiveMemory) {
  GameFixture game;
  // The words become 1, 5, 5, as FillBytes changes only the lowest byte of the first, which gives
  // 551. FreeMemory(p) adds 2 and the second release of the same block, through q, adds nothing:
  // 5512.
  EXPECT_EQ(game.run("local p = AllocateZeroedMemory(12)\nlocal q = p\nFillWords(p, 5, 3)\nFillBytes(p, 1, 1)\n"
                     "retNvsExp = p[0] + p[1] * 10 + p[2] * 100\nretNvsExp = retNvsExp * 10 + FreeMemory(p) * 2 + "
                     "FreeMemory(q)"),
            5512);
  // Overlapping copies repeat a pattern.
  game.run("shared s = text[20] \"ab\"\nCopyBytes(s + 2, s, 8)\nretNvsExp = s");
  EXPECT_EQ(game.text(), "ababababab");
  for (const char* wild : {"FillWords(p, 1, 0xFFFFFFFF)", "FillBytes(p, 1, 0x40000000)", "CopyBytes(p, 8, 1)",
                           "IndexOfMaximum(0x7FFFFFFF, 1)", "FreeMemory(p)\nlocal nowhere = 4\nTextLength(nowhere)"}) {
    // Each of these must end the script with kBadScript and leave the game fit for the next one.
    game.add("MAIN", "local p = AllocateMemory(8)\n" + std::string(wild));
    game.restart();
    EXPECT_EQ(game.play(), ScriptEngine::kBadScript) << wild;
  }
}

}  // namespace
}  // namespace vn
