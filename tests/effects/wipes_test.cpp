/*
 * Runs wipe effects over small surfaces of random pixels and compares the outcome with one plain
 * drawing of the same picture or colour. The fixture's run method drives a wipe with a time that
 * it counts itself. Wipes change the shared target, so it is filled anew before each of them.
 * Other tests stop halfway to see which side has changed, or take away what a wipe needs.
 */
#include <gtest/gtest.h>

#include "display/pictures.h"
#include "effects/transitions/wipe_effect.h"
#include "objects/graphics.h"
#include "platform/threads.h"

namespace vn {
namespace {

class Wipes : public testing::Test {
 protected:
  // Runs one to its end, in steps of any length.
  void run(uint32_t kind, DibSurface* picture, const WipeEffect::Words& words) {
    const auto wipe = WipeEffect::CreateByNumber(kind, 500, &target, picture, words);
    // A failure here leaves only run; the calling test goes on to its comparison.
    ASSERT_TRUE(wipe);
    uint32_t time = now();
    for (int32_t left = 500; left > 0;) {
      const int32_t step = dice.number(0, 90);
      time += static_cast<uint32_t>(step);
      left -= step;
      // The wipe must end on the very update at which the steps reach 500, not before. A step of 0
      // repeats the last time and must not end it.
      EXPECT_EQ(wipe->Update(time), left <= 0);
    }
  }

  // Starts 256 before the 32-bit time wraps to 0, so a wipe of 500 runs across the wrap.
  VirtualTime time{0xFFFFFF00};
  ActiveGraphics graphics;
  Dice dice{1};
  DibSurface target;
};

TEST_F(Wipes, ChangeEveryPixelOnce) {
  for (uint32_t kind = 2; kind < 22; ++kind) {
    for (const Size size : {Size{40, 30}, {41, 31}, {33, 30}, {2, 1}, {1, 17}}) {
      SCOPED_TRACE(std::to_string(kind) + ": " + std::to_string(size.width) + " x " + std::to_string(size.height));
      DibSurface picture, expected;
      makeRandom(picture, 60, 50, 32, dice);
      makeRandom(target, 60, 50, 32, dice);
      expected.CreateLike(&target, kPlainSurface);
      // The largest part, 41 x 31, ends at 48, 40, inside the 60 x 50 target. The whole surface is
      // compared, so pixels around the part must stay as they were.
      const Rect part = Rect::at(7, 9, size.width, size.height);
      const auto width = static_cast<uint32_t>(size.width), height = static_cast<uint32_t>(size.height);
      if (kind >= 8 && kind < 14) {
        expected.AddColor(20, 30, 40, &part);
        run(kind, nullptr, {7, 9, width, height, 1, 20, 30, 40});
      } else {
        expected.AlphaBlt(&picture, 3, -4, &part);  // twice would show
        run(kind, &picture, {3, static_cast<uint32_t>(-4), 1, 7, 9, width, height});
      }
      EXPECT_EQ(pixelsOf(target), pixelsOf(expected));
    }
  }
}

TEST_F(Wipes, FadeToBlackOrWhite) {
  for (const uint32_t kind : {0, 1}) {
    makeRandom(target, 20, 20, 32, dice);
    run(kind, nullptr, {65535, 0, 0, 65535});
    for (const uint32_t pixel : pixelsOf(target)) ASSERT_EQ(pixel & 0xFFFFFF, kind ? 0xFFFFFFu : 0u);
  }
}

TEST_F(Wipes, ShowTheirWay) {
  target.Create(32, 32, 32, kPlainSurface);
  DibSurface picture;
  picture.Create(32, 32, 32, kPlainSurface);
  picture.FillArgb(7);
  // In kind 18 column 6 has changed and column 25 has not, so it comes from the left; kind 19 is
  // its mirror.
  const struct {
    uint32_t kind;
    Point changed, still;  // at half of the time
  } cases[] = {{2, {0, 9}, {0, 7}},    {3, {9, 0}, {7, 0}},  {4, {9, 9}, {9, 7}},   {5, {0, 7}, {0, 9}},
               {6, {7, 0}, {9, 0}},    {7, {9, 7}, {9, 9}},  {14, {7, 0}, {9, 0}},  {15, {25, 0}, {22, 0}},
               {16, {0, 23}, {0, 25}}, {17, {0, 9}, {0, 7}}, {18, {6, 0}, {25, 0}}, {19, {25, 0}, {6, 0}},
               {20, {0, 6}, {0, 25}},  {21, {0, 25}, {0, 6}}};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.kind);
    target.FillArgb(0);
    const auto wipe = WipeEffect::CreateByNumber(each.kind, 100, &target, &picture, {65535, 0, 0, 65535});
    EXPECT_FALSE(wipe->Update(now() + 50));
    EXPECT_EQ(target.GetPixel(each.changed.x, each.changed.y), 7u);
    EXPECT_EQ(target.GetPixel(each.still.x, each.still.y), 0u);
  }
}

TEST_F(Wipes, EndWithTheirPictures) {
  auto picture = std::make_unique<DibSurface>();
  makeRandom(*picture, 20, 20, 32, dice);
  makeRandom(target, 20, 20, 32, dice);
  const WipeEffect::Words whole{65535, 0, 0, 65535};
  EXPECT_FALSE(WipeEffect::CreateByNumber(22, 100, &target, picture.get(), whole));
  EXPECT_FALSE(WipeEffect::CreateByNumber(3, 100, &target, nullptr, whole));
  EXPECT_FALSE(WipeEffect::CreateByNumber(0, 100, nullptr, nullptr, whole));
  const auto wipe = WipeEffect::CreateByNumber(3, 100, &target, picture.get(), whole);
  EXPECT_FALSE(wipe->Update(now() + 50));
  // The wipe does not own its picture. At 60 of 100 it would still be running, so true means that
  // it ended early for want of the picture.
  picture.reset();
  EXPECT_TRUE(wipe->Update(now() + 60));
}

}  // namespace
}  // namespace vn
