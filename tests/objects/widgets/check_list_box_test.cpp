#include <gtest/gtest.h>

#include "objects/widgets/control_fixture.h"
#include "platform/encoding.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kSpace = 57, kUp = 200, kDown = 208, kHome = 199, kEnd = 207, kPageUp = 201,
                  kPageDown = 209;

struct Lists : ControlFixture {
  Lists() {
    font.SetFont(16, false, false, sjis("ＭＳ ゴシック"));
    EXPECT_EQ(strip(4, {10, 30})->SaveImage(host, "ICONS.BMP", 0), 0);
    EXPECT_EQ(strip(4, {8, 10})->SaveImage(host, "THUMB.BMP", 0), 0);
    list = factory.CreateCheckListBox(setup, 5);
    list->SetId(100);
    layer.AddChild(list);
  }
  void fill(int32_t lines) {
    for (int32_t i = 0; i < lines; i++) list->AddLine("line " + std::to_string(i), {}, false);
    list->Redraw();
  }

  GlyphFont font{game.platform->fonts()};
  // Five lines of 16 pixels and 4 between them, from (10, 20) on; the first 10 pixels of each are the icon.
  CheckListBox::Setup setup{.font = &font,
                            .height = -5,
                            .width = 200,
                            .at = {10, 20},
                            .bar = {"THUMB.BMP", 2, 2},
                            .barLength = 96,
                            .barAt = {220, 20},
                            .icons = "ICONS.BMP",
                            .lineGap = 4};
  CheckListBox* list = nullptr;
};

TEST_F(Lists, AreAsHighAsTheirLines) {
  EXPECT_EQ((Size{list->GetWidth(), list->GetHeight()}), (Size{210, 96}));
  font.SetHeight(1);
  for (int32_t CheckListBox::Setup::*member : {&CheckListBox::Setup::height, &CheckListBox::Setup::width}) {
    CheckListBox::Setup bad = setup;
    bad.*member = 0;
    EXPECT_EQ(factory.CreateCheckListBox(bad, 5), nullptr);
  }
  setup.lineGap = -1;  // lines would have no height
  EXPECT_EQ(factory.CreateCheckListBox(setup, 5), nullptr);
  setup.lineGap = 4;
  setup.barLength = 4;
  EXPECT_EQ(factory.CreateCheckListBox(setup, 5), nullptr);
}

TEST_F(Lists, LinesAreSelectedAndChecked) {
  fill(3);
  layer.move({50, 62}).press().release().frame();  // the text of line 2
  EXPECT_EQ(list->selected(), 2);
  layer.move({15, 42}).press().release().frame();  // the icon of line 1
  EXPECT_EQ(list->selected(), 2);
  EXPECT_FALSE(list->GetCheck(1));
  EXPECT_EQ(layer.heard(), "id 2\nid 4\n");
  EXPECT_EQ(seen(12, 47), 2u);  // unchecked and hovered
  EXPECT_EQ(seen(12, 27), 3u);

  EXPECT_EQ(list->SetCheck(1, true, true), 0);
  EXPECT_EQ(list->SetCheck(3, true, true), 2);
  EXPECT_TRUE(list->GetCheck(1));
  EXPECT_EQ(list->Select(7), 0);
  EXPECT_EQ(list->selected(), -1);
  layer.move({50, 110}).press().release().frame();  // below the last line
  EXPECT_EQ(list->selected(), -1);
}

TEST_F(Lists, ScrollToTheLineOfTheKeys) {
  layer.keys.Bind(kActionTextBack, 0, kPageUp);
  layer.keys.Bind(kActionNextPage, 0, kPageDown);
  fill(10);
  layer.SetFocus(list);
  EXPECT_EQ(list->bar().value(), 0);
  const auto at = [&](int32_t key) {
    layer.tap(key).frame();
    layer.tap(kReturn).frame();
    return std::pair(list->selected(), list->bar().value());
  };
  EXPECT_EQ(at(kUp), std::pair(0, 0));
  EXPECT_EQ(at(kDown), std::pair(1, 0));
  EXPECT_EQ(at(kEnd), std::pair(9, 100));
  EXPECT_EQ(at(kDown), std::pair(9, 100));
  EXPECT_EQ(at(kUp), std::pair(8, 100));
  EXPECT_EQ(at(kHome), std::pair(0, 0));
  EXPECT_EQ(at(kPageDown), std::pair(4, 0));  // the last line in view, and then it is the first one
  EXPECT_EQ(at(kPageDown), std::pair(8, 80));
  EXPECT_EQ(at(kPageUp), std::pair(4, 80));
  EXPECT_EQ(at(kHome), std::pair(0, 0));
  layer.tap(kSpace).frame();
  EXPECT_FALSE(list->GetCheck(0));

  layer.move({50, 30}).wheel(-3).frame();
  layer.press().release().frame();
  EXPECT_EQ(list->selected(), 3);
  list->AddLine("the last", {}, true);
  EXPECT_EQ(list->bar().value(), 120);

  layer.move({400, 300}).frame();  // no line is lit: Return is for others
  EXPECT_EQ(layer.tap(kReturn).frame(), 0);
}

TEST_F(Lists, CutNoLinesButWhereTheThumbIsDragged) {
  for (const int32_t height : {-5, 90, 100, 15}) {
    setup.height = height;
    layer.RemoveChild(list);
    list = factory.CreateCheckListBox(setup, 5);
    ASSERT_TRUE(list);
    layer.AddChild(list);
    fill(50);
    ScrollBar& bar = list->bar();
    const auto click = [&](int32_t y) {
      layer.move({224, y}).press().frame();
      layer.release().frame();
    };
    for (const int32_t end : {112, 22}) {
      for (int i = 0; i < 60; ++i) {
        const int32_t before = bar.value();
        click(end);
        EXPECT_EQ(bar.value() % 20, 0) << height;
        EXPECT_LE(std::abs(bar.value() - before), std::max(height < 0 ? 100 : height + 4, 20)) << "lines were left out";
      }
      EXPECT_NEAR(bar.value(), end == 112 ? bar.maximum() : 0, 20);  // the thumb may be there already
    }
    bar.SetValue(27);
    layer.move({50, 30}).wheel(-1).frame();
    EXPECT_EQ(bar.value(), 40);
    bar.SetValue(27);
    layer.wheel(1).frame();
    EXPECT_EQ(bar.value(), 20);
  }
}

// Their fonts may go before them, and what they show need not fit.
TEST_F(Lists, StandOddContents) {
  list->AddLine({}, {}, true);
  list->AddLine(std::string(1000, 'x'), sjis("ＭＳ Ｐゴシック"), true);
  EXPECT_EQ(font.faceName(), sjis("ＭＳ ゴシック"));
  {
    GlyphFont other(game.platform->fonts());
    other.SetFont(16, false, false, {});
    setup.font = &other;
    list = factory.CreateCheckListBox(setup, 5);
    layer.AddChild(list);
    fill(9);
  }
  EXPECT_EQ(list->AddLine("one", {}, true), 1);
  EXPECT_EQ(list->Select(1), 1);
  list->Redraw();
  layer.SetFocus(list);
  layer.move({50, 30}).press().wheel(-1).tap(kDown).frame();
  layer.RemoveChild(list);
  EXPECT_EQ(layer.children().size(), 2u);  // the other list and its bar
}

}  // namespace
}  // namespace vn
