// What "gamekit help" prints is what the tool knows.
#include <gtest/gtest.h>

#include "gamekit/reference.h"
#include "gamekit/script.h"
#include "gamekit/script_reference.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/vm/command_names.h"

namespace vn::gamekit {
namespace {

TEST(GamekitHelp, KnowsEveryCommand) {
  for (std::string_view name : kCommandNames) {
    if (name.starts_with("Cmd")) name.remove_prefix(3);
    EXPECT_TRUE(commandUse(name)) << name;
  }
  for (const std::string_view name : kSceneOperationNames) EXPECT_TRUE(name.empty() || sceneUse(name)) << name;
}

// What is left out at the end is left out as a whole.
TEST(GamekitHelp, CountsArguments) {
  const auto counts = [](const char* name) {
    std::vector<size_t> taken;
    for (size_t count = 0; count < 99; ++count)
      if (commandUse(name)->takes(count)) taken.push_back(count);
    return taken;
  };
  const std::vector<CommandWord>& words = commandUse("MoveSpriteAlongText")->words;
  EXPECT_EQ(words[2].kind, CommandWord::kText);
  EXPECT_EQ(words[7].kind, CommandWord::kFraction);
  EXPECT_EQ(words[7].name, "easing");
  EXPECT_EQ(counts("GetTime"), std::vector<size_t>({0}));
  EXPECT_EQ(counts("FillValue"), std::vector<size_t>({2, 6}));
  EXPECT_EQ(counts("Blt"), std::vector<size_t>({2, 4, 8}));
  EXPECT_EQ(counts("SetSpriteAnchor"), std::vector<size_t>({2, 4}));
  EXPECT_EQ(counts("FormatText").size(), 97u);
}

// The last part of the help for scripts is a whole one.
TEST(GamekitHelp, ShowsAScriptThatWorks) {
  const std::string_view text = kScriptReference;
  std::string source;
  for (size_t at = text.find("\n  const FIRST_CHOICE"); at != text.npos && at + 3 < text.size();) {
    const size_t end = std::min(text.find('\n', at + 1), text.size());
    if (end - at > 3) source += text.substr(at + 3, end - at - 3);
    source += '\n';
    at = end;
  }
  ScriptProject project;
  project.add("MAIN", "example", source);
  EXPECT_EQ(project.build().size(), 2u);
  ScriptProject wrong;
  wrong.add("MAIN", "m", "FillObject(1, 2)");
  try {
    wrong.build();
    ADD_FAILURE();
  } catch (const ScriptSourceError& error) {
    EXPECT_STREQ(error.what(), "m:1: the command is FillObject(image, red, green, blue)");
  }
}

}  // namespace
}  // namespace vn::gamekit
