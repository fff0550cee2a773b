// Scripts delete pictures, fonts, stages and objects in any order, while the player uses them.
#include <gtest/gtest.h>

#include "display/pictures.h"
#include "objects/text/glyph_font.h"
#include "objects/widgets/cell_animation.h"
#include "objects/widgets/control_fixture.h"
#include "platform/encoding.h"

namespace vn {
namespace {

struct RandomControls : ControlFixture {
  RandomControls() { EXPECT_EQ(strip(4, {8, 12})->SaveImage(host, "STRIP.BMP", 0), 0); }

  template <class T>
  T* any(const std::vector<std::unique_ptr<T>>& objects) {
    return objects.empty() ? nullptr : objects[dice.number(0, static_cast<int32_t>(objects.size()) - 1)].get();
  }
  template <class T>
  void drop(std::vector<std::unique_ptr<T>>& objects) {
    if (!objects.empty()) objects.erase(objects.begin() + dice.number(0, static_cast<int32_t>(objects.size()) - 1));
  }
  UiObject* anyControl() {
    std::erase_if(controls, [](const Weak<UiObject>& each) { return !each; });
    return controls.empty() ? nullptr : controls[dice.number(0, static_cast<int32_t>(controls.size()) - 1)].get();
  }

  void make() {
    const PictureLook look{
        .x = dice.number(-10, 90), .y = dice.number(-10, 50), .blendMethod = uint8_t(dice.chance(50))};
    const uint32_t priority = dice.number(0, 3);
    const bool a = dice.chance(50), b = dice.chance(50);
    factory.tag = dice.number(0, 3);
    factory.useSecondList = dice.chance(20);
    UiObject* made = nullptr;
    switch (dice.number(0, 8)) {
      case 4:
        made = factory.CreatePushButton(Rect::at(look.x, look.y, dice.number(0, 40), 20), {}, priority);
        break;
      case 5: {
        ScrollBar* bar = factory.CreateScrollBar({look.x, look.y}, a, dice.number(7, 20), {}, priority);
        if (bar) bar->SetRange(anyRange());
        made = bar;
        break;
      }
      case 6: {
        ScrollBar* bar = factory.CreateScrollBarFromImages(
            a, {.thumb = {"STRIP.BMP", dice.number(-1, 9), 2}, .firstArrow = b ? "STRIP.BMP" : ""}, look, priority);
        if (bar) bar->SetRange(anyRange());
        made = bar;
        break;
      }
      case 7: {
        CheckListBox* list = factory.CreateCheckListBox({.font = any(fonts),
                                                         .height = dice.number(-3, 40),
                                                         .width = dice.number(0, 60),
                                                         .at = {look.x, look.y},
                                                         .bar = {"STRIP.BMP", 1, 1},
                                                         .barLength = dice.number(0, 60),
                                                         .icons = a ? "STRIP.BMP" : ""},
                                                        priority);
        for (int32_t lines = dice.number(0, 9); list && lines > 0; lines--) list->AddLine("line", {}, b);
        made = list;
        break;
      }
      case 8:
        made = factory.CreateAreaMap("STRIP.BMP", uint8_t(dice.number(0, 255)), {look.x, look.y}, a);
        break;
      case 0:
        made = factory.CreateTextSprite(Rect::at(look.x, look.y, dice.number(0, 40), dice.number(0, 30)), a, "abc",
                                        any(fonts), priority);
        break;
      case 1:
        made = factory.CreateImageRefSprite(any(images), {a, b}, look, priority);
        break;
      case 2:
        made = factory.CreateWidgetObjectFromImage(any(images),
                                                   {.type = uint8_t(dice.number(0, 4)),
                                                    .disabledFrames = a,
                                                    .leader = dynamic_cast<ToggleButton*>(anyControl())},
                                                   look, priority);
        break;
      default:
        made = factory.CreateHotSpot(Rect::at(look.x, look.y, 20, 20), {-1, -1}, a, b);
    }
    if (!made) return;
    made->SetId(dice.number(-1, 5));
    made->SetName("help");
    controls.push_back(made);
    layer.AddChild(made, dice.number(-1, 3));
  }

  ScrollBar::Range anyRange() {
    return {.length = dice.number(-5, 90),
            .total = dice.number(0, 50),
            .visible = dice.number(-1, 30),
            .value = dice.number(-5, 50),
            .endMargin = dice.number(-5, 5),
            .thumbMinimum = dice.number(-5, 20)};
  }

  void change(UiObject& object) {
    auto* bar = dynamic_cast<ScrollBar*>(&object);
    auto* list = dynamic_cast<CheckListBox*>(&object);
    auto* button = dynamic_cast<SurfaceSprite*>(&object);
    auto* toggle = dynamic_cast<ToggleButton*>(&object);
    switch (dice.number(0, 9)) {
      case 0:
        factory.DeleteObject(&object);
        break;
      case 1:
        object.SetEnabled(dice.chance(60));
        break;
      case 2:
        object.Show(dice.chance(60));
        break;
      case 3:
        layer.SetFocus(&object);
        break;
      case 4:
        object.SetPriority(dice.number(0, 3), 0, dice.chance(50));
        break;
      case 5:
        if (button) button->SetText(dice.chance(50) ? "longer" : "");
        if (toggle) toggle->SetChecked(dice.chance(50));
        if (bar) dice.chance(50) ? bar->SetRange(anyRange()) : bar->SetValue(dice.number(-9, 99));
        if (list) dice.chance(50) ? list->AddLine("line", {}, true) : list->Select(dice.number(-1, 9));
        break;
      case 6:
        if (button) button->SetImageRef({&stage->mainList, 1, 1}, button->picture(), {}, {});
        if (toggle) toggle->SelectIndex(dice.number(0, 3));
        break;
      case 7:
        if (toggle && dice.chance(50)) toggle->Commit();
        object.SetLocked(false);
        break;
      case 8:
        if (auto* drawn = dynamic_cast<DrawnObject*>(&object)) drawn->MoveToList(&stage->mainList);
        break;
      default:
        object.MoveTo(dice.number(0, 90), dice.number(0, 60));
    }
  }

  void newStage() {
    secondList.reset(new DrawList);
    stage.reset(new DrawStage);
    stage->SetTarget(&target, true);
    stage->SetSecondList(secondList.get());
    if (dice.chance(80)) factory.SetStage(stage.get());
  }

  void step() {
    switch (dice.number(0, 15)) {
      case 0:
        images.push_back(strip(dice.number(1, 8)));
        break;
      case 1:
        if (dice.chance(30)) drop(images);
        break;
      case 2:
        fonts.push_back(std::make_unique<GlyphFont>(game.platform->fonts()));
        fonts.back()->SetFont(12, false, false, sjis("ＭＳ ゴシック"));
        break;
      case 3:
        drop(fonts);
        break;
      case 4:
        if (dice.chance(20)) newStage();
        if (dice.chance(5)) secondList.reset();
        break;
      case 5:
        if (dice.chance(20)) factory.DeleteObjectsByTag(dice.number(0, 3), dice.chance(20));
        break;
      case 6:
        dice.chance(50) ? layer.SaveChildren() : layer.RestoreChildren();
        break;
      case 7: {
        strips.push_back(std::make_unique<ImageStrip>());
        strips.back()->UseSurface(any(images), {.cells = dice.number(0, 9),
                                                .interval = uint32_t(dice.number(0, 30)),
                                                .loopMode = uint8_t(dice.number(0, 2)),
                                                .target = any(images),
                                                .x = dice.number(-5, 40),
                                                .endMode = dice.number(-9, 3),
                                                .blend = dice.chance(50)});
        CellAnimation::Begin(tasks, strips.back().get(), nullptr, {.count = uint8_t(dice.number(0, 2))});
        break;
      }
      case 8:
        drop(strips);
        break;
      case 9:
      case 10:
        make();
        break;
      default:
        if (UiObject* object = anyControl()) change(*object);
    }
    layer.mode = FocusMode{uint8_t(dice.number(0, 2))};
    if (dice.chance(50)) layer.move({dice.number(0, 100), dice.number(0, 70)});
    if (dice.chance(30)) layer.press();
    if (dice.chance(30)) layer.release();
    if (dice.chance(30)) layer.tap(std::array{15, 28, 57, 199, 200, 205, 207, 208}[dice.number(0, 7)]);
    if (dice.chance(10)) layer.wheel(dice.number(-3, 3));
    tasks.Tick(now());
    layer.frame();
    stage->Compose();
  }

  Dice dice{1};
  std::vector<std::unique_ptr<DibSurface>> images;
  std::vector<std::unique_ptr<GlyphFont>> fonts;
  std::vector<std::unique_ptr<ImageStrip>> strips;
  std::vector<Weak<UiObject>> controls;
  std::unique_ptr<DrawList> secondList;
  std::unique_ptr<DrawStage> stage;
  TaskList tasks;
};

TEST_F(RandomControls, SurviveAnyOrder) {
  layer.SetTracking(true, 20, 30);
  newStage();
  for (int i = 0; i < 10000; i++) step();
  EXPECT_NE(layer.heard().find("id 5"), std::string::npos);  // something was clicked
}

}  // namespace
}  // namespace vn
