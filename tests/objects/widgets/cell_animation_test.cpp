#include <gtest/gtest.h>

#include "objects/widgets/cell_animation.h"
#include "objects/widgets/control_fixture.h"

namespace vn {
namespace {

struct Cells : ControlFixture {
  Cells() {
    picture.Create(40, 20, 32, kPlainSurface);
    picture.FillArgb(0x77);
    sprite.SetImage(&picture, nullptr, 0, 0);
    stage.mainList.Insert(&sprite, 0, 0);
  }
  ImageStrip::Settings settings(uint8_t loopMode, int32_t endMode = 0) {
    return {.cells = 4, .interval = 100, .loopMode = loopMode, .sprite = &sprite, .x = 10, .y = 5, .endMode = endMode};
  }
  // What is seen in the middle of every 100 ms, one digit for each cell; 'w' for what was there before.
  std::string play(int32_t steps) {
    std::string result;
    for (int32_t frame = 0; frame < 10 * steps; frame++) {
      tasks.Tick(now());
      const uint32_t color = seen(12, 7);
      if (frame % 10 == 5) result += color == 0x77 ? 'w' : static_cast<char>('0' + color - 1);
      sleepFor(10);
    }
    return result;
  }

  std::unique_ptr<DibSurface> cells = strip(4);
  DibSurface picture;
  Sprite sprite;
  ImageStrip images;
  TaskList tasks;
};

TEST_F(Cells, WithoutAlphaAreBlendedAsOpaque) {
  cells->BrightnessValues(0);
  ImageStrip::Settings blended = settings(ImageStrip::kLoop);
  blended.blend = true;
  ASSERT_EQ(images.UseSurface(cells.get(), blended), 0);
  images.DrawCell(2);
  EXPECT_EQ(seen(12, 7), 3u);
}

TEST_F(Cells, PlayInCyclesWithPauses) {
  struct Case {
    uint8_t loopMode;
    int32_t endMode;
    CellAnimation::Cycles cycles;
    const char* seen;
  };
  const Case cases[] = {
      {ImageStrip::kLoop, 0, {}, "012301230123"},
      {ImageStrip::kBackAndForth, 0, {}, "01232100123210"},
      {ImageStrip::kLoop, -2, {.count = 2, .pause = 200}, "0123330123222"},
      {ImageStrip::kLoop, 1, {.count = 1}, "01233"},
      {ImageStrip::kLoop, 2, {.count = 1}, "0123ww"},
      {ImageStrip::kLoop, 3, {.count = 1}, "01233"},
      {ImageStrip::kLoop, 2, {.count = 1, .pause = 200, .firstPause = true}, "ww0123w"},
  };
  for (const Case& each : cases) {
    picture.FillArgb(0x77);
    stage.InvalidateAll();
    ASSERT_EQ(images.UseSurface(cells.get(), settings(each.loopMode, each.endMode)), 0);
    ASSERT_TRUE(CellAnimation::Begin(tasks, &images, nullptr, each.cycles));
    EXPECT_EQ(play(static_cast<int32_t>(strlen(each.seen))), each.seen);
    tasks.Clear();
  }
}

TEST_F(Cells, NeverRepeatAtRandom) {
  images.UseSurface(cells.get(), settings(ImageStrip::kRandom));
  CellAnimation::Begin(tasks, &images, nullptr, {});
  play(1);
  const std::string seen = play(50);
  EXPECT_EQ(std::ranges::adjacent_find(seen), seen.end());
}

TEST_F(Cells, DrawIntoAnotherPicture) {
  DibSurface other;
  other.Create(40, 20, 32, kPlainSurface);
  Sprite shown;
  images.UseSurface(cells.get(), settings(ImageStrip::kLoop));
  EXPECT_FALSE(CellAnimation::Begin(tasks, &images, &shown, {}));
  shown.SetImage(&other, nullptr, 100, 0);
  stage.mainList.Insert(&shown, 0, 0);
  ASSERT_TRUE(CellAnimation::Begin(tasks, &images, &shown, {}));
  EXPECT_EQ(play(2), "ww");
  EXPECT_EQ(seen(112, 7), 2u);
}

TEST_F(Cells, RefuseWhatCannotBeShown) {
  ImageStrip::Settings wrong = settings(0);
  wrong.cells = 0;
  EXPECT_EQ(images.UseSurface(cells.get(), wrong), 1);
  wrong = settings(0);
  wrong.interval = 0;
  EXPECT_EQ(images.UseSurface(cells.get(), wrong), 1);
  EXPECT_EQ(images.UseSurface(nullptr, settings(0)), 1);
  wrong = settings(0);
  wrong.sprite = nullptr;
  EXPECT_EQ(images.UseSurface(cells.get(), wrong), 1);
  Sprite empty;
  wrong.sprite = &empty;
  EXPECT_EQ(images.UseSurface(cells.get(), wrong), 3);
  EXPECT_EQ(images.LoadFromFile(host, "nothing", false, -1, settings(0)), 2);
  EXPECT_FALSE(CellAnimation::Begin(tasks, &images, nullptr, {}));
}

TEST_F(Cells, AreLoadedAtBothDepths) {
  cells->FillArgb(0xFFFFFFFF);
  ASSERT_EQ(cells->SaveImage(host, "CELLS.BMP", 0), 0);
  for (const bool eightBit : {false, true}) {
    picture.FillArgb(0);
    EXPECT_EQ(images.LoadFromFile(host, "CELLS.BMP", eightBit, -1, settings(0)), 0);
    images.DrawCell(2);
    EXPECT_EQ(seen(12, 7), 0xFFFFFFu);
  }
}

}  // namespace
}  // namespace vn
