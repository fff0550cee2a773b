/*
 * Drives scroll bars, their arrow drawing and push buttons the way a player would. A test makes a
 * control through the factory, puts it on the fixture's layer, queues pointer, wheel or key input
 * and runs frames, in which the input takes effect. It then compares value, thumb offset, drawn
 * pixels and the log of sounds and ids. Many numbers share one geometry: a bar at (100, 50), 240
 * long, with a thumb of 40 pixels.
 */
#include <gtest/gtest.h>

#include "objects/widgets/control_fixture.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kUp = 200, kLeft = 203, kRight = 205, kDown = 208, kHome = 199, kEnd = 207;

struct ScrollBars : ControlFixture {
  ScrollBar* plain(bool vertical, int32_t thickness = 20) {
    ScrollBar* bar = factory.CreateScrollBar({100, 50}, vertical, thickness, {}, 5);
    if (!bar) return nullptr;
    bar->SetId(7);
    layer.AddChild(bar);
    return bar;
  }
  // The arrows take 40 pixels, so that the track has 200.
  static constexpr ScrollBar::Range kHundred{.length = 240, .total = 100, .visible = 20};
  // Frames until `milliseconds` have passed.
  void hold(int32_t milliseconds) {
    for (; milliseconds > 0; milliseconds -= 10) layer.frame();
  }
};

// The thumb is 200 * 20 / 100 = 40 pixels long, which leaves 160 to travel for the values 0 to 80,
// so one value is two pixels. SetValue answers 0 for a change, -1 for the value it already has,
// and 1 when there is nothing to scroll.
TEST_F(ScrollBars, KeepThumbAndValueTogether) {
  ScrollBar* bar = plain(true);
  EXPECT_EQ(bar->SetRange(kHundred), 0);
  EXPECT_EQ(bar->maximum(), 80);
  EXPECT_EQ(bar->SetValue(40), 0);
  EXPECT_EQ(bar->thumbOffset(), 80);
  EXPECT_EQ(bar->SetValue(40), -1);
  EXPECT_EQ(bar->SetThumbOffset(1000), 0);
  EXPECT_EQ(bar->thumbOffset(), 160);
  EXPECT_EQ(bar->value(), 80);
  int ends = 0;
  bar->onPastEnd = [&] { ends++; };
  EXPECT_EQ(bar->Step(true), 0);
  EXPECT_EQ(ends, 1);
  EXPECT_EQ(bar->value(), 80);

  // All of it is seen.
  EXPECT_EQ(bar->SetRange({.length = 240, .total = 20, .visible = 20}), -1);
  EXPECT_EQ(bar->value(), -1);
  EXPECT_EQ(bar->SetValue(1), 1);
  EXPECT_FALSE(bar->IsVisible() || bar->IsEnabled());
  EXPECT_EQ(bar->SetRange({.length = 240}), 1);

  // Totals are large, and so are the products.
  EXPECT_EQ(bar->SetRange({.length = 240, .total = 2'000'000'000, .visible = 10, .value = 1'000'000'000}), 0);
  const int32_t middle = bar->thumbOffset();
  bar->SetThumbOffset(1000);
  EXPECT_NEAR(middle, bar->thumbOffset() / 2, 1);
  EXPECT_EQ(plain(true, 7), nullptr);
}

TEST_F(ScrollBars, AnswerThePointer) {
  ScrollBar* bar = plain(true);
  bar->SetRange(kHundred);  // the track begins at y 70, and the thumb is 40 pixels long
  EXPECT_NE(seen(110, 90), seen(110, 120));

  // The thumb is taken 10 pixels below its top, so its offset is the pointer's y less 70 and less
  // 10: 96 gives 16, 400 would give 320 and is cut to 160, and 112 gives 32.
  layer.move({110, 80}).press().frame();
  layer.move({110, 96}).frame();
  EXPECT_EQ(bar->thumbOffset(), 16);
  EXPECT_EQ(layer.heard(), "sound -3\nsound -4\nid 7\n");
  layer.move({400, 470}).frame();  // beyond the bar and its end
  EXPECT_EQ(bar->value(), 80);
  layer.move({400, 400}).frame();
  EXPECT_EQ(bar->value(), 80);  // the pointer is still behind the place where it took the thumb
  layer.input.mouse.Leave();    // it may even leave the window, and come back
  layer.move({110, 112}).frame();
  EXPECT_EQ(bar->thumbOffset(), 32);
  layer.move({400, 400}).frame();
  layer.release().frame();
  layer.frame();
  EXPECT_FALSE(layer.HoldsCapture(bar));

  // A click on the track pages towards the pointer, again and again while it is held.
  bar->SetValue(0);
  // The pointer is 190 pixels into the track. A page is the visible 20, or 40 pixels. The first
  // repeat comes between 480 and 510 milliseconds, later ones about 100 apart, and they end at
  // 160, where the thumb covers 160 to 200.
  layer.move({110, 260}).frame();
  layer.press().frame();
  EXPECT_EQ(bar->thumbOffset(), 40);
  hold(480);
  EXPECT_EQ(bar->thumbOffset(), 40);
  hold(30);
  EXPECT_EQ(bar->thumbOffset(), 80);
  hold(110);
  EXPECT_EQ(bar->thumbOffset(), 120);
  hold(500);
  EXPECT_EQ(bar->thumbOffset(), 160);  // it is under the pointer
  layer.release().frame();

  // With clickJumps the middle of the thumb goes to the pointer: y 100 is 30 into the track, and
  // less half of the thumb that is 10.
  bar->SetValue(40);
  bar->clickJumps = true;
  layer.move({110, 100}).frame();
  layer.press().release().frame();
  EXPECT_EQ(bar->thumbOffset(), 10);
}

TEST_F(ScrollBars, StepByWheelKeysAndArrows) {
  for (const bool vertical : {true, false}) {
    ScrollBar* bar = plain(vertical);
    bar->SetRange(kHundred);
    const int32_t back = vertical ? kUp : kLeft, forward = vertical ? kDown : kRight;
    layer.SetFocus(bar);
    layer.tap(forward).frame();
    EXPECT_EQ(bar->value(), 1);
    bar->lineStep = 5;
    layer.tap(forward).frame();
    EXPECT_EQ(bar->value(), 6);
    layer.tap(back).frame();
    EXPECT_EQ(bar->value(), 1);
    layer.tap(kEnd).frame();
    EXPECT_EQ(bar->value(), 80);
    layer.tap(kHome).frame();
    EXPECT_EQ(bar->value(), 0);

    layer.move(vertical ? Point{110, 200} : Point{250, 60}).wheel(-1).frame();
    EXPECT_EQ(bar->value(), 5);
    layer.wheel(1).frame();
    EXPECT_EQ(bar->value(), 0);

    // A negative lineStep counts pixels of the thumb instead of values. The points below hit the
    // forward arrow, which takes the last 20 of the 240 pixels.
    bar->lineStep = -8;  // pixels
    layer.move(vertical ? Point{110, 280} : Point{330, 60}).frame();
    layer.press().release().frame();
    layer.frame();
    EXPECT_EQ(bar->thumbOffset(), 8);
    layer.press().frame();
    hold(480);
    EXPECT_EQ(bar->thumbOffset(), 16);
    hold(30);
    EXPECT_EQ(bar->thumbOffset(), 24);
    hold(100);
    EXPECT_EQ(bar->thumbOffset(), 32);
    layer.release().frame();
    factory.DeleteAllObjects();
    EXPECT_TRUE(layer.children().empty());
  }
}

TEST_F(ScrollBars, AreMadeFromPictures) {
  // Frames below each other; in each a cap of 2 pixels, one that is repeated, and another cap.
  DibSurface image;
  image.Create(5, 30, 32, kPlainSurface);
  for (int32_t frame = 0; frame < 3; frame++) {
    // Each fill reaches to the right edge and the next one overwrites it, which leaves colour 1 in
    // columns 0 and 1, colour 2 in column 2 and colour 3 in columns 3 and 4.
    for (const auto& [x, color] : {std::pair{0, 1}, {2, 2}, {3, 3}}) {
      const Rect place{x, frame * 10, 5, frame * 10 + 10};
      image.FillArgb(0xFF000000 | color | frame << 8, &place);
    }
  }
  ASSERT_EQ(image.SaveImage(host, "THUMB.BMP", 0), 0);
  const ScrollBar::Pictures pictures{.thumb = {"THUMB.BMP", 2, 2}};
  ScrollBar* bar = factory.CreateScrollBarFromImages(false, pictures, {.x = 100, .y = 50}, 5);
  ASSERT_TRUE(bar);
  layer.AddChild(bar);
  // Without arrows the track has all 200 pixels, so the thumb is 40 long and stands at offset 80.
  // The caps keep their 2 pixels, and the middle column is repeated over the 36 between them.
  ASSERT_EQ(bar->SetRange({.length = 200, .total = 100, .visible = 20, .value = 40}), 0);
  const int32_t left = 100 + bar->thumbOffset();
  std::string row;
  for (const int32_t x : {-1, 0, 1, 2, 20, 37, 38, 39, 40}) row += std::to_string(seen(left + x, 55));
  EXPECT_EQ(row, "011222330");
  layer.move({left + 5, 55}).frame();
  EXPECT_EQ(seen(left, 55), 0x101u);

  EXPECT_EQ(factory.CreateScrollBarFromImages(false, {.thumb = {"NONE.BMP"}}, {}, 5), nullptr);
  EXPECT_EQ(factory.CreateScrollBarFromImages(false, {.thumb = {"THUMB.BMP"}, .firstArrow = "NONE.BMP"}, {}, 5),
            nullptr);
  // A picture that can't be loaded must leave nothing registered: the one entry is the bar made
  // above.
  EXPECT_EQ(stage.mainList.entries().size(), 1u);
}

TEST(ScrollArrow, IsATriangle) {
  DibSurface picture;
  picture.Create(12, 12, 32, kPlainSurface);
  drawArrow(picture, picture.GetFullRect(), ScrollArrowButton::kUp, 0xFF);
  std::string lines;
  for (int32_t y = 0; y < 12; y++) {
    int32_t length = 0;
    for (int32_t x = 0; x < 12; x++) length += picture.GetPixel(x, y) == 0xFF;
    lines += std::to_string(length);
  }
  EXPECT_EQ(lines, "000013570000");
  EXPECT_EQ(picture.GetPixel(5, 4), 0xFFu);
}

TEST_F(ScrollBars, PushButtonsTintWhatLiesBelow) {
  PushButton* button = factory.CreatePushButton(Rect::at(10, 10, 100, 40), {.hover = 0xFF000005}, 3);
  EXPECT_EQ(factory.CreatePushButton({}, {}, 3), nullptr);
  button->SetId(4);
  layer.AddChild(button);
  EXPECT_EQ(seen(50, 20), 0u);
  // The button covers x 10 to 109 and y 10 to 49, so this is its last pixel, and (110, 10) below
  // is just outside.
  layer.move({109, 49}).frame();
  EXPECT_EQ(seen(50, 20), 5u);
  layer.press().frame();
  EXPECT_NE(seen(50, 20), 5u);
  layer.release().frame();
  EXPECT_EQ(layer.heard(), "sound -3\nid 4\nsound -4\n");
  layer.move({110, 10}).frame();
  EXPECT_EQ(seen(50, 20), 0u);
  layer.SetFocus(button);
  layer.tap(kReturn).frame(99);
  EXPECT_EQ(button->GetState(), ButtonState::kPressed);
  button->SetEnabled(false);
  EXPECT_EQ(seen(50, 20), 0u);
  button->GetSprite(0)->SetVisible(false);  // as scripts reach it
  EXPECT_FALSE(button->IsVisible());
}

}  // namespace
}  // namespace vn
