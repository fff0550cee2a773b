/*
 * Makes windows and choice menus through the factory and follows them into the stage's main list,
 * where a successful creation adds an entry. The factory's tag at the moment of creation goes with
 * the object, and a later deletion by tag goes by that.
 */
#include "objects/graphic_object_factory.h"

#include "objects/widgets/control_fixture.h"
#include "platform/encoding.h"

namespace vn {
namespace {

struct Factory : ControlFixture {
  Factory() { font.SetFont(24, false, false, sjis("ＭＳ ゴシック")); }
  UiWindow* window(std::string_view picture) {
    return factory.CreateUiWindow({200, 50}, {30, 40}, &font, nullptr, {.picture = picture}, 7);
  }
  const std::unique_ptr<Fonts> fonts = makeFonts();
  GlyphFont font{*fonts};
};

TEST_F(Factory, MakesWindowsAndMenusUnderItsTag) {
  ASSERT_EQ(strip(2)->SaveImage(host, "frame.bmp", 0), 0);
  factory.tag = 1000;
  UiWindow* plain = window("");
  ASSERT_TRUE(plain);
  EXPECT_EQ(Rect::at(plain->GetX(), plain->GetY(), plain->GetWidth(), plain->GetHeight()), Rect::at(30, 40, 200, 50));
  EXPECT_EQ(plain->GetPriority(), 7u);
  EXPECT_EQ(window("missing.bmp"), nullptr);
  factory.tag = 0;
  UiWindow* framed = window("frame.bmp");
  ASSERT_TRUE(framed);
  // With a picture the width is 40, not the 200 that window() asks for.
  EXPECT_EQ(framed->GetWidth(), 40);
  factory.tag = 1000;
  ChoiceMenu* menu = factory.CreateChoiceMenu(10, 240, {200, 30}, 4, &font, 7);
  ASSERT_TRUE(menu);
  ChoiceItem item;
  item.text = "one";
  EXPECT_EQ(menu->AddItem(item), 0);
  EXPECT_EQ(factory.CreateChoiceMenu(10, 240, {200, 30}, 4, nullptr, 7), nullptr);

  // The two calls that returned null left no entry. Deleting tag 1000 then takes the plain window
  // and the menu; the window made under tag 0 stays.
  EXPECT_EQ(stage.mainList.entries().size(), 3u);
  factory.DeleteObjectsByTag(1000, false);
  ASSERT_EQ(stage.mainList.entries().size(), 1u);
  EXPECT_EQ(stage.mainList.entries()[0].node, &framed->sprite());
}

TEST_F(Factory, WindowsNeedAStage) {
  factory.SetStage(nullptr);
  EXPECT_EQ(window(""), nullptr);
  EXPECT_EQ(factory.size(), 0u);
}

}  // namespace
}  // namespace vn
