#include <gtest/gtest.h>

#include "words/args.h"
#include "words/format.h"

namespace vn {
namespace {

struct Thing : Watched {
  int value = 5;
};
struct Other : Watched {};

TEST(ScriptMemory, KeepsScriptsInsideTheirRange) {
  ScriptMemory memory;
  const Address block = memory.allocate(100);
  ASSERT_EQ(block, ScriptMemory::kFirst) << "the first block lies at the same address in every run";
  EXPECT_TRUE(memory.setWord(block + 1, 0x12345678));
  EXPECT_EQ(memory.word(block + 1), 0x12345678u) << "words need no alignment";
  EXPECT_FALSE(memory.takeFault());

  for (Address wild : {0u, 1u, 0xFFFFu, memory.limit() - 3, memory.limit(), 0x40000000u, 0xFFFFFFFFu}) {
    EXPECT_EQ(memory.word(wild), 0u);
    EXPECT_EQ(memory.takeFault(), wild);
    EXPECT_FALSE(memory.setWord(wild, 1));
    EXPECT_EQ(memory.takeFault(), wild);
  }
  EXPECT_FALSE(memory.contains(block, 0xFFFFFFFF));
}

TEST(ScriptMemory, HandsOutZeroedMemoryAndLetsReleasedMemoryRest) {
  ScriptMemory memory;
  const Address text = memory.publish("abc");
  memory.release(text);
  EXPECT_EQ(memory.text(text), "abc") << "scripts keep texts of what was unloaded";
  EXPECT_EQ(memory.blockSize(text), 0u);
  memory.release(text);
  for (int i = 0; i < 200; ++i) {  // far more than the whole range, a megabyte at a time
    const Address block = memory.allocate(8 << 20);
    ASSERT_NE(block, 0u) << i;
    ASSERT_EQ(memory.word(block), 0u);
    memory.setWord(block, 1);
    memory.release(block);
  }
  EXPECT_EQ(memory.allocate(0), 0u);
  EXPECT_EQ(memory.allocate(0xFFFFFFFF), 0u);
}

TEST(ScriptMemory, ReadsAndWritesTexts) {
  ScriptMemory memory;
  const Address buffer = memory.allocate(16);
  EXPECT_TRUE(memory.setText(buffer, "1234567", 8));
  EXPECT_FALSE(memory.setText(buffer, "12345678", 8));
  EXPECT_EQ(memory.text(buffer), "1234567");
  std::memset(memory.at(buffer, memory.limit() - buffer), 'x', memory.limit() - buffer);
  EXPECT_EQ(memory.text(buffer), "") << "a text without an end";
  EXPECT_TRUE(memory.takeFault());
}

TEST(HandleTable, NamesAnObjectForItsLife) {
  HandleTable table(77);
  auto thing = std::make_unique<Thing>();
  const Handle handle = table.handleOf(thing.get(), Family::kImage);
  EXPECT_TRUE(HandleTable::isHandle(handle));
  EXPECT_EQ(table.handleOf(thing.get(), Family::kImage), handle);
  EXPECT_EQ(table.find<Thing>(handle), thing.get());
  EXPECT_EQ(table.find<Other>(handle), nullptr);
  thing.reset();
  EXPECT_EQ(table.find<Thing>(handle), nullptr);
  for (Handle foreign : {0u, 1u, 65535u, 0xFFFFFFFFu, handle + 1, handle ^ 0x10000})
    EXPECT_FALSE(table.object(foreign));

  // More objects than there are numbers: every handle stays unique, and a full table answers "none".
  std::vector<std::unique_ptr<Thing>> things;
  for (int i = 0; i < 65000; ++i) table.handleOf(things.emplace_back(std::make_unique<Thing>()).get(), Family::kNode);
  for (int i = 0; i < 5000; ++i) {
    Thing passing;
    const Handle name = table.handleOf(&passing, Family::kNode);
    ASSERT_EQ(table.find<Thing>(name), &passing);
    ASSERT_NE(name, handle);
  }
  for (int i = 0; i < 1000; ++i) table.handleOf(things.emplace_back(std::make_unique<Thing>()).get(), Family::kNode);
  EXPECT_EQ(table.handleOf(things.back().get(), Family::kNode), 0u);
}

TEST(Args, ReadScriptWordsAndNativeValuesAlike) {
  ScriptWorld world;
  ScriptMemory& memory = world.memory;
  Thing thing;
  int32_t native = 0;
  const Address words = memory.allocate(64), text = memory.publish("abc"), variable = memory.allocate(4);
  memory.setWord(words, static_cast<Word>(-7));
  memory.store(words + 4, 2.5);
  memory.setWord(words + 12, text);
  memory.setWord(words + 16, world.handles.handleOf(&thing, Family::kImage));
  memory.setWord(words + 20, variable);
  memory.setWord(words + 24, 65535);

  const Args script = Args::at(world, words), own(world, {-7, 2.5, std::string_view("abc"), &thing, &native, 65535});
  for (const Args& args : {script, own, Args::at(world, words - 4).from(1),
                           Args(world, {0, -7, 2.5, "abc", &thing, &native, 65535}).from(1)}) {
    EXPECT_EQ(args.number(0), -7);
    EXPECT_EQ(args.real(1), 2.5);
    EXPECT_EQ(args.text(3), "abc");
    EXPECT_EQ(args.object<Thing>(4), &thing);
    EXPECT_EQ(args.object<Other>(4), nullptr);
    args.out(5).set(11);
    EXPECT_EQ(args.numberOr(6, 3), 3);
  }
  EXPECT_EQ(native, 11);
  EXPECT_EQ(memory.word(variable), 11u);
  EXPECT_EQ(own.number(99), 0);
  EXPECT_FALSE(script.hasText(7));
  EXPECT_FALSE(memory.takeFault());
}

TEST(Format, FollowsThePlaceholders) {
  ScriptWorld world;
  const std::string longText(2000, 'x');
  const Args args(world, {-42, 255,
                          std::string_view("\x95\x5C"
                                           "b"),
                          'A'});
  const struct {
    const char *format, *expected;
    int first;
  } cases[] = {
      {"%d|%u|%s|%c",
       "-42|255|\x95\x5C"
       "b|A",
       0},
      {"%05d", "-0042", 0},
      {"%-6d|", "-42   |", 0},
      {"%#x", "0xff", 1},
      {"%p", "000000FF", 1},
      {"%.4u", "0255", 1},
      {"%4.1s|", "    |", 2},
      {"100%% %y%", "100% y", 0},
      {"%hd", "-42", 0},
      {"%ld", "-42", 0},
      {"\x83%d", "\x83%d", 0},
  };
  for (const auto& c : cases) EXPECT_EQ(formatText(c.format, args, c.first), c.expected) << c.format;
  EXPECT_EQ(formatText("%s", Args(world, {std::string_view(longText)}), 0).size(), 1023u);
  EXPECT_EQ(formatText("%999999999d", args, 0).size(), 1023u);
}

}  // namespace
}  // namespace vn
