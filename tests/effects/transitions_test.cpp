#include <gtest/gtest.h>

#include "display/pictures.h"
#include "effects/effect_fixture.h"
#include "effects/layer/dcp_plugin_host.h"
#include "effects/transitions/tcp_plugin_host.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/graphics.h"
#include "platform/threads.h"

namespace vn {
namespace {

// A page of one colour, with the next one behind it.
class Transitions : public testing::Test {
 protected:
  void SetUp() override {
    host.RegisterBuiltIns(game.services);
    screen.Create(4, 2, 32, kWithOverlay);
    next.Create(4, 2, 32, kWithStage);
    screen.GetStage()->SetBackgroundColorValue(0x102030, true);
    next.GetStage()->SetBackgroundColorValue(0xF0E0D0, true);
    screen.SetNextCanvas(&next);
    screen.PresentChanges(true);
  }
  int begin(std::string_view name, std::initializer_list<ArgValue> values) {
    return screen.BeginTransition(host.CreateObject(&screen, name, Args(world, values)), 1, true, false);
  }
  std::vector<uint32_t> frameAfter(uint32_t milliseconds) {
    sleepFor(milliseconds);
    const ScreenFrame frame = screen.PresentChanges(true);
    if (frame.changed.empty()) return {};
    return {frame.pixels, frame.pixels + 4};
  }

  VirtualTime time{0xFFFFFF00};  // the clock wraps on the way
  ActiveGraphics graphics;
  EffectFixture game;
  ScriptWorld world;
  TcpPluginHost host{game.files};
  SceneOverlayCanvas screen;
  ScenePlainCanvas next;
};

TEST_F(Transitions, CrossFadesFromTheFirstFrameOn) {
  ASSERT_EQ(begin("cross", {1000}), 0);
  EXPECT_EQ(frameAfter(300)[0], 0x102030u);  // the time begins now
  EXPECT_EQ(frameAfter(500)[3], 0x7F7F7Fu);  // 127 of 255 done
  EXPECT_TRUE(screen.IsTransitionRunning());
  EXPECT_EQ(frameAfter(500)[0], 0xF0E0D0u);
  EXPECT_FALSE(screen.IsTransitionRunning());
  EXPECT_EQ(frameAfter(16)[0], 0xF0E0D0u);  // the page itself
  EXPECT_EQ(next.GetStage()->backgroundColor(), 0x102030u);
  EXPECT_TRUE(frameAfter(16).empty());
}

TEST_F(Transitions, RuleChangesDarkPartsFirst) {
  auto rule = std::make_unique<DibSurface>();
  rule->Create(4, 2, 8, kPlainSurface);
  for (int x = 0; x < 4; ++x) rule->GetPixels()[x] = static_cast<uint8_t>(x * 80);
  ASSERT_EQ(begin("rule", {1000, rule.get(), 1}), 0);
  frameAfter(0);
  EXPECT_EQ(frameAfter(500), (std::vector<uint32_t>{0xF0E0D0, 0xF0E0D0, 0x102030, 0x102030}));
  rule.reset();
  EXPECT_EQ(frameAfter(1)[3], 0xF0E0D0u);  // without its image it is over
  EXPECT_FALSE(screen.IsTransitionRunning());
}

TEST_F(Transitions, RefuseWhatTheyCannotDo) {
  DibSurface colors, small;
  colors.Create(4, 2, 32, kPlainSurface);
  ScenePlainCanvas gray;
  gray.Create(4, 2, 8, kWithStage);
  const auto code = [&](std::string_view name, StageCanvas* canvas, std::initializer_list<ArgValue> values) {
    return host.CreateObjectByName(name)->Init(canvas, Args(world, values));
  };
  EXPECT_EQ(code("cross", &screen, {0}), 1);
  EXPECT_EQ(code("cross", nullptr, {5}), 1);
  EXPECT_EQ(code("cross", &gray, {5}), 2);
  EXPECT_EQ(code("rule", &screen, {5, 0, 9}), 2);
  EXPECT_EQ(code("rule", &screen, {5, &colors, 9}), 2);
  EXPECT_EQ(host.CreateObject(&screen, "Cross", Args(world, {5})), nullptr);  // names are exact
}

TEST_F(Transitions, ComeFromPluginsToo) {
  game.make("plugin/readme.txt");
  std::filesystem::copy_file(TRANSITION_PLUGIN, game.folder.path() + "/game/plugin/More.tcp");
  ASSERT_EQ(host.ScanFolder("plugin"), 0);
  EXPECT_EQ(host.CreateObject(&screen, "never", Args(world, {0})), nullptr);
  ASSERT_EQ(begin("cut", {0}), 0);
  EXPECT_EQ(frameAfter(0)[0], 0xF0E0D0u);
  begin("cut", {0});
  host.UnloadType(2);  // a running one goes on
  EXPECT_EQ(host.CreateObjectByName("cut"), nullptr);
  EXPECT_EQ(frameAfter(0)[0], 0x102030u);
}

TEST_F(Transitions, ARegistryCallsTheHooksOfAName) {
  std::string calls;
  TcpPluginHost own(game.files);
  const auto create = [&]() -> std::unique_ptr<ScreenTransition> {
    calls += "make ";
    return nullptr;
  };
  EXPECT_EQ(own.Register(nullptr, "ripple", 0), 1);
  EXPECT_EQ(own.Register(create, "ripple", 0, {[&] { calls += "prepare "; }, [&] { calls += "finish "; }}), 0);
  EXPECT_EQ(own.Register(create, "ripple", 1, {[&] { calls += "wrong "; }}), 0);
  own.CreateObjectByName("ripple");
  own.CreateObject(&screen, "ripple", Args(world, {0}));
  own.UnloadAll();
  EXPECT_EQ(calls, "prepare make make finish ");
}

TEST_F(Transitions, EffectsMayWorkWithoutAnObject) {
  DcpPluginHost effects(game.files);
  const AssistFunc next = [](const Args& args) { return args.number(0) + 1; };
  effects.Register([] { return nullptr; }, "bg_zoom", 0, {.assist = next});
  EXPECT_EQ(effects.CreateObject("bg_zoom", Args(world, {4})), nullptr);
  EXPECT_EQ(effects.GetCallbackAssistFunc("bg_zoom")(Args(world, {4})), 5);
  EXPECT_FALSE(effects.GetCallbackAssistFunc("bg_rot"));
}

}  // namespace
}  // namespace vn
