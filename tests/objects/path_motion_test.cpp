/*
 * Starts motions on a task list, moves a virtual clock by hand and reads where the targets stand
 * at chosen moments. Start hands the motion to the list, which moves the target at its ticks and
 * drops the motion once it is over. The first tick after a start fixes the moment from which the
 * motion counts, which is why a tick of 0 comes before timed steps. Clearing the list puts the
 * targets at the end of their ways.
 */
#include <gtest/gtest.h>

#include "framework/still_member.h"
#include "objects/compositor/color_rect_sprite.h"
#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "objects/graphics.h"
#include "objects/motion/path_motion.h"
#include "objects/motion/path_motion3.h"
#include "objects/motion/path_motion_ex.h"
#include "platform/threads.h"

namespace vn {
namespace {

// A primitive with an opacity, or without.
struct Primitive : StillMember {
  explicit Primitive(uint8_t kind, int32_t opacity = -1) : kind(kind), opacity(opacity) {}
  uint8_t GetKind() const override { return kind; }
  int32_t GetOpacity() const override { return opacity; }
  void SetOpacity(uint8_t value) override { opacity = value; }
  uint8_t kind;
  int32_t opacity;
};

class PathMotions : public testing::Test {
 protected:
  PathMotions() { panel.Setup(4, 4, 0xFFFFFFFF, 0, 0); }
  template <class Motion = PathMotion>
  static std::unique_ptr<Motion> motion(const MotionTiming& timing, std::string_view points,
                                        const typename Motion::Options& options = {}) {
    auto made = std::make_unique<Motion>(timing, options);
    EXPECT_EQ(made->SetPointsFromText(points), 0);
    return made;
  }
  int start(const MotionTiming& timing, std::string_view points, const PathMotion::Options& options = {}) {
    return PathMotion::Start(motion(timing, points, options), tasks, &panel);
  }
  // However long the time, the tasks run only once, at its end.
  void tick(uint32_t milliseconds) {
    sleepFor(milliseconds);
    tasks.Tick(now());
  }

  // 512 milliseconds remain until the 32-bit clock passes zero, so times have to be compared by
  // their difference.
  VirtualTime time{0xFFFFFE00};  // the clock wraps on the way
  // Members are destroyed in reverse order: first the tasks, while their target still lives, then
  // the panel, while the library is still active.
  ActiveGraphics graphics;
  ColorRectSprite panel;
  TaskList tasks;
};

TEST_F(PathMotions, ReadPointsInGroups) {
  // 1 is for null, 2 for a text without a group or with too few. One group is enough for a
  // straight way, since the target's own place is its start; a curve needs two. Numbers left out
  // of a group, as in "(1)", are no error.
  const struct {
    const char* text;
    bool curved;
    int code;
  } cases[] = {{nullptr, false, 1}, {"", false, 2},       {"10,20,30", false, 2},
               {"(1)", false, 0},   {"(1,2,3)", true, 2}, {"(1,2,3)(4,5,6)", true, 0},
               {"\x81(", false, 2}};  // the second byte of a character
  for (const auto& each : cases) {
    PathMotion made({.segmentTime = 1}, {.curved = each.curved});
    EXPECT_EQ(made.SetPointsFromText(each.text ? std::string_view(each.text) : std::string_view()), each.code)
        << (each.text ? each.text : "null");
  }
}

TEST_F(PathMotions, MoveAndFadeFromWhereTheTargetStands) {
  // With showMeanwhile the target is shown once the delay of 100 has passed and hidden again when
  // the motion is over.
  ASSERT_EQ(start({.segmentTime = 1000, .delay = 100, .showMeanwhile = true}, "(100,200,0) (300,200,128)"), 0);
  panel.SetVisible(false);
  tick(0);
  tick(99);
  EXPECT_FALSE(panel.IsVisible());
  tick(1);
  EXPECT_TRUE(panel.IsVisible());
  tick(500);
  // Halfway from (0, 0) to (100, 200), while the opacity goes from 255 to 0: 127.5, rounded up to
  // 128.
  EXPECT_EQ(panel.GetX(), 50);
  EXPECT_EQ(panel.GetOpacity(), 128);
  // Motions of this kind run under tag 12003, scrolling ones under 12004, those of primitives
  // under 12000 and resizing ones under 12005.
  tasks.PauseTag(12003);
  tick(3000);
  tasks.ResumeTag(12003);
  tick(250);
  // The 3000 milliseconds of the pause do not count: 500 and 250 make three quarters of the first
  // part, and three quarters of 200 are 150.
  EXPECT_EQ(panel.GetY(), 150);  // it went on where it stood
  tick(750);
  // Now 500 into the second part: halfway from 100 to 300, with the opacity halfway from 0 to 128.
  EXPECT_EQ(panel.GetX(), 200);
  EXPECT_EQ(panel.GetOpacity(), 64);
  tick(500);
  EXPECT_EQ(panel.GetX(), 300);
  EXPECT_FALSE(panel.IsVisible());
  EXPECT_TRUE(tasks.empty());
}

TEST_F(PathMotions, EaseTheWholeWay) {
  const struct {
    double easing;
    uint32_t after;
    // A positive easing is the power of the time that has passed: 0.5 squared is a quarter, so
    // 250. A negative one takes the power of the time that is left and subtracts it from the
    // whole: 1 - 0.25 gives 750.
    int32_t x;
  } cases[] = {{2, 500, 250}, {-2, 500, 750}, {-20, 900, 1000}};  // the last one rounds to the end early
  for (const auto& each : cases) {
    panel.SetPosition(0, 0);
    ASSERT_EQ(start({.segmentTime = 1000, .easing = each.easing}, "(1000,0,255)"), 0);
    tick(0);
    tick(each.after);
    EXPECT_EQ(panel.GetX(), each.x) << each.easing;
    // Having reached the last place does not end a motion; only its time does.
    EXPECT_FALSE(tasks.empty());
    tasks.Clear();
    EXPECT_EQ(panel.GetX(), 1000);
  }
}

TEST_F(PathMotions, CurvesPassThroughAllPoints) {
  ASSERT_EQ(start({.segmentTime = 100}, "(100,100,255)(200,0,255)", {.curved = true}), 0);
  tick(0);
  tick(50);
  EXPECT_EQ(panel.GetX(), 50);  // even steps stay even
  EXPECT_EQ(panel.GetY(), 68);  // on a straight way it were 50
  tick(50);
  EXPECT_EQ(panel.GetY(), 100);
}

TEST_F(PathMotions, LoopsBeginAnewUntilTheTargetDies) {
  auto target = std::make_unique<ColorRectSprite>();
  target->Setup(4, 4, 0xFFFFFFFF, 10, 0);
  ASSERT_EQ(PathMotion::Start(motion({.segmentTime = 100, .loop = true}, "(20,0,255)"), tasks, target.get()), 0);
  tick(0);
  tick(50);
  EXPECT_EQ(target->GetX(), 15);
  tick(70);
  // 120 milliseconds have passed in a round of 100. The new round starts at its beginning and the
  // 20 left over are not carried into it, or x would be 12.
  EXPECT_EQ(target->GetX(), 10);
  target.reset();
  // The motion notices at its next tick that the target is gone, and leaves the list.
  tick(16);
  EXPECT_TRUE(tasks.empty());
}

TEST_F(PathMotions, WithoutTimeTheEndComesAtOnce) {
  // -2 tells that no task was needed: the last point is already applied. A motion without points,
  // or without a target, gives 1 instead.
  EXPECT_EQ(start({}, "(7,8,9)"), -2);
  EXPECT_EQ(panel.GetX(), 7);
  EXPECT_EQ(panel.GetOpacity(), 9);
  EXPECT_TRUE(tasks.empty());
  EXPECT_EQ(PathMotion::Start(std::make_unique<PathMotion>(MotionTiming{.segmentTime = 1}, PathMotion::Options{}),
                              tasks, &panel),
            1);
  EXPECT_EQ(PathMotion::Start(motion({.segmentTime = 1}, "(1,2,3)"), tasks, nullptr), 1);
}

TEST_F(PathMotions, ScrollWhatASpriteShows) {
  EXPECT_EQ(start({.segmentTime = 100}, "(1,2,3)", {.move = PathMotion::kScroll}), 2);  // no sprite
  DibSurface strip;
  strip.Create(40, 4, 32, kPlainSurface);
  const Rect frame{0, 0, 4, 4};
  Sprite sprite;
  sprite.SetImage(&strip, &frame, 5, 6);
  DrawStage stage;
  DrawList over;
  stage.SetSecondList(&over);
  over.Insert(&sprite, 0, 0);
  ASSERT_EQ(
      PathMotion::Start(motion({.segmentTime = 100}, "(20,0,255)", {.move = PathMotion::kScroll}), tasks, &sprite), 0);
  EXPECT_TRUE(tasks.FindActive(12004));
  tick(0);
  tick(50);
  // Half of 20 is 10, and it moves the part of the strip that is shown; the sprite itself stays at
  // 5.
  EXPECT_EQ(sprite.sourceRect(), (Rect{10, 0, 14, 4}));
  EXPECT_EQ(sprite.GetX(), 5);
}

TEST_F(PathMotions, MovePrimitives) {
  Primitive quad(4, 255), picture(0), special(9);
  const MotionTiming options{.segmentTime = 100};
  ASSERT_EQ(PathMotion::StartOnObject(motion(options, "(20,0,0)"), tasks, &quad), 0);
  ASSERT_EQ(PathMotion::StartOnObject(motion(options, "(20,0,0)"), tasks, &picture), 0);
  EXPECT_EQ(PathMotion::StartOnObject(motion(options, "(20,0,0)"), tasks, &special), 2);
  EXPECT_TRUE(tasks.FindActive(12000));
  tick(0);
  tick(50);
  EXPECT_EQ(quad.place, (Point{10, 0}));
  EXPECT_EQ(quad.opacity, 128);
  EXPECT_EQ(picture.place, (Point{10, 0}));
  // An opacity of -1 means that the primitive has none, so it is moved but not faded, although the
  // motion asks for 0.
  EXPECT_EQ(picture.opacity, -1);
}

TEST_F(PathMotions, ResizeAboutWhatStays) {
  const struct {
    uint8_t anchor;
    int32_t x;
  } cases[] = {{PathMotionEx::kFirstEdge, 40}, {PathMotionEx::kCentre, 90}, {PathMotionEx::kLastEdge, 140}};
  for (const auto& each : cases) {
    panel.Setup(200, 100, 0xFFFFFFFF, 40, 20);
    ASSERT_EQ(PathMotionEx::Start(motion<PathMotionEx>({.segmentTime = 100}, "(0,0,0)", {.horizontal = each.anchor}),
                                  tasks, &panel),
              0);
    EXPECT_TRUE(tasks.FindActive(12005));
    tick(0);
    tick(50);
    // Half of 200 by 100 is 100 by 50. The left edge stays at 40, or the centre at 140, which puts
    // the left edge at 90, or the right edge at 240, which puts it at 140. The height keeps its
    // centre by default: 70 - 25 = 45.
    EXPECT_EQ(panel.GetDestRect(), Rect::at(each.x, 45, 100, 50));
    EXPECT_EQ(panel.GetOpacity(), 128);
    tasks.Clear();
  }
}

// Cards that are turned over, to one pixel or (as 0 says at the end) to their own size, and back again.
TEST_F(PathMotions, CardsStayWhereTheyAreFlipped) {
  DibSurface picture;
  picture.Create(120, 161, 32, kPlainSurface);
  const auto flip = [&](Sprite& card, const char* sizes, const PathMotionEx::Options& options) {
    // ASSERT_EQ returns from the function it stands in, so this lambda must return nothing.
    ASSERT_EQ(PathMotionEx::Start(motion<PathMotionEx>({.segmentTime = 100}, sizes, options), tasks, &card), 0);
    // Runs until the motion is over, so the next flip starts from a finished one. At no step may
    // the card leave the rectangle it had at the start.
    for (tick(0); !tasks.empty(); tick(15)) {
      EXPECT_GE(card.GetDestRect().left, 100);
      EXPECT_LE(card.GetDestRect().right, 220);
      EXPECT_GE(card.GetDestRect().top, 50);
      EXPECT_LE(card.GetDestRect().bottom, 211);
    }
  };
  for (const uint8_t anchor : {PathMotionEx::kFirstEdge, PathMotionEx::kCentre, PathMotionEx::kLastEdge}) {
    for (const bool fixedBase : {true, false}) {
      for (const char* sizes : {"(1,161,255)", "(120,1,255)", "(1,1,255)", "(0,161,255)", "(120,0,255)", "(0,0,255)"}) {
        SCOPED_TRACE(testing::Message() << sizes << int{anchor} << fixedBase);
        Sprite card;
        card.SetImage(&picture, nullptr, 100, 50);
        // A pixel lost to rounding in one turn would add up over ten of them and show in the
        // comparison at the end.
        for (int i = 0; i < 10; ++i) {
          flip(card, sizes, {anchor, anchor, fixedBase});
          flip(card, "(120,161,255)", {anchor, anchor, fixedBase});
        }
        EXPECT_EQ(card.GetDestRect(), Rect::at(100, 50, 120, 161));
      }
    }
  }
}

// Where another motion brings it; and one that is turned is taken from where it is seen.
TEST_F(PathMotions, ResizeOnTheWay) {
  DibSurface picture;
  picture.Create(100, 100, 32, kPlainSurface);
  Sprite sprite;
  sprite.SetImage(&picture, nullptr, 0, 0);
  sprite.SetRotation(0, 2);
  const Rect before = sprite.GetDestRect();
  ASSERT_EQ(PathMotionEx::Start(motion<PathMotionEx>({.segmentTime = 100}, "(100,100,255)"), tasks, &sprite), 0);
  EXPECT_EQ(sprite.GetDestRect(), before);
  tasks.Clear();
  // At scale 2 the picture is seen 200 wide. Shrunk to 100 about its centre, its edges move in by
  // 50. Starting the motion alone has changed nothing yet.
  EXPECT_EQ(sprite.GetDestRect(), Rect::at(before.left + 50, before.top + 50, 100, 100));
  sprite.SetPosition(0, 0);
  ASSERT_EQ(PathMotion::Start(motion({.segmentTime = 100}, "(1000,0,255)"), tasks, &sprite), 0);
  ASSERT_EQ(PathMotionEx::Start(motion<PathMotionEx>({.segmentTime = 100}, "(50,50,255)", {.fixedBase = false}), tasks,
                                &sprite),
            0);
  tick(0);
  for (int32_t part = 1; part < 10; ++part) {
    tick(10);
    // Two motions move the same sprite. One brings 100 for each part; the other shrinks 100 to 50
    // about the centre, which adds 25 over the whole time, or 2.5 for each part. Part 4 gives 400
    // + 10 = 410.
    EXPECT_NEAR(sprite.GetX(), part * 100 + part * 5 / 2, 1);
  }
}

TEST_F(PathMotions, TurnAndZoomFromWhatTheSpriteShows) {
  DibSurface picture;
  picture.Create(40, 20, 32, kPlainSurface);
  Sprite sprite;
  sprite.SetImage(&picture, nullptr, 0, 0);
  sprite.SetRotation(64, 1);
  const auto begin = [&](const char* points, const PathMotion3::Options& options) {
    return PathMotion3::Start(motion<PathMotion3>({.segmentTime = 100, .delay = 50}, points, options), tasks, &sprite);
  };
  EXPECT_EQ(PathMotion3::Start(motion<PathMotion3>({.segmentTime = 100}, "(1,1,1)"), tasks, &panel), 2);
  ASSERT_EQ(begin("(192,2.5,155)", {}), 0);
  EXPECT_EQ(sprite.angle(), 64);  // nothing changes before its time
  tick(0);
  tick(50);
  tick(50);
  // Halfway after the delay: from 64 to 192, from scale 1 to 2.5 and from opacity 255 to 155.
  EXPECT_EQ(sprite.angle(), 128);
  EXPECT_EQ(sprite.scale(), 1.75);
  EXPECT_EQ(sprite.GetOpacity(), 205);
  tick(50);
  EXPECT_EQ(sprite.scale(), 2.5);
  ASSERT_EQ(begin("(0,0,155)", {}), 0);
  tasks.Clear();
  // At scale 0 there is nothing left to see, and the next motion must still be able to grow from
  // there.
  EXPECT_TRUE(sprite.GetDestRect().empty());
  ASSERT_EQ(begin("(0,2.5,155)", {}), 0);
  tasks.Clear();
  // Spaces separate numbers as commas do. With zooming and fading off, the 7 and the last 0 are
  // ignored and only the angle changes.
  ASSERT_EQ(begin("(0 7 0)", {.zooms = false, .fades = false}), 0);
  tasks.Clear();
  EXPECT_EQ(sprite.angle(), 0);
  EXPECT_EQ(sprite.scale(), 2.5);
  EXPECT_EQ(sprite.GetOpacity(), 155);
}

}  // namespace
}  // namespace vn
