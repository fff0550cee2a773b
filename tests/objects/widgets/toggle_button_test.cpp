/*
 * Checks toggle buttons made from strips of frames. Types 0 and 1 toggle on their own, while types
 * 2 and 3 form groups through a leader, with one member selected at a time. A target variable
 * follows its button: 0 for unchecked, 1 for checked, 2 once it is disabled or committed. Input is
 * queued on the layer and takes effect in frames.
 */
#include <gtest/gtest.h>

#include "objects/widgets/control_fixture.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kDown = 208;

struct Toggles : ControlFixture {
  ToggleButton* make(int32_t x, uint8_t type, ToggleButton* leader = nullptr, int32_t* target = nullptr,
                     bool disabledFrames = false) {
    constexpr int32_t kFrames[] = {6, 4, 4, 3};
    // The mask gives type 4 a strip as well, so that its refusal is due to the type and not to a
    // lacking picture.
    images.push_back(strip(kFrames[type & 3] + (disabledFrames ? 2 : 0)));
    ToggleButton* button = factory.CreateWidgetObjectFromImage(
        images.back().get(), {.type = type, .disabledFrames = disabledFrames, .leader = leader, .target = Out(target)},
        {.x = x}, 0);
    if (button) layer.AddChild(button);
    return button;
  }
  std::vector<std::unique_ptr<DibSurface>> images;
};

TEST_F(Toggles, ShowTheFrameOfTheirState) {
  struct Case {
    uint8_t type;
    bool disabledFrames;
    uint32_t unchecked[4], checked[4];  // normal, hovered, pressed, disabled
  };
  // Frames are numbered from 1. Types with fewer frames share them: type 1 shows its hovered frame
  // when pressed, and type 3 has a single checked one. Without disabled frames the normal one
  // stands in.
  const Case cases[] = {{0, true, {1, 2, 3, 7}, {4, 5, 6, 8}},  {1, true, {1, 2, 2, 5}, {3, 4, 4, 6}},
                        {2, true, {1, 2, 3, 5}, {4, 4, 4, 6}},  {3, true, {1, 2, 2, 4}, {3, 3, 3, 5}},
                        {0, false, {1, 2, 3, 1}, {4, 5, 6, 4}}, {3, false, {1, 2, 2, 1}, {3, 3, 3, 3}}};
  for (const Case& each : cases) {
    // A button that begins a group is selected at once, so the radio types get a leader that can
    // hold the selection while the tested one is unchecked.
    ToggleButton* leader = each.type >= 2 ? make(100, each.type) : nullptr;
    ToggleButton* button = make(0, each.type, leader, nullptr, each.disabledFrames);
    for (const bool checked : {false, true}) {
      button->SetChecked(checked);
      for (uint8_t state = 0; state < 4; state++) {
        button->SetState(ButtonState{state});
        EXPECT_EQ(seen(5, 5), (checked ? each.checked : each.unchecked)[state]) << int{each.type} << int{state};
      }
      button->SetState(ButtonState::kNormal);
    }
    factory.DeleteAllObjects();
  }
  EXPECT_FALSE(make(0, 4));
}

TEST_F(Toggles, AreCheckedByPointerAndKeys) {
  int32_t target = 9;
  ToggleButton* box = make(0, 0, nullptr, &target);
  EXPECT_EQ(target, 0);
  layer.move({5, 5}).press().release().frame();
  layer.frame();
  EXPECT_EQ(target, 1);
  EXPECT_EQ(box->GetState(), ButtonState::kHover);
  layer.move({300, 300}).frame();
  layer.tap(kDown).frame();
  // The key holds the button down for a while, and the box toggles when that time is over.
  layer.tap(kReturn).frame(100);
  layer.frame();
  EXPECT_EQ(target, 0);
  box->SetEnabled(false);
  EXPECT_EQ(target, 2);
}

TEST_F(Toggles, SelectOneOfAGroup) {
  int32_t values[3] = {};
  ToggleButton* leader = make(0, 2, nullptr, &values[0]);
  ToggleButton* first = make(30, 2, leader, &values[1]);
  ToggleButton* second = make(60, 2, first, &values[2]);  // any of them names the group
  const auto expect = [&](int32_t a, int32_t b, int32_t c) {
    EXPECT_EQ((std::vector<int32_t>(values, values + 3)), (std::vector<int32_t>{a, b, c}));
  };
  expect(1, 0, 0);
  second->SetId(5);
  layer.move({65, 5}).press().release().frame();
  layer.frame();
  expect(0, 0, 1);
  EXPECT_EQ(layer.heard(), "sound -3\nid 5\nsound -4\n");
  layer.move({66, 5}).press().frame();  // it is selected already
  EXPECT_EQ(layer.heard(), "");

  // A selected member that is unchecked passes the selection to the next one, and the last passes
  // it round to the first.
  first->SetChecked(true);
  first->SetChecked(false);  // the next one
  expect(0, 0, 1);
  second->SetChecked(false);
  expect(1, 0, 0);
  // Three members have the indices 0 to 2, so 3 is answered with 2. Further down 0 is answered
  // with 1, as `first` is alone by then and already selected.
  EXPECT_EQ(second->SelectIndex(3), 2);
  second->SelectIndex(2);
  // Commit sets the targets of the whole group to 2 and locks it, so the click on the leader below
  // does nothing.
  leader->Commit();
  expect(2, 2, 2);
  layer.move({5, 5}).press().frame();
  EXPECT_EQ(layer.heard(), "");

  // What was committed outlives the buttons.
  factory.DeleteObject(second);
  EXPECT_TRUE(leader->IsChecked());
  expect(2, 2, 2);
  leader->SetLocked(false);
  first->SetChecked(true);
  factory.DeleteObject(leader);
  EXPECT_EQ(first->SelectIndex(0), 1);
  first->SetChecked(false);
  EXPECT_EQ(values[1], 0);
}

TEST_F(Toggles, KeepTheSelectionWhenAnotherOneGoes) {
  ToggleButton* leader = make(0, 3);
  ToggleButton* first = make(30, 3, leader);
  ToggleButton* second = make(60, 3, leader);
  second->SetChecked(true);
  factory.DeleteObject(first);
  // The indices close up: `second` had 2 and has 1 once `first` is gone.
  EXPECT_EQ(leader->GetSelectedIndex(), 1);
  leader->SetChecked(true);
  EXPECT_FALSE(second->IsChecked());
}

TEST_F(Toggles, FollowTheirLeader) {
  ToggleButton* leader = make(10, 3);
  ToggleButton* member = make(30, 3, leader);
  // The member moves by the same distance as the leader, 5 to the right and 100 down.
  leader->MoveTo(15, 100);
  EXPECT_EQ(member->GetX(), 35);
  EXPECT_EQ(member->GetY(), 100);
  leader->SetOpacity(9);
  leader->SetEnabled(false);
  leader->Show(false);
  EXPECT_TRUE(member->GetOpacity() == 9 && !member->IsEnabled() && !member->IsVisible());
}

// Selected radio buttons have no use for the focus. When there is nothing else, nobody gets it.
TEST_F(Toggles, HandTheFocusOn) {
  // Without a leader each of the two heads a group of its own and is selected, so neither takes
  // the focus.
  make(0, 3);
  make(30, 3);
  layer.tap(kDown).frame();
  EXPECT_EQ(layer.focusedChild(), nullptr);
  ToggleButton* box = make(60, 1);
  layer.tap(kDown).frame();
  EXPECT_EQ(layer.focusedChild(), box);
  layer.tap(kDown).frame();
  EXPECT_EQ(layer.focusedChild(), box);
}

}  // namespace
}  // namespace vn
