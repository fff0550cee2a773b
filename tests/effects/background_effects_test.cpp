// What moves, turns and mixes the background of a page.
#include <cmath>

#include "effects/effect_page.h"

namespace vn {
namespace {

// Runs the bg_ effects on a page of 64 by 32 and checks pixels, the stage's view and whether tasks
// remain. SetUp gives the page a picture whose colours tell their own coordinates and gives the
// next page a plain red one, so a pixel shows which page and which spot it came from. begin()
// starts an effect or leaves the reason in code, tick() moves the clock, and tasks.Clear() ends
// whatever still runs. Some effects change the stage's view and leave it so, while others put the
// background back when they end; the last two tests run many of them through the same checks.
class BackgroundEffects : public EffectPage {
 protected:
  BackgroundEffects() : EffectPage({64, 32}) {}
  void SetUp() override {
    EffectPage::SetUp();
    stage().SetBackgroundImage(image.get(), 0, 0, true);
    next->GetStage()->SetBackgroundImage(other.get(), 0, 0, true);
  }
  DrawStage& stage() { return *page->GetStage(); }
  Rect seen() { return stage().backgroundView().source; }

  // Without a colour, a picture holds y in the green byte and x in the blue one: the pixel at (20,
  // 10) is 0x000A14. Expected values below can be read back as source coordinates.
  std::unique_ptr<DibSurface> image = picture({64, 32}), other = picture({64, 32}, 0xFF0000);
};

TEST_F(BackgroundEffects, AZoomMovesThePartThatIsSeen) {
  LayerEffect* zoom = begin("bg_zoom", {48, 8, "2", "2", 1000});
  int32_t end[4];
  EXPECT_EQ(zoom->Query(Args(world, {&end[0], &end[1], &end[2], &end[3]})), 0);
  // At zoom 2 a part of 32 by 16 is seen; around (48, 8) it begins at 48 - 16 = 32 and 8 - 8 = 0.
  EXPECT_EQ((Rect::at(end[0], end[1], end[2], end[3])), Rect::at(32, 0, 32, 16));
  tick(0);
  EXPECT_EQ(pixel(40, 20), 0x001428u);
  tick(500);
  // The fourth word is an exponent on the progress: half the time gives 0.5 squared, a quarter of
  // the way, so the left edge is 32 / 4 = 8 and the width 64 - 32 / 4 = 56.
  EXPECT_EQ(seen(), Rect::at(8, 0, 56, 28));
  tasks.Clear();  // the end counts, however it comes
  EXPECT_EQ(seen(), Rect::at(32, 0, 32, 16));
  EXPECT_EQ(begin("bg_zoom", {32, 16, "1", {}, 0}), nullptr);
  EXPECT_EQ(code, -1);  // at once
  EXPECT_FALSE(stage().backgroundCopy());
  for (const char* zoom : {"0", "-1"}) {
    EXPECT_FALSE(begin("bg_zoom", {32, 16, zoom, {}, 100}));
    EXPECT_EQ(code, 1) << zoom;
  }

  const AssistFunc apply = effects.GetCallbackAssistFunc("bg_zoom");
  EXPECT_EQ(apply(Args(world, {page.get(), 60, 30, "4", &end[0], &end[1], &end[2], &end[3]})), 0);
  // Around (60, 30) the part of 16 by 8 would reach beyond the picture, from 52 to 68, so it is
  // pushed back to 64 - 16 = 48 and 32 - 8 = 24.
  EXPECT_EQ(seen(), Rect::at(48, 24, 16, 8));
  EXPECT_EQ(apply(Args(world, {0, 60, 30, "4"})), -1);
}

TEST_F(BackgroundEffects, ATurnBeginsWithWhatIsSeen) {
  // A zoom without a duration is applied at once, which leaves a view at scale 2 for the turn to
  // begin with.
  begin("bg_zoom", {48, 8, "2", {}, 0});
  const uint32_t corner = pixel(1, 1);
  ASSERT_TRUE(begin("bg_rot", {0, 0, 128, "1", {}, 1000}));
  tick(0);
  EXPECT_NEAR(pixel(1, 1) & 0xFF, corner & 0xFF, 1);
  tick(500);
  EXPECT_EQ(stage().backgroundView().angle, 64);
  // Halfway from the scale 2 that was seen to the wanted 1. Starting from the plain picture would
  // give 1 here.
  EXPECT_EQ(stage().backgroundView().scale, 1.5);
  tick(500);
  EXPECT_EQ(stage().backgroundView().angle, 128);
  EXPECT_TRUE(tasks.empty());
}

TEST_F(BackgroundEffects, AZoomBeginsWithWhatIsSeenOfATurnedPicture) {
  for (const int32_t angle : {0, 512, 40, -40}) {
    begin("bg_rot", {5, 3, angle, "2", {}, 0});
    const uint32_t before = pixel(20, 10);
    ASSERT_TRUE(begin("bg_zoom", {48, 8, "2", {}, 1000}));
    tick(0);
    // The first frame has to match exactly, although the view was turned and the zoom ends
    // upright.
    EXPECT_EQ(pixel(20, 10), before) << angle;
    tick(999);
    const uint32_t last = pixel(20, 10);
    tick(1);
    EXPECT_EQ(seen(), Rect::at(32, 0, 32, 16)) << angle;
    // Blue and green are compared apart, since a difference of one in green would be 256 in the
    // whole number. The frame before the end may differ by one step from the final view, so no
    // jump is seen.
    EXPECT_NEAR(pixel(20, 10) & 0xFF, last & 0xFF, 1) << angle;
    EXPECT_NEAR(pixel(20, 10) >> 8, last >> 8, 1) << angle;
  }
}

TEST_F(BackgroundEffects, ABlurLeavesTheViewWithWhichItEnds) {
  const struct {
    const char *scale, *angle;
    int32_t x, y;
  } cases[] = {{"2", "0", 40, 10}, {"1.5", "0.1", 32, 16}, {"2", "-0.2", 20, 20}, {"0.5", "0", 32, 16}};
  for (const auto& each : cases) {
    // The round before ended with a view that stays, so the plain picture has to be set again.
    stage().SetBackgroundImage(image.get(), 0, 0, true);
    // The same once without a view that stays: its last frame.
    const auto run = [&](int32_t keeps) {
      auto* blur =
          begin("bg_blur", {0, each.x, each.y, {}, {}, each.scale, each.angle, 100, 255, {}, {}, 0, 0, 0, 1, 0, keeps});
      EXPECT_TRUE(blur);
      tick(0);
    };
    run(0);
    tick(99);
    std::vector<uint32_t> before;
    for (int x = 18; x < 46; x += 6) before.push_back(pixel(x, 16));
    tick(1);
    EXPECT_EQ(pixel(20, 10), 0x000A14u);  // the plain picture again
    // With the last word 1 the final view remains on the stage. It is drawn by other means than
    // the blur's frames, hence the tolerance of 2.
    run(1);
    tick(100);
    EXPECT_TRUE(tasks.empty());
    for (int i = 0; i < 5; ++i) {
      const uint32_t after = pixel(18 + 6 * i, 16);
      EXPECT_NEAR(after & 0xFF, before[i] & 0xFF, 2) << each.scale << " " << each.angle << " " << i;
      EXPECT_NEAR(after >> 8, before[i] >> 8, 2) << each.scale << " " << each.angle << " " << i;
    }
  }
}

TEST_F(BackgroundEffects, ABlurTrailsAlongPointsOrInTheImageItself) {
  // One point makes no path; the blur along points is refused with 3.
  EXPECT_FALSE(begin("bg_blur", {"(1,2,1)", 0, 100, 255}));
  EXPECT_EQ(code, 3);
  ASSERT_TRUE(begin("bg_blur", {"(0,0,1)(64,0,2)(64,32,1)", 1, 200, 128}));
  tick(0);
  tick(100);
  EXPECT_NE(pixel(20, 10), 0x000A14u);
  tasks.Clear();
  EXPECT_EQ(pixel(20, 10), 0x000A14u);
  // A mirrored copy is drawn on the image, which keeps it.
  ASSERT_TRUE(begin("bg_blur", {0, 32, 16, {}, {}, {}, {}, 100, 255, {}, {}, 1, 0, 1}));
  // Mirrored from side to side: x 20 shows 63 - 20 = 43, which is 0x2B, and y stays 10.
  EXPECT_EQ(pixel(20, 10), 0x000A2Bu);
  tick(0);
  tick(100);
  // The image itself is read here, not the page, and the mask drops the byte above the colour.
  EXPECT_EQ(image->GetPixel(20, 10) & 0xFFFFFF, 0x000A2Bu);
  store("SYS\\STAR.YMG", {64, 32}, 0x00FF00);
  ASSERT_TRUE(begin("bg_blur", {0, 32, 16, {}, {}, {}, {}, 100, 255, {}, "SYS\\STAR.YMG"}));
  EXPECT_EQ(pixel(20, 10), 0x00FF00u);
  EXPECT_FALSE(begin("bg_blur", {0, 32, 16, {}, {}, {}, {}, 100, 255, {}, "SYS\\NONE.YMG"}));
  EXPECT_EQ(code, 4);
}

TEST_F(BackgroundEffects, RowsWaver) {
  // A quarter of the sine is 8 rows away.
  LayerEffect* wave = begin("bg_rast", {8, 32, 1000, 0, 100, 100, 1, 0});
  stage().setBackgroundColor(0x00FF00);
  tick(0);
  EXPECT_EQ(pixel(20, 8), 0x000814u);  // it swells
  tick(50);
  // Halfway through the 100 of swelling the push is about half of the full 8: x 17 instead of 20.
  EXPECT_EQ(pixel(20, 7), 0x000711u);
  tick(950);
  // Now the full push: row 8 shows x 20 - 8 = 12 and, half a wave further down, row 24 shows 20 +
  // 8 = 28. Where a row has moved away from the edge, the page's colour lies beside it.
  EXPECT_EQ(pixel(20, 8), 0x00080Cu);
  EXPECT_EQ(pixel(3, 8), 0x00FF00u);
  EXPECT_EQ(pixel(20, 24), 0x00181Cu);
  EXPECT_EQ(control(wave, {}), 0);
  // The first call begins the end, the second finds it begun already.
  EXPECT_EQ(control(wave, {}), 1);
  tick(1000);
  EXPECT_EQ(pixel(20, 8), 0x00080Cu);  // it begins to fade with its next frame, from where it was
  tick(50);
  EXPECT_NE(pixel(3, 16), 0x00FF00u);
  tick(50);
  EXPECT_TRUE(tasks.empty());
  EXPECT_EQ(pixel(3, 8), 0x000803u);

  // Neither a list without brackets nor a missing one gives any waves.
  for (const ArgValue& text : {ArgValue("1,0,4"), ArgValue(0)}) {
    EXPECT_FALSE(begin("bg_haze", {text, 32, 1000, 0, 0, 0, 0}));
    EXPECT_EQ(code, 6);
  }
  ASSERT_TRUE(begin("bg_haze", {"(1,0,4)(0,0,4)", 32, 1000, 0, 0, 0, 0}));
  tick(0);
  EXPECT_EQ(pixel(20, 0), 0x000418u);   // both waves push by four
  EXPECT_EQ(pixel(20, 16), 0x001014u);  // one pulls
  EXPECT_FALSE(begin("bg_rast", {8, 32, 1000, 0, 0, 0, 0}));
  EXPECT_EQ(code, 3);  // the view is in use
}

TEST_F(BackgroundEffects, AWaveRunsOnOnTheOtherPage) {
  constexpr uint32_t kBeside = 0x00FF00;
  for (DrawStage* each : {&stage(), next->GetStage()}) each->setBackgroundColor(kBeside);
  LayerEffect* first = begin("bg_rast", {8, 32, 1000, 0, 0, 100, 1, 0});
  tick(0);
  tick(250);
  std::unique_ptr<LayerEffect> second = effects.CreateObjectByName("bg_rast");
  // The pointer is taken before startEffect receives the ownership, because second is empty
  // afterwards.
  LayerEffect* running = second.get();
  // The wave starts with other numbers than the first one, so the edges can agree only if TakeOver
  // brings over the running wave and its time.
  ASSERT_EQ(startEffect(std::move(second), tasks, next.get(), Args(world, {1, 5, 9, 0, 0, 0, 1, 0})), 0);
  EXPECT_EQ(running->TakeOver(*first), 0);
  tick(10);
  // The two pages hold different pictures, so just the places where the colour beside the picture
  // shows are compared, row by row. The picture's green goes up to 31 and cannot be mistaken for
  // it.
  next->GetStage()->Compose();
  page->GetStage()->Compose();
  for (int y = 0; y < 32; ++y)
    EXPECT_EQ(next->GetSurface()->GetPixel(2, y) == kBeside, page->GetSurface()->GetPixel(2, y) == kBeside);
  // A wave is not taken over from an effect of another kind.
  EXPECT_EQ(running->TakeOver(*effects.CreateObjectByName("bg_haze")), 1);
}

TEST_F(BackgroundEffects, ALoopJoinsThePictureWithItself) {
  const struct {
    int32_t direction;
    // A quarter of 64 columns is 16 and of 32 rows is 8; the opposite directions give 48 and 24.
    // The last corner shows the join: x 63 + 16 = 79 comes round to 15, 0x0F.
    uint32_t first, last;  // in the corners, after a quarter of a round
  } cases[] = {{0, 0x000010, 0x001F0F}, {1, 0x000030, 0x001F2F}, {2, 0x000800, 0x00073F}, {3, 0x001800, 0x00173F}};
  for (const auto& each : cases) {
    ASSERT_TRUE(begin("bg_loop", {each.direction, 1000, 2, 0}));
    EXPECT_EQ(pixel(0, 0), 0u);
    tick(0);
    tick(250);
    EXPECT_EQ(pixel(0, 0), each.first) << each.direction;
    EXPECT_EQ(pixel(63, 31), each.last) << each.direction;
    tick(1749);
    EXPECT_FALSE(tasks.empty());
    tick(1);  // two rounds last two periods
    EXPECT_TRUE(tasks.empty());
    EXPECT_EQ(pixel(0, 0), 0u);
  }
  LayerEffect* endless = begin("bg_loop", {0, 100, 0, 0});
  tick(0);
  tick(100000);
  // An endless loop is not cut off but runs its round to the end. 100000 is a whole number of
  // rounds of 100, so one full round is still to go.
  control(endless, {0});
  tick(99);
  EXPECT_FALSE(tasks.empty());
  tick(1);
  EXPECT_TRUE(tasks.empty());
}

TEST_F(BackgroundEffects, ACrossFadeGoesToTheOtherPageAndBack) {
  ASSERT_TRUE(begin("bg_cross", {1000, 1, 1, 0, 0}));
  // Emptied after the start, so a fade that read the other picture anew would not turn red.
  other->FillArgb(0);  // which is kept as it was
  tick(0);
  tick(500);
  EXPECT_EQ(pixel(20, 10), 0xFF0000u);
  tick(250);
  // A quarter of the time before the end the way back is half done: red 255 / 2 is 0x7F, green 10
  // / 2 is 5 and blue 20 / 2 is 0x0A.
  EXPECT_EQ(pixel(20, 10), 0x7F050Au);
  tick(250);
  EXPECT_TRUE(tasks.empty());
  EXPECT_EQ(pixel(20, 10), 0x000A14u);
  // One row more is enough for the fade to be refused, as the two pictures have to be of the same
  // size.
  const auto larger = picture({64, 33}, 0);
  next->GetStage()->SetBackgroundImage(larger.get(), 0, 0, false);
  EXPECT_FALSE(begin("bg_cross", {1000, 1, 0, 0, 0}));
  EXPECT_EQ(code, 4);
}

TEST_F(BackgroundEffects, AMotionScrollsTheViewOrAllThatIsSeen) {
  DibSurface dot;
  const auto person = sprite(dot, 0xFFFFFF, {30, 10, 34, 14});
  for (const int32_t mode : {0, 1, 2, 3}) {
    // Bit 0 asks for the colour beyond the edge of the picture, bit 1 for scrolling the sprites
    // along with the background.
    const bool fills = mode & 1, composed = mode & 2;
    ASSERT_TRUE(begin("bg_panime", {"100 P8,4 P0,0", 100, fills, composed, 0, 0, 0}));
    tick(0);
    tick(100);
    EXPECT_EQ(pixel(10, 10), 0x000E12u) << mode;
    // At (8, 4) this pixel shows what lies at (31, 11). The sprite covers that spot, so it is seen
    // here only when it scrolls too.
    EXPECT_EQ(pixel(23, 7), composed ? 0xFFFFFFu : 0x000B1Fu) << mode;
    if (fills) {
      // x 60 + 8 lies outside of the 64 columns.
      EXPECT_EQ(pixel(60, 10), 0x0000FFu) << mode;
    }
    tick(100);
    EXPECT_TRUE(tasks.empty());
    EXPECT_EQ(pixel(10, 10), 0x000A0Au) << mode;
    EXPECT_EQ(pixel(31, 11), 0xFFFFFFu) << mode;
  }
  stage().PrepareBackground(0, 0, 128, 64, nullptr);
  // The picture is stretched to twice its size, so the pixel comes from about half its
  // coordinates.
  EXPECT_EQ(pixel(20, 10), 0x000409u);
  ASSERT_TRUE(begin("bg_panime", {"100 P0,0", 100, 65535}));
  EXPECT_EQ(pixel(20, 10), 0x000A14u);  // also while it stands still
  tasks.Clear();
  ASSERT_TRUE(begin("bg_panime", {"100 P0,0", 100, 65535, 1, 1, 1, 0}));  // the other words don't count then
  for (int i = 0; i < 2; ++i) tick(100);
  EXPECT_TRUE(tasks.empty());
  int32_t x = 0, y = 0;
  EXPECT_EQ(effects.GetCallbackAssistFunc("bg_panime")(Args(world, {page.get(), "P8,4", &x, &y})), 0);
  // The place is handed back through the two addresses and must be the one the stage has taken.
  EXPECT_EQ(stage().backgroundOffset(), (Point{x, y}));
  EXPECT_FALSE(begin("bg_panime", {"what", 100, 65535}));
  EXPECT_EQ(code, 2);
}

// Whatever moves a picture that does not cover the page, nothing that stood there before is seen beside it.
TEST_F(BackgroundEffects, BesideASmallPictureLiesTheColour) {
  store("SYS\\EYE.YMG", {6, 4});
  game.make("SYS/EYES.TXT", "* EYE.YMG\r\n50,20\r\nt 300\r\n1,2\r\n");
  const struct {
    const char* what;
    std::string_view name;
    std::vector<ArgValue> words;
  } all[] = {{"zoom", "bg_zoom", {10, 10, "2", {}, 300}},
             {"zoom out", "bg_zoom", {10, 10, "0.5", {}, 300}},
             {"turn", "bg_rot", {0, 0, 64, "1", {}, 300}},
             {"blur", "bg_blur", {0, 10, 10, "0.5", {}, "0.9", {}, 300, 255}},
             {"blur with a trail", "bg_blur", {0, 10, 10, "0.5", {}, "0.9", {}, 300, 100}},
             {"turned blur", "bg_blur", {0, 10, 10, "0.5", "0.2", "0.9", "0.1", 300, 100}},
             {"blur along points", "bg_blur", {"(9,9,0.5)(20,20,2)", 0, 300, 255}},
             {"raster", "bg_rast", {8, 32, 300, 100, 100, 100, 0, 0}},
             {"haze", "bg_haze", {"(1,0,4)", 32, 300, 100, 100, 100, 1, 0}},
             {"loop", "bg_loop", {0, 300, 1, 0}},
             {"loop up", "bg_loop", {2, 300, 1, 0}},
             {"cross-fade", "bg_cross", {300, 1, 0, 0, 0}},
             {"cross-fade from a copy", "bg_cross", {300, 1, 2, 1, 0}},
             {"scroll", "bg_panime", {"300 >2+", 300, 65535}},
             {"scroll in a copy", "bg_panime", {"300 >2+", 300, 1, 0, 0, 0, 0}},
             {"scroll all", "bg_panime", {"300 >2+", 300, 1, 1, 1, 0, 0}},
             {"quake", "quake", {3, 30, 9, 300, {}, 0, 1, 1, 0}},
             {"quake with a frame", "quake", {3, 30, 9, 300, {}, 1, 1, 1, 0}},
             {"parts", "sp_parts", {"SYS/EYES.TXT", 0, 0, 5, 0, 1.0, 0, 1, 0, 1, 1}}};
  const Rect part{1, 1, 60, 30};
  const auto old = picture({64, 32}, 0xFF0000), tiny = picture({40, 20});
  // Neither the small picture nor the blue behind it has any red, so a single pixel with red in it
  // betrays the old picture. The whole page is searched.
  const auto oldIsSeen = [&] {
    page->GetStage()->Compose();
    for (int32_t i = 0; i < 64 * 32; ++i) {
      if (page->GetSurface()->GetPixel(i % 64, i / 64) & 0xFF0000) return true;
    }
    return false;
  };
  for (const auto& each : all) {
    // The small picture of 40 by 20 ends at (40, 20) or, moved, at (28, 14); the probe at (50, 30)
    // lies beside it both times.
    for (const Point at : {Point{0, 0}, {-12, -6}}) {
      // The next page is treated alike because the cross-fades show it as well.
      for (DrawStage* stage : {page->GetStage(), next->GetStage()}) {
        stage->SetBackgroundImage(old.get(), 0, 0, true);
        stage->PrepareBackground(0, 0, 64, 32, &part);  // also in the copy
        // Composing puts the old picture on the surface before it is replaced, so an effect that
        // leaves a spot undrawn would let it show through.
        stage->Compose();
        stage->setBackgroundColor(0x0000FF);
        stage->SetBackgroundImage(tiny.get(), at.x, at.y, true);
      }
      EXPECT_FALSE(oldIsSeen());
      EXPECT_EQ(pixel(50, 30), 0x0000FFu);
      ASSERT_TRUE(begin(each.name, each.words)) << each.what;
      // Eight ticks of 50 make 400, more than the 300 the effects last, so their end is looked at
      // too.
      for (int i = 0; i < 8; ++i) {
        ASSERT_FALSE(oldIsSeen()) << each.what << ", frame " << i << " at " << at.x;
        tick(50);
      }
      EXPECT_TRUE(tasks.empty()) << each.what;
      EXPECT_FALSE(oldIsSeen()) << each.what;
    }
  }
}

// However an effect ends, the page shows its background, and no task is left.
TEST_F(BackgroundEffects, NothingIsLeftBehind) {
  const struct {
    const char* name;
    std::vector<ArgValue> words;
    // Marks the effects that work by changing the stage's own view; what remains after the image
    // has died depends on it.
    bool changesView = false;
  } all[] = {{"bg_zoom", {10, 10, "2", {}, 1000}, true},
             {"bg_rot", {0, 0, 64, "2", {}, 1000}, true},
             {"bg_blur", {0, 10, 10, {}, {}, "2", "0.1", 1000, 100}},
             {"bg_rast", {8, 32, 1000, 0, 0, 100, 1, 0}},
             {"bg_haze", {"(1,0,4)", 32, 1000, 0, 0, 0, 0}},
             {"bg_loop", {0, 1000, 0, 0}},
             {"bg_cross", {1000, 0, 0, 0, 0}},
             {"bg_panime", {"1000 >8", 1000, 1, 1, 1, 0, 0}},
             {"quake", {0, 9, 9, 0, {}, 1, 1, 1, 0}}};
  for (const auto& each : all) {
    const auto run = [&] {
      ASSERT_TRUE(begin(each.name, each.words)) << each.name;
      tick(0);
      tick(100);
      page->GetStage()->Compose();
    };
    run();
    const auto another = picture({64, 32}, 0x123456);  // somebody shows something else
    // The background is changed behind the effect's back; its end must not bring the former
    // picture back.
    stage().SetBackgroundImage(another.get(), 0, 0, true);
    tasks.Clear();
    EXPECT_EQ(pixel(30, 15), 0x123456u) << each.name;
    stage().SetBackgroundImage(image.get(), 0, 0, true);
    run();
    page->SwapBackground(next.get());  // the effect goes with its picture
    tick(10);
    tasks.Clear();
    // The page has received the red picture of the next one, and ending the effect must not touch
    // it.
    EXPECT_EQ(pixel(30, 15), 0xFF0000u) << each.name;
    page->SwapBackground(next.get());
    stage().SetBackgroundImage(image.get(), 0, 0, true);
    run();
    // The new picture replaces the old one, which is destroyed while the effect still runs. Where
    // the view was changed something of it remains to be seen; otherwise the page falls back to
    // its blue.
    image = picture({64, 32});  // the image dies, of which a view stays
    tick(10);
    tasks.Clear();
    EXPECT_EQ(pixel(30, 15) == 0x0000FF, !each.changesView) << each.name;
    stage().SetBackgroundImage(image.get(), 0, 0, true);
    EXPECT_EQ(pixel(30, 15), 0x000F1Eu) << each.name;
    EXPECT_FALSE(stage().hideMain) << each.name;
    run();
    // The old page is destroyed with the effect still in the task list, and the effect has to
    // notice at its next tick and end by itself.
    page = std::make_unique<SceneOverlayCanvas>();  // and the page
    tick(10);
    EXPECT_TRUE(tasks.empty()) << each.name;
    // The new page starts empty, so size, next page, colour and picture are set again for the next
    // effect in the list.
    page->Create(64, 32, 32, kWithOverlay);
    page->SetNextCanvas(next.get());
    stage().SetBackgroundColorValue(0x0000FF, true);
    stage().SetBackgroundImage(image.get(), 0, 0, true);
  }
}

}  // namespace
}  // namespace vn
