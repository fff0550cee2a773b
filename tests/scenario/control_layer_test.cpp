#include <gtest/gtest.h>

#include "objects/compositor/canvas_objects.h"
#include "objects/widgets/hot_spot.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

TEST(ControlLayer, ShowsTheHelpOfWhatThePointerRestsOnInsideTheScreen) {
  GameFixture game;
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

}  // namespace
}  // namespace vn
