// The effects of a scene as the player sees them, with the real effects.
#include <gtest/gtest.h>

#include "objects/compositor/sprite.h"
#include "scenario/scene_pictures.h"

namespace vn {
namespace {

// Plays effects on real scene pictures and compares what they leave on the pages. The constructor
// draws the pictures and setUp puts one background and one sprite on page 0; a test then starts an
// effect, lets frames pass with run and samples a page with look. differences turns two such
// samples into a count, which is held against a small bound for "the same" or a lower limit for
// "it is seen". The tests share layers and effects, and several also end a page transition by hand
// to check which page an effect belongs to afterwards.
class RunningEffects : public ScenePictures, public testing::Test {
 protected:
  RunningEffects() {
    // Stepped colours make a shift or zoom measurable. At x = 100, y = 50 red is 100 / 40 * 7 = 14
    // and blue 50 / 20 * 5 = 10, giving 0x0E000A. One red step of 7 stays within the tolerance of
    // differences, two steps of 14 exceed it.
    drawRoom("ROOM.BMP",
             [](int32_t x, int32_t y) { return static_cast<uint32_t>((x / 40 * 7 % 200) << 16 | y / 20 * 5); });
    drawRoom("SEA.BMP",
             [](int32_t x, int32_t y) { return static_cast<uint32_t>((y / 30 * 9 % 200) << 8 | x / 60 * 8); });
    drawPerson("HANA.YMG", 300, 500, [](int32_t, int32_t) { return 0xFFFF0000; });
    drawPerson("TARO.YMG", 300, 500, [](int32_t, int32_t) { return 0xFF00FF00; });
    setUp();
  }
  // Called by the constructor and again by tests that need a fresh start. It is not googletest's
  // SetUp, which is spelled with a capital S, so nothing calls it between the cases of a loop.
  void setUp() {
    layers.Clear();
    layers.SetBackgroundImage("ROOM.BMP", 0);
    layers.SetSpriteImage({0}, "HANA.YMG", SpriteDepth::kKeep);
    layers.PlaceSpriteAtPreset({0}, 0, false);
  }
  void run(int frames) {
    while (frames-- > 0) RunFrame();
  }
  // A few hundred pixels of a page.
  std::vector<uint32_t> look(int page = 0) {
    std::vector<uint32_t> pixels;
    StageCanvas* canvas = scene->page(page);
    // Composing first brings the surface up to date; otherwise the pixels read below could be
    // those of an earlier picture.
    canvas->GetStage()->Compose();
    // 16 rows of 23 columns give 368 samples, in the same order each time, so two results can be
    // compared index by index. The mask drops alpha.
    for (int32_t y = 15; y < 720; y += 45) {
      for (int32_t x = 13; x < 1280; x += 57) pixels.push_back(canvas->GetSurface()->GetPixel(x, y) & 0xFFFFFF);
    }
    return pixels;
  }
  // Counts pixels, not channels: the break leaves after the first channel that is off by more than
  // 12. 0x0D0000 against black counts once, 0x0C0C0C not at all. Both lists must be equally long,
  // since only the size of a bounds the loop.
  static int differences(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
    int count = 0;
    for (size_t i = 0; i < a.size(); ++i) {
      for (int shift = 0; shift < 24; shift += 8) {
        // The casts to int keep the subtraction signed; unsigned values would wrap round when b is
        // the brighter one.
        if (std::abs(static_cast<int>(a[i] >> shift & 0xFF) - static_cast<int>(b[i] >> shift & 0xFF)) > 12) {
          ++count;
          break;
        }
      }
    }
    return count;
  }

  // Bound before the constructor's body runs, so setUp can already use them there; the base class
  // must have made scene by then.
  SceneLayers& layers = scene->layers;
  SceneEffects& effects = scene->effects;
};

// A player who skips, or who has switched effects off, sees the same picture in the end; a saved game remembers it.
TEST_F(RunningEffects, EndWhereTheirInstantFormsDo) {
  // start runs twice per case, once played and once instant, so each lambda has to do its own
  // preparation, such as turning the sprite first.
  const struct {
    const char* what;
    std::function<int()> start;
  } cases[] = {
      {"zoom", [&] { return effects.StartBgZoom(0, 800, 200, "2.5", "2", 300); }},
      {"turn", [&] { return effects.StartBgRot(0, 40, "1.3", 20, 10, {}, 300); }},
      {"blur",
       [&] {
         return effects.StartBgBlur(0, {.x = 700, .y = 300, .toScale = "1.5"}, {.duration = 300, .handOver = true});
       }},
      {"turned blur",
       [&] {
         return effects.StartBgBlur(0, {.toScale = "1.5", .toAngle = "0.1"}, {.duration = 300, .handOver = true});
       }},
      {"blur along points",
       [&] { return effects.StartBgBlurEx(0, "(0,0,1)(900,300,2)", false, {.duration = 300, .handOver = true}); }},
      {"scroll", [&] { return effects.StartBgPanime(0, "100 >4 +8", 100, true, true, false, -1); }},
      {"motion", [&] { return effects.StartSpPanime({0}, "100 >4Z1.5R0.1 -4O200", 100, false); }},
      {"change", [&] { return effects.StartSpChange({0}, "TARO.YMG", "100 l", 2, 100, SpriteDepth::kKeep, 0); }},
      {"change of one who is turned",
       [&] {
         effects.ApplySpPanimeNow({0}, "Z1.4R0.05");
         return effects.StartSpChange({0}, "TARO.YMG", "100 >2", 2, 100, SpriteDepth::kKeep, 0);
       }},
      {"change of one who is turned, at the end",
       [&] {
         effects.ApplySpPanimeNow({0}, "Z1.4R0.05");
         return effects.StartSpChange({0}, "TARO.YMG", "100 >2", 1, 100, SpriteDepth::kKeep, 0);
       }},
      {"motion of one who is turned",
       [&] {
         effects.ApplySpPanimeNow({0}, "R0.05");
         return effects.StartSpPanime({0}, "100 o20,30 Z1.2 >3", 100, false);
       }},
      {"other picture", [&] { return effects.StartSpCfade({0}, "TARO.YMG", 1, 100, SpriteDepth::kKeep); }}};
  const std::vector<uint32_t> plain = look();
  for (const auto& each : cases) {
    setUp();
    // Makes sure that setUp has removed all that the case before left, as the later comparisons
    // would otherwise measure that too.
    ASSERT_EQ(differences(look(), plain), 0) << each.what;
    EXPECT_EQ(each.start(), 0) << each.what;
    run(30);
    EXPECT_TRUE(frameTasks.empty()) << each.what;
    const std::vector<uint32_t> ended = look();
    // The effect must leave a visible change, or the instant form could match it by doing nothing.
    EXPECT_GT(differences(ended, plain), 2) << each.what;
    // As it is shown again from the records.
    layers.ShowView(0);
    // Up to 6 of the 368 samples may differ, which leaves room for rounding at edges.
    EXPECT_LE(differences(look(), ended), 6) << each.what;

    setUp();
    settings.config.sceneEffects = 0;
    EXPECT_EQ(each.start(), 0) << each.what;
    // Switched on again before the frames run; the next case needs it on to be played at all.
    settings.config.sceneEffects = 1;
    scene->run.SetSkip(false);
    run(30);
    EXPECT_LE(differences(look(), ended), 6) << each.what;
  }
}

TEST_F(RunningEffects, FollowThePageChange) {
  layers.SetBackgroundImage("SEA.BMP", 1);
  ASSERT_EQ(effects.StartBgZoom(1, 800, 200, "2", {}, 1000), 0);
  run(10);
  scene->transitions.StartCrossTransition(200);
  run(20);
  scene->transitions.FinishScreenTransition();
  // The zoom was started on page 1, and after the transition its slot is found on page 0 and no
  // longer on page 1.
  EXPECT_TRUE(layers.background(0).effect);
  EXPECT_FALSE(layers.background(1).effect);
  const std::vector<uint32_t> middle = look();
  run(10);
  EXPECT_GT(differences(look(), middle), 2);  // it is seen
  // Stopped before its time, the zoom has to stand at its target: the lines below build the same
  // picture with ApplyBgZoomNow and compare.
  effects.StopLayerEffects(0);
  const std::vector<uint32_t> ended = look();
  layers.SetBackgroundImage("ROOM.BMP", 0);
  layers.SetBackgroundImage("SEA.BMP", 0);
  effects.ApplyBgZoomNow(800, 200, "2", 0);
  EXPECT_EQ(differences(look(), ended), 0);
}

// As the films that a scene shows, which are made in the same way.
TEST_F(RunningEffects, PartsGoWithTheirPage) {
  make("PARTS.TXT", "* TARO.YMG\r\n-400,0\r\nt 5000\r\n-410,0\r\n");
  const std::vector<uint32_t> plain = look();
  // An ASSERT inside the lambda returns from the lambda only, so the test goes on after a failed
  // start.
  const auto begin = [&](int page, int slot) {
    ASSERT_EQ(effects.StartSpParts("PARTS.TXT", 9000, page, slot, true, false, false), 0);
    run(2);
    EXPECT_GT(differences(look(page), plain), 2);
  };
  for (const int slot : {-1, 1, 2}) {
    begin(0, slot);
    if (slot == 2) effects.StopScreenEffectSlot(slot, false);  // at the end of its round
    layers.ResetSceneLayers();
    scene->transitions.StartCrossTransition(200);
    run(2);
    EXPECT_FALSE(frameTasks.empty());
    scene->transitions.FinishScreenTransition();
    // The tasks are given one more frame to go after the transition ends.
    run(1);
    EXPECT_TRUE(frameTasks.empty());
    for (const ScreenEffectRecord& effect : scene->state.run.screenEffects)
      EXPECT_EQ(effect.kind, ScreenEffectRecord::kFree);
    for (const int page : {0, 1}) EXPECT_EQ(differences(look(page), plain), 0);

    // Those of the next page come with it.
    begin(1, slot);
    scene->transitions.StartQuakeTransition(0, 9, 9, 100, {}, false, true, false);
    scene->transitions.FinishScreenTransition();
    scene->transitions.FlipScenePages();
    EXPECT_GT(differences(look(), plain), 2);
    // Flipping back takes the page with the parts away again, and a frame later no task may
    // remain, so the next slot starts clean.
    scene->transitions.FlipScenePages();
    run(1);
    EXPECT_TRUE(frameTasks.empty());
  }
}

TEST_F(RunningEffects, WhoIsNamedAgainMovesOn) {
  ASSERT_EQ(effects.StartSpPanime({0}, "100 >1 <1O0", 100, true), 0);
  // Taken before the next two calls, so that the last line tests the slot of the first motion.
  const EffectSlot motion = layers.sprite({0}).entry->effect;
  EXPECT_EQ(effects.StartSpCfade({0}, "hana.ymg", -1, 100, SpriteDepth::kKeep), 0);
  // The name differs only in case from the picture shown, and the change answers 3 where a start
  // gives 0.
  EXPECT_EQ(effects.StartSpChange({0}, "hana.ymg", "+0", 2, 100, SpriteDepth::kKeep, 0), 3);
  EXPECT_TRUE(motion);
}

TEST_F(RunningEffects, ABackgroundThatWasDrawnOnComesBackByItsName) {
  const std::vector<uint32_t> plain = look();
  layers.ResetSceneLayers();
  ASSERT_EQ(effects.StartBgBlur(0, {.toScale = "2"}, {.duration = 100, .opacity = 100, .direct = true}), 0);
  run(20);
  EXPECT_GT(differences(look(), plain), 20);
  EXPECT_EQ(differences(look(1), plain), 0);  // the other page shows the same file
  // After the reset, page 1 has the drawn-on picture too. Setting the same file name then has to
  // bring back the untouched one, on each page separately.
  layers.ResetSceneLayers();
  EXPECT_GT(differences(look(1), plain), 20);
  layers.SetBackgroundImage("ROOM.BMP", 1);
  EXPECT_EQ(differences(look(1), plain), 0);
  layers.SetBackgroundImage("ROOM.BMP", 0);
  EXPECT_EQ(differences(look(), plain), 0);
}

// The new page is a picture of its own while the old one is still drawn on.
TEST_F(RunningEffects, ATrailDoesNotReachThePageThatFollows) {
  ASSERT_EQ(effects.StartBgBlur(0, {.toScale = "2"}, {.duration = 5000, .opacity = 100, .direct = true}), 0);
  run(20);
  layers.ResetSceneLayers();
  scene->transitions.StartCrossTransition(200);
  run(20);
  scene->transitions.FinishScreenTransition();
  const std::vector<uint32_t> shown = look();
  run(60);
  layers.stage(0)->InvalidateAll();  // as whoever moves does in places
  // Compares the samples exactly, without the tolerance of differences, so even a faint trace of
  // the blur fails.
  EXPECT_EQ(look(), shown);
}

TEST_F(RunningEffects, AnAnimatedBackgroundIsCarriedOver) {
  // The length is given because the data holds zero bytes; without it the string would end at the
  // first one.
  std::string set("YND\0\0\5\xD0\2\0\0\1\0\1\0\0\0\0\0\0\0\2\0\0\0", 24);
  for (const char frame : {0, 1}) set += std::string(1, frame) + std::string("\0\0\0\xF4\1\0\0\0\0\0\0\0\0\0\0", 15);
  set += std::string("\2\0\0\0", 4);
  for (const std::string name : {"ROOM.BMP", "SEA.BMP"})
    set += std::string(1, static_cast<char>(name.size() + 1)) + '\0' + name + std::string(5, '\0');
  make("ANIME/LAND.YND", set);
  drawRoom("ANIME/ROOM.BMP", 0x102030);
  drawRoom("ANIME/SEA.BMP", 0x203040);
  ASSERT_EQ(layers.StartBgAnime("ANIME\\LAND.YND", 0, 0, 0), 0);
  layers.BgAnimeControl(0, 1);
  ASSERT_EQ(pixel(5, 5), 0x102030u);
  run(20);
  layers.ResetSceneLayers();
  EXPECT_EQ(pixelOf(1, 5, 5), 0x102030u);
  scene->transitions.FlipScenePages();
  EXPECT_EQ(pixel(5, 5), 0x102030u);
  EXPECT_EQ(layers.record(0).animationPlays, 1);
  // The first 20 frames did not bring the second picture, so 15 alone could not either. Seeing it
  // now shows that the time already passed was carried over with the page.
  run(15);  // more than half a second in all
  EXPECT_EQ(pixel(5, 5), 0x203040u);
}

TEST_F(RunningEffects, NothingStaysBehindASkip) {
  const std::vector<uint32_t> plain = look();
  effects.StartWeather(0, 3, 200, true, {}, true, true);
  effects.StartQuake(0, 40, 40, -1, "1", true, true, true, 0, false);
  effects.StartBgHazeOrRast(0, 0, 40, 100, 700, -2, 0, 0, true);
  run(20);
  // Shows that something was visible, so the final comparison does not pass merely because nothing
  // had started.
  EXPECT_GT(differences(look(), plain), 2);
  for (int slot = 0; slot < 3; ++slot) effects.StopScreenEffectSlot(slot, true);
  run(1);
  EXPECT_TRUE(frameTasks.empty());
  EXPECT_EQ(differences(look(), plain), 0);
}

}  // namespace
}  // namespace vn
