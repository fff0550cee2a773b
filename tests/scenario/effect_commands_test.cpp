// Motions, tasks and effects as scripts start and use them.
#include <gtest/gtest.h>

#include "framework/still_member.h"
#include "gamekit/reference.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/color_rect_sprite.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

// googletest makes a new object for each test, so tasks, images and files do not pass from one
// test to the next.
class EffectCommands : public testing::Test {
 protected:
  // A name that no command has throws std::invalid_argument, so a misspelled one cannot pass for
  // an answer of 0.
  int32_t call(const std::string& name, const std::vector<ArgValue>& values) { return game.call(name, values); }
  void frames(int count) {
    while (count-- > 0) game.RunFrame();
  }

  GameFixture game;
};

TEST_F(EffectCommands, MotionsStartWithAndWithoutOptions) {
  ColorRectSprite panel;
  panel.Setup(100, 100, 0xFFFFFFFF, 0, 0);
  ScriptMemory& memory = game.world->memory;
  const Address points = memory.allocate(12);
  memory.setWord(points, 60);
  memory.setWord(points + 4, 30);
  const auto address = static_cast<int32_t>(points);
  const struct {
    const char* name;
    std::vector<ArgValue> values;
    Rect middle;  // after half the time
  } cases[] = {
      {"CmdMoveSpriteAlongText", {&panel, 160, "(60,30,255)", 0, 0, 65535, 1, "2"}, Rect::at(30, 15, 100, 100)},
      {"CmdMoveSpriteAlongText", {&panel, 160, "(60,30,255)", 0, 0, 1, 0, "2", 0, 1}, Rect::at(15, 7, 100, 100)},
      {"CmdMoveSpriteAlongPoints", {&panel, 160, address, 1, 0, 0, 65535}, Rect::at(30, 15, 100, 100)},
      {"CmdMoveSpriteAlongTextEx", {&panel, 160, "(60,30,255)", 0, 0, 65535}, Rect::at(10, 18, 80, 65)},
      {"CmdMoveSpriteAlongPointsEx", {&panel, 160, address, 1, 0, 0, 2, 0, 1, 0, "0", 1}, Rect::at(20, 0, 80, 65)}};
  for (const auto& each : cases) {
    panel.Setup(100, 100, 0xFFFFFFFF, 0, 0);
    const int32_t task = call(each.name, each.values);
    EXPECT_TRUE(call("CmdIsTaskRunning", {task})) << each.name;
    // Each frame sleeps 16 ms before the tasks tick. Six ticks span 5 * 16 = 80 ms, half of the
    // 160 given to each motion, so a plain one towards (60,30) stands at (30,15).
    frames(6);
    EXPECT_EQ(panel.GetDestRect(), each.middle) << each.name;
    // The command gets the address of this copy and clears it; `task` keeps the number, which is
    // asked about again after the next frame.
    int32_t variable = task;
    EXPECT_EQ(call("CmdRemoveTask", {&variable}), 1);
    EXPECT_EQ(variable, 0);
    frames(1);
    EXPECT_FALSE(call("CmdIsTaskRunning", {task}));
  }
  // What cannot start leaves nothing behind.
  EXPECT_EQ(call("CmdMoveSpriteAlongText", {&panel, 100, "", 0, 0, 65535}), 0);
  EXPECT_EQ(call("CmdMoveSpriteAlongText", {0, 100, "(1,2,3)", 0, 0, 65535}), 0);
  EXPECT_EQ(call("CmdMoveSpriteAlongText3", {&panel, 100, "(1,2,3)", 0, 0, 65535}), 0);
  EXPECT_EQ(call("CmdMoveSpriteAlongText", {&panel, 0, "(1,2,3)", 0, 0, 65535}), 0);
  // An answer of 0 does not mean that the panel stayed where it was: it now has the x of the point
  // in "(1,2,3)".
  EXPECT_EQ(panel.GetX(), 1);
  EXPECT_FALSE(memory.takeFault());
  // The memory holds a single point of 12 bytes. 0x7FFFFFFF of them would not fit into 32 bits
  // when counted in bytes, while 0x1000000 would, yet reach far past the allocation. The fault is
  // looked at once, after both calls.
  EXPECT_EQ(call("CmdMoveSpriteAlongPoints", {&panel, 100, address, 0x7FFFFFFF, 0, 0, 65535}), 0);
  EXPECT_EQ(call("CmdMoveSpriteAlongPoints", {&panel, 100, address, 0x1000000, 0, 0, 65535}), 0);
  EXPECT_TRUE(memory.takeFault());
  EXPECT_TRUE(game.frameTasks.empty());
}

// The help is what the tool knows them by.
TEST_F(EffectCommands, AllHaveTheirWordsInTheHelp) {
  for (const auto& each : game.game->effects.records())
    EXPECT_TRUE(gamekit::effectUse("effect", each->name)) << each->name;
  for (const auto& each : game.game->transitions.records())
    EXPECT_TRUE(gamekit::effectUse("transition", each->name)) << each->name;
  // Without these lower bounds the loops above would also pass over empty lists.
  EXPECT_GT(game.game->effects.records().size(), 20u);
  EXPECT_GT(game.game->transitions.records().size(), 10u);
}

TEST_F(EffectCommands, PrimitivesMoveToo) {
  StillMember primitive;
  EXPECT_NE(call("CmdMoveDisplayObjectAlongText", {&primitive, 160, "(60,30,255)", 0, 0, 65535}), 0);
  frames(6);
  EXPECT_EQ(primitive.place, (Point{30, 15}));
  // The motion was started without naming 12000, yet it is reached by it. The nine frames last 144
  // ms, more than the motion has left, so an unpaused one would have arrived.
  call("CmdPauseTasks", {12000});
  frames(9);
  EXPECT_EQ(primitive.place, (Point{30, 15}));
  call("CmdResumeTasks", {-1});
  // No frame runs after this, so it is the removal itself that puts the primitive at the end of
  // its way.
  call("CmdRemoveTasksByTag", {12000});
  EXPECT_EQ(primitive.place, (Point{60, 30}));
}

TEST_F(EffectCommands, EffectsRunOnCanvases) {
  SceneOverlayCanvas canvas;
  canvas.Create(16, 8, 32, kWithOverlay);
  EXPECT_EQ(call("CmdStartLayerEffect", {0, "sp_fade", 1, 1, 0}), 0);
  EXPECT_EQ(call("CmdStartLayerEffect", {&canvas, "nothing", 1, 1, 0}), 0);
  EXPECT_EQ(call("CmdStartLayerEffect", {&canvas, "sp_fade", 0, 1, 0}), 0);  // refused
  // Failed starts answer 0. This number is not compared with 0, but the 1 from CmdQueryLayerEffect
  // shows that the effect runs.
  const int32_t effect = call("CmdStartLayerEffect", {&canvas, "sp_fade", 1, 1, 0});
  ColorRectSprite panel;
  panel.Setup(4, 4, 0xFFFFFFFF, 0, 0);
  EXPECT_EQ(call("CmdControlLayerEffect", {effect, 2, 0, &panel, 100, 0, 0}), 0);
  EXPECT_EQ(call("CmdQueryLayerEffect", {effect}), 1);
  frames(10);
  EXPECT_FALSE(panel.IsVisible());
  EXPECT_EQ(call("CmdQueryLayerEffect", {effect}), -1);
  EXPECT_EQ(call("CmdCallEffectPluginAssist", {"sp_fade"}), -1);
}

TEST_F(EffectCommands, ScriptsMindTheCacheOfPictures) {
  DibSurface picture;
  picture.Create(60, 40, 32, kPlainSurface);
  // With no scripts added, the fixture has not yet written anything under game/; this file makes
  // the folder that the picture is saved to.
  game.make("readme.txt", "");
  ASSERT_EQ(picture.SaveImage(game.images, "some.bmp", 0), 0);
  // Each answer takes a decimal place: 1 for a release under a limit of 0, 2 for a missing
  // picture, 0 for a released one, 1 for loading and scanning together, 2 from subtracting an
  // assist answer of -2, and 1 for the last pair.
  EXPECT_EQ(game.run(R"(
    SetImageCacheLimit(0)
    retNvsExp = ReleaseCachedImage("some.bmp")
    SetImageCacheLimit(5)
    retNvsExp = retNvsExp * 10 + ReleaseCachedImage("missing.bmp")
    retNvsExp = retNvsExp * 10 + ReleaseCachedImage("some.bmp")
    retNvsExp = retNvsExp * 10 + LoadImagePlugin("some.ygp") + ScanImagePlugins("plugin")
    retNvsExp = retNvsExp * 10 - CallImagePluginAssist(99, 1)
    retNvsExp = retNvsExp * 10 + LoadSpiPlugin("some.spi") + ScanSpiPlugins("plugin")
  )"),
            120121);
  // `images` belongs to the fixture and not to the Game, so its cache and loaders outlive the
  // restart in each run().
  EXPECT_EQ(game.images.CollectCache().count(), 1u);
  game.run("SetImageCacheLimit(-2)");  // as the settings have it: by the machine's memory
  EXPECT_TRUE(game.images.cacheOn());
  EXPECT_NE(game.images.GetObjectByType(kBitmapLoader), nullptr);
  game.run("UnloadImagePlugin(1)");
  EXPECT_EQ(game.images.GetObjectByType(kBitmapLoader), nullptr);
}

}  // namespace
}  // namespace vn
