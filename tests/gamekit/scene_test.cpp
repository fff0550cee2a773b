// What the maker of scenes says to mistakes.
#include "gamekit/scene.h"

#include <gtest/gtest.h>

namespace vn::gamekit {
namespace {

TEST(SceneSources, MistakesAreFoundWithTheirLine) {
  struct Case {
    const char *source, *message;
  };
  const Case cases[] = {{"はい\n\n[Jmp \"a\"]", "A:3: there is no command 'Jmp'"},
                        {"*a\n*b\n*a", "A:3: there is a second label of that name"},
                        {"? はい -> b", "A:1: there is no label 'b'"},
                        {"[Jump \"b\"]", "A:1: there is no label 'b'"},
                        {"\n[if 1]\nはい", "A:2: this [if] has no [end]"},
                        {"[script gold = 1\n2 gold]", "A:2: "},
                        {"?", "A:1: a choice has no text"},
                        {"【とても長い名前の人】\nはい", "A:1: 'とても長い名前の人' has more than 16 bytes"},
                        {"【人|ABCDEFGHIJKLMNOP】\nはい", "A:1: 'ABCDEFGHIJKLMNOP' has more than 15 bytes"},
                        {"はい[end]", "A:1: [end] stands in a line of its own"},
                        {"[end]", "A:1: [end] belongs to an [if]"},
                        {"始\n[if 1]\nはい\n\n[end]\n終", "A:2: the page before this [if] ends in one of its cases"},
                        {"\n{漢字}", "A:2: ruby looks like {漢字|かんじ}"},
                        {"【山田\nはい", "A:1: the name has no end"},
                        {"[script gold = (1]", "A:1: "},
                        {"[Wait 3", "A:1: a command has no ]"},
                        {"[Wait gold]", "A:1: there is no variable or constant 'gold'"},
                        {"はい\n绿", "A:2: the text has characters that games cannot show"},
                        {"? 1\n? 2\n? 3\n? 4\n? 5\n? 6\n? 7\n? 8\n? 9\n", "A:10: there are at most 8 choices"}};
  for (const Case& each : cases) {
    ScriptProject project;
    project.add("MAIN", "main", "save answer");
    try {
      makeScene(project, "A", each.source);
      ADD_FAILURE() << each.source;
    } catch (const ScriptSourceError& error) {
      EXPECT_EQ(std::string(error.what()).substr(0, std::string(each.message).size()), each.message) << each.source;
    }
  }
}

TEST(SceneSources, BlanksBetweenCommandsAreNoText) {
  const auto made = [](const char* source) {
    ScriptProject project;
    return makeScene(project, "A", source).data;
  };
  EXPECT_EQ(made(" [Wait 1] [Wait 2]\nはい"), made("[Wait 1]\n[Wait 2]\nはい"));
  EXPECT_EQ(made("[Wait 1]  はい"), made("[Wait 1]\n  はい"));
  EXPECT_NE(made("  [PrintNumber 1]"), made("[PrintNumber 1]"));
}

}  // namespace
}  // namespace vn::gamekit
