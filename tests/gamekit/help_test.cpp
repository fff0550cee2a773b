// What "gamekit help" prints is what the tool knows.
#include <gtest/gtest.h>

#include "gamekit/reference.h"
#include "gamekit/script.h"
#include "gamekit/script_code.h"
#include "gamekit/script_reference.h"
#include "scenario/nvs/scene_operation_names.h"
#include "scenario/vm/command_names.h"

namespace vn::gamekit {
namespace {

TEST(GamekitHelp, KnowsEveryCommand) {
  for (int i = 0; i < kCommandCount; ++i) EXPECT_TRUE(commandUse(commandName(i))) << commandName(i);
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

// Words of effects that are left out at the end are what the help tells, not "absent", which effects would take for a
// number.
TEST(GamekitHelp, TellsWhatEffectsUsuallyGet) {
  const auto code = [](const std::string& call) {
    ScriptProject project;
    project.add("MAIN", "m", "local x\n" + call);
    return project.build().at("MAIN.SOB");
  };
  const struct {
    const char *written, *inFull;
  } cases[] = {{R"s(StartCanvasTransition(x, "zoomflip", 1, 1))s",
                R"s(StartCanvasTransition(x, "zoomflip", 1, 1, 1000, 0, 0))s"},
               {R"s(StartCanvasTransition(x, "mosaic", 1, 1, 65535))s",
                R"s(StartCanvasTransition(x, "mosaic", 1, 1, 65535, 0, 64, 0))s"},
               {R"s(StartLayerEffect(x, "bg_zoom", 9, 9))s", R"s(StartLayerEffect(x, "bg_zoom", 9, 9, "1", 0, 1000))s"},
               {R"s(StartLayerEffect(x, "bg_blur", "(1,1,1)(2,2,2)"))s",
                R"s(StartLayerEffect(x, "bg_blur", "(1,1,1)(2,2,2)", 0, 1000, 64, 0))s"},
               {R"s(StartLayerEffect(x, "sp_parts", "A.TXT", 1, 2))s",
                R"s(StartLayerEffect(x, "sp_parts", "A.TXT", 1, 2, 0, 0, 1.0d, 0))s"},
               {R"s(StartLayerEffect(x, "sp_parts", "A.TXT", 1, 2, 0, 0, 2))s",
                R"s(StartLayerEffect(x, "sp_parts", "A.TXT", 1, 2, 0, 0, 2.0d))s"}};
  for (const auto& each : cases) EXPECT_EQ(code(each.written), code(each.inFull)) << each.written;
}

// So it is with commands that an author gives only the words that he cares for.
TEST(GamekitHelp, TellsWhatCommandsUsuallyGet) {
  const std::pair<const char*, const char*> cases[] = {
      {R"s(CreateHotSpot(1, 2, 3, 4))s", R"s(CreateHotSpot(1, 2, 3, 4, -2, -2, 1, 1))s"},
      {R"s(CreateSurfaceSprite(1, 2, "A.YMG", 1))s", R"s(CreateSurfaceSprite(1, 2, "A.YMG", 1, 1, 2, -1, -1, 0))s"},
      {R"s(MoveSpriteAlongText(x, 5, "(1,1,1)", 0, 0, 0, 0, 0.5))s",
       R"s(MoveSpriteAlongText(x, 5, "(1,1,1)", 0, 0, 0, 0, "0.5", 0, 0))s"},
      {R"s(SetSpriteImage(x, x))s", R"s(SetSpriteImage(x, x, -1))s"},
      {R"s(BltScaled(x, x, 32, 18))s", R"s(BltScaled(x, x, 32, 18, 0, 0))s"}};
  for (const auto& [written, inFull] : cases) {
    const auto code = [](const char* call) {
      ScriptProject project;
      project.add("MAIN", "m", std::string("local x\n") + call);
      return project.build().at("MAIN.SOB");
    };
    EXPECT_EQ(code(written), code(inFull)) << written;
  }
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
  wrong.add("MAIN", "m", "FillObject(0, 2)");
  try {
    wrong.build();
    ADD_FAILURE();
  } catch (const ScriptSourceError& error) {
    EXPECT_STREQ(error.what(), "m:1: the command is FillObject(image, red, green, blue)");
  }
}

}  // namespace
}  // namespace vn::gamekit
