#include <gtest/gtest.h>

#include "objects/compositor/canvas_objects.h"
#include "objects/widgets/hot_spot.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(ControlLayer, ShowsTheHelpOfWhatThePointerRestsOnInsideThePicture) {
  GameFixture game;
  game.settings.app.screenWidth = 1280;
  game.settings.app.screenHeight = 720;
  SceneOverlayCanvas canvas;
  canvas.Create(640, 480, 32, kWithStage);
  ControlLayer& controls = game.game->controls;
  controls.SetOwner(&canvas);
  HotSpot spot;
  spot.Setup({600, 400, 640, 480}, {-1, -1}, true, true, 0);
  spot.SetName(sjis("出口"));
  controls.AddChild(&spot);

  const auto rest = [&](Point pointer, uint32_t milliseconds) {
    game.pointer.SetMousePosition(pointer.x, pointer.y);
    controls.ProcessInput(now());
    sleepFor(milliseconds);
    controls.ProcessInput(now());
    canvas.PresentChanges(true);
  };
  const auto pixel = [&](int32_t x, int32_t y) { return canvas.GetSurface()->GetPixel(x, y) & 0xFFFFFF; };
  const std::vector<DrawListEntry>& shown = canvas.GetStage()->mainList.entries();

  rest({620, 470}, 700);
  EXPECT_TRUE(shown.empty());
  rest({620, 470}, 100);
  ASSERT_EQ(shown.size(), 1u);
  EXPECT_EQ(shown[0].userValue, 255);
  const auto& help = dynamic_cast<Sprite&>(*shown[0].node);
  const Point corner{640 - help.Width(), 470 - help.Height()};
  EXPECT_GT(help.Width(), 28);
  EXPECT_EQ(pixel(corner.x, corner.y), 0x445F97u);
  EXPECT_EQ(pixel(corner.x + 1, corner.y + 1), 0xD0D0B7u);  // see-through paper over black
  EXPECT_EQ(pixel(corner.x - 1, corner.y), 0u);

  controls.SetCursorKind(4);
  rest({5, 5}, 0);
  EXPECT_FALSE(help.IsVisible());
  spot.MoveTo(0, 0);
  rest({6, 5}, 800);
  EXPECT_EQ(pixel(6, 5 + 9), 0x445F97u);
}

struct ControlInput : testing::Test {
  ControlInput() {
    game.platform->window().open({.client = {640, 480}});
    game.platform->window().setPictureSize({640, 480});
    game.keys.Allocate(kActionCount);
    game.keys.BindDefaults();
    canvas.Create(640, 480, 32, kWithStage);
    game.game->widgets.SetStage(canvas.GetStage());
  }
  void frame() {
    for (const WindowEvent& event : game.platform->window().takeEvents()) game.input.Handle(event);
    game.pointer.UpdateMousePosition();
    game.input.Update();
    controls.ProcessInput(now());
  }
  void put(WindowEvent::Kind kind, Point place) {
    game.platform->put({.kind = kind, .position = place});
    frame();
  }
  void tap(int32_t key) {
    game.platform->put({.kind = WindowEvent::kKeyDown, .code = key});
    game.platform->put({.kind = WindowEvent::kKeyUp, .code = key});
    frame();
  }
  int32_t chosen() { return controls.TakeActivatedId(); }

  GameFixture game;
  SceneOverlayCanvas canvas;
  ControlLayer& controls = game.game->controls;
};

// While the keys move the focus, the pointer is out of the way.
TEST_F(ControlInput, AParkedPointerIsOnNothing) {
  constexpr int32_t kReturn = 28, kDown = 208;
  GraphicObjectFactory& widgets = game.game->widgets;
  UiObject* const objects[] = {widgets.CreateHotSpot({0, 0, 50, 50}, {-1, -1}, true, true),
                               widgets.CreatePushButton({0, 100, 50, 150}, {}, 0),
                               widgets.CreateHotSpot({600, 440, 640, 480}, {-1, -1}, true, true)};
  for (int32_t i = 0; i < 3; ++i) {
    objects[i]->SetId(i);
    controls.AddChild(objects[i]);
  }
  put(WindowEvent::kPointer, {300, 300});
  tap(kDown);
  frame();
  EXPECT_TRUE(game.pointer.IsMouseAt(639, 479));
  tap(kReturn);
  EXPECT_EQ(chosen(), 0);
  put(WindowEvent::kButtonDown, {639, 479});
  put(WindowEvent::kButtonUp, {639, 479});
  EXPECT_EQ(chosen(), -1);
  put(WindowEvent::kPointer, {620, 460});
  put(WindowEvent::kButtonDown, {620, 460});
  EXPECT_EQ(chosen(), 2);
  put(WindowEvent::kPointer, {639, 479});
  put(WindowEvent::kButtonDown, {639, 479});
  EXPECT_EQ(chosen(), 2) << "the player has put it there";
}

TEST_F(ControlInput, WhatIsHeldStaysAtTheNearestPlace) {
  ScrollBar* bar = game.game->widgets.CreateScrollBar({0, 100}, false, 16, {}, 0);
  bar->SetRange({.length = 640, .total = 101, .visible = 1, .value = 50, .thumbMinimum = 20});
  controls.AddChild(bar);
  game.platform->window().setFullScreen(true, -1);  // with bars at the sides
  put(WindowEvent::kPointer, {320, 108});
  put(WindowEvent::kButtonDown, {320, 108});
  put(WindowEvent::kPointer, {500, 108});
  EXPECT_GT(bar->value(), 75);
  put(WindowEvent::kPointer, {660, 108});
  EXPECT_EQ(bar->value(), 100);
  put(WindowEvent::kPointer, {-30, 108});
  EXPECT_EQ(bar->value(), 0);
  put(WindowEvent::kPointer, {320, 108});
  EXPECT_NEAR(bar->value(), 50, 1);
  put(WindowEvent::kButtonUp, {320, 108});
}

// With the pointer on it, a button looks as if the key would press it.
TEST_F(ControlInput, ReturnPressesWhatIsLit) {
  constexpr int32_t kReturn = 28, kDown = 208;
  GraphicObjectFactory& widgets = game.game->widgets;
  UiObject* const objects[] = {widgets.CreatePushButton({0, 0, 50, 50}, {}, 0),
                               widgets.CreatePushButton({0, 100, 50, 150}, {}, 0)};
  for (int32_t i = 0; i < 2; ++i) {
    objects[i]->SetId(i);
    controls.AddChild(objects[i]);
  }
  const auto decide = [&] {
    tap(kReturn);
    sleepFor(100);
    frame();
    return chosen();
  };
  EXPECT_EQ(decide(), -1);
  put(WindowEvent::kPointer, {20, 120});
  EXPECT_EQ(decide(), 1);
  EXPECT_EQ(controls.focusedChild(), nullptr);
  tap(kDown);
  EXPECT_EQ(decide(), 0);
  put(WindowEvent::kPointer, {20, 125});
  EXPECT_EQ(decide(), 1) << "the one with the focus is lit no more";
  put(WindowEvent::kPointer, {20, 300});
  EXPECT_EQ(decide(), -1);
}

}  // namespace
}  // namespace vn
