#include <gtest/gtest.h>

#include "gamekit/picture.h"
#include "objects/widgets/control_fixture.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kUp = 200, kDown = 208;

// Six areas side by side, each 10 pixels wide, from (100, 50) on.
struct AreaMaps : ControlFixture {
  AreaMaps() {
    gamekit::Picture areas{60, 10, std::vector<uint32_t>(600)};
    for (int32_t i = 0; i < 600; i++) areas.pixels[i] = 0xFF000000 | 0x010101 * (i % 60 / 10);
    game.make("AREAS.YMG", std::string(asText(gamekit::packPicture(areas))));
    map = factory.CreateAreaMap("AREAS.YMG", 5, {100, 50}, true);
    EXPECT_TRUE(map);
    map->SetId(100);
    layer.AddChild(map);
  }
  Point inside(int32_t area) { return {105 + 10 * area, 55}; }
  AreaMap* map = nullptr;
};

TEST_F(AreaMaps, AreasAnswerThePointer) {
  int32_t hovered[2] = {};
  for (const int i : {0, 1}) map->SetAreaRequest(3 + i, {.hovered = Out(&hovered[i])}, i ? "" : "three");
  EXPECT_EQ(map->SetAreaEnabled(2, false), 0);
  EXPECT_EQ(map->SetAreaEnabled(5, false), 2);
  EXPECT_FALSE(map->HitTest(inside(2).x, 55) || map->HitTest(inside(5).x, 55) || map->HitTest(99, 55));
  map->SetSounds({}, {"", 6}, {"", 7});

  layer.move(inside(3)).frame();
  EXPECT_EQ(map->GetName(), "three");
  EXPECT_TRUE(hovered[0]);
  layer.move(inside(4)).frame();
  EXPECT_EQ(layer.heard(), "sound 6\nsound 7\nsound 6\n");
  EXPECT_TRUE(hovered[1] && !hovered[0]);
  EXPECT_EQ(map->GetName(), "");

  layer.press().release().frame();
  layer.frame();
  EXPECT_EQ(layer.heard(), "id 104\nsound -4\n");
  layer.move(inside(3)).press().release().frame();  // it was a choice, and is taken
  layer.frame();
  EXPECT_EQ(layer.heard(), "");
  EXPECT_EQ(map->currentArea(), 4);
}

TEST_F(AreaMaps, KeysGoFromAreaToArea) {
  map->SetAreaEnabled(0, false);
  layer.tap(kDown).frame();
  EXPECT_EQ(map->currentArea(), 1);
  for (int i = 0; i < 3; i++) layer.tap(kDown).frame();
  EXPECT_EQ(map->currentArea(), 4);
  layer.tap(kDown).frame();
  EXPECT_EQ(map->currentArea(), 1);
  layer.tap(kUp).frame();
  EXPECT_EQ(map->currentArea(), 4);
  EXPECT_EQ(map->SelectArea(2), 0);
  EXPECT_EQ(map->SelectArea(0), 2);
  EXPECT_EQ(map->SelectArea(9), 1);
  layer.heard();
  layer.tap(kReturn).frame();
  EXPECT_EQ(layer.heard(), "id 102\nsound -4\n");
  EXPECT_EQ(map->SelectArea(1), 1);
  map->SetLocked(false);
  EXPECT_EQ(map->SelectArea(1), 0);
}

TEST_F(AreaMaps, NeedAPictureAndAreas) {
  EXPECT_EQ(factory.CreateAreaMap("AREAS.YMG", 0, {}, true), nullptr);
  EXPECT_EQ(factory.CreateAreaMap("NONE.YMG", 5, {}, true), nullptr);
}

}  // namespace
}  // namespace vn
