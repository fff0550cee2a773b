#include "scenario/engine/resource_set.h"

#include <random>

#include "framework/test_layer.h"
#include "gamekit/layout.h"
#include "gamekit/picture.h"
#include "objects/graphic_object_factory.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

struct ResourceSetTest : testing::Test {
  ResourceSetTest() {
    target.Create(640, 480, 32, kPlainSurface);
    stage.SetTarget(&target, true);
    factory.SetStage(&stage);
    picture("BACK.YMG", {64, 48});
    picture("WIDE.YMG", {96, 20});
  }

  void picture(const std::string& name, Size size) {
    const gamekit::Picture plain{size.width, size.height,
                                 std::vector<uint32_t>(size_t(size.width) * size.height, 0xFF4060A0)};
    game.make("SYS/" + name, std::string(asText(gamekit::packPicture(plain))));
  }
  std::string layout(const std::string& source) {
    return std::string(asText(gamekit::makeLayout(source, [](const std::string&) { return Size{96, 20}; })));
  }
  int loadA(const std::string& data, bool secondList = false) {
    game.make("SYS/MENU.GMP", data);
    return sprites.Load(&stage, "SYS\\MENU.GMP", 500, secondList, false);
  }
  int loadB(const std::string& data, int32_t firstId = -1) {
    game.make("SYS/MENU.GMP", data);
    return controls.Load("SYS\\MENU.GMP", firstId, 500, false);
  }

  GameFixture game;
  ScreenObjectHost& screen = game.game->screen;
  DibSurface target;
  DrawStage stage;
  TestLayer layer;
  GraphicObjectFactory factory{game.images};
  const ResourceSetServices services{game.files, game.images, screen};
  ResourceSetA sprites{services};
  ResourceSetB controls{services, factory, layer};
};

TEST_F(ResourceSetTest, MakesSprites) {
  ASSERT_EQ(loadA(layout("background BACK.YMG\n"
                         "picture WIDE.YMG 10 20\n"
                         "button WIDE.YMG -5 40 hidden opacity=100\n")),
            0);
  EXPECT_EQ(stage.backgroundImage(), sprites.background());
  ASSERT_EQ(sprites.items().size(), 2u);
  const ResourceSetA::Item &whole = sprites.items()[0], &first = sprites.items()[1];
  EXPECT_EQ(whole.sprite->GetDestRect(), Rect::at(10, 20, 96, 20));
  EXPECT_EQ(whole.size.frames, 1);
  EXPECT_EQ(first.sprite->GetDestRect(), Rect::at(-5, 40, 32, 20));
  EXPECT_EQ(first.sprite->GetOpacity(), 100);
  EXPECT_FALSE(first.sprite->IsVisible());
  EXPECT_EQ(first.size.frames, 3);
  EXPECT_EQ(stage.mainList.entries().size(), 2u);

  screen.sprites.Clear();  // as scripts do
  EXPECT_EQ(sprites.items()[0].sprite.get(), nullptr);
  EXPECT_EQ(loadA(layout("")), 0);
  EXPECT_TRUE(sprites.items().empty());
  EXPECT_NE(stage.backgroundImage(), nullptr);  // no background: the old one stays
}

TEST_F(ResourceSetTest, MakesControls) {
  ASSERT_EQ(loadB(layout("button WIDE.YMG 0 0\n"
                         "check WIDE.YMG 0 20\n"
                         "radio WIDE.YMG 0 40\n"
                         "radio WIDE.YMG 0 60\n"
                         "\n"
                         "radio WIDE.YMG 0 80\n"
                         "radio WIDE.YMG 0 100 hidden\n"),
                  100),
            0);
  ASSERT_EQ(controls.items().size(), 6u);
  EXPECT_EQ(layer.children().size(), 6u);
  EXPECT_EQ(layer.children()[5]->GetId(), 105);
  EXPECT_FALSE(layer.children()[5]->IsVisible());
  EXPECT_EQ(controls.items()[0].object->GetWidth(), 32);
  EXPECT_EQ(controls.items()[1].object->GetWidth(), 16);

  // Each group has its own choice.
  const auto radio = [&](int i) { return dynamic_cast<ToggleButton*>(controls.items()[i].object.get()); };
  radio(3)->SetChecked(true);
  EXPECT_FALSE(radio(2)->IsChecked());
  EXPECT_TRUE(radio(4)->IsChecked());
}

TEST_F(ResourceSetTest, FailuresLeaveNothing) {
  const std::string good = layout("background BACK.YMG\nbutton WIDE.YMG 0 0\n");
  const struct {
    std::string data;
    int codeA, codeB;
  } cases[] = {
      {"YNX" + good.substr(3), 3, 3},
      {layout("background NOWHERE.YMG\nbutton WIDE.YMG 0 0\n"), 4, 4},
      {layout("background BACK.YMG\nbutton WIDE.YMG 0 0\nbutton NOWHERE.YMG 0 0\n"), 5, 6},
      {layout("background BACK.YMG\nbutton WIDE.YMG 0 0\npicture WIDE.YMG 0 0\nbutton WIDE.YMG 0 0\n"), 0, -1},
      {good.substr(0, good.size() - 1), -1, -1},
  };
  for (const auto& each : cases) {
    if (each.codeA != 0) {
      EXPECT_EQ(loadA(each.data), each.codeA);
    }
    EXPECT_EQ(loadB(each.data), each.codeB);
    EXPECT_EQ(screen.images.size() + screen.sprites.size() + factory.size(), 0u);
    EXPECT_TRUE(controls.items().empty());
    EXPECT_EQ(stage.backgroundImage(), nullptr);
  }
  EXPECT_EQ(sprites.Load(nullptr, "SYS\\MENU.GMP", 0, false, false), 1);
  EXPECT_EQ(sprites.Load(&stage, "SYS\\NOWHERE.GMP", 0, false, false), 2);

  std::string other = good;
  other[other.size() - 12] = 10;  // the kind
  EXPECT_EQ(loadB(other), 12);
  EXPECT_EQ(factory.size(), 0u);
}

TEST_F(ResourceSetTest, DamagedFilesDoNoHarm) {
  const std::string good = layout("background BACK.YMG\nbutton WIDE.YMG 0 0\ncheck WIDE.YMG 0 0\nradio WIDE.YMG 9 9\n");
  std::mt19937 dice(5);
  for (int round = 0; round < 300; ++round) {
    std::string data = good.substr(0, 1 + dice() % good.size());
    for (int i = 0; i < 2; ++i) data[dice() % data.size()] = static_cast<char>(dice());
    if (round % 2) data = good.substr(0, 4) + data.substr(std::min<size_t>(4, data.size()));
    if (loadB(data) == 0) factory.DeleteAllObjects();
    loadA(data, round % 3 == 0);
    screen.DestroyAll();
    stage.Compose();
  }
}

}  // namespace
}  // namespace vn
