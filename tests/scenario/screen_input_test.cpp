// What a click or the key that decides does while screens of scripts lie over each other: never nothing, and never two
// things.
#include "objects/windows/screen_input.h"

#include "display/pictures.h"
#include "display/screen/display.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/motion/path_motion.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28;
constexpr Point kBeside{300, 300};

// A game whose script steps are those of the test.
struct ScreenInputTest : testing::Test {
  ScreenInputTest() {
    game.settings.app.screenWidth = 640;
    game.settings.app.screenHeight = 480;
    game.platform->window().setPictureSize({640, 480});
    game.platform->window().open({.title = "", .client = {640, 480}, .position = {}});
    game.keys.Allocate(kActionCount);
    game.keys.BindDefaults();
    game.settings.config.unreadAtOnce = game.settings.config.readAtOnce = 1;
    for (SceneOverlayCanvas& canvas : canvases) canvas.Create(640, 480, 32, kWithStage);
    font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
    show(canvases[0]);
    window = game.world->handles.find<UiWindowEx>(
        static_cast<Handle>(call("CmdCreateExtendedWindow", {10, 200, 400, 80, &font, 0, 0, 0, 0, 5})));
  }
  int32_t call(const std::string& name, const std::vector<ArgValue>& values = {}) { return game.call(name, values); }
  void show(SceneOverlayCanvas& canvas) {
    game.display.SetScreenImage(&canvas);
    call("CmdSetControlCanvas", {&canvas});
  }
  UiObject* add(Point at, int32_t id) {
    UiObject* button = game.game->widgets.CreatePushButton(Rect::at(at.x, at.y, 50, 20), {}, 0);
    button->SetId(id);
    call("CmdAddControl", {button, -1});
    return button;
  }
  void say(const std::string& utf8, uint16_t number = 0) {
    const std::string text = sjis(utf8);
    const Address record = game.world->memory.allocate(static_cast<uint32_t>(text.size()) + 4);
    game.world->memory.store(record + 1, number);
    game.world->memory.setText(record + 3, text, 1000);
    EXPECT_EQ(call("CmdSetMessageText", {static_cast<int32_t>(record)}), 0);
    call("CmdExtendedWindowOpA", {window, 1});
  }

  // A frame, and a step of the script, which notes what the player has used.
  void frame() {
    game.framesLeft = 9;
    game.game->screenInput.EndStep();
    for (const WindowEvent& event : game.platform->window().takeEvents()) game.input.Handle(event);
    game.pointer.UpdateMousePosition();
    game.input.Update();
    game.RunFrame();
    if (hasControls) call("CmdProcessControlInput");
    if (const int32_t id = call("CmdGetControlEvent"); id >= 0) used.push_back(id);
    if (step) step();
  }
  void frames(int count) {
    for (; count > 0; --count) frame();
  }
  void put(WindowEvent::Kind kind, int32_t code, Point at = {}) {
    game.platform->put({.kind = kind, .code = code, .position = at});
  }
  void move(Point at) { put(WindowEvent::kPointer, 0, at), frame(); }
  // And as long as a button needs that a key has pressed.
  void tap() { put(WindowEvent::kKeyDown, kReturn), put(WindowEvent::kKeyUp, kReturn), frames(9); }
  void click(Point at) {
    move(at);
    put(WindowEvent::kButtonDown, 0, at), frame();
    put(WindowEvent::kButtonUp, 0, at), frames(2);
  }
  size_t page() { return game.game->textDrawer.position() / 3; }  // of "0$&1$&2$..."
  std::vector<int32_t> takeUsed() { return std::exchange(used, {}); }

  GameFixture game;
  SceneOverlayCanvas canvases[3];
  GlyphFont font{game.platform->fonts()};
  UiWindowEx* window = nullptr;
  std::vector<int32_t> used;
  std::function<void()> step;
  bool hasControls = true;
};

using Used = std::vector<int32_t>;

TEST_F(ScreenInputTest, ScriptsThatTurnTheirPagesHaveTheKeyForThemselves) {
  add({0, 0}, 7);
  move({10, 10});
  const std::function<bool()> looks[] = {[&] { return call("CmdIsDecidePressed") != 0; },
                                         [&] {
                                           return call("CmdFirstActionPressed", {0, 0}) == kActionDecide;
                                         }};
  for (const auto& pressed : looks) {
    int turned = 0;
    step = {};
    frames(2);
    step = [&] { turned += pressed(); };
    tap();
    EXPECT_EQ(std::pair(turned, takeUsed()), std::pair(0, Used{7})) << "the script has only begun to look";
    tap();
    EXPECT_EQ(std::pair(turned, takeUsed()), std::pair(1, Used{}));
  }
  step = {};
  frame();
  tap();
  EXPECT_EQ(takeUsed(), Used{7}) << "it has gone on to a menu";
}

// A list may make its lines anew when it is scrolled.
TEST_F(ScreenInputTest, TheWheelPressesNothingWhereNoPageWaits) {
  game.keys.Bind(kActionNextPage, 1, MouseInput::kWheelDown);
  move({10, 10});
  put(WindowEvent::kWheel, -1), frame();
  add({0, 0}, 7);
  click({10, 10});
  EXPECT_EQ(takeUsed(), Used{7});
}

// Who scrolls on at the end of a list leaves it so, and with the same turn of the wheel no page.
TEST_F(ScreenInputTest, TheWheelThatClosesAScreenTurnsNoPage) {
  game.keys.Bind(kActionNextPage, 1, MouseInput::kWheelDown);
  hasControls = false;
  bool isList = true;
  int turned = 0;
  step = [&] { turned += game.game->screenInput.Take(!isList).goesOn() && !isList; };
  add({0, 0}, 7);
  move(kBeside);
  call("CmdSaveControls");
  put(WindowEvent::kWheel, -1), frame();
  isList = false;
  call("CmdRestoreControls");
  frames(5);
  put(WindowEvent::kWheel, -1), frames(30);
  EXPECT_EQ(turned, 0);
  put(WindowEvent::kWheel, -1), frame();
  EXPECT_EQ(turned, 1);
}

// Also when the page took its time, or the script turns its pages by itself.
TEST_F(ScreenInputTest, AClickBehindTheWheelAnswersNoQuestionThatNobodyHasSeen) {
  game.keys.Bind(kActionNextPage, 1, MouseInput::kWheelDown);
  const auto asks = [&](int32_t id) {
    add({0, 0}, id);
    put(WindowEvent::kButtonDown, 0, {10, 10}), frame();
    put(WindowEvent::kButtonUp, 0, {10, 10}), frames(9);
    EXPECT_EQ(takeUsed(), Used{}) << id;
    call("CmdRemoveAllControls");
    frames(90);
  };
  move({10, 10});
  step = [&] { game.game->screenInput.Take(true); };
  put(WindowEvent::kWheel, -1), frames(40);
  step = {};
  game.game->screenInput.ComeUnasked();
  asks(7);
  step = [&] { call("CmdIsDecidePressed"); };
  frames(9);
  put(WindowEvent::kWheel, -1), frames(3);
  asks(8);
}

TEST_F(ScreenInputTest, TheWheelTurnsPagesOfScriptsWithoutControls) {
  game.keys.Bind(kActionNextPage, 1, MouseInput::kWheelDown);
  hasControls = false;
  say("0$&1$");
  move(kBeside);
  put(WindowEvent::kWheel, -1), frames(2);
  EXPECT_EQ(page(), 1u);
  hasControls = true;
  add(kBeside, 7);
  click(kBeside);
  EXPECT_EQ(takeUsed(), Used{}) << "nobody has seen that one";
}

// Whoever has given the focus knows what the key does there.
TEST_F(ScreenInputTest, ScriptsAlsoSeeTheKeyThatPressesWhatHasTheFocus) {
  EXPECT_EQ(call("CmdSetControlFocus", {add({0, 0}, 7)}), 0);
  int pressed = 0;
  step = [&] { pressed += call("CmdIsDecidePressed"); };
  tap();
  EXPECT_EQ(std::pair(pressed, takeUsed()), std::pair(1, Used{7}));
}

TEST_F(ScreenInputTest, WhoeverRunsTheScreenGetsItBeforeAMessage) {
  say("0$&1$&2$");
  frames(3);
  step = [&] { game.game->screenInput.Take(); };
  tap();
  click(kBeside);
  EXPECT_EQ(page(), 0u);
  EXPECT_FALSE(game.game->screenInput.HasTurned()) << "a question has no pages, and what follows is written slowly";
  step = {};
  frames(30);
  tap();
  EXPECT_EQ(page(), 1u);
}

TEST_F(ScreenInputTest, WhatClosesAPictureTurnsNoPageBelowIt) {
  bool open = false;
  step = [&] {
    const bool pressed = call("CmdIsLeftClicked") || call("CmdIsDecidePressed");
    if (std::exchange(open, open && !pressed) != open) show(canvases[0]);
  };
  say("0$&1$&2$&3$&4$");
  frames(3);
  for (const bool byKey : {true, false}) {
    const size_t before = page();
    for (const bool turns : {false, true}) {
      open = !turns;
      if (open) show(canvases[1]);
      frames(2);
      byKey ? tap() : click(kBeside);
      EXPECT_FALSE(open);
      EXPECT_EQ(page(), before + turns) << byKey;
    }
  }
}

// A shop's script may make its screen anew for each number, or put it aside for a moment.
TEST_F(ScreenInputTest, QuickClicksCountWhereTheSameButtonStandsAgain) {
  UiObject* button = nullptr;
  int32_t id = 7;
  const auto makeAnew = [&](Point at) {
    game.game->widgets.DeleteObject(button);
    call("CmdRestoreControls");
    call("CmdSaveControls");
    button = add(at, id);
  };
  const struct {
    std::function<void()> answer;
    Used used;
  } cases[] = {{[&] {
                  makeAnew({0, 0});
                },
                {7, 7, 7}},
               {[&] {
                  makeAnew({0, 5});
                },
                {7}},  // another one: many have no number
               {[&] {
                  call("CmdSaveControls");
                  frame();
                  call("CmdRestoreControls");
                },
                {7, 7, 7}},
               {[&] {
                  ++id, makeAnew({0, 0});
                },
                {7}},  // nobody has seen that one
               {[&] { button->SetId(++id); }, {8, 9, 10}}};
  add({100, 100}, 1);
  for (const auto& each : cases) {
    call("CmdSaveControls");
    button = add({0, 0}, id);
    frames(20);
    for (int i = 0; i < 3; ++i) {
      const size_t before = used.size();
      click({10, 10});
      if (used.size() != before) each.answer();
    }
    EXPECT_EQ(takeUsed(), each.used);
    game.game->widgets.DeleteObject(button);
    call("CmdRestoreControls");
  }
}

// Who turns page after page has not seen them, also when something slow lies between; who goes to one has.
TEST_F(ScreenInputTest, ButtonsBehindAPageAreAnsweredWhenTheyWereSeen) {
  UiObject* const button = add({0, 0}, 7);
  for (const bool byKey : {false, true}) {
    const auto press = [&] {
      if (byKey) return tap();
      put(WindowEvent::kButtonDown, 0, {10, 10}), frame();
      put(WindowEvent::kButtonUp, 0, {10, 10}), frames(2);
    };
    button->Show(false);
    frames(20);
    move({10, 10});
    say("0$");
    frames(3);
    press();
    button->Show(true);
    UiObject* const other = add({100, 0}, 1);
    sleepFor(400);
    press();
    EXPECT_EQ(takeUsed(), Used{}) << byKey;
    click({110, 10});
    EXPECT_EQ(takeUsed(), Used{1}) << byKey;
    move({10, 10});
    frames(32);
    press();
    EXPECT_EQ(takeUsed(), Used{7}) << byKey;
    game.game->widgets.DeleteObject(other);
  }
}

// Two buttons take turns at one place, as a switch does, and who knows it presses steadily.
TEST_F(ScreenInputTest, SwitchesAnswerEachPress) {
  UiObject* button = add({0, 0}, 7);
  frames(20);
  move({10, 10});
  for (int i = 0; i < 8; ++i) {
    put(WindowEvent::kButtonDown, 0, {10, 10}), frame();
    put(WindowEvent::kButtonUp, 0, {10, 10}), frame();
    game.game->widgets.DeleteObject(button);
    button = add({0, 0}, 8 + i);
    frames(21);
  }
  EXPECT_EQ(takeUsed(), (Used{7, 8, 9, 10, 11, 12, 13, 14}));
}

// As any key but those that press: with it he has asked for what comes.
TEST_F(ScreenInputTest, TheRightButtonBeginsAnew) {
  add({0, 0}, 7);
  frames(20);
  move({10, 10});
  for (const bool right : {false, true}) {
    frames(40);
    put(WindowEvent::kButtonDown, 0, {10, 10}), frame();
    put(WindowEvent::kButtonUp, 0, {10, 10}), frame();
    takeUsed();
    game.game->widgets.DeleteObjectsByTag(0, false);
    if (right) put(WindowEvent::kButtonDown, 1, {10, 10}), put(WindowEvent::kButtonUp, 1, {10, 10}), frame();
    UiObject* const next = add({0, 0}, 8 + right);
    frames(3);
    put(WindowEvent::kButtonDown, 0, {10, 10}), frame();
    put(WindowEvent::kButtonUp, 0, {10, 10}), frame();
    EXPECT_EQ(takeUsed(), right ? Used{9} : Used{}) << right;
    next->Show(false);
  }
}

// Also when it was there before, or stands where another one was.
TEST_F(ScreenInputTest, ButtonsThatAreShownAgainAreNew) {
  UiObject* const button = add({0, 0}, 7);
  UiObject* const hidden = add({0, 0}, 8);
  hidden->Show(false);
  const auto press = [&] {
    put(WindowEvent::kButtonDown, 0, {10, 10}), frame();
    put(WindowEvent::kButtonUp, 0, {10, 10}), frames(2);
  };
  frames(20);
  move({10, 10});
  press();
  button->Show(false);
  hidden->Show(true);
  press();
  EXPECT_EQ(takeUsed(), Used{7});
  hidden->Show(false);
  say("0$");
  frames(3);
  press();
  button->Show(true);
  press();
  EXPECT_EQ(takeUsed(), Used{});
}

TEST_F(ScreenInputTest, ButtonsAnswerWhileTheyMove) {
  UiObject* const button = add({0, 0}, 7);
  auto motion = std::make_unique<PathMotion>(MotionTiming{.segmentTime = 1000}, PathMotion::Options{});
  motion->SetPoints(std::array{MotionPoint{400, 0, 255}});
  ASSERT_EQ(PathMotion::Start(std::move(motion), game.frameTasks, button->GetSprite(0)), 0);
  frames(20);
  EXPECT_GT(button->GetX(), 50);
  click({button->GetX() + 35, 10});
  EXPECT_EQ(takeUsed(), Used{7});
}

// It was put in the corner when the arrows were used, and is on nothing there.
TEST_F(ScreenInputTest, APointerOutOfTheWayTurnsPages) {
  call("CmdAddControl", {call("CmdCreateTextSprite", {600, 470, 50, 20}), -1});
  say("0$&1$");
  frames(3);
  const size_t before = page();
  game.pointer.Park();
  put(WindowEvent::kButtonDown, 0, game.pointer.position()), frames(3);
  EXPECT_EQ(std::pair(page(), takeUsed()), std::pair(before + 1, Used{}));
}

// There were no controls to put aside, and what the script has made to click it hides, takes out or leaves behind.
TEST_F(ScreenInputTest, ScreensMayBeLeftWithoutAWord) {
  UiObject* button = nullptr;
  const std::function<void()> ways[] = {[&] { button->Show(false); }, [&] { game.game->controls.RemoveChild(button); },
                                        [&] { show(canvases[0]); }};
  say("0$&1$");
  frames(3);
  for (const auto& leave : ways) {
    ASSERT_EQ(call("CmdSaveControls"), 1);
    if (&leave == &ways[2]) show(canvases[1]);
    button = add({0, 0}, 7);
    frames(2);
    EXPECT_FALSE(game.game->screenInput.messages.IsPresent(*window)) << &leave - ways;
    leave();
    frames(2);
    EXPECT_TRUE(game.game->screenInput.messages.IsPresent(*window)) << &leave - ways;
    game.game->widgets.DeleteObject(button);
  }
}

TEST_F(ScreenInputTest, AMessageThatIsHiddenOrDisabledDoesNotWait) {
  add({0, 0}, 7);
  say("0$&1$");
  frames(20);
  move({10, 10});
  window->Show(false);
  tap();
  EXPECT_EQ(takeUsed(), Used{7});
  window->Show(true);
  window->SetEnabled(false);
  frames(20);
  tap();
  EXPECT_EQ(takeUsed(), Used{7});
}

// Scripts put screens over each other, over a message with and without controls: on a canvas of their own, where there
// may be nothing to click, or on the same one. They leave them in any order, and make new controls at once.
TEST_F(ScreenInputTest, AnyScreensOverAMessage) {
  struct Screen {
    SceneOverlayCanvas* before;
    std::vector<UiObject*> buttons;
    bool saved;
    int opened;
  };
  std::string text;
  for (int i = 0; i < 30; ++i) text += std::to_string(i % 10) + "$&";
  for (uint32_t seed = 0; seed < 300; ++seed) {
    Dice dice(seed);
    std::vector<Screen> screens;
    std::vector<UiObject*> own;  // of the message's screen
    std::string told;
    int32_t nextId = 0;
    int turn = 0;
    SceneOverlayCanvas* shown = &canvases[0];
    const auto addButton = [&](std::vector<UiObject*>& to) {
      ++nextId;
      to.push_back(add({60 * (nextId % 10), 22 * (nextId / 10)}, nextId));
    };
    const auto open = [&] {
      Screen& screen = screens.emplace_back(shown, std::vector<UiObject*>(), call("CmdSaveControls") == 0, turn);
      const bool elsewhere = dice.chance(50);
      if (elsewhere) show(*(shown = &canvases[shown == &canvases[1] ? 2 : 1]));
      for (int i = dice.number(elsewhere ? 0 : 1, 2); i > 0; --i) addButton(screen.buttons);
      told += " open" + std::to_string(elsewhere) + std::to_string(screen.buttons.size());
    };
    const auto close = [&] {
      const Screen screen = screens.back();
      screens.pop_back();
      const int order = dice.number(0, 2);
      const bool addsFirst = screens.empty() && !screen.saved && shown == screen.before && dice.chance(30);
      if (order == 0) show(*screen.before);
      if (addsFirst) addButton(own);
      for (UiObject* button : screen.buttons) game.game->widgets.DeleteObject(button);
      if (screen.saved || (screens.empty() && dice.chance(30))) call("CmdRestoreControls");
      show(*(shown = screen.before));
      const bool addsMore = screens.empty() && dice.chance(30);
      if (addsMore) addButton(own);
      told += " close" + std::to_string(order) + std::to_string(addsFirst) + std::to_string(addsMore);
    };
    game.game->widgets.tag = 1;
    if (dice.chance(50)) addButton(own), told += " button";
    say(text);
    frames(3);
    while (++turn < 12) {
      for (int i = dice.number(1, 3); i > 0; --i) {
        if (screens.size() < 4 && dice.chance(55))
          open();
        else if (!screens.empty() && screens.back().opened != turn)
          close();
      }
      frames(dice.number(32, 34));  // until he has seen them
      takeUsed();
      const bool free = screens.empty(), byKey = dice.chance(50);
      const std::vector<UiObject*>& buttons = free ? own : screens.back().buttons;
      const UiObject* button = buttons.empty() || dice.chance(60) ? nullptr : buttons[dice.word() % buttons.size()];
      const Point at = button ? Point{button->GetX() + 10, button->GetY() + 10} : kBeside;
      const bool turns = free && (byKey || !button);  // the key that decides turns the page
      const size_t wanted = page() + turns;
      if (byKey)
        move(at), tap();
      else
        click(at);
      frames(2);
      ASSERT_EQ(takeUsed(), button && !turns ? Used{button->GetId()} : Used{}) << seed << told << " key" << byKey;
      ASSERT_EQ(page(), wanted) << seed << told << " key" << byKey;
    }
    while (!screens.empty()) close();
    game.game->widgets.DeleteObjectsByTag(1, false);
  }
}

}  // namespace
}  // namespace vn
