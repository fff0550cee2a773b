#include "objects/motion/spline_path.h"

#include <gtest/gtest.h>

#include "objects/compositor/draw_stage.h"
#include "objects/compositor/sprite.h"
#include "objects/graphics.h"

namespace vn {
namespace {

// A sprite of 40 x 20 pixels at (100, 50) on a screen of 640 x 480, and a background of 1000 x 800 behind it.
class SplinePaths : public testing::Test {
 protected:
  SplinePaths() {
    screen.Create(640, 480, 32, kPlainSurface);
    stage.SetTarget(&screen, false);
    background.Create(1000, 800, 32, kPlainSurface);
    stage.SetBackgroundImage(&background, 7, 9, false);
    picture.Create(40, 20, 32, kPlainSurface);
    picture.SetOffsetX(300);
    picture.SetOffsetY(200);
    sprite.SetImage(&picture, nullptr, 100, 50);
    stage.mainList.Insert(&sprite, 0, 0);
  }

  ActiveGraphics graphics;
  DibSurface screen, background, picture;
  DrawStage stage;
  Sprite sprite;
  SplinePath path;
};

TEST_F(SplinePaths, PointsFollowTheirModifiers) {
  const struct {
    const char* text;
    Point sprite, layer;
  } cases[] = {{"500 >2", {150, 50}, {57, 9}},    {"<3", {25, 50}, {-68, 9}},
               {"M10 <+3-", {70, 40}, {-23, -1}},  // a sign behind a modifier is its number's
               {"p5,6", {305, 206}, {5, 6}},      {"p,6", {100, 206}, {7, 6}},
               {"P5u", {5, 0}, {5, 0}},           {"!l", {-40, 200}, {-1000, 0}},
               {"!r", {640, 200}, {640, 0}},      {"!c", {300, 480}, {0, 480}},
               {"!u", {100, -20}, {7, -800}},     {"!>", {125, 480}, {32, 480}},
               {"l", {140, 200}, {0, 9}},         {"r", {460, 200}, {360, 9}},
               {"c", {300, 200}, {180, 160}},     {"d", {100, 460}, {7, 320}},
               {"i", {100, 230}, {7, -160}}};
  for (const auto& each : cases) {
    ASSERT_EQ(path.Parse(each.text, &sprite, nullptr), 0) << each.text;
    EXPECT_EQ((Point{path.lastPoint()->x, path.lastPoint()->y}), each.sprite) << each.text;
    SplinePath::EndState end;
    ASSERT_EQ(SplinePath::ComputeEndState(each.text, nullptr, &stage, end), 0);
    EXPECT_EQ(end.at, each.layer) << each.text;
  }
}

TEST_F(SplinePaths, KeysTellWhatHappensOnTheWay) {
  ASSERT_EQ(path.Parse("500 A2 >$2 t100,300 F O64]%Z1.5 A 200 o10 R0.5R0.25 B", &sprite, nullptr), 0);
  const std::vector<PathKey>& keys = path.keys();
  const auto kinds = [&] {
    std::vector<int> all;
    for (const PathKey& key : keys) all.push_back(key.kind);
    return all;
  };
  EXPECT_EQ(kinds(), (std::vector<int>{0, 1, 3, 0, 2, 4, 0, 3, 1, 10, 0, 5}));
  EXPECT_EQ(keys[2].zoom, 2);
  EXPECT_TRUE(keys[2].hasPower);
  EXPECT_FALSE(keys[7].hasPower);
  EXPECT_EQ(keys[3].swing.x, 100);
  EXPECT_EQ(keys[3].bend.x, -50);
  EXPECT_EQ(keys[4].y, 201);
  EXPECT_EQ(keys[6].opacity, 64);
  EXPECT_EQ(keys[6].swing, (Point{50, 50}));
  EXPECT_EQ(keys[6].bend, (Point{0, -25}));
  EXPECT_EQ(keys[10].angle, 0.25);
  EXPECT_EQ(keys[10].zoom, 1.5);
  EXPECT_EQ(path.largestZoom, 1.5);
  EXPECT_EQ(path.totalTime, 1200u);
  EXPECT_EQ(path.startAnchor, (Point{20, 280}));  // the middle of the screen's lower edge
  EXPECT_EQ(path.endAnchor, (Point{30, 280}));
  EXPECT_EQ(path.depth, SplinePath::kBack);
  EXPECT_EQ(path.lastPoint(), &keys[10]);
}

TEST_F(SplinePaths, CurvesGoRoundThroughThreePoints) {
  ASSERT_EQ(path.Parse("S P200,50", &sprite, nullptr), 0);
  EXPECT_EQ(path.At(path.keys()[0], *path.lastPoint(), 0.5, true), (Point{150, 50}));  // two make none
  ASSERT_EQ(path.Parse("S P200,50 P200,150", &sprite, nullptr), 0);
  const std::vector<PathKey>& keys = path.keys();
  EXPECT_EQ(path.At(keys[0], keys[2], 0.5, false), (Point{150, 50}));
  EXPECT_NE(path.At(keys[0], keys[2], 0.5, true).y, 50);
  EXPECT_EQ(path.At(keys[0], keys[2], 1, true), (Point{200, 50}));
  EXPECT_EQ(path.At(keys[3], keys[2], 1, true), (Point{200, 50}));  // and on, in a loop
}

TEST_F(SplinePaths, RefuseWhatTheyCannotRead) {
  const struct {
    const char* text;
    int code, endCode;
  } cases[] = {{"", 5, 0}, {"   ", 5, 0}, {"(1,2)", 4, 4}, {"\x83\x41", 4, 4}, {"t5", 6, 4}, {"500 >x", 4, 4}};
  SplinePath::EndState end;
  for (const auto& each : cases) {
    EXPECT_EQ(path.Parse(each.text, &sprite, nullptr), each.code) << each.text;
    EXPECT_TRUE(path.keys().empty());
    EXPECT_EQ(SplinePath::ComputeEndState(each.text, &sprite, nullptr, end), each.endCode) << each.text;
  }
  EXPECT_EQ(path.Parse({}, &sprite, nullptr), 1);
  EXPECT_EQ(path.Parse("500", nullptr, nullptr), 1);
  Sprite loose;
  EXPECT_EQ(path.Parse("500", &loose, nullptr), 1);
  stage.SetBackgroundColorValue(0, false);
  EXPECT_EQ(path.Parse("500", nullptr, &stage), 3);
  stage.noBackground = true;
  EXPECT_EQ(path.Parse("500", nullptr, &stage), 2);
  EXPECT_EQ(path.SetKeys({{}}, false), 1);
}

}  // namespace
}  // namespace vn
