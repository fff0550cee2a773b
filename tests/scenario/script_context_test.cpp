/*
 * Runs hand-assembled words on the script machine and checks what each operation leaves in memory,
 * how a run ends and what is logged when it fails. Code lays the words out in a block of script
 * memory and starts a ScriptContext at the first of them. Operands and results lie in that same
 * block, so a test reads its result back by word index. Later tests run one context inside a
 * command of another, and feed the machine random words, where coming back with an answer is all
 * that is asked.
 */
#include "scenario/vm/script_context.h"

#include <random>

#include "scenario/game_fixture.h"
#include "scenario/vm/command_names.h"

namespace vn {
namespace {

// Code as words in script memory. A word `at(n)` is the address of word n, so that code can name its own operands.
struct Code {
  struct Place {
    uint32_t word;
  };
  using Part = std::variant<uint32_t, Place>;

  // The block has to exist before the parts are written, because a Place only becomes an address
  // once the block has one. The context gets a stack of 8, small enough for a short loop of pushes
  // to fill.
  Code(GameFixture& game, const std::vector<Part>& parts)
      : memory(game.world->memory),
        block(memory, static_cast<uint32_t>(parts.size() + 1) * 4),
        context(game.game->scripts, 8) {
    for (uint32_t i = 0; i < parts.size(); ++i) {
      const auto* place = std::get_if<Place>(&parts[i]);
      memory.setWord(address(i), place ? address(place->word) : std::get<uint32_t>(parts[i]));
    }
  }
  Address address(uint32_t word) const { return block.address() + word * 4; }
  int32_t value(uint32_t word) { return static_cast<int32_t>(memory.word(address(word))); }
  StepResult run() { return context.CallFunction(block.address()); }

  ScriptMemory& memory;
  ScriptBlock block;
  ScriptContext context;
};
constexpr Code::Place at(uint32_t word) { return {word}; }

TEST(ScriptContext, Calculates) {
  GameFixture game;
  struct Case {
    uint32_t operation;
    int32_t a, b, result;
  };
  constexpr int32_t kLeast = INT32_MIN;
  // Division cuts towards zero, and 17 gives the remainder that goes with it. 18 adds b when that
  // remainder is negative: -7 and 3 give -1 + 3 = 2, but -7 and -3 give -1 - 3 = -4. The least
  // number divided by -1 wraps round to itself. Shift counts are taken modulo 32, so 33 shifts by
  // 1: -8 becomes -4, and 3 becomes 6.
  const Case cases[] = {{13, 2147483647, 1, kLeast},
                        {14, 3, 5, -2},
                        {15, 65536, 65537, 65536},
                        {16, -7, 3, -2},
                        {16, kLeast, -1, kLeast},
                        {17, -7, 3, -1},
                        {17, kLeast, -1, 0},
                        {17, 7, -3, 1},
                        {18, -7, 3, 2},
                        {18, 7, 3, 1},
                        {18, -7, -3, -4},
                        {19, 12, 10, 8},
                        {20, 12, 10, 14},
                        {21, 12, 10, 6},
                        {24, -8, 33, -4},
                        {25, 3, 33, 6},
                        {41, -1, 0, 1},
                        {41, 0, 0, 0},
                        {42, 0, 0, 1},
                        {42, 1, 0, 0},
                        {43, 0, -1, 1},
                        {43, 0, 0, 0},
                        {44, 0, 0, 1},
                        {44, -1, 0, 0},
                        {45, 5, 5, 1},
                        {45, 5, 6, 0},
                        {46, 5, 6, 1},
                        {46, 5, 5, 0}};
  for (const Case& each : cases) {
    // Word 3 names word 5 as the target, and the 1 in word 4 ends the run. Word 5 starts as 99,
    // which no case expects, so an operation that stores nothing is noticed.
    Code code(game, {each.operation, static_cast<uint32_t>(each.a), static_cast<uint32_t>(each.b), at(5), 1u, 99u});
    EXPECT_EQ(code.run(), StepResult::kEnded);
    EXPECT_EQ(code.value(5), each.result) << "operation " << each.operation << " on " << each.a << ", " << each.b;
  }
}

TEST(ScriptContext, MovesWords) {
  GameFixture game;
  struct Case {
    std::vector<Code::Part> code;  // its last word is the result
    int32_t result;
  };
  // Stack slots are named by their distance in bytes from the top, 4 being the topmost word: after
  // pushes of 1, 2 and 3, slot 8 holds 2. Code may also write its own operands. In the case with
  // 40, the address of slot 4 goes into word 7, the target of the 31 that follows, so the 9 lands
  // on the stack and is popped into the result. In the jump cases, 99 stands where a wrong jump
  // would land.
  const Case cases[] = {
      {{22u, 5u, at(4), 1u, 0u}, ~5},
      {{23u, 5u, at(4), 1u, 9u}, 0},
      {{23u, 0u, at(4), 1u, 9u}, 1},
      {{26u, at(3), 1u, 9u}, 10},
      {{27u, at(3), 1u, 9u}, 8},
      {{31u, 7u, at(4), 1u, 0u}, 7},
      {{32u, at(4), at(5), 1u, 6u, 0u}, 6},
      {{33u, 7u, at(4), 1u, at(5), 0u}, 7},
      {{39u, at(4), at(6), 1u, at(5), 8u, 0u}, 8},
      // The stack: three words, then their slots. The last one is on top.
      {{8u, 1u, 8u, 2u, 8u, 3u, 35u, 8u, at(12), 12u, 12u, 1u, 0u}, 2},
      {{8u, 1u, 8u, 2u, 9u, at(19), 34u, 5u, 8u, 28u, 8u, 10u, at(18), 10u, at(19), 12u, 4u, 1u, 0u, 4u}, 6},
      {{8u, 1u, 8u, 2u, 36u, at(15), 8u, 29u, 8u, 10u, at(14), 10u, at(15), 1u, 0u, 4u}, 3},
      {{8u, 6u, 8u, 2u, 37u, 8u, 4u, 10u, at(13), 12u, 4u, 1u, 0u, 0u}, 6},
      {{11u, 8u, 40u, 4u, at(7), 31u, 9u, 0u, 10u, at(13), 12u, 4u, 1u, 0u}, 9},
      {{8u, at(8), 38u, 4u, at(9), 12u, 4u, 1u, 7u, 0u}, 7},
      // Results become operands of what follows: 3 + 4, doubled.
      {{13u, 3u, 4u, at(5), 15u, 0u, 2u, at(9), 1u, 0u}, 14},
      {{7u, 2u, at(5), at(5), at(6), 99u, 31u, 3u, at(10), 1u, 0u}, 3},
      {{30u, 1u, at(6), 30u, 0u, at(7), 99u, 31u, 4u, at(11), 1u, 0u}, 4},
      // A function that answers: call, take the result, end.
      {{4u, at(5), 3u, at(7), 1u, 2u, 42u, 0u}, 42},
  };
  for (size_t i = 0; i < std::size(cases); ++i) {
    Code code(game, cases[i].code);
    EXPECT_EQ(code.run(), StepResult::kEnded) << "case " << i;
    EXPECT_EQ(code.value(static_cast<uint32_t>(cases[i].code.size()) - 1), cases[i].result) << "case " << i;
  }
}

TEST(ScriptContext, YieldsAndGoesOn) {
  GameFixture game;
  Code code(game, {0u, 26u, at(4), 1u, 0u});
  EXPECT_EQ(code.run(), StepResult::kYielded);
  EXPECT_EQ(code.value(4), 0);
  EXPECT_EQ(code.context.Step(), StepResult::kEnded);
  EXPECT_EQ(code.value(4), 1);
}

TEST(ScriptContext, StopsAtWhatCannotBeDone) {
  GameFixture game;
  // The stack is filled by a push that a jump repeats, by a call to itself, and by one huge size,
  // which would count as -4 in a 32-bit sum. kCommandToken + kCommandCount is the first number
  // behind the commands.
  const std::pair<std::vector<Code::Part>, const char*> cases[] = {
      {{47u}, "operation 47: there is no such operation"},
      {{0xFFFFFFFF}, "there is no such operation"},
      {{16u, 1u, 0u, at(0)}, "operation 16: it divides by 0"},
      {{17u, 1u, 0u, at(0)}, "it divides by 0"},
      {{18u, 1u, 0u, at(0)}, "it divides by 0"},
      {{31u, 1u, 0u}, "there is no memory at its address"},
      {{31u, 1u, 0xFFFFFFFE}, "there is no memory at its address"},
      {{31u, 1u, 0x40000000u}, "there is no memory at its address"},
      {{32u, 0xFFFCu, at(2)}, "there is no memory at its address"},
      {{33u, 1u, at(1)}, "there is no memory at its address"},
      {{6u, 0u}, "it jumps to where no code is"},
      {{2u, 0u}, ""},
      {{7u, 0x3FFFFFFFu}, "there is no memory at its address"},
      {{8u, 1u, 6u, at(0)}, "the stack is full"},
      {{4u, at(0)}, "the stack is full"},
      {{11u, 0xFFFFFFFC}, "the stack is full"},
      {{12u, 8u}, "the stack is empty"},
      {{12u, 4u, 1u}, "the stack is empty"},
      {{12u, 4u, 10u, at(0)}, "the stack is empty"},
      {{5u, 63u, 0u, at(0)}, "this is no command"},
      {{5u, kCommandToken + kCommandCount, 0u, at(0)}, "this is no command"},
      {{5u, kCommandToken + 63, 8u, at(0)}, "the command was given 8, where"},
      {{5u, kCommandToken + 84, at(3), 0u}, "there is no memory at its address"},
  };
  for (const auto& [parts, reason] : cases) {
    game.log.clear();
    Code code(game, parts);
    // An empty reason marks code that ends normally; the search below then succeeds whatever the
    // log holds.
    EXPECT_EQ(code.run(), *reason ? StepResult::kFailed : StepResult::kEnded) << reason;
    EXPECT_NE(game.log.find(reason), std::string::npos) << game.log << "instead of " << reason;
  }
}

TEST(ScriptContext, RunsOffTheEndOfMemoryWithoutHarm) {
  GameFixture game;
  ScriptMemory& memory = game.world->memory;
  ScriptContext context(game.game->scripts, 8);
  memory.setWord(memory.limit() - 4, 13);  // an addition whose operands lie behind the end
  EXPECT_EQ(context.CallFunction(memory.limit() - 4), StepResult::kFailed);
  memory.setWord(memory.limit() - 4, 8);
  // The push gets through although its operand lies behind the end, and the failure only shows in
  // the next Step. The context can be started again after the failed call above.
  EXPECT_EQ(context.CallFunction(memory.limit() - 4), StepResult::kYielded);
  EXPECT_EQ(context.Step(), StepResult::kFailed) << "there is no code";
}

// As scenes do it: a command of the main script runs another script to its end, on a stack of its own.
TEST(ScriptContext, RunsInsideACommandOfAnother) {
  GameFixture game;
  const auto runChild = [&](const Args&) {
    ScriptEngine& scripts = game.game->scripts;
    ScriptContext inner(scripts, 64);
    EXPECT_EQ(scripts.LoadScriptFile("CHILD", &inner), 0);
    StepResult result;
    // No frame passes while a command runs, so the child's yield is answered at once with another
    // step. Stopping at it would unload the child before it has added its 5.
    while ((result = inner.Step()) == StepResult::kYielded) {
    }
    scripts.UnloadScript();
    return static_cast<int32_t>(result);
  };
  game.files.RegisterYadDecoder(std::make_shared<YrcDecoderObject>(), {}, "test", 77, runChild);
  game.add("CHILD", "yield\ncount += 5");
  const char* const kMain = "shared count = 1\nretNvsExp = count * 100 + CallArchivePluginAssist(77) * 10 + count";
  // count is read as 1 before the command runs and as 6 after it, and kEnded counts as 0: 100 + 0
  // + 6.
  EXPECT_EQ(game.run(kMain), 106);

  game.add("CHILD", "if CallArchivePluginAssist(77) == 0 { count += 1 }");
  game.run(kMain);
  EXPECT_NE(game.log.find("scripts run inside each other without end"), std::string::npos);
}

// More of it: --gtest_filter=*RandomCode --gtest_shuffle --gtest_repeat=1000
// Whatever the words are, a step comes back with an answer. Jumps backwards may repeat for ever, so code is made
// without them; everything else may be anything.
TEST(ScriptContext, SurvivesRandomCode) {
  GameFixture game;
  // Without --gtest_shuffle the seed of the test program is 0, so a plain run makes the same code
  // every time.
  std::minstd_rand random(20240607 + testing::UnitTest::GetInstance()->random_seed());
  const auto below = [&](uint32_t bound) { return static_cast<uint32_t>(random() % bound); };
  std::vector<uint32_t> quick;  // commands that neither wait nor write files
  for (uint32_t number = 0; number < 94; ++number)
    if (number < 3 || (number >= 26 && number <= 30) || number >= 77 || (number >= 59 && number < 73))
      quick.push_back(number);
  // Words behind each operation.
  constexpr std::string_view kOperands = "00111312111113333333332233111122222222222333333";
  for (int round = 0; round < 2000; ++round) {
    std::vector<Code::Part> parts;
    constexpr uint32_t kWords = 150, kData = 20;
    while (parts.size() < kWords) {
      const uint32_t operation = below(50) ? below(47) : below(60);
      // Left out are 1 and 2, which end or return, and 4, 6, 7 and 30, which call or jump.
      // Operation 0 stays in, so the code may yield.
      if (std::string_view("\1\2\4\6\7\x1E").find(static_cast<char>(operation)) != std::string_view::npos) continue;
      parts.emplace_back(operation);
      const int operands = operation < 47 ? kOperands[operation] - '0' : 2;
      for (int i = 0; i < operands; ++i) {
        // One ordinary operand in 40 is an arbitrary word. The others point into the data, so that
        // operations find something to work on instead of failing at once. Stack distances are
        // even numbers from 0 to 18, and not all of them are multiples of 4.
        const uint32_t kind = below(40);
        if (operation == 5 && i == 0)
          parts.emplace_back(kCommandToken + quick[below(static_cast<uint32_t>(quick.size()))]);
        else if (operation == 11 || operation == 12 || (operation >= 34 && operation <= 37))
          parts.emplace_back(below(10) * 2);
        else if (kind == 0)
          parts.emplace_back(static_cast<uint32_t>(random()) << below(32));
        else
          parts.emplace_back(at(kWords + below(kData)));
      }
    }
    // The operands of the last operation may reach past kWords. They are cut off, so that the data
    // begins exactly where at(kWords) points.
    parts.resize(kWords, 99u);
    // Even data words hold 50 to 99 and odd ones the address of the word before them, so
    // operations that go through a pointer find a real one.
    for (uint32_t i = 0; i < kData; ++i) parts.emplace_back(i % 2 ? Code::Part(at(kWords + i - 1)) : 50 + below(50));
    Code code(game, parts);
    for (StepResult result = code.run(); result == StepResult::kYielded;) result = code.context.Step();
  }
}

}  // namespace
}  // namespace vn
