// What scripts learn of time, keys and pointer. The devices are tested with the framework.
#include <gtest/gtest.h>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

// Events are put into the window's queue, frame() carries them through input and pointer, and
// value() then asks a script command about the outcome. Time passes only within scripts that
// yield.
struct InputCommandTest : testing::Test {
  InputCommandTest() {
    game.platform->window().open({.title = "", .client = {640, 480}, .position = {}});
    game.platform->window().setPictureSize({640, 480});
    game.keys.Allocate(kActionCount);
    game.keys.BindDefaults();
    // Whatever opening the window may have queued is used up here, before a test puts its own
    // events.
    frame();
  }
  // This only queues. Scripts learn of the event after the next frame().
  void put(WindowEvent::Kind kind, int32_t code, Point position = {5, 6}) {
    game.platform->put({.kind = kind, .code = code, .position = position});
  }
  // The events go in first and Update() closes the frame over them. With the next call a key that
  // is still held is no longer newly pressed.
  void frame() {
    for (const WindowEvent& event : game.platform->window().takeEvents()) game.input.Handle(event);
    game.pointer.UpdateMousePosition();
    game.input.Update();
  }
  int32_t value(const std::string& expression) { return game.run("retNvsExp = " + expression); }

  GameFixture game;
};

TEST_F(InputCommandTest, TellTheTime) {
  // The yield lasts one frame of 16 ms, which gives the leading 16; year, month and minute add up
  // to 202110. The zeros stand for parts of the time that the script does not want.
  EXPECT_EQ(game.run(R"(
    local start
    local year
    local month
    local minute
    start = GetTime()
    yield
    GetLocalTime(&year, &month, 0, 0, &minute)
    retNvsExp = (GetTime() - start) * 1000000 + year * 100 + month * 10 + minute
  )"),
            16202110);
}

TEST_F(InputCommandTest, StopwatchesPauseByTheirNumber) {
  // Watch 0 runs for 16 ms while watch 1 rests at 5000. The second yield happens with both paused
  // and adds nothing, the third adds 16 to each: 32 and 5016. Number 2 lies behind the two watches
  // and reads as 0.
  EXPECT_EQ(game.run(R"(
    retNvsExp = CreateStopwatches(0) == 1 and CreateStopwatches(2) == 0 and ResetStopwatch(2) == 0
    SetStopwatch(1, 5000)
    PauseStopwatch(1)
    yield
    retNvsExp = retNvsExp * 10 + (GetStopwatch(0) == 16 and GetStopwatch(1) == 5000 and GetStopwatch(2) == 0)
    ResumeStopwatch(1)
    PauseAllStopwatches()
    yield
    ResumeAllStopwatches()
    yield
    retNvsExp = retNvsExp * 10 + (GetStopwatch(0) == 32 and GetStopwatch(1) == 5016)
  )"),
            111);
}

TEST_F(InputCommandTest, KeysArePressedForOneFrame) {
  put(WindowEvent::kKeyDown, 28);
  put(WindowEvent::kKeyDown, 54);
  frame();
  EXPECT_EQ(value("IsDecidePressed() and IsActionDown(4) and FirstActionPressed(0, 0) == 4 and IsKeyPressed(28)"), 1);
  EXPECT_EQ(value("IsCancelDown() or IsSkipKeyDown()"), 0);
  // Key 54 has been down since the frame before, but counts as the skip key only with this setting
  // at 0. The change works at once, without another frame.
  game.settings.config.skipWithControl = 0;
  EXPECT_EQ(value("IsSkipKeyPressed() and IsSkipKeyDown()"), 1);
  // A frame without events ends "pressed" but not "down", because no key has been released.
  frame();
  EXPECT_EQ(value("IsDecidePressed() or IsSkipKeyPressed()"), 0);
  EXPECT_EQ(value("IsDecideDown() and IsKeyDown(28)"), 1);
  // Bindings are looked up when asked: the held key 28 at once counts for action 5, and no longer
  // for action 4 once that is unbound.
  EXPECT_EQ(value("BindAction(5, 0, 28) == 0 and IsCancelDown() and UnbindAction(4, -1, 0) == 0"), 1);
  EXPECT_EQ(value("IsDecideDown()"), 0);
  EXPECT_EQ(value("BindAction(5, 3, 0)"), 2);
  EXPECT_EQ(value("GetJoystickButtonCount() + IsJoystickButtonDown(0)"), 0);
}

TEST_F(InputCommandTest, TheMouseCountsOnTheGameScreen) {
  put(WindowEvent::kButtonDown, 1);
  put(WindowEvent::kWheel, -2);
  frame();
  // Two notches down are -2 * 120 = -240, so 1000 + 240 is expected; a wheel-up or left click
  // would add to it. The position is the default one of put().
  EXPECT_EQ(game.run(R"(
    local x
    local y
    local wheel
    GetPointerPosition(&x, &y)
    retNvsExp = IsRightClicked() and IsRightButtonDown() and IsWheelDown(&wheel) and x == 5 and y == 6
    retNvsExp = retNvsExp * 1000 - wheel + IsWheelUp(0) + IsLeftClicked()
  )"),
            1240);
  // x = 700 lies outside the picture of 640. The button then no longer counts as down, although no
  // release has come.
  put(WindowEvent::kPointer, 0, {700, 100});
  frame();
  EXPECT_EQ(value("IsRightButtonDown()"), 0);
  EXPECT_EQ(value("GetPointerEdge()"), 6);
  EXPECT_EQ(value("SetPointerPosition(7, 8)"), 0);
  EXPECT_EQ(game.pointer.position(), (Point{7, 8}));
  EXPECT_EQ(value("ShowCursor(0)"), 0);
  EXPECT_FALSE(game.input.mouse.systemCursorShown());
}

}  // namespace
}  // namespace vn
