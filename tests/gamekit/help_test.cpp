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

TEST(GamekitHelp, CountsArguments) {
  const auto counts = [](const char* name) {
    const CommandUse* use = commandUse(name);
    return use ? std::pair(use->fewest, use->most) : std::pair(size_t{99}, size_t{99});
  };
  EXPECT_EQ(counts("GetTime"), std::pair(size_t{0}, size_t{0}));
  EXPECT_EQ(counts("FillValue"), std::pair(size_t{2}, size_t{6}));
  EXPECT_EQ(counts("CreateWindow"), std::pair(size_t{5}, size_t{10}));
  EXPECT_GT(counts("FormatText").second, 1000u);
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
