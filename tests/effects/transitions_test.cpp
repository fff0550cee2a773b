/*
 * Runs screen transitions on a virtual clock and compares the pixels of the frames they give. In
 * both fixtures begin() has the host make a transition by name and hands it to the screen;
 * frameAfter() lets time pass and then presents, which is what draws. A transition's time begins
 * with its first presented frame, so tests ask for one before they measure. Transitions uses tiny
 * pages of one colour for exact values, WholeTransitions larger pages whose pixels tell their
 * place. The last tests turn to plugins and to the registries themselves.
 */
#include <gtest/gtest.h>

#include "display/pictures.h"
#include "effects/effect_fixture.h"
#include "effects/layer/dcp_plugin_host.h"
#include "effects/patterns/transition_patterns.h"
#include "effects/transitions/tcp_plugin_host.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/graphics.h"
#include "platform/threads.h"

namespace vn {
namespace {

// A page of one colour, with the next one behind it.
class Transitions : public testing::Test {
 protected:
  // The frame presented at the end uses up the first drawing, so that later frames hold just what
  // a test has changed.
  void SetUp() override {
    host.RegisterBuiltIns(game.services);
    screen.Create(4, 2, 32, kWithOverlay);
    next.Create(4, 2, 32, kWithStage);
    screen.GetStage()->SetBackgroundColorValue(0x102030, true);
    next.GetStage()->SetBackgroundColorValue(0xF0E0D0, true);
    screen.SetNextCanvas(&next);
    screen.PresentChanges(true);
  }
  // CreateObject gives null for a refused transition, and the result of BeginTransition is 0 when
  // it has started. The third argument makes the next page the current one at the end.
  int begin(std::string_view name, std::initializer_list<ArgValue> values) {
    return screen.BeginTransition(host.CreateObject(&screen, name, Args(world, values)), 1, true, false);
  }
  // Gives the upper row of four pixels, or nothing if the screen had no change to show; a test
  // must not index the result in that case.
  std::vector<uint32_t> frameAfter(uint32_t milliseconds) {
    sleepFor(milliseconds);
    const ScreenFrame frame = screen.PresentChanges(true);
    if (frame.changed.empty()) return {};
    return {frame.pixels, frame.pixels + 4};
  }

  // The clock starts 256 ms before it passes 2^32, so a transition that subtracts times wrongly
  // fails at once. Members go in reverse order: the canvases, with a transition that may still
  // run, before the host that made it.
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
  // With 127 of 255, red is 0x10 + 0xE0 * 127 / 255 = 127, or 0x7F. The two colours are chosen so
  // that all three channels meet there.
  EXPECT_EQ(frameAfter(500)[3], 0x7F7F7Fu);  // 127 of 255 done
  EXPECT_TRUE(screen.IsTransitionRunning());
  EXPECT_EQ(frameAfter(500)[0], 0xF0E0D0u);
  EXPECT_FALSE(screen.IsTransitionRunning());
  EXPECT_EQ(frameAfter(16)[0], 0xF0E0D0u);  // the page itself
  // The stages have changed places, so the old page now lies behind.
  EXPECT_EQ(next.GetStage()->backgroundColor(), 0x102030u);
  EXPECT_TRUE(frameAfter(16).empty());
}

TEST_F(Transitions, RuleChangesDarkPartsFirst) {
  auto rule = std::make_unique<DibSurface>();
  rule->Create(4, 2, 8, kPlainSurface);
  // The upper row holds 0, 80, 160 and 240. Half way the level is 127, so the first two pixels
  // have changed and the others have not.
  for (int x = 0; x < 4; ++x) rule->GetPixels()[x] = static_cast<uint8_t>(x * 80);
  ASSERT_EQ(begin("rule", {1000, rule.get(), 1}), 0);
  frameAfter(0);
  EXPECT_EQ(frameAfter(500), (std::vector<uint32_t>{0xF0E0D0, 0xF0E0D0, 0x102030, 0x102030}));
  // The rule image shrinks while in use. Columns 2 and 3 now lie outside it and are cross-faded
  // instead of being looked up.
  rule->Create(2, 1, 8, kPlainSurface);  // what it does not reach fades over
  EXPECT_EQ(frameAfter(0), (std::vector<uint32_t>{0xF0E0D0, 0xF0E0D0, 0x7F7F7F, 0x7F7F7F}));
  // The image is destroyed at half time. The transition has to notice and finish with the new
  // page, not read what is gone.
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
    // Init is called directly here, because CreateObject would turn the code into a plain null.
    return host.CreateObjectByName(name)->Init(canvas, Args(world, values));
  };
  // A time of 0 or no canvas gives 1. Code 2 stands for a canvas of 8 bits, a missing rule image
  // or one with 32 bits.
  EXPECT_EQ(code("cross", &screen, {0}), 1);
  EXPECT_EQ(code("cross", nullptr, {5}), 1);
  EXPECT_EQ(code("cross", &gray, {5}), 2);
  EXPECT_EQ(code("rule", &screen, {5, 0, 9}), 2);
  EXPECT_EQ(code("rule", &screen, {5, &colors, 9}), 2);
  EXPECT_EQ(host.CreateObject(&screen, "Cross", Args(world, {5})), nullptr);  // names are exact
}

// A screen with two pages that show where each pixel stands, the old one in blue and green, the new one in red.
class WholeTransitions : public testing::Test {
 protected:
  // Builds both pages in the given size and links them. It can be called again for another size,
  // which also brings back a released next page.
  void make(int32_t width, int32_t height) {
    for (StageCanvas* page : std::initializer_list<StageCanvas*>{&screen, &next}) {
      page->Create(width, height, 32, kWithStage);
      DibSurface& picture = page == &screen ? oldPage : newPage;
      picture.Create(width, height, 32, kPlainSurface);
      for (int32_t i = 0; i < width * height; ++i) {
        const int32_t x = i % width, y = i / width;
        // Both parts stay below 200 and so fit into a byte each: in a width of 64, column 63 gives
        // 196. The shift binds tighter than the or, which puts the row into the second byte.
        const auto place = static_cast<uint32_t>(x * 200 / width | y * 200 / height << 8);
        picture.FillArgbXYWH(x, y, 1, 1, page == &screen ? place : place | 0xFF0000);
      }
      page->GetStage()->SetBackgroundImage(&picture, 0, 0, true);
    }
    screen.SetNextCanvas(&next);
  }
  int begin(std::string_view name, const std::vector<ArgValue>& words, bool applyAtEnd = true, uint8_t mode = 1) {
    return screen.BeginTransition(host.CreateObject(&screen, name, Args(world, words)), mode, applyAtEnd, false);
  }
  // Unlike in Transitions, the whole picture is returned even if nothing changed, and the top byte
  // is cleared so that frames can be compared with pictures.
  std::vector<uint32_t> frameAfter(uint32_t milliseconds) {
    sleepFor(milliseconds);
    const ScreenFrame frame = screen.PresentChanges(false);
    std::vector<uint32_t> pixels(frame.pixels, frame.pixels + screen.GetWidth() * screen.GetHeight());
    for (uint32_t& pixel : pixels) pixel &= 0xFFFFFF;
    return pixels;
  }
  void SetUp() override { host.RegisterBuiltIns(game.services); }

  VirtualTime time{0xFFFFFF00};
  ActiveGraphics graphics;
  EffectFixture game;
  ScriptWorld world;
  TcpPluginHost host{game.files};
  DibSurface oldPage, newPage, rule;
  SceneOverlayCanvas screen;
  ScenePlainCanvas next;
};

TEST_F(WholeTransitions, LeadFromOnePageToTheOther) {
  make(64, 48);
  rule.Create(64, 48, 8, kPlainSurface);
  rule.FillGradient(0, 0, 255);
  const struct {
    std::string_view name;
    std::vector<ArgValue> words;
    // False for two kinds of addsub, which differ from the old page in their very first frame.
    bool fromOld = true;  // the first frame is the old page
  } cases[] = {{"cross", {1000}},
               {"rule", {1000, &rule, 32}},
               {"trans", {1000, 55, 0}},
               {"trans", {1000, 53, 0}},
               {"scroll", {1000, 0, 0, std::string_view("2")}},
               {"scroll", {1000, 1, 1, 0}},
               {"scroll", {1000, 2, 2, 0}},
               {"scroll", {1000, 3, 3, 0}},
               {"scroll", {1000, 0, 4, std::string_view("-3")}},
               {"wave", {1000, 0, 20, 900}},
               {"wave", {1000, 3, 20, 900}},
               {"ripple", {1000, -1, -1, 16}},
               {"mosaic", {1000, 0, 16, 1}},
               {"rotaxis", {1000, 0}},
               {"rotaxis", {1000, 3}},
               {"zoomflip", {1000, 0}},
               {"zoomflip", {1000, 3}},
               {"zoomflip", {1000, 4}},
               {"zoomflip", {1000, 5}},
               {"zoomflip", {1000, 6}},
               {"rotcenter", {1000, 0}},
               {"rotcenter", {1000, 1}},
               {"rotcenter", {1000, 2}},
               {"addsub", {1000, 0}},
               {"addsub", {1000, 1}, false},
               {"addsub", {1000, 2}},
               {"addsub", {1000, 3}, false},
               {"hblur", {1000, 0, 9}},
               {"hblur", {1000, 1, 9}}};
  const std::vector<uint32_t> before = frameAfter(0);
  next.GetStage()->Compose();
  const std::vector<uint32_t> after = pixelsOf(newPage);
  for (const auto& each : cases) {
    SCOPED_TRACE(std::string(each.name) + " " + std::to_string(&each - cases));
    // Run once to its end and once broken off in the middle; both ways must lead to the same page.
    for (const bool skipped : {false, true}) {
      ASSERT_EQ(begin(each.name, each.words), 0);
      // These 5 ms lie before the first frame and do not count. The 480 and 520 that follow add up
      // to exactly 1000.
      const std::vector<uint32_t> first = frameAfter(5);
      EXPECT_EQ(first == before, each.fromOld);
      const std::vector<uint32_t> half = frameAfter(480);
      EXPECT_NE(half, before);
      EXPECT_NE(half, after);
      if (skipped) {
        screen.EndTransition();
      } else {
        const std::vector<uint32_t> last = frameAfter(520);
        EXPECT_EQ(last, after);
      }
      EXPECT_FALSE(screen.IsTransitionRunning());
      EXPECT_EQ(frameAfter(16), after);
      // Exchanges the pages again, so that the next run starts from the old one.
      screen.SwapStage(&next);
      EXPECT_EQ(frameAfter(16), before);
    }
  }
}

TEST_F(WholeTransitions, SomeLeadToAColourOrStayWhereTheyAre) {
  make(64, 48);
  const std::vector<uint32_t> before = frameAfter(0);
  // The pages are not exchanged at the end, so after the full colour the old page has to come
  // back. With a third word of 1 the way is reversed, from the colour to the page.
  ASSERT_EQ(begin("tone", {1000, 0x336699}, false), 0);
  EXPECT_EQ(frameAfter(0), before);
  EXPECT_EQ(frameAfter(1000)[9], 0x336699u);
  EXPECT_EQ(frameAfter(0), before);
  ASSERT_EQ(begin("tone", {1000, 0x336699, 1}, false), 0);
  EXPECT_EQ(frameAfter(0)[9], 0x336699u);
  EXPECT_EQ(frameAfter(1000), before);

  // Backwards: the pages were exchanged before, and what was shown vanishes.
  ASSERT_EQ(begin("trans", {1000, 85, 1}, false), 0);
  EXPECT_EQ(frameAfter(0), pixelsOf(newPage));
  EXPECT_EQ(frameAfter(1000), before);
  EXPECT_EQ(frameAfter(16), before);

  for (const uint8_t mode : {1, 2}) {
    ASSERT_EQ(begin("quake", {4, 10, 0, 1000, std::string_view("1"), 0}, false, mode), 0);
    EXPECT_EQ(frameAfter(0), before);
    const std::vector<uint32_t> shaken = frameAfter(125);  // a quarter of the first of two waves
    // The picture is shifted by the full 10 pixels: pixel 10 shows what was at 0, up to the 54
    // that still fit into a row of 64.
    EXPECT_TRUE(std::equal(before.begin(), before.begin() + 54, shaken.begin() + 10));
    EXPECT_EQ(shaken[3], before[3]);  // nothing but the picture is ever seen
    EXPECT_EQ(frameAfter(875), before);
    EXPECT_FALSE(screen.IsTransitionRunning());
  }
  ASSERT_EQ(begin("quake", {200, 6, 9, 0, 0, 1}, false), 0);  // without end
  frameAfter(0);
  EXPECT_EQ(frameAfter(50)[0], 0u);
  // A length of 0 means no limit, so it still runs after 70 seconds.
  frameAfter(70000);
  EXPECT_TRUE(screen.IsTransitionRunning());
}

// The new picture comes block by block, and none of them goes again. Who draws onto a target that keeps its blocks gets
// others each time, as before.
TEST_F(WholeTransitions, BlocksThatWereShownStay) {
  make(64, 48);
  const auto isNew = [](uint32_t pixel) { return pixel >> 16 == 0xFF; };
  // Draws the pattern at level 128 onto a fresh target, outside of a running transition.
  const auto dissolved = [&](int32_t pattern) {
    DibSurface target;
    target.Create(64, 48, 32, kPlainSurface);
    DrawTransitionFrame(pattern, &target, &newPage, 128, 0, 0, kPatternCopy);
    return pixelsOf(target);
  };
  for (const int32_t pattern : {6, 7, 8, 9, 10, 20}) {
    ASSERT_EQ(begin("trans", {1000, pattern, 0}, false), 0);
    std::vector<uint32_t> last = frameAfter(0);
    for (int i = 0; i < 10; ++i) {
      const std::vector<uint32_t> frame = frameAfter(95);
      // A pixel that was new in the last frame must be new in this one. Ten steps of 95 ms stay
      // below 1000, so the final page does not hide a mistake.
      for (size_t at = 0; at < frame.size(); ++at) ASSERT_TRUE(!isNew(last[at]) || isNew(frame[at])) << pattern;
      if (i == 5) {
        // Two drawings at the same level choose different blocks. They are made in mid-run, and
        // the frames after them show that the running transition keeps its own choice.
        EXPECT_NE(dissolved(pattern), dissolved(pattern));
      }
      last = frame;
    }
    frameAfter(100);
  }
}

// On pages that showed something else before.
TEST_F(WholeTransitions, BesideASmallPictureLiesTheColour) {
  make(64, 48);
  DibSurface red, small, other;
  red.Create(64, 48, 32, kPlainSurface);
  red.FillArgb(0xFF0000);
  small.Create(30, 20, 32, kPlainSurface);
  small.FillArgb(0x008000);
  other.Create(20, 40, 32, kPlainSurface);
  other.FillArgb(0x004000);
  // Red is in none of the colours used after the preparation, so even a trace of it must come from
  // an earlier picture.
  const auto isOld = [](uint32_t pixel) { return (pixel & 0xFF0000) != 0; };
  const struct {
    std::string_view name;
    std::vector<ArgValue> words;
    bool leadsOn = true;
  } cases[] = {{"cross", {1000}},
               {"scroll", {1000, 0, 2, 0}},
               {"trans", {1000, 55, 0}},
               {"tone", {1000, 0x006699}, false},
               {"quake", {4, 20, 9, 1000, std::string_view("1"), 0}, false},
               {"quake", {4, 20, 9, 1000, std::string_view("1"), 1}, false}};
  for (const auto& each : cases) {
    for (const uint8_t mode : {1, 2}) {
      SCOPED_TRACE(std::string(each.name) + " in mode " + std::to_string(mode));
      for (StageCanvas* page : {static_cast<StageCanvas*>(&screen), static_cast<StageCanvas*>(&next)}) {
        page->GetStage()->SetBackgroundImage(&red, 0, 0, true);
        page->GetStage()->Compose();
      }
      // Half a cross-fade leaves red in whatever the screen keeps between transitions; then it is
      // broken off and the pages get their small pictures.
      screen.BeginTransition(host.CreateObject(&screen, "cross", Args(world, {1000})), 1, false, false);
      frameAfter(500);  // there, too
      screen.EndTransition();
      screen.GetStage()->SetBackgroundColorValue(0x000080, true);
      next.GetStage()->SetBackgroundColorValue(0x000040, true);
      screen.GetStage()->SetBackgroundImage(&small, -10, -5, true);
      next.GetStage()->SetBackgroundImage(&other, 0, 0, true);
      const std::vector<uint32_t> before = frameAfter(0);
      EXPECT_EQ(before[0], 0x000080u);
      // An offset of -10, -5 puts the small picture's corner at (10, 5), so (12, 6) is inside it
      // while (0, 0) shows the stage's colour.
      EXPECT_EQ(before[6 * 64 + 12], 0x008000u);
      ASSERT_EQ(begin(each.name, each.words, each.leadsOn, mode), 0);
      EXPECT_EQ(frameAfter(0), before);
      for (int i = 0; i < 9; ++i) {
        const std::vector<uint32_t> frame = frameAfter(100);
        EXPECT_TRUE(std::none_of(frame.begin(), frame.end(), isOld)) << i;
      }
      // 900 ms have passed, and 101 more go just beyond the end.
      const std::vector<uint32_t> last = frameAfter(101), rest = frameAfter(16);
      if (each.leadsOn) {
        EXPECT_EQ(last, rest);
        // The last pixel of the page, outside the next page's picture of 20 by 40.
        EXPECT_EQ(rest[47 * 64 + 63], 0x000040u);
      } else {
        EXPECT_EQ(rest, before);
      }
    }
  }
}

TEST_F(WholeTransitions, TakeAnyWordsOnAnyScreen) {
  // The seed is fixed, so a failure comes again in the same round. There are no comparisons; the
  // test is passed if all 600 rounds run through.
  Dice dice(5);
  constexpr std::string_view kNames[] = {"cross",  "trans",    "tone",      "scroll", "wave",  "mosaic", "rotaxis",
                                         "ripple", "zoomflip", "rotcenter", "addsub", "hblur", "quake"};
  for (int round = 0; round < 600; ++round) {
    // Every 20 rounds the pages get a new size, and every 100 rounds one of at most 3 by 3, where
    // divisions by a width or a half are most delicate.
    if (round % 20 == 0) make(dice.number(1, round % 100 ? 90 : 3), dice.number(1, round % 100 ? 70 : 3));
    std::vector<ArgValue> words;
    for (int i = 0; i < 7; ++i)
      words.push_back(dice.chance(10) ? static_cast<int32_t>(dice.word()) : dice.number(-2, 150));
    words[0] = 100;
    const std::string_view name = kNames[dice.number(0, 12)];
    for (const int text : {3, 4, 5}) words[text] = std::string_view(dice.chance(50) ? "-1.5e9" : "0.001");
    // The result is ignored, as a refusal is a proper answer to such words, and the frames after
    // it must work as well.
    begin(name, words, dice.chance(50), static_cast<uint8_t>(dice.number(0, 2)));
    for (int i = 0; i < 5; ++i) frameAfter(static_cast<uint32_t>(dice.number(0, 40)));
    if (dice.chance(20)) next.Release();  // its page has gone in the middle
    frameAfter(7);
    screen.EndTransition();
    // A released canvas has no stage, and the next round needs one.
    if (!next.GetStage()) make(40, 30);
  }
}

TEST_F(Transitions, ComeFromPluginsToo) {
  // Makes the folder for the library and puts a file beside it that is no plugin, which the scan
  // must pass over.
  game.make("plugin/readme.txt");
  std::filesystem::copy_file(TRANSITION_PLUGIN, game.folder.path() + "/game/plugin/More.tcp");
  ASSERT_EQ(host.ScanFolder("plugin"), 0);
  EXPECT_EQ(host.CreateObject(&screen, "never", Args(world, {0})), nullptr);
  ASSERT_EQ(begin("cut", {0}), 0);
  EXPECT_EQ(frameAfter(0)[0], 0xF0E0D0u);
  // The first cut has exchanged the pages, so this one leads back to 0x102030. It is still running
  // when its type is unloaded, so its code has to stay in memory until it has gone.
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
  // A second entry under the same name is accepted, but the first stays in force, so its hooks are
  // not replaced.
  EXPECT_EQ(own.Register(create, "ripple", 1, {[&] { calls += "wrong "; }}), 0);
  own.CreateObjectByName("ripple");
  own.CreateObject(&screen, "ripple", Args(world, {0}));
  own.UnloadAll();
  // The name is prepared once before its first object, not for each of the two, and finished when
  // the registry is emptied, even though no object came out.
  EXPECT_EQ(calls, "prepare make make finish ");
}

TEST_F(Transitions, EffectsMayWorkWithoutAnObject) {
  DcpPluginHost effects(game.files);
  const AssistFunc next = [](const Args& args) { return args.number(0) + 1; };
  // The creator gives no object, yet the assist function registered with it can be fetched and
  // called: 4 + 1 = 5. A name that was not registered gives an empty function.
  effects.Register([] { return nullptr; }, "bg_zoom", 0, {.assist = next});
  EXPECT_EQ(effects.CreateObject("bg_zoom", Args(world, {4})), nullptr);
  EXPECT_EQ(effects.GetCallbackAssistFunc("bg_zoom")(Args(world, {4})), 5);
  EXPECT_FALSE(effects.GetCallbackAssistFunc("bg_rot"));
}

}  // namespace
}  // namespace vn
