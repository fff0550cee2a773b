#include <gtest/gtest.h>

#include "framework/cursor_mover.h"
#include "framework/input_manager.h"
#include "framework/settings.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

// A game of 640 x 480 on a desktop of 1920 x 1080.
struct Pointer : testing::Test {
  Pointer() {
    platform->window().open({.title = "", .client = {1280, 960}, .position = {}});
    platform->window().setPictureSize({640, 480});
  }
  void putAt(int32_t x, int32_t y) { platform->put({.kind = WindowEvent::kPointer, .position = {x, y}}); }
  bool update() { return pointer.UpdateMousePosition(); }
  void pass(uint32_t milliseconds) {
    for (const uint32_t end = now() + milliseconds; !hasCome(end, now()); sleepFor(10)) tasks.Tick(now());
    tasks.Tick(now());
  }

  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform();
  Settings settings;
  InputManager input{platform->window(), platform->joysticks()};
  GamePointer pointer{platform->window(), input.mouse, settings};
  TaskList tasks;
};

TEST_F(Pointer, LeavesTheWindowBySidesAndCorners) {
  struct Case {
    Point at;
    PointerEdge edge;
  };
  for (const Case& each : {Case{{-1, -1}, PointerEdge::kTopLeft},
                           {{5, -1}, PointerEdge::kTop},
                           {{640, -9}, PointerEdge::kTopRight},
                           {{-1, 0}, PointerEdge::kLeft},
                           {{640, 479}, PointerEdge::kRight},
                           {{-2, 480}, PointerEdge::kBottomLeft},
                           {{639, 480}, PointerEdge::kBottom},
                           {{700, 500}, PointerEdge::kBottomRight}}) {
    putAt(320, 240);
    EXPECT_TRUE(update());
    EXPECT_EQ(pointer.position(), (Point{320, 240}));
    EXPECT_EQ(pointer.edge(), PointerEdge::kNone);
    putAt(each.at.x, each.at.y);
    EXPECT_FALSE(update());
    EXPECT_EQ(pointer.position(), (Point{-1, -1}));
    EXPECT_EQ(pointer.edge(), each.edge) << each.at.x << " " << each.at.y;
    putAt(-50, -50);  // the side where it left stays
    update();
    EXPECT_EQ(pointer.edge(), each.edge);
  }
}

TEST_F(Pointer, ShowsOutsideAlsoWhenTheGameHidesIt) {
  input.mouse.SetSystemCursorVisible(false);
  putAt(-5, 5);
  update();
  EXPECT_TRUE(input.mouse.systemCursorShown());
  putAt(5, 5);
  update();
  EXPECT_FALSE(input.mouse.systemCursorShown());
}

TEST_F(Pointer, TellsBarsAndEdgesOfTheFullScreen) {
  platform->window().setFullScreen(true, -1);  // the picture is 1440 x 1080, with bars of 240 at the sides
  struct Case {
    Point at, position;
    PointerEdge edge;
  };
  for (const Case& each : {Case{{320, 240}, {320, 240}, PointerEdge::kNone},
                           {{320, 0}, {320, 0}, PointerEdge::kTop},
                           {{0, 479}, {0, 479}, PointerEdge::kBottom},
                           {{0, 100}, {0, 100}, PointerEdge::kLeft},
                           {{639, 100}, {639, 100}, PointerEdge::kRight},
                           {{-30, 240}, {-2, 240}, PointerEdge::kTop},
                           {{700, 240}, {-2, 240}, PointerEdge::kTop},
                           {{-200, 240}, {-1, -1}, PointerEdge::kLeft}}) {
    putAt(each.at.x, each.at.y);
    EXPECT_TRUE(update());
    EXPECT_EQ(pointer.position(), each.position);
    EXPECT_EQ(pointer.edge(), each.edge);
  }
}

TEST_F(Pointer, IsAwayWhileTheWindowIsMinimised) {
  putAt(5, 5);
  update();
  platform->put({.kind = WindowEvent::kMinimised});
  EXPECT_FALSE(update());
  EXPECT_EQ(pointer.position(), (Point{-1, -1}));
}

TEST_F(Pointer, IsWhereTheGamePutsItAsFarAsTheWindowCanTell) {
  pointer.SetMousePosition(639, 479);
  EXPECT_TRUE(update() && pointer.IsMouseAt(639, 479));
  EXPECT_FALSE(pointer.IsMouseAt(638, 479));
  pointer.SetMousePosition(640, 0);
  EXPECT_EQ(pointer.position(), (Point{-1, -1}));
  platform->window().setClientSize({320, 240});  // two pixels of the game are one of the window
  putAt(100, 100);
  update();
  EXPECT_TRUE(pointer.IsMouseAt(100, 100));
}

TEST_F(Pointer, MovesSmoothlyAndOneMoveEndsTheOther) {
  using Mover = CursorMover;
  pointer.SetMousePosition(100, 100);
  EXPECT_EQ(Mover::Start(tasks, pointer, {200, 0}, 500, 0, Mover::kFinishWhileActive), 0);
  pass(250);
  EXPECT_NEAR(pointer.position().x, 150, 2);
  EXPECT_NEAR(pointer.position().y, 50, 2);
  EXPECT_EQ(Mover::Start(tasks, pointer, {300, 0}, 0, 0, Mover::kLeaveIt), 0);
  EXPECT_EQ(pointer.position(), (Point{200, 0}));
  pass(10);
  EXPECT_EQ(pointer.position(), (Point{300, 0}));
  EXPECT_TRUE(tasks.empty());

  for (const auto& [easing, middle] : {std::pair{2.0, 75}, {-2.0, 225}}) {
    pointer.SetMousePosition(0, 0);
    Mover::Start(tasks, pointer, {300, 0}, 200, easing, Mover::kLeaveIt);
    pass(100);
    EXPECT_NEAR(pointer.position().x, middle, 15);
    pass(110);
    EXPECT_EQ(pointer.position(), (Point{300, 0}));
  }
}

TEST_F(Pointer, IsLeftToThePlayerWhoIsInAnotherProgram) {
  pointer.SetMousePosition(0, 0);
  CursorMover::Start(tasks, pointer, {100, 0}, 500, 0, CursorMover::kFinishWhileActive);
  platform->put({.kind = WindowEvent::kDeactivated});
  pass(10);
  EXPECT_TRUE(tasks.empty());
  EXPECT_EQ(CursorMover::Start(tasks, pointer, {100, 0}, 500, 0, CursorMover::kFinishWhileActive), -1);
  EXPECT_EQ(pointer.position(), (Point{0, 0}));
  EXPECT_EQ(CursorMover::Start(tasks, pointer, {100, 0}, 500, 0, CursorMover::kFinishAlways), -1);
  EXPECT_EQ(pointer.position(), (Point{100, 0}));
}

}  // namespace
}  // namespace vn
