#include <gtest/gtest.h>

#include <array>

#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/still_member.h"
#include "platform/offline/offline.h"
#include "platform/press_series.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kKeypadEnter = 156, kLeftShift = 42, kRightShift = 54;

struct TestJoysticks : Joysticks {
  std::vector<JoystickFacts> connected() override {
    std::vector<JoystickFacts> all;
    if (plugged) all.push_back({.id = 7, .name = {}, .axes = 2, .buttons = 40});
    return all;
  }
  std::optional<JoystickState> read(uint32_t id) override {
    return plugged && id == 7 ? std::optional(state) : std::nullopt;
  }
  bool plugged = false;
  JoystickState state;
};

struct Input : testing::Test {
  void put(WindowEvent::Kind kind, int32_t code = 0, bool repeated = false) {
    platform->put({.kind = kind, .code = code, .repeated = repeated});
  }
  void frame() {
    for (const WindowEvent& event : platform->window().takeEvents()) input.Handle(event);
    input.Update();
  }

  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform();
  TestJoysticks joysticks;
  InputManager input{platform->window(), joysticks};
  KeyboardDevice& keyboard = input.keyboard;
  MouseInput& mouse = input.mouse;
  Input() {
    put(WindowEvent::kActivated);
    frame();
  }
};

TEST(PressSeries, LastsWhileThePressesAreQuickAndAtOnePlace) {
  constexpr Point kHere{100, 100}, kBeside{130, 80}, kThere{140, 100};
  PressSeries presses;
  EXPECT_TRUE(presses.begins(1000, kHere));
  presses.goOn(1000, kHere);
  EXPECT_FALSE(presses.begins(1249, kBeside));
  EXPECT_FALSE(presses.begins(990, kHere)) << "it has come earlier than the frame that noted the last one";
  EXPECT_TRUE(presses.begins(1100, kThere));
  EXPECT_TRUE(presses.begins(1250, kHere));
  EXPECT_TRUE(presses.begins(1000 + 0x90000000u, kHere)) << "a month later";
  presses.end();
  EXPECT_TRUE(presses.begins(1100, kHere));
}

TEST(PressSeries, LastsWhilePagesAreTurnedSteadily) {
  constexpr Point kHere{100, 100}, kThere{140, 100};
  for (const bool turns : {true, false}) {
    PressSeries presses;
    for (const uint32_t at : {1000, 1460}) {
      presses.begin(at, kHere), presses.goOn(at, kHere);
      if (turns) presses.turnPage(at);
    }
    EXPECT_TRUE(presses.begins(1815, kHere));
    EXPECT_EQ(presses.begins(1870, kHere), !turns) << "who works a menu that he knows may do so steadily";
    EXPECT_EQ(presses.begins(1950, kHere), !turns);
    EXPECT_TRUE(presses.begins(1920, kThere));
    presses.goOn(1920, kHere);
    EXPECT_TRUE(presses.begins(2380, kHere)) << "nothing has come of the last one: he has seen that";
    presses.goOn(2380, kThere);
    EXPECT_TRUE(presses.begins(2840, kThere)) << "he has moved meanwhile";
  }
}

TEST_F(Input, SeesAKeyOfAnyLengthAsPressedForOneFrame) {
  put(WindowEvent::kKeyDown, kReturn);
  put(WindowEvent::kKeyUp, kReturn);
  put(WindowEvent::kKeyDown, 57);
  frame();
  EXPECT_TRUE(keyboard.IsPressed(kReturn));
  EXPECT_FALSE(keyboard.IsDown(kReturn));
  EXPECT_EQ(keyboard.FirstPressed(), kReturn);
  EXPECT_EQ(keyboard.FirstDown(), 57);
  frame();
  EXPECT_EQ(keyboard.FirstPressed(), -1);
  EXPECT_TRUE(keyboard.IsDown(57));
}

TEST_F(Input, CountsRepetitionsAsPressesWhenAsked) {
  put(WindowEvent::kKeyDown, kReturn);
  frame();
  EXPECT_FALSE(keyboard.IsRepeat(kReturn));
  for (const auto& [kind, count] : {std::pair<uint8_t, bool>{2, true}, {2, false}, {1, true}}) {
    keyboard.SetKind(kind);
    keyboard.countRepeats = count;
    put(WindowEvent::kKeyDown, kReturn, true);
    frame();
    const bool counts = kind == 2 && count;
    EXPECT_EQ(keyboard.IsPressed(kReturn), counts);
    EXPECT_EQ(keyboard.IsRepeat(kReturn), counts);
    EXPECT_TRUE(keyboard.IsDown(kReturn));
  }
}

TEST_F(Input, TakesEitherOfTwoEqualKeysForTheFirst) {
  put(WindowEvent::kKeyDown, kRightShift);
  put(WindowEvent::kKeyDown, kKeypadEnter);
  frame();
  EXPECT_TRUE(keyboard.IsDown(kLeftShift) && keyboard.IsDown(kRightShift) && keyboard.IsPressed(kReturn));
  put(WindowEvent::kKeyDown, kLeftShift);
  put(WindowEvent::kKeyUp, kRightShift);
  frame();
  EXPECT_TRUE(keyboard.IsDown(kLeftShift));
  EXPECT_FALSE(keyboard.IsDown(kRightShift));
}

TEST_F(Input, SeesAShortClickOnce) {
  put(WindowEvent::kButtonDown, MouseInput::kRight);
  put(WindowEvent::kButtonUp, MouseInput::kRight);
  frame();
  EXPECT_TRUE(mouse.IsPressed(MouseInput::kRight));
  EXPECT_FALSE(mouse.IsDown(MouseInput::kRight));
  frame();
  EXPECT_EQ(mouse.FirstPressed(), -1);
}

TEST_F(Input, SumsTheWheelOfAFrame) {
  for (const int32_t steps : {2, -1}) put(WindowEvent::kWheel, steps);
  frame();
  EXPECT_EQ(mouse.GetWheel(), 120);
  EXPECT_TRUE(mouse.IsPressed(MouseInput::kWheelUp) && mouse.IsDown(MouseInput::kWheelUp));
  put(WindowEvent::kWheel, 1);
  frame();
  EXPECT_FALSE(mouse.IsPressed(MouseInput::kWheelUp));
  EXPECT_EQ(mouse.FirstDown(), MouseInput::kWheelUp);
  frame();
  EXPECT_EQ(mouse.GetWheel(), 0);
}

TEST_F(Input, FindsNoButtonWhileThePointerIsOutside) {
  put(WindowEvent::kButtonDown, MouseInput::kLeft);
  put(WindowEvent::kWheel, 1);
  frame();
  const std::pair<Point, bool> places[] = {{{0, 0}, true}, {{-1, -1}, false}, {{-2, 30}, true}, {{30, -1}, false}};
  for (const auto& [place, inside] : places) {
    mouse.SetPosition(place);
    EXPECT_EQ(mouse.IsDown(MouseInput::kLeft), inside);
    EXPECT_EQ(mouse.FirstPressed(), inside ? 0 : -1);
    EXPECT_EQ(mouse.GetWheel(), inside ? 120 : 0);
  }
}

TEST_F(Input, LetsGoOfEverythingWhenTheWindowIsLeft) {
  put(WindowEvent::kKeyDown, kReturn);
  put(WindowEvent::kButtonDown, MouseInput::kLeft);
  frame();
  put(WindowEvent::kDeactivated);
  put(WindowEvent::kWheel, 1);
  frame();
  put(WindowEvent::kActivated);
  frame();
  EXPECT_EQ(keyboard.FirstDown(), -1);
  EXPECT_EQ(mouse.FirstDown(), -1);
}

TEST_F(Input, TriggersActionsByAnyBoundKeyOrButton) {
  KeyBindingTable keys(&input);
  EXPECT_EQ(keys.Bind(0, 0, 1), 1);
  ASSERT_EQ(keys.Allocate(kActionCount), 0);
  keys.BindDefaults();
  EXPECT_EQ(keys.Bind(kActionNextPage, 1, MouseInput::kWheelDown), 0);
  EXPECT_EQ(keys.Bind(kActionNextPage, 3, 0), 2);

  joysticks.plugged = true;  // later than its bindings
  joysticks.state.down = true;
  put(WindowEvent::kWheel, -1);
  frame();
  EXPECT_TRUE(keys.IsTriggered(kActionDown) && keys.IsTriggered(kActionNextPage));
  EXPECT_EQ(keys.FirstTriggered(0, 0), kActionDown);
  EXPECT_EQ(keys.FirstTriggered(2, 0), kActionNextPage);
  EXPECT_EQ(keys.FirstDown(2, 3), -1);
  EXPECT_FALSE(keys.IsDown(kActionCount));
}

TEST_F(Input, TheJoystickHasDirectionsAndButtons) {
  const JoystickDevice& stick = input.joystick;
  frame();
  EXPECT_EQ(input.DeviceAt(0), nullptr);
  joysticks.plugged = true;
  EXPECT_EQ(input.DeviceAt(0), &stick);
  const struct {
    JoystickState state;
    std::vector<int32_t> down, pressed;
  } steps[] = {
      {{}, {}, {}},
      {{.x = -10922}, {}, {}},  // the middle third
      {{.x = -10924}, {2}, {2}},
      {{.x = -32768, .buttons = 0x80000001}, {2, 4, 35}, {4, 35}},
      {{.x = 32767, .y = 32767, .up = true}, {0, 1, 3}, {0, 1, 3}},
      {{.x = 32767, .left = true}, {2, 3}, {2}},
  };
  for (const auto& step : steps) {
    joysticks.state = step.state;
    frame();
    std::vector<int32_t> down, pressed;
    for (int32_t code = -1; code < 50; ++code) {
      if (stick.IsDown(code)) down.push_back(code);
      if (stick.IsPressed(code)) pressed.push_back(code);
    }
    EXPECT_EQ(down, step.down);
    EXPECT_EQ(pressed, step.pressed);
    EXPECT_EQ(stick.FirstPressed(), pressed.empty() ? -1 : pressed[0]);
  }
  joysticks.plugged = false;
  frame();
  EXPECT_EQ(stick.FirstDown(), -1);
  joysticks.plugged = true;
  frame();
  input.SetJoysticksOn(false);
  frame();
  EXPECT_EQ(stick.FirstDown(), -1);
}

TEST_F(Input, ChangesBindings) {
  KeyBindingTable keys(&input);
  keys.Allocate(2);
  for (const uint8_t code : {10, 20, 20}) keys.Bind(1, 0, code);
  keys.Bind(1, 1, 20);
  EXPECT_EQ(keys.CountBindings(1, 0), 3);
  EXPECT_EQ(keys.CountBindings(1, -1), 4);

  EXPECT_EQ(keys.Rebind(1, 0, 30, 20), 0);  // the first of the two
  EXPECT_EQ(keys.Rebind(1, 0, 40, 99), 3);
  EXPECT_EQ(keys.Rebind(1, 0, 40, -1), 0);
  EXPECT_EQ(keys.Unbind(1, 1, 10), 3);
  uint8_t code = 0;
  InputDevice* device = nullptr;
  const uint8_t expected[] = {40, 30, 20, 20};
  for (int32_t i = 0; i < 4; i++) {
    EXPECT_EQ(keys.GetBinding(1, -1, i, &code, &device), 0);
    EXPECT_EQ(code, expected[i]);
  }
  EXPECT_EQ(device, &mouse);
  EXPECT_EQ(keys.GetBinding(1, -1, 4, &code, nullptr), 2);
  EXPECT_EQ(keys.GetBinding(1, 1, 1, &code, nullptr), 4);
  EXPECT_EQ(keys.Unbind(1, -1, 0), 0);
  EXPECT_EQ(keys.CountBindings(1, -1), 0);
}

// A display member with frames of 10 pixels, the first at (5, 7).
struct TestPicture : StillMember, PointerPicture {
  bool HasPicture() const override { return hasPicture; }
  Rect GetSourceRect() const override { return {5, 7, 15, 17}; }
  void SetSourceOffset(int32_t x, int32_t) override { frame = (x - 5) / 10; }
  bool hasPicture = true;
  int32_t frame = -1;
};

TEST_F(Input, MovesAnAnimatedPictureWithThePointer) {
  auto picture = std::make_unique<TestPicture>();
  picture->hasPicture = false;
  EXPECT_EQ(mouse.SetImageCursor(picture.get(), 4, 100, true, 3, 2), 1);
  picture->hasPicture = true;
  ASSERT_EQ(mouse.SetImageCursor(picture.get(), 4, 100, true, 3, 2), 0);
  mouse.SetSystemCursorVisible(false);
  mouse.SetPosition({100, 50});
  for (const int32_t frame : {0, 1, 2, 3, 2, 1, 0, 0, 1}) {
    input.Update();
    EXPECT_EQ(picture->frame, frame);
    sleepFor(100);
  }
  EXPECT_EQ(picture->place, (Point{97, 48}));
  mouse.SetPosition({-1, -1});
  input.Update();
  EXPECT_FALSE(picture->IsVisible());

  picture.reset();  // the player must not be left without a pointer
  input.Update();
  EXPECT_TRUE(mouse.systemCursorShown());
  EXPECT_EQ(mouse.imageCursor(), nullptr);
}

// Scripts that catch up take several steps in one frame.
TEST_F(Input, PressesCountForWhoeverLooksFirst) {
  mouse.SetPosition({5, 5});
  put(WindowEvent::kKeyDown, kReturn);
  put(WindowEvent::kButtonDown, MouseInput::kLeft);
  put(WindowEvent::kWheel, 1);
  frame();
  const auto heard = [&] {
    return std::array{keyboard.IsPressed(kReturn), mouse.IsPressed(MouseInput::kLeft),
                      mouse.IsPressed(MouseInput::kWheelUp), mouse.GetWheel() != 0};
  };
  EXPECT_EQ(heard(), (std::array{true, true, true, true}));
  input.ForgetPresses();
  EXPECT_EQ(heard(), (std::array{false, false, false, false}));
  EXPECT_TRUE(keyboard.IsDown(kReturn) && mouse.IsDown(MouseInput::kLeft));
  put(WindowEvent::kWheel, 1);
  frame();
  EXPECT_EQ(heard(), (std::array{false, false, false, true})) << "the wheel turns on";
}

TEST_F(Input, LeavesReturnWithAltToTheDesktop) {
  constexpr int32_t kAlt = 56;
  for (const int32_t key : {kReturn, kKeypadEnter}) {
    put(WindowEvent::kKeyDown, kAlt);
    put(WindowEvent::kKeyDown, key);
    put(WindowEvent::kKeyUp, key);
    put(WindowEvent::kKeyUp, kAlt);
    frame();
    EXPECT_FALSE(keyboard.IsPressed(kReturn));
    put(WindowEvent::kKeyDown, key);
    put(WindowEvent::kKeyUp, key);
    frame();
    EXPECT_TRUE(keyboard.IsPressed(kReturn));
  }
}

}  // namespace
}  // namespace vn
