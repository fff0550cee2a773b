#include <gtest/gtest.h>

#include <memory>
#include <random>

#include "framework/test_layer.h"

namespace vn {
namespace {

constexpr int32_t kTab = 15, kUp = 200, kRight = 205, kDown = 208;

struct TestObject : UiObject {
  TestObject(TestLayer& layer, std::string label, Rect place) : layer(layer), label(label), place(place) {}

  UiKind GetType() const override { return UiKind::kHotSpot; }
  int32_t GetX() const override { return place.left; }
  int32_t GetY() const override { return place.top; }
  int32_t GetWidth() const override { return static_cast<int32_t>(place.width()); }
  int32_t GetHeight() const override { return static_cast<int32_t>(place.height()); }
  int MoveTo(int32_t, int32_t) override { return 0; }
  void Show(bool on) override { visible = on; }
  bool IsVisible() const override { return visible; }
  int SetPriority(uint32_t, int32_t, bool) override { return 1; }
  uint32_t GetPriority() const override { return 0; }
  void SetOpacity(uint8_t) override {}
  uint8_t GetOpacity() const override { return 255; }

  bool HitTest(int32_t x, int32_t y) override { return seen && place.contains(Point{x, y}); }
  void OnPointerMove(int32_t x, int32_t y) override { happen("move " + std::to_string(x) + " " + std::to_string(y)); }
  void OnPointerEnter() override { happen("enter"); }
  void OnPointerLeave() override { happen("leave"); }
  bool OnPointerButtons(int32_t, int32_t, const MouseInput& mouse) override {
    if (!mouse.IsPressed(MouseInput::kLeft)) return false;
    happen("press");
    return true;
  }
  void OnFocusGained(UiObject* previous, bool forward) override {
    happen(std::string(previous == this ? "focus again" : "focus") + (forward ? "" : " backwards"));
  }
  void OnFocusLost(UiObject*) override { happen("no focus"); }
  bool OnKey(const KeyBindingTable& keys) override {
    if (!keys.IsTriggered(kActionDecide)) return false;
    happen("decide");
    return true;
  }
  void happen(const std::string& what) {
    layer.tell(label + " " + what);
    running++;
    if (then) then();
    running--;
  }

  TestLayer& layer;
  std::string label;
  Rect place;
  bool visible = true, seen = true;  // `seen`: by the pointer, which may lie between its letters
  std::function<void()> then;
  int running = 0;  // depth of its handlers
};

struct Container : testing::Test {
  TestLayer layer;
  TestObject a{layer, "a", {0, 0, 10, 10}}, b{layer, "b", {10, 0, 20, 10}}, c{layer, "c", {20, 0, 30, 10}};
  void addAll() {
    for (TestObject* each : {&a, &b, &c}) layer.AddChild(each);
  }
};

TEST_F(Container, HandsThePointerToTheFirstChildUnderIt) {
  TestObject behind{layer, "behind", {0, 0, 100, 100}};
  addAll();
  layer.AddChild(&behind);
  layer.move({3, 4}).frame();
  EXPECT_EQ(layer.heard(), "a enter\na move 3 4\n");
  EXPECT_EQ(layer.frame(), 0);
  EXPECT_EQ(layer.heard(), "");
  EXPECT_EQ(layer.move({12, 4}).press().release().frame(), 1);
  EXPECT_EQ(layer.heard(), "a leave\nb enter\nb move 2 4\nb press\n");
  b.SetEnabled(false);
  EXPECT_EQ(layer.heard(), "b leave\n");
  layer.move({13, 4}).frame();
  EXPECT_EQ(layer.heard(), "behind enter\nbehind move 13 4\n");

  a.place = {-5, -5, 5, 5};
  layer.heard();
  layer.platform->put({.kind = WindowEvent::kPointerLeft});
  layer.frame();
  EXPECT_EQ(layer.heard(), "behind leave\n");
  layer.SetEnabled(false);
  EXPECT_EQ(layer.frame(), -1);
}

TEST_F(Container, MovesTheFocusByKeys) {
  EXPECT_EQ(layer.FocusNext(), 1);
  addAll();
  b.visible = false;
  struct Case {
    int32_t key, result;
    const char* told;
  };
  const Case cases[] = {{kDown, 4, "a focus\n"},
                        {28, 2, "a decide\n"},
                        {kTab, 4, "a no focus\nc focus\n"},
                        {kDown, 4, "c no focus\na focus\n"},
                        {kUp, 4, "a no focus\nc focus backwards\n"},
                        {57, 0, ""}};
  for (const Case& each : cases) {
    EXPECT_EQ(layer.tap(each.key).frame(), each.result);
    EXPECT_EQ(layer.heard(), each.told);
  }

  b.visible = true;
  c.SetNeighbours(nullptr, &b, nullptr, nullptr);
  EXPECT_EQ(layer.tap(kRight).frame(), 4);
  EXPECT_EQ(layer.heard(), "c no focus\nb focus\n");
  a.visible = c.visible = false;
  layer.tap(kRight).frame();
  EXPECT_EQ(layer.heard(), "b focus again\n");
  EXPECT_EQ(layer.SetFocus(&a), 3);
  EXPECT_TRUE(layer.IsFocused(&b));
}

TEST_F(Container, LeavesTheHoveredChildWhenTheFocusChanges) {
  addAll();
  layer.move({3, 4}).frame();
  layer.heard();
  EXPECT_EQ(layer.SetFocus(&b), 0);
  EXPECT_EQ(layer.heard(), "a leave\nb focus\n");
  layer.frame();
  EXPECT_EQ(layer.heard(), "");
  layer.move({4, 4}).frame();
  EXPECT_EQ(layer.heard(), "b leave\na enter\na move 4 4\n");
}

// Whoever turns pages by clicking does not move the mouse between two clicks.
TEST_F(Container, FindsWhatComesUnderAPointerThatRests) {
  layer.move({3, 4}).frame();
  addAll();
  EXPECT_EQ(layer.press().release().frame(), 1);
  EXPECT_EQ(layer.heard(), "a enter\na move 3 4\na press\n");
  layer.RemoveChild(&a);
  c.place = {0, 0, 10, 10};
  layer.frame();
  EXPECT_EQ(layer.heard(), "a leave\nc enter\nc move 3 4\n");
  layer.tap(kDown).frame();
  EXPECT_EQ(layer.heard(), "c leave\nb focus\n");
  layer.frame();  // the keys have taken over, until the mouse is used again
  EXPECT_EQ(layer.heard(), "");
  EXPECT_EQ(layer.press().release().frame(), 1);
  EXPECT_EQ(layer.heard(), "b leave\nc enter\nc move 3 4\nc press\n");
  layer.FocusUnderPointer(&c);  // as lists do
  layer.RemoveChild(&c);
  layer.AddChild(&a);
  layer.heard();
  layer.frame();
  EXPECT_EQ(layer.heard(), "a enter\na move 3 4\n");
}

TEST_F(Container, PressesWhatLiesUnderThePointerNow) {
  addAll();
  layer.move({3, 4}).frame();
  layer.heard();
  a.place = {-10, 0, 0, 10}, b.place = {0, 0, 10, 10};
  layer.frame();
  EXPECT_EQ(layer.heard(), "");
  EXPECT_EQ(layer.press().release().frame(), 1);
  EXPECT_EQ(layer.heard(), "a leave\nb enter\nb move 3 4\nb press\n");
  b.place = {-10, 0, 0, 10}, c.place = {0, 0, 10, 10};
  EXPECT_EQ(layer.tap(28).frame(), 2);
  EXPECT_EQ(layer.heard(), "b leave\nc enter\nc move 3 4\nc decide\n");
}

TEST_F(Container, LeavesAButtonLitThatSlidesOut) {
  addAll();
  layer.move({3, 4}).frame();
  a.place = {5, 0, 15, 10};  // as its script does while it is lit
  layer.frame();
  EXPECT_EQ(layer.heard(), "a enter\na move 3 4\n") << "it would come and go for ever";
  EXPECT_EQ(layer.press().release().frame(), 1);
  EXPECT_EQ(layer.heard(), "a press\n");
  a.place = {15, 0, 25, 10};  // gone altogether
  layer.press().release().frame();
  EXPECT_EQ(layer.heard(), "a leave\n");
}

// Cards that lie over each other, and each rises when it is lit, and sinks back again.
TEST_F(Container, LetsNoButtonsTakeTurnsUnderAPointerThatRests) {
  a.place = b.place = {0, 0, 10, 10};
  addAll();
  const auto frame = [&] {
    layer.frame();
    for (TestObject* card : {&a, &b}) {
      const int32_t top = std::clamp<int32_t>(card->GetY() + (layer.hoveredChild() == card ? -1 : 1), -5, 0);
      card->place = {0, top, 10, top + 10};
    }
  };
  layer.move({3, 7});
  for (int i = 0; i < 9; i++) frame();
  EXPECT_EQ(layer.heard(), "a enter\na move 3 7\n");
  layer.move({4, 7});  // where it has risen from
  for (int i = 0; i < 9; i++) frame();
  EXPECT_EQ(layer.heard(), "a leave\nb enter\nb move 4 7\n");
  layer.press().release();
  frame();
  EXPECT_EQ(layer.heard(), "b press\n");
}

TEST_F(Container, PressesAButtonThatShowsAnotherOneOverItself) {
  c.place = a.place;
  layer.AddChild(&c);
  layer.AddChild(&a);
  layer.move({3, 4});
  for (int i = 0; i < 5; i++) {
    c.visible = layer.hoveredChild() == &a;
    layer.frame();
  }
  layer.press().release().frame();
  EXPECT_EQ(layer.heard(), "a enter\na move 3 4\na move 3 4\na press\n");
}

TEST_F(Container, PressesWhatOpensOverAButton) {
  c.place = a.place;
  c.visible = false;
  layer.AddChild(&c);
  layer.AddChild(&a);
  layer.move({3, 4}).frame();
  layer.move({4, 4}).frame();  // at the end of its click
  c.visible = true;
  layer.frame();
  layer.heard();
  layer.press().release().frame();
  EXPECT_EQ(layer.heard(), "a leave\nc enter\nc move 4 4\nc press\n");
}

// A menu that jolts, or is scrolled by less than a line.
TEST_F(Container, PressesWhatHasComeUnderAPointerThatRests) {
  addAll();
  const auto scroll = [&](int32_t y) {
    a.place = {0, -y, 10, 10 - y}, b.place = {0, 10 - y, 10, 20 - y};
    layer.frame();
  };
  layer.move({3, 7}).frame();
  scroll(5);
  layer.heard();
  layer.press().release().frame();
  EXPECT_EQ(layer.heard(), "a leave\nb enter\nb move 3 2\nb press\n");
  for (const int32_t y : {0, 5}) scroll(y);
  layer.heard();
  layer.press().release().frame();
  EXPECT_EQ(layer.heard(), "b move 3 2\nb press\n");
  layer.wheel(1).frame();
  scroll(0);
  EXPECT_EQ(layer.hoveredChild(), &a);
}

TEST_F(Container, ShowsHelpWhileThePointerRests) {
  addAll();
  a.SetName("Save");
  for (const uint32_t duration : {0, 1000}) {
    layer.SetTracking(true, 500, duration);
    layer.move({25, 5}).frame();
    layer.move({5, 5}).frame(500);
    layer.heard();
    layer.frame(1001);
    EXPECT_EQ(layer.heard(), "help Save\n");
    layer.frame(10000);
    EXPECT_EQ(layer.heard(), duration ? "no help\n" : "");
    layer.frame();
    EXPECT_EQ(layer.heard(), "");
  }
  layer.move({6, 5}).frame(600);
  layer.frame();  // not again before another child was under the pointer
  EXPECT_EQ(layer.heard(), "a move 6 5\n");
}

TEST_F(Container, ShowsHelpOnWhatMovesAllTheTime) {
  addAll();
  a.SetName("Save");
  layer.SetTracking(true, 20, 30);
  layer.move({5, 5}).frame();
  std::string helps;
  for (int32_t i = 1; i <= 8; ++i) {
    a.place = {-(i % 4), 0, 10, 10};
    layer.frame(10);
    const std::string heard = layer.heard();
    if (heard.find("help") != std::string::npos) helps += heard.substr(0, heard.find('\n') + 1);
  }
  EXPECT_EQ(helps, "help Save\nno help\n");
}

TEST_F(Container, HoldsThePointerWhileAChildIsDragged) {
  addAll();
  layer.move({3, 4}).frame();
  layer.HoldPointer(true);
  layer.heard();
  layer.move({25, 4}).frame();
  EXPECT_EQ(layer.heard(), "a move 25 4\n");
  layer.HoldPointer(false);
  layer.frame();
  EXPECT_EQ(layer.heard(), "a leave\nc enter\nc move 5 4\n");
}

TEST_F(Container, PutsChildrenAside) {
  EXPECT_EQ(layer.SaveChildren(), 1);
  EXPECT_EQ(layer.RestoreChildren(), 1);
  layer.AddChild(&a);
  layer.AddChild(&b, 0);
  EXPECT_EQ(layer.AddChild(&b), 2);
  EXPECT_EQ(layer.SaveChildren(), 0);
  layer.AddChild(&c);
  EXPECT_EQ(layer.SetFocus(&a), 2);
  EXPECT_EQ(layer.RestoreChildren(), 0);
  EXPECT_EQ(layer.children(), (std::vector<UiObject*>{&b, &a}));
  EXPECT_EQ(c.parent(), nullptr);
}

// Scripts delete, move and put aside whatever they like, also from within the handlers.
TEST_F(Container, SurvivesWhateverHandlersDo) {
  std::mt19937 random(7);
  const auto roll = [&](uint32_t count) { return static_cast<int32_t>(random() % count); };
  std::vector<std::unique_ptr<TestObject>> objects;
  const auto change = [&](auto& self) -> void {
    const auto make = [&] {
      const int32_t x = roll(60), y = roll(20);
      objects.push_back(std::make_unique<TestObject>(layer, "x", Rect{x, y, x + 20, y + 20}));
      objects.back()->SetName("x");
      objects.back()->then = [&] {
        if (roll(4) == 0) self(self);
      };
      layer.AddChild(objects.back().get(), roll(6) - 1);
    };
    while (objects.size() < 8) make();
    TestObject& any = *objects[roll(objects.size())];
    switch (roll(8)) {
      case 0:
        layer.SaveChildren();
        break;
      case 1:
        layer.RestoreChildren();
        break;
      case 2:
        layer.SetFocus(&any);
        break;
      case 3:
        any.SetEnabled(!any.IsEnabled());
        break;
      case 4:
        layer.RemoveChild(&any);
        break;
      case 5:
        any.SetNeighbours(objects[0].get(), objects[1].get(), &any, objects[2].get());
        break;
      case 6:
        layer.ReleaseCapture();
        break;
      default:
        std::erase_if(objects, [&](const auto& each) { return each->running == 0 && roll(4) == 0; });
        break;
    }
  };
  layer.SetTracking(true, 20, 30);
  for (int step = 0; step < 20000; step++) {
    change(change);
    layer.move({roll(90), roll(50)});
    if (roll(2)) layer.press().release();
    if (roll(2)) layer.tap(std::array{kTab, kUp, kDown, kRight, 28}[roll(5)]);
    layer.frame();
    for (UiObject* child : {layer.hoveredChild(), layer.focusedChild()}) {
      ASSERT_TRUE(!child || std::ranges::count(layer.children(), child) == 1);
    }
  }
}

}  // namespace
}  // namespace vn
