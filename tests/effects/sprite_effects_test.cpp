/*
 * Runs the effects that fade, change and move single sprites, and checks opacity, place and
 * composed pixels at chosen moments. A typical test begins an effect on a small blue page with red
 * sprites, ticks once to set its starting time, and then ticks on to the half or the end. The
 * sprites belong to the test, so some are destroyed while an effect still uses them, and Weak
 * pointers show whether the effect itself has gone. The last test takes its effect from a library
 * of its own.
 */
#include <gtest/gtest.h>

#include "effects/effect_page.h"
#include "effects/sprite/sp_fade_effect.h"
#include "objects/compositor/color_rect_sprite.h"

namespace vn {
namespace {

using SpriteEffects = EffectPage;

TEST_F(SpriteEffects, FadeEntriesRunOnClocksOfTheirOwn) {
  ColorRectSprite first, second;
  first.Setup(4, 4, 0xFFFFFFFF, 10, 20);
  second.Setup(4, 4, 0xFFFFFFFF, 0, 0);
  first.SetVisible(false);
  second.SetOpacity(128);
  auto* fade = static_cast<SpFadeEffect*>(begin("sp_fade", {2, 0, 1}));
  ASSERT_TRUE(fade);
  // Two entries were asked for, so index 2 is out of range.
  EXPECT_EQ(fade->SetEntry(2, &first, {}), 1);
  EXPECT_EQ(fade->SetEntry(0, &first, {.in = true, .duration = 1000, .delay = 100, .move = {{{110, 220}, 2}}}), 0);
  EXPECT_EQ(first.GetOpacity(), 0);
  EXPECT_TRUE(timing.drawsWhileIdle());
  tick(0);
  tick(100);
  EXPECT_FALSE(first.IsVisible());                                            // it waits
  // The clock of an entry starts at the next tick: this one runs from 350 to 851 ms, while the
  // first, after its delay, runs from 100 to 1100.
  EXPECT_EQ(fade->SetEntry(1, &second, {.in = false, .duration = 1000}), 0);  // from half its way: 501 ms
  tick(250);
  EXPECT_TRUE(first.IsVisible());
  tick(250);
  // At 600 ms the first is halfway, with opacity 127. Its motion goes by the square, 0.5 * 0.5 =
  // 0.25, so x is 10 + 25 and y is 20 + 50.
  EXPECT_EQ(first.GetOpacity(), 127);
  EXPECT_EQ(first.GetX(), 35);  // a quarter of the way
  EXPECT_EQ(first.GetY(), 70);
  EXPECT_EQ(second.GetOpacity(), 65);
  tick(252);
  EXPECT_FALSE(second.IsVisible());
  EXPECT_EQ(second.GetOpacity(), 255);  // ready to be shown plainly
  tick(248);
  EXPECT_EQ(first.GetOpacity(), 255);
  EXPECT_EQ(first.GetX(), 110);
  EXPECT_TRUE(fade->IsRunning());
  // The end was reached at 1100, but the effect stops running only with the next tick.
  tick(1);
  EXPECT_FALSE(fade->IsRunning());
  EXPECT_FALSE(timing.drawsWhileIdle());
  EXPECT_TRUE(tasks.Contains(fade));  // for the next fade
}

TEST_F(SpriteEffects, FadesAreControlledByWordsToo) {
  EXPECT_EQ(begin("sp_fade", {0, 0, 0}), nullptr);
  EXPECT_EQ(code, 1);
  auto node = std::make_unique<ColorRectSprite>();
  node->Setup(4, 4, 0xFFFFFFFF, 0, 0);
  // Here the words name the node by a handle, not by its address as in the cross-fades below.
  const auto handle = static_cast<int32_t>(world.handles.handleOf(node.get(), Family::kNode));
  LayerEffect* fade = begin("sp_fade", {1, 1, 0});
  const auto control = [&](std::initializer_list<ArgValue> values) { return fade->Control(Args(world, values)); };
  EXPECT_EQ(control({0}), 0);
  EXPECT_EQ(control({2, 1, handle, 100, 0, 0}), 1);
  EXPECT_EQ(control({1, 0, handle, 100, 0, 1, 7, 8, -2}), 0);  // shown already: only the place changes, at once
  EXPECT_EQ(fade->Query(Args(world, {})), 1);
  tick(0);
  tick(1);
  EXPECT_EQ(node->GetX(), 7);
  EXPECT_EQ(control({2, 0, handle, 1000, 0, 0}), 0);
  tick(0);
  tick(500);
  // The word 0 ends a fade at once: the node, half gone, is hidden as if the time were over.
  EXPECT_EQ(control({0}), 0);
  EXPECT_FALSE(node->IsVisible());
  node->SetVisible(true);
  EXPECT_EQ(control({2, 0, handle, 1000, 0, 0}), 0);
  // With its node gone the fade has nothing left to do, and at the next tick the effect leaves the
  // list.
  node.reset();  // a script may destroy what fades
  tick(16);
  EXPECT_FALSE(tasks.Contains(fade));  // which ends with its fades
}

TEST_F(SpriteEffects, OverlappingSpritesChangeWithoutTheBackgroundBetween) {
  DibSurface oldImage, newImage;
  auto old = sprite(oldImage, 0xFF0000, {-2, 0, 8, 6});
  // The two share columns 4 to 7 and rows 2 to 5.
  auto next = sprite(newImage, 0xFF0000, {4, 2, 12, 12});
  auto effect = Weak<LayerEffect>(begin("sp_cfade", {next.get(), old.get(), 50, 1000, 0}));
  ASSERT_TRUE(effect);
  EXPECT_EQ(pixel(5, 3), 0xFF0000u);
  EXPECT_EQ(pixel(10, 3), 0x0000FFu);  // the new one waits for the first frame
  tick(16);
  tick(500);
  EXPECT_EQ(pixel(5, 3), 0xFF0000u);  // red goes into red
  // At half time the old sprite has 128 of 255 and the new one 127. Where they overlap the shares
  // add up to full red; elsewhere the blue page shows through.
  EXPECT_EQ(pixel(1, 1), 0x80007Eu);
  EXPECT_EQ(pixel(5, 1), 0x80007Eu);
  EXPECT_EQ(pixel(10, 7), 0x7F007Fu);
  tick(500);
  EXPECT_FALSE(effect);
  EXPECT_EQ(pixel(1, 1), 0x0000FFu);
  EXPECT_EQ(pixel(10, 3), 0xFF0000u);
}

// Also pictures that have no alpha, a colour key, or a palette.
TEST_F(SpriteEffects, OpaquePicturesChangeWithoutTheBackgroundBetween) {
  enum Look { kAlpha, kOpaque, kKeyed, kPalette };
  for (const Look from : {kAlpha, kOpaque, kKeyed, kPalette}) {
    for (const Look to : {kAlpha, kOpaque, kKeyed, kPalette}) {
      DibSurface images[2];
      // Declared after the images, so the sprites are destroyed before the pictures they show.
      Sprite sprites[2];
      for (int i = 0; i < 2; ++i) {
        const Look look = i == 0 ? from : to;
        DibSurface& image = images[i];
        image.Create(8, 6, look == kPalette ? 8 : 32, kPlainSurface);
        if (look == kPalette) {
          // All four looks give the same red: by index 1 of the palette, or by a fill whose top
          // byte is 0 where alpha is not in use.
          constexpr uint32_t kColors[] = {0x00FF00, 0xFF0000};
          image.SetPalette(kColors, 2, 0);
          image.Fill(1, 0, 0);
        } else {
          image.FillArgb(look == kAlpha ? 0xFFFF0000 : 0xFF0000);
          image.setHasAlpha(look == kAlpha);
        }
        if (look == kKeyed) {
          image.SetPixel(0, 0, 0x00FF00);
          image.SetColorKeyRGB(0, 255, 0);
        }
        sprites[i].SetImage(&image, nullptr, 0, 0);
        page->GetStage()->mainList.Insert(&sprites[i], 100, 0);
      }
      ASSERT_TRUE(begin("sp_cfade", {&sprites[1], &sprites[0], 50, 1000, 0}));
      EXPECT_EQ(pixel(5, 3), 0xFF0000u);
      tick(16);
      for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(pixel(5, 3), 0xFF0000u) << from << " to " << to;
        // Transparent in both pictures, so the page must show there all the time.
        if (from == kKeyed && to == kKeyed) {
          EXPECT_EQ(pixel(0, 0), 0x0000FFu);
        }
        tick(300);
      }
      tick(200);
      // 16 ms for the start and 1100 since then, so the change of 1000 ms is over.
      EXPECT_EQ(pixel(5, 3), 0xFF0000u);
      EXPECT_FALSE(sprites[0].IsVisible());
    }
  }
}

TEST_F(SpriteEffects, SpritesApartFadeByThemselves) {
  DibSurface oldImage, newImage, outImage;
  auto old = sprite(oldImage, 0xFF0000, {0, 0, 4, 4});
  auto next = sprite(newImage, 0xFF0000, {8, 0, 12, 4});
  auto effect = Weak<LayerEffect>(begin("sp_cfade", {next.get(), old.get(), 50, 100, 1}));
  EXPECT_TRUE(timing.drawsWhileIdle());
  tick(0);
  tick(50);
  EXPECT_EQ(old->GetOpacity(), 128);
  EXPECT_EQ(next->GetOpacity(), 127);
  // Cancel goes on to the end state, not back to the start: the old sprite is hidden and the new
  // one is full.
  effect->Cancel();
  EXPECT_FALSE(old->IsVisible());
  EXPECT_EQ(next->GetOpacity(), 255);
  tick(0);
  EXPECT_FALSE(timing.drawsWhileIdle());

  // One that cannot be seen is left as it is, and a new sprite that dies ends the effect.
  auto outside = sprite(outImage, 0xFF0000, {20, 0, 24, 4});
  effect = begin("sp_cfade", {outside.get(), next.get(), 50, 100, 0});
  tick(0);
  tick(50);
  EXPECT_EQ(outside->GetOpacity(), 255);
  EXPECT_EQ(next->GetOpacity(), 128);
  // Only the new sprite dies here; the old one, next, is still alive and half faded.
  outside.reset();
  tick(1);
  EXPECT_FALSE(effect);
}

// A ghost does not flash when it goes, or changes its face.
TEST_F(SpriteEffects, WhatIsHalfSeenFadesFromThere) {
  DibSurface oldImage, newImage;
  // The first place overlaps the old sprite and the second lies apart; in both cases the first
  // frame must leave the ghost as it was.
  for (const Rect& place : {Rect{0, 0, 4, 4}, Rect{8, 0, 12, 4}}) {
    auto old = sprite(oldImage, 0xFF0000, {0, 0, 4, 4});
    old->SetOpacity(128);
    const uint32_t before = pixel(1, 1);
    auto next = sprite(newImage, 0xFF0000, place);
    begin("sp_cfade", {next.get(), old.get(), 50, 1000, 0});
    tick(0);
    EXPECT_EQ(pixel(1, 1), before);
    tick(1000);
  }
}

TEST_F(SpriteEffects, WhoFadesInMayMoveMeanwhile) {
  DibSurface oldImage, newImage;
  auto old = sprite(oldImage, 0xFF0000, {0, 0, 4, 4}), next = sprite(newImage, 0xFF0000, {8, 0, 12, 4});
  const Weak<LayerEffect> fade(begin("sp_cfade", {next.get(), old.get(), 50, 1000, 0}));
  ASSERT_TRUE(begin("sp_panime", {next.get(), "1000 P8,4", 1000, 0, 0}));
  tick(0);
  tick(500);
  EXPECT_TRUE(fade);
  EXPECT_EQ(old->GetOpacity(), 128);
  // The path goes to y 4 in 1000 ms, so it is at 2 halfway. Moving the sprite must not end its
  // fade.
  EXPECT_EQ(next->GetY(), 2);
  // The change back uses the same two sprites, and the older fade gives way at the next tick.
  EXPECT_TRUE(begin("sp_cfade", {old.get(), next.get(), 50, 1000, 0}));
  tick(0);
  EXPECT_FALSE(fade);  // another one has taken over
}

// And stays one, whatever its new face comes with.
TEST_F(SpriteEffects, AGhostChangesAsOne) {
  // Both sprites have opacity 128 and the same picture, so each frame must equal the one before
  // the change. These words follow the two sprites; sp_change is tried with 0, 1 and 2 in the
  // second of them.
  const std::pair<std::string_view, std::vector<ArgValue>> changes[] = {{"sp_cfade", {50, 1000, 0}},
                                                                        {"sp_change", {"1000 +0", 0, 50, 0, 1000, 0}},
                                                                        {"sp_change", {"1000 +0", 1, 50, 0, 1000, 0}},
                                                                        {"sp_change", {"1000 +0", 2, 50, 0, 1000, 0}}};
  for (const auto& [name, more] : changes) {
    DibSurface oldImage, newImage;
    auto old = sprite(oldImage, 0xFF0000, {0, 0, 4, 4}), next = sprite(newImage, 0xFF0000, {0, 0, 4, 4});
    old->SetOpacity(128);
    next->SetOpacity(128);
    // Hidden before the first pixel is read, so that this shows the old ghost alone.
    next->SetVisible(false);
    const uint32_t before = pixel(1, 1);
    std::vector<ArgValue> words{next.get(), old.get()};
    words.insert(words.end(), more.begin(), more.end());
    ASSERT_TRUE(begin(name, words)) << name;
    for (tick(0); !tasks.empty(); tick(100)) EXPECT_EQ(pixel(1, 1), before) << name;
    EXPECT_EQ(pixel(1, 1), before) << name;
    EXPECT_FALSE(old->IsVisible());
  }
}

// Scripts may show and hide the same sprite again and again, also before it has quite gone.
TEST_F(SpriteEffects, WhoLeavesMayComeBack) {
  DibSurface image;
  const uint32_t empty = pixel(1, 1);
  auto own = sprite(image, 0xFF0000, {0, 0, 4, 4});
  // 1100 lets the fade out finish and 400 breaks into it; the way back is complete after 1000 ms
  // in both cases.
  for (const uint32_t after : {1100, 400}) {
    begin("sp_cfade", {0, own.get(), 50, 1000, 0});
    tick(0);
    tick(after);
    begin("sp_cfade", {own.get(), 0, 50, 1000, 0});
    for (const uint32_t time : {0, 500, 400}) tick(time);
    EXPECT_TRUE(own->IsVisible());
    tick(100);
    EXPECT_EQ(own->GetOpacity(), 255);
    EXPECT_TRUE(tasks.empty());
  }
  begin("sp_cfade", {0, own.get(), 50, 1000, 0});
  for (const uint32_t time : {0, 1000}) tick(time);
  // A sprite that has faded out like this still shows nothing when made visible, unlike one after
  // sp_fade, which is left with opacity 255.
  own->SetVisible(true);
  EXPECT_EQ(pixel(1, 1), empty);  // a motion can let it appear
}

TEST_F(SpriteEffects, ACrossFadeThatCannotBeginChangesNothing) {
  DibSurface image;
  auto shown = sprite(image, 0xFF0000, {0, 0, 4, 4});
  ColorRectSprite panel;
  Sprite empty, other;
  other.SetImage(&image, nullptr, 0, 0);  // on no stage
  // Refused in turn: a node that is no Sprite, a Sprite without a picture, and one that is on no
  // stage.
  const struct {
    Watched *next, *old;
    int code;
  } cases[] = {{&panel, shown.get(), 2}, {&empty, nullptr, 3}, {&other, shown.get(), 4}};
  for (const auto& each : cases) {
    begin("sp_cfade", {each.next, each.old, 0, 100, 0});
    EXPECT_EQ(code, each.code);
  }
  EXPECT_TRUE(other.IsVisible());
}

TEST_F(SpriteEffects, EffectsComeFromPluginsToo) {
  // copy_file makes no folders, so this has to bring the plugin folder into being first.
  game.make("plugin/readme.txt");
  std::filesystem::copy_file(EFFECT_PLUGIN, game.folder.path() + "/game/plugin/Blink.dcp");
  ASSERT_EQ(effects.ScanFolder("plugin"), 0);
  // The function in the library adds 1 to its first word.
  EXPECT_EQ(effects.GetCallbackAssistFunc("blink")(Args(world, {41})), 42);
  auto blink = Weak<LayerEffect>(begin("blink", {}));
  ASSERT_TRUE(blink);
  EXPECT_EQ(blink->GetTag(), 14003);
  // Blink ends with its third update, and these three ticks bring only two of them, so it must
  // still be alive afterwards.
  for (int i = 0; i < 3; ++i) tick(50);
  ASSERT_TRUE(blink);
  EXPECT_EQ(blink->Query(Args(world, {})), 2);
  tick(50);
  EXPECT_FALSE(blink);
}

}  // namespace
}  // namespace vn
