// The real window and its dialogs, before a player who has a mouse and a keyboard.
#include <SDL.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/encoding.h"
#include "platform/platform.h"
#include "platform/sdl_layer.h"
#include "platform/virtual_desktop.h"
#include "platform/virtual_screen.h"

namespace vn {
namespace {

constexpr uint32_t kSky = 0x3060C0, kSun = 0xFFE010, kPanel = 0xFBFBFC, kMarkedButton = 0x2F6FB2;
constexpr Size kPicture{320, 240};

struct Movie : MovingPicture {
  bool isDue() const override { return due; }
  View take() override { return {&color, 4, {1, 1}, due.exchange(false)}; }
  std::atomic<bool> due = true;
  uint32_t color = 0xA04020;
};

// SDL's number of the only window. Some versions count other things, too.
uint32_t windowId() {
  uint32_t id = 1;
  while (id < 100 && !SDL_GetWindowFromID(id)) ++id;
  return id;
}

class SdlWindowTest : public testing::Test {
 protected:
  void SetUp() override {
    if (!screen_.running()) GTEST_SKIP() << "needs Xvfb and xdotool";
    platform_ = makeSdlPlatform();
  }

  Window& window() { return platform_->window(); }
  Dialogs& dialogs() { return platform_->dialogs(); }

  // A picture of one colour with a mark in the lower right corner.
  void openWithPicture(Size client) {
    WindowOptions options;
    options.title = sjis("窓");
    options.client = client;
    options.resizable = true;
    options.position = Point{100, 100};
    ASSERT_TRUE(window().open(options));
    window().setPictureSize(kPicture);
    window().setFilter(Filter::kNearest);
    std::vector<uint32_t> pixels(kPicture.width * kPicture.height, kSky);
    for (int y = 220; y < 240; ++y) std::fill_n(pixels.begin() + y * kPicture.width + 300, 20, kSun);
    const Rect all{0, 0, kPicture.width, kPicture.height};
    window().update(pixels.data(), kPicture.width * 4, {&all, 1});
    window().present(0);
  }

  // Takes events until one of the kind comes.
  std::optional<WindowEvent> next(WindowEvent::Kind kind) {
    for (int i = 0; i < 1000; ++i) {
      window().waitForEvent(10);
      for (const WindowEvent& event : window().takeEvents()) {
        if (event.kind == kind) return event;
      }
    }
    return std::nullopt;
  }

  // With a time of its own, so that it does not matter how busy the machine is. Without a key it is a click there.
  void press(SDL_Scancode key, uint32_t at, Point place = {}, bool held = false) {
    SDL_Event event{};
    const auto put = [&](uint32_t type) {
      event.type = type;
      event.common.timestamp = at;
      SDL_PeepEvents(&event, 1, SDL_ADDEVENT, 0, 0);
    };
    if (key != SDL_SCANCODE_UNKNOWN) {
      event.key = {
          .windowID = windowId(), .repeat = held, .keysym = {.scancode = key, .sym = SDL_GetKeyFromScancode(key)}};
      put(SDL_KEYDOWN), put(SDL_KEYUP);
      return;
    }
    event.motion = {.windowID = windowId(), .x = place.x - 100, .y = place.y - 100};
    put(SDL_MOUSEMOTION);
    event.button = {.windowID = windowId(), .button = SDL_BUTTON_LEFT, .x = place.x - 100, .y = place.y - 100};
    put(SDL_MOUSEBUTTONDOWN), put(SDL_MOUSEBUTTONUP);
  }

  // The last dialog leaves the screen, so that the player knows the next one when it comes.
  void showPicture() {
    window().present(0);
    ASSERT_TRUE(screen_.waitFor([&] { return screen_.find(kPanel).empty(); }));
  }

  // The player comes to see the colour there: the window draws itself anew during its events.
  void expectShown(uint32_t color, Rect place) {
    screen_.waitFor([&] { return window().waitForEvent(0), screen_.find(color) == place; });
    EXPECT_EQ(screen_.find(color), place);
  }

  VirtualScreen screen_;
  std::unique_ptr<Platform> platform_;
};

// The same on a desktop with frames, workspaces and a panel.
class SdlDesktopTest : public SdlWindowTest {
 protected:
  void SetUp() override {
    if (screen_.running()) desktop_.emplace();
    SdlWindowTest::SetUp();
  }
  void TearDown() override {
    platform_.reset();
    desktop_.reset();
  }

  std::optional<VirtualDesktop> desktop_;
};

TEST_F(SdlDesktopTest, TheTitleBarStaysWhereThePlayerCanReachIt) {
  constexpr int32_t kTop = VirtualDesktop::kPanel, kEdge = VirtualDesktop::kEdge;
  window().setMenu({{0, sjis("ゲーム(&G)"), true, {{7, sjis("セーブ")}}}});
  ASSERT_TRUE(window().open({.title = {}, .client = {640, 480}, .position = Point{100, 0}}));
  EXPECT_TRUE(screen_.waitFor([&] { return desktop_->frame().top == kTop; })) << desktop_->frame().top;
  EXPECT_EQ(desktop_->frame().left, 100 - kEdge);
  window().setPosition({900, 700});
  EXPECT_TRUE(screen_.waitFor([&] { return desktop_->frame().right == 1000; })) << desktop_->frame().right;
  EXPECT_EQ(desktop_->frame().bottom, 800);
  // Larger than the desktop.
  window().setClientSize({1000, 800});
  window().setPosition({0, 0});
  EXPECT_TRUE(screen_.waitFor([&] { return desktop_->frame().top == kTop && desktop_->frame().bottom <= 800; }))
      << desktop_->frame().top << ' ' << desktop_->frame().bottom;
}

// A window that is larger than the desktop is shown smaller. Where the player left it, it opens again.
TEST_F(SdlDesktopTest, OpensWhereItWas) {
  window().setMenu({{0, sjis("ゲーム(&G)"), true, {{7, sjis("セーブ")}}}});
  WindowOptions options{.title = {}, .client = {980, 800}, .position = {}};
  std::optional<Point> place;
  for (int start = 0; start < 3; ++start) {
    ASSERT_TRUE(window().open(options));
    EXPECT_LT(window().clientSize().width, 980);
    EXPECT_EQ(place.value_or(*window().position()), window().position());
    options.position = place = window().position();
    window().close();
  }
}

// Some desktops tell a width in eights, and of another resolution SDL does not hear.
TEST_F(SdlDesktopTest, FollowsAScreenOfAnotherSize) {
  openWithPicture({640, 480});
  desktop_->changeScreen({1003, 800});
  ASSERT_TRUE(window().setFullScreen(true, 0));
  EXPECT_EQ(window().clientSize(), (Size{1003, 800}));
  desktop_->changeScreen({600, 500});
  ASSERT_TRUE(window().setFullScreen(false, -1));
  const Rect room{0, VirtualDesktop::kPanel, 600, 500};
  EXPECT_TRUE(screen_.waitFor([&] { return room.contains(desktop_->frame()); }));
  EXPECT_GT(window().clientSize().width, 560);
}

// However often the desktop changes, and whatever happens between two changes.
TEST_F(SdlDesktopTest, StaysInTheRoomThatThereIs) {
  constexpr Size kLarge{1000, 800}, kSmall{600, 500};
  openWithPicture({640, 480});
  ASSERT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), window().active(); }));
  const auto comesBack = [&](const auto& condition) {
    desktop_->goToOtherWorkspace();
    window().raise();
    return screen_.waitFor([&] { return window().waitForEvent(0), window().active() && condition(); });
  };
  const auto hasSize = [&] { return window().clientSize() == Size{640, 480}; };
  const auto isInside = [&] { return Rect{0, 0, kSmall.width, kSmall.height}.contains(desktop_->frame()); };

  ASSERT_TRUE(window().setFullScreen(true, -1));
  desktop_->changeScreen(kSmall);
  ASSERT_TRUE(window().setFullScreen(false, -1));
  EXPECT_TRUE(next(WindowEvent::kDisplayChanged) && isInside());
  desktop_->changeScreen(kLarge);
  EXPECT_TRUE(comesBack(hasSize));

  desktop_->changeScreen(kSmall);
  EXPECT_TRUE(comesBack(isInside));
  desktop_->changeScreen(kLarge);
  desktop_->moveWindow({300, 250});
  ASSERT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), window().position()->x > 250; }));
  desktop_->changeScreen(kSmall);
  EXPECT_TRUE(comesBack(isInside));
}

TEST_F(SdlDesktopTest, ComesToTheFrontFromAnotherWorkspace) {
  openWithPicture({640, 480});
  ASSERT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), window().active(); }));
  desktop_->goToOtherWorkspace();
  window().raise();
  EXPECT_TRUE(screen_.waitFor([&] { return !desktop_->hidden(); }));
}

// The desktop has a key of its own for it. The window's menu bar, its size and what it says of itself follow.
TEST_F(SdlDesktopTest, FollowsTheDesktopToTheFullScreenAndBack) {
  window().setMenu({{0, sjis("ゲーム(&G)"), true, {{7, sjis("セーブ")}}}});
  openWithPicture({640, 480});
  const std::optional<Point> place = window().position();
  const auto becomes = [&](bool full) {
    return next(WindowEvent::kScreenMode) && window().fullScreen() == full &&
           screen_.waitFor([&] { return window().waitForEvent(0), window().position() == (full ? Point{} : place); }) &&
           window().clientSize() == (full ? Size{1000, 800} : Size{640, 480});
  };
  desktop_->pressFullScreenKey();
  EXPECT_TRUE(becomes(true));
  desktop_->pressFullScreenKey();
  EXPECT_TRUE(becomes(false));
  // What the one has begun the other can end.
  desktop_->pressFullScreenKey();
  EXPECT_TRUE(becomes(true));
  EXPECT_TRUE(window().setFullScreen(false, -1));
  EXPECT_EQ(window().clientSize(), (Size{640, 480}));
  EXPECT_TRUE(window().setFullScreen(true, -1));
  EXPECT_EQ(window().clientSize(), (Size{1000, 800}));
  desktop_->pressFullScreenKey();
  EXPECT_TRUE(becomes(false));
  for (const WindowEvent& event : window().takeEvents()) EXPECT_NE(event.kind, WindowEvent::kResized);
  EXPECT_EQ(desktop_->screenRequests(), 2) << "one that comes late could undo the next press of the key";
}

TEST_F(SdlDesktopTest, AltOpensTheMenuUnlessItWasMeantForTheDesktop) {
  window().setMenu({{0, sjis("ゲーム(&G)"), true, {{7, sjis("セーブ")}}}});
  openWithPicture({640, 480});
  const std::function<void()> meanwhile[] = {[&] { desktop_->useKeyboard(); },
                                             [&] {
                                               desktop_->moveWindow({40, 60});
                                             },
                                             [] {}};
  for (const auto& act : meanwhile) {
    EXPECT_FALSE(window().menuOpen());
    screen_.act("keydown Alt_L");
    ASSERT_TRUE(next(WindowEvent::kKeyDown));
    act();
    screen_.act("keyup Alt_L");
    ASSERT_TRUE(next(WindowEvent::kKeyUp));
  }
  EXPECT_TRUE(window().menuOpen());
}

TEST_F(SdlDesktopTest, HearsTheNextClickWhenAReleaseWasElsewhere) {
  if (sdlIsLayer()) GTEST_SKIP() << "this SDL cannot be told of the release, and misses the next click";
  openWithPicture({640, 480});
  screen_.act("mousemove 300 300 mousedown 1");
  ASSERT_TRUE(next(WindowEvent::kButtonDown));
  desktop_->goToOtherWorkspace();
  ASSERT_TRUE(next(WindowEvent::kDeactivated));
  screen_.act("mouseup 1");
  window().raise();
  ASSERT_TRUE(next(WindowEvent::kActivated));
  screen_.act("mousedown 1");
  EXPECT_TRUE(next(WindowEvent::kButtonDown));
  screen_.act("mouseup 1");
}

TEST_F(SdlDesktopTest, AMovieGoesOnWhileNobodySeesIt) {
  Movie movie;
  openWithPicture({320, 240});
  window().setMovie(&movie, {80, 60, 240, 180});
  window().present(0);
  EXPECT_EQ(screen_.waitForColor(movie.color).width(), 160);
  desktop_->goToOtherWorkspace();
  ASSERT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), window().minimised(); }));
  movie.color = 0x20A040;
  movie.due = true;
  EXPECT_TRUE(screen_.waitFor([&] { return window().waitForEvent(1), !movie.due; }));
  window().raise();
  expectShown(movie.color, {180, 160, 340, 280});
  window().setMovie(nullptr, {});
}

TEST_F(SdlDesktopTest, TheGameDecidesAboutTheKeysOfTheDesktop) {
  openWithPicture({640, 480});
  window().setMenu({{0, sjis("ゲーム(&G)"), true, {{7, sjis("セーブ")}}}});
  window().keepAbove(true);
  ASSERT_TRUE(window().setFullScreen(true, 0));
  EXPECT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), desktop_->above(); }));
  window().grabKeyboard(true);
  screen_.act("key alt+Tab key alt+F4");
  EXPECT_TRUE(next(WindowEvent::kClose));
  EXPECT_FALSE(window().minimised());

  // Alt shows the menu bar, and Alt hides it.
  const auto opens = [&](bool open) {
    return screen_.waitFor([&] { return window().waitForEvent(0), window().menuOpen() == open; });
  };
  window().setMenuKeys({.alt = true, .f10 = true, .takePointer = true});
  screen_.act("mousemove 500 400 key Alt_L");
  EXPECT_TRUE(opens(true));
  screen_.act("key Alt_L");
  EXPECT_TRUE(opens(false));
  window().present(0);
  EXPECT_TRUE(screen_.waitFor([&] { return screen_.pixel({900, 27}) == kSky; }));

  window().allowMaximise(true);
  ASSERT_TRUE(window().setFullScreen(false, -1));
  EXPECT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), desktop_->resizable(); }));
  window().allowMaximise(false);
  EXPECT_TRUE(screen_.waitFor([&] { return window().waitForEvent(0), !desktop_->resizable(); }));
}

TEST_F(SdlDesktopTest, SlidersLetGoWhenAReleaseWasElsewhere) {
  openWithPicture({640, 480});
  std::atomic<int32_t> volume = 0;
  std::thread player([&] {
    const Rect grip = screen_.waitForColor(kMarkedButton);
    const auto moveBy = [&](int64_t right) {
      return "mousemove " + std::to_string(grip.left + 5 + right) + ' ' + std::to_string(grip.top + 5) + ' ';
    };
    screen_.act(moveBy(0) + "mousedown 1 " + moveBy(60));
    EXPECT_TRUE(screen_.waitFor([&] { return volume > 0; }));
    const int32_t dragged = volume;
    desktop_->goToOtherWorkspace();
    screen_.act("mouseup 1");
    window().raise();
    EXPECT_TRUE(screen_.waitFor([&] { return window().active(); }));
    screen_.act(moveBy(90) + moveBy(100) + "key Escape");
    EXPECT_EQ(volume, dragged);
  });
  dialogs().sheet(sjis("設定"), "settings", PointerGoes::kNowhere, [&](Sheet& sheet) {
    int32_t value = volume;
    sheet.slider(sjis("音量"), value, {0, 100});
    volume = value;
  });
  player.join();
}

TEST_F(SdlWindowTest, ScalesThePictureBetweenBarsInEverySize) {
  openWithPicture({640, 240});
  EXPECT_EQ(window().pictureArea(), (Rect{160, 0, 480, 240}));
  expectShown(kSun, Rect{560, 320, 580, 340});
  expectShown(kSky, Rect{260, 100, 580, 340});
  EXPECT_EQ(screen_.pixel({110, 110}), 0u);

  screen_.act("getwindowfocus windowsize 640 600");
  ASSERT_TRUE(next(WindowEvent::kResized));
  EXPECT_EQ(window().clientSize(), (Size{640, 600}));
  expectShown(kSun, Rect{700, 600, 740, 640});
  expectShown(kSky, Rect{100, 160, 740, 640});

  // The game sees its own pixels, and gets its pointer back where it put it.
  screen_.act("mousemove 419 399");
  EXPECT_EQ(next(WindowEvent::kPointer)->position, (Point{159, 119}));
  screen_.act("mousemove 419 130");
  ASSERT_TRUE(next(WindowEvent::kPointerLeft));
  EXPECT_EQ(window().pointer(), std::nullopt);
  EXPECT_EQ(window().clientPointer(), (Point{319, 30}));
  window().movePointer({7, 9});
  EXPECT_EQ(window().pointer(), (Point{7, 9}));

  EXPECT_EQ(window().shownPicture()[0], kSky);
  window().close();
  EXPECT_TRUE(screen_.waitFor([&] { return screen_.find(kSky).empty(); }));
}

TEST_F(SdlWindowTest, FillsTheMonitorAndReturns) {
  openWithPicture({320, 240});
  const std::optional<Point> place = window().position();
  ASSERT_TRUE(window().setFullScreen(true, 0));
  EXPECT_EQ(window().clientSize(), (Size{1000, 800}));
  EXPECT_EQ(window().pictureArea(), (Rect{0, 25, 1000, 775}));
  window().present(0);
  expectShown(kSky, Rect{0, 25, 1000, 775});
  ASSERT_TRUE(window().setFullScreen(false, 0));
  EXPECT_EQ(window().clientSize(), (Size{320, 240}));
  EXPECT_EQ(window().position(), place);
  window().present(0);
  expectShown(kSky, Rect{100, 100, 420, 340});
}

TEST_F(SdlWindowTest, AMovieLiesAboveThePictureAndMovesOnItsOwn) {
  Movie movie;
  openWithPicture({320, 240});
  window().setMovie(&movie, {80, 60, 240, 180});
  EXPECT_TRUE(window().movieIsDue());
  window().present(0);
  EXPECT_EQ(screen_.waitForColor(movie.color), (Rect{180, 160, 340, 280}));
  EXPECT_FALSE(window().movieIsDue());

  // While the game waits for the player, or for a dialog, the movie goes on.
  movie.color = 0x20A040;
  movie.due = true;
  EXPECT_TRUE(screen_.waitFor([&] { return window().waitForEvent(1), !screen_.find(movie.color).empty(); }));

  ASSERT_TRUE(window().setFullScreen(true, 0));
  window().present(0);
  EXPECT_EQ(screen_.waitForColor(movie.color), (Rect{250, 212, 750, 587}));
  window().setMovie(&movie, {0, 0, 320, 240});
  window().present(0);
  EXPECT_EQ(screen_.waitForColor(movie.color), (Rect{0, 25, 1000, 775})) << "the whole picture";
  ASSERT_TRUE(window().setFullScreen(false, 0));
  window().setMovie(&movie, {-1'000'000, -1'000'000, 1'000'000, 1'000'000});
  window().present(0);
  EXPECT_EQ(screen_.waitForColor(movie.color), (Rect{100, 100, 420, 340})) << "only what is seen";
  window().setMovie(nullptr, {});
  window().present(0);
  EXPECT_EQ(screen_.waitForColor(kSky), (Rect{100, 100, 420, 340}));
  EXPECT_TRUE(screen_.find(movie.color).empty());
}

TEST_F(SdlWindowTest, TheMenuBarAddsToTheWindowAndTellsWhatWasChosen) {
  openWithPicture({320, 240});
  window().setMenu(
      {{0, sjis("ゲーム(&G)"), true, {{7, sjis("セーブ")}, {8, sjis("ロード"), false}, {9, sjis("終了(&Q)")}}},
       {5, sjis("設定(&C)")}});
  EXPECT_EQ(window().clientSize(), (Size{320, 240}));
  window().present(0);
  const Rect sky = screen_.waitForColor(kSky);
  EXPECT_GT(sky.top, 100);
  EXPECT_EQ(sky.height(), 240);
  screen_.act("mousemove 120 110 click 1 key Down key Down key Return");
  EXPECT_EQ(next(WindowEvent::kMenu)->code, 9);
  screen_.act("key Alt key q");
  EXPECT_EQ(next(WindowEvent::kMenu)->code, 9);
  EXPECT_FALSE(window().menuOpen());
  // A title without a list is chosen itself, and stands between the others.
  screen_.act("key Alt key Right key Return");
  EXPECT_EQ(next(WindowEvent::kMenu)->code, 5);
  screen_.act("key Alt key Right key Right key Down key Return");
  EXPECT_EQ(next(WindowEvent::kMenu)->code, 9);
  // A double click on a title does not close it again.
  const uint32_t before = SDL_GetTicks();
  press(SDL_SCANCODE_F5, before);
  for (const auto& [after, open] : {std::pair{0, true}, {100, true}, {500, false}}) {
    press(SDL_SCANCODE_UNKNOWN, before + static_cast<uint32_t>(after), {120, 110});
    window().takeEvents();
    EXPECT_EQ(window().menuOpen(), open) << after;
  }

  // Over the full screen it waits for the pointer at the top edge, and goes with it.
  const auto becomes = [&](bool open) {
    return screen_.waitFor([&] { return window().waitForEvent(0), window().menuOpen() == open; });
  };
  ASSERT_TRUE(window().setFullScreen(true, 0));
  EXPECT_EQ(window().clientSize(), (Size{1000, 800}));
  screen_.act("mousemove 500 0");
  EXPECT_TRUE(becomes(true));
  EXPECT_FALSE(window().menuChooses());
  EXPECT_EQ(window().pointer(), std::nullopt);
  screen_.act("mousemove 500 400");
  EXPECT_TRUE(becomes(false));
  EXPECT_NE(window().pointer(), std::nullopt);
}

TEST_F(SdlWindowTest, QuestionsAreAnsweredByMouseAndKeyboardOverThePicture) {
  openWithPicture({640, 480});
  struct Case {
    const char* keys;  // none: clicks the marked button
    bool defaultNo, answer;
  };
  for (const Case& c :
       {Case{"", false, true}, Case{"", true, false}, Case{"Return", false, true}, Case{"Escape", false, false},
        Case{"Right key Return", false, false}, Case{"Tab key space", true, true}}) {
    std::thread player([&] {
      const Rect button = screen_.waitForColor(kMarkedButton);
      const std::string middle =
          std::to_string((button.left + button.right) / 2) + ' ' + std::to_string(button.bottom - 6);
      // A double click answers one question, and is nothing to the game behind it.
      screen_.act(*c.keys ? std::string("sleep 0.3 key ") + c.keys
                          : "mousemove " + middle + " sleep 0.3 click --repeat 2 --delay 0 1");
    });
    BoxRequest request;
    request.title = sjis("確認");
    request.text = sjis("タイトルに戻ります。\nよろしいですか？");
    request.buttons = Buttons::kYesNo;
    request.defaultNo = c.defaultNo;
    EXPECT_EQ(dialogs().box(request), c.answer) << c.keys;
    player.join();
    showPicture();
  }
  // None of it reached the game.
  for (const WindowEvent& event : window().takeEvents()) {
    EXPECT_NE(event.kind, WindowEvent::kKeyDown);
    EXPECT_NE(event.kind, WindowEvent::kButtonDown);
  }
}

// A press so soon was for the page before it.
TEST_F(SdlWindowTest, AQuestionBehindAPageIsAnsweredWhenItWasSeen) {
  openWithPicture({640, 480});
  const uint32_t before = SDL_GetTicks();
  press(SDL_SCANCODE_RETURN, before);
  ASSERT_TRUE(next(WindowEvent::kKeyDown));
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    press(SDL_SCANCODE_RETURN, before + 200);
    screen_.act("sleep 0.3 key Right key Return");
  });
  BoxRequest request{.text = sjis("消しますか"), .buttons = Buttons::kYesNo};
  EXPECT_FALSE(dialogs().box(request));
  player.join();
}

// As the second half of a double click, or a key that was struck twice, when something slow lies between two questions.
// Nor does it help that another key has asked for the second one.
TEST_F(SdlWindowTest, WhatWasPressedBeforeAQuestionIsNoAnswer) {
  openWithPicture({640, 480});
  BoxRequest request{.text = sjis("消しますか"), .buttons = Buttons::kYesNo};
  for (const char* const press : {"click 1", "key Return"}) {
    std::thread player([&] {
      const Rect button = screen_.waitForColor(kMarkedButton);
      screen_.act("mousemove " + std::to_string((button.left + button.right) / 2) + ' ' +
                  std::to_string(button.bottom - 6) + " sleep 0.3 " + press + " sleep 0.3 key F5 " + press);
    });
    EXPECT_TRUE(dialogs().box(request));
    player.join();
    player = std::thread([&] { screen_.act("sleep 0.3 key Escape"); });
    EXPECT_FALSE(dialogs().box(request)) << press;
    player.join();
    showPicture();
  }
}

// The question leads the pointer to its first button. Without a key it may have been opened by a click on the window's
// cross, which only the desktop has seen: then the second half of a double click is no answer.
TEST_F(SdlWindowTest, OnlyAQuestionThatAKeyHasOpenedIsAnsweredAtOnce) {
  openWithPicture({640, 480});
  BoxRequest request{.text = sjis("終了しますか"), .buttons = Buttons::kYesNo};
  Rect button;
  std::thread player([&] {
    button = screen_.waitForColor(kMarkedButton);
    screen_.act("key Escape");
  });
  EXPECT_FALSE(dialogs().box(request));
  player.join();
  showPicture();
  const Point place{(button.left + button.right) / 2, button.top + 4};
  request.movePointer = true;
  for (const bool byKey : {false, true}) {
    for (const SDL_Scancode key : {SDL_SCANCODE_UNKNOWN, SDL_SCANCODE_RETURN}) {
      screen_.act("mousemove 700 90");  // to the cross
      sleepFor(300);                    // the last Escape has opened nothing
      const uint32_t before = SDL_GetTicks();
      if (byKey) {
        press(SDL_SCANCODE_F5, before + 10'000);  // just now, however long the question takes to open
        ASSERT_TRUE(next(WindowEvent::kKeyDown));
      }
      uint32_t at = before + 200;
      player = std::thread([&] {
        screen_.waitForColor(kPanel);
        if (byKey) at = SDL_GetTicks();
        press(key, at, place);
        screen_.act("sleep 0.3 key Escape");
      });
      EXPECT_EQ(dialogs().box(request), byKey) << key;
      player.join();
      showPicture();
    }
  }
}

TEST_F(SdlWindowTest, BehindAQuestionTheMouseIsWhereThePlayerLeftIt) {
  openWithPicture({640, 480});
  BoxRequest request{.text = sjis("消しますか"), .buttons = Buttons::kYesNo, .movePointer = true};
  for (const bool moves : {false, true}) {
    screen_.act("mousemove 150 150");
    ASSERT_TRUE(next(WindowEvent::kPointer));
    const std::optional<Point> before = window().pointer();
    std::thread player([&] {
      screen_.waitForColor(kPanel);
      screen_.act(std::string("sleep 0.3 ") + (moves ? "mousemove 200 500 " : "") + "key Escape");
    });
    EXPECT_FALSE(dialogs().box(request));
    player.join();
    EXPECT_EQ(window().pointer() == before, !moves);
    showPicture();
  }
}

TEST_F(SdlWindowTest, TheGameGetsNothingOfWhatAnsweredAQuestion) {
  openWithPicture({640, 480});
  const uint32_t at = SDL_GetTicks() + 10'000;
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    press(SDL_SCANCODE_RETURN, at);
  });
  BoxRequest request{.text = sjis("終了しますか"), .buttons = Buttons::kYesNo};
  EXPECT_TRUE(dialogs().box(request));
  player.join();
  struct Press {
    SDL_Scancode key;
    uint32_t after;
    bool held, gets;
  };
  for (const auto& [key, after, held, gets] : {Press{SDL_SCANCODE_SPACE, 100, false, false},
                                               {SDL_SCANCODE_KP_ENTER, 200, false, false},
                                               {SDL_SCANCODE_RETURN, 500, true, false},
                                               {SDL_SCANCODE_RETURN, 600, false, true}}) {
    press(key, at + after, {}, held);
    const std::vector<WindowEvent> events = window().takeEvents();
    const auto pressed = [](const WindowEvent& event) { return event.kind == WindowEvent::kKeyDown; };
    EXPECT_EQ(std::ranges::any_of(events, pressed), gets) << after;
  }
}

TEST_F(SdlWindowTest, TextIsWrittenBeforeThereIsAWindow) {
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    screen_.act("key End type --delay 0 xyz");
    screen_.act("key Return");
  });
  TextRequest request;
  request.text = sjis("名前");
  request.value = sjis("山");
  request.maximumBytes = 4;
  EXPECT_TRUE(dialogs().text(request));
  EXPECT_EQ(toUtf8(request.value), "山xy");
  player.join();
}

// What input methods tell, and mouse and keyboard beside them.
struct Typing {
  static void compose(const char* text) {
    SDL_Event event{};
    event.editExt = {SDL_TEXTEDITING_EXT, 0, windowId(), SDL_strdup(text), 0, 0};
    SDL_PushEvent(&event);
  }
  static void write(std::string_view text) {
    SDL_Event event{};
    event.text = {SDL_TEXTINPUT, 0, windowId(), {}};
    text.copy(event.text.text, sizeof event.text.text - 1);
    SDL_PushEvent(&event);
  }
  static void press() {
    SDL_Event event{};
    event.button = {SDL_MOUSEBUTTONDOWN, 0, windowId(), 0, SDL_BUTTON_LEFT, SDL_PRESSED, 1, 0, 10, 10};
    SDL_PushEvent(&event);
  }
  static void key(SDL_Scancode code) {
    SDL_Event event{};
    event.key = {SDL_KEYDOWN, 0, windowId(), SDL_PRESSED, 0, 0, 0, {code, 0, 0, 0}};
    SDL_PushEvent(&event);
  }
};

TEST_F(SdlWindowTest, WhatIsBeingComposedIsWrittenOnceBeforeAClick) {
  if (sdlIsLayer()) GTEST_SKIP() << "this SDL takes texts from input methods only";
  openWithPicture({640, 480});
  window().setTextInput(true, {});
  const auto taken = [&] {
    std::string all;
    for (const WindowEvent& event : window().takeEvents()) {
      if (event.kind == WindowEvent::kText) all += toUtf8(event.text);
      if (event.kind == WindowEvent::kButtonDown) all += '!';
    }
    return all;
  };
  const std::string name = "ながいなまえをうつとどうなるのかな";
  Typing::compose(name.c_str());
  Typing::press();
  EXPECT_EQ(taken(), name + "!");
  // The method writes it itself a moment later, in two pieces, and then the player goes on.
  Typing::write(name.substr(0, 30));
  Typing::write(name.substr(30));
  Typing::write("な");
  EXPECT_EQ(taken(), "な");

  // This one does not, and its next letter is no piece of it.
  Typing::compose("a");
  Typing::press();
  EXPECT_EQ(taken(), "a!");
  Typing::key(SDL_SCANCODE_A);
  Typing::write("a");
  EXPECT_EQ(taken(), "a");

  // A game that has written it by itself.
  Typing::compose("みさき");
  EXPECT_EQ(taken(), "");
  window().setTextInput(false, {});
  window().setTextInput(true, {});
  Typing::write("みさき");
  Typing::press();
  EXPECT_EQ(taken(), "!");
}

TEST_F(SdlWindowTest, DialogsTakeWhatIsBeingComposed) {
  if (sdlIsLayer()) GTEST_SKIP() << "this SDL takes texts from input methods only";
  openWithPicture({640, 480});
  std::thread player([&] {
    const Rect button = screen_.waitForColor(kMarkedButton);
    Typing::compose("みさき");
    const std::string middle =
        std::to_string((button.left + button.right) / 2) + ' ' + std::to_string(button.bottom - 6);
    screen_.act("mousemove " + middle + " sleep 0.3 click 1");
  });
  TextRequest request;
  EXPECT_TRUE(dialogs().text(request));
  EXPECT_EQ(toUtf8(request.value), "みさき");
  player.join();
}

TEST_F(SdlWindowTest, AClickBesideAFieldDoesNotTakeTheKeyboardFromIt) {
  openWithPicture({640, 480});
  std::thread player([&] {
    const Rect button = screen_.waitForColor(kMarkedButton);
    screen_.act("type --delay 0 ab");
    screen_.act("mousemove " + std::to_string(button.left - 20) + ' ' + std::to_string(button.top + 5) + " click 1");
    screen_.act("type --delay 0 c");
    screen_.act("key Return");
  });
  TextRequest request;
  EXPECT_TRUE(dialogs().text(request));
  EXPECT_EQ(request.value, "abc");
  player.join();
}

TEST_F(SdlWindowTest, SheetsAreWorkedByTheKeyboardAlone) {
  openWithPicture({640, 480});
  int32_t volume = 10, mode = 1, key = 0;
  bool skip = false, asking = false;
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    screen_.act("key Right key Right key Tab key space key Tab key Up key Tab key Return key x key Tab key Return");
  });
  EXPECT_EQ(dialogs().sheet(sjis("設定"), "settings", PointerGoes::kNowhere,
                            [&](Sheet& sheet) {
                              sheet.slider(sjis("音量"), volume, {0, 11});
                              sheet.check(sjis("早送り"), skip);
                              sheet.choice(sjis("画面"), mode, {"a", "b", "c"});
                              if (sheet.button(sjis("キー"))) asking = true;
                              if (asking) key = sheet.pressedKey().value_or(0);
                              if (key != 0) asking = false;
                              if (sheet.button("OK")) sheet.close(3);
                            }),
            3);
  player.join();
  EXPECT_EQ(volume, 11);
  EXPECT_TRUE(skip);
  EXPECT_EQ(mode, 0);
  EXPECT_EQ(key, 45);
}

TEST_F(SdlWindowTest, AHeldKeyPressesAButtonOnceAndClosesNothing) {
  openWithPicture({640, 480});
  int pressed = 0;
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    const uint32_t at = SDL_GetTicks() + 10'000;
    for (const SDL_Scancode key : {SDL_SCANCODE_RETURN, SDL_SCANCODE_SPACE}) {
      press(key, at);
      for (const uint32_t after : {500, 530}) press(key, at + after, {}, true);
    }
    press(SDL_SCANCODE_ESCAPE, at + 1000, {}, true);
    press(SDL_SCANCODE_RETURN, at + 2000);
    press(SDL_SCANCODE_ESCAPE, at + 3000);
  });
  dialogs().sheet(sjis("設定"), "settings", PointerGoes::kNowhere,
                  [&](Sheet& sheet) { pressed += sheet.button(sjis("試聴")); });
  player.join();
  EXPECT_EQ(pressed, 3);
}

TEST_F(SdlWindowTest, FilesAreChosenByTheKeyboardAndReplacedOnlyAfterAQuestion) {
  openWithPicture({800, 600});
  namespace fs = std::filesystem;
  const fs::path folder = fs::temp_directory_path() / ("choose." + std::to_string(getpid()));
  fs::create_directories(folder / "deep");
  for (const char* name : {"a.txt", "b.sav", "deep/a.txt", "deep/c.SAV"}) std::ofstream(folder / name) << name;

  FileRequest request;
  request.folder = folder.string();
  request.filters = {{sjis("セーブデータ"), "*.sav;*.dat"}, {sjis("すべて"), "*.*"}};
  request.extension = "sav";
  int32_t filter = -1;
  request.chosenFilter = &filter;
  std::thread opener([&] {
    screen_.waitForColor(kMarkedButton);
    screen_.act("key Down key Return key Down key Return");  // into the only folder, its only fitting file
  });
  EXPECT_EQ(dialogs().openFile(request), (folder / "deep/c.SAV").string());
  EXPECT_EQ(filter, 0);
  opener.join();
  showPicture();

  // Whatever the dialog writes into the field, the player goes on from there: a folder that is opened takes its name
  // along, and a chosen file is replaced by what is typed.
  request.filters.clear();
  request.name = "long name";
  std::thread writer([&] {
    screen_.waitForColor(kMarkedButton);
    screen_.act("key ctrl+a type --delay 0 deep");
    screen_.act("key Return key shift+Tab key Down key Tab type --delay 0 new");
    screen_.act("key Return");
  });
  EXPECT_EQ(dialogs().saveFile(request), (folder / "deep/new.sav").string());
  writer.join();
  showPicture();

  // There is no such folder: nothing can be saved there.
  request.name = "none/b";
  std::thread lost([&] {
    const Rect save = screen_.waitForColor(kMarkedButton);
    screen_.act("sleep 0.3 key Return");
    EXPECT_TRUE(screen_.waitFor([&] { return screen_.waitForColor(kMarkedButton) != save; }));
    screen_.act("sleep 0.3 key Return");
    EXPECT_TRUE(screen_.waitFor([&] { return screen_.waitForColor(kMarkedButton) == save; }));
    screen_.act("key Escape");
  });
  EXPECT_EQ(dialogs().saveFile(request), std::nullopt);
  lost.join();
  showPicture();

  request.name = "B";  // games know no other file by that name
  std::thread saver([&] {
    const Rect save = screen_.waitForColor(kMarkedButton);
    screen_.act("sleep 0.3 key Return");
    EXPECT_TRUE(screen_.waitFor([&] { return screen_.waitForColor(kMarkedButton) != save; }));
    screen_.act("key Left key Return");  // from no to yes
  });
  EXPECT_EQ(dialogs().saveFile(request), (folder / "b.sav").string());
  saver.join();
  fs::remove_all(folder);
}

// Who types fast has not yet let the Tab key go, and on a busy machine all of it comes at once.
TEST_F(SdlWindowTest, NothingIsLostThatIsTypedRightBehindATab) {
  openWithPicture({800, 600});
  FileRequest request;
  request.folder = std::filesystem::temp_directory_path().string();
  request.name = "old";
  for (const bool busy : {false, true}) {
    std::thread writer([&] {
      screen_.waitForColor(kMarkedButton);
      screen_.act("key shift+Tab");
      EXPECT_TRUE(screen_.waitFor([] { return !SDL_IsTextInputActive(); }));  // the keyboard has left the field
      const auto type = [&] {
        screen_.act("keydown Tab type --delay 0 newxx");
        screen_.act("keyup Tab key --delay 0 BackSpace BackSpace");
      };
      busy ? static_cast<void>(window().callOnWindowThread(type)) : type();
      screen_.act("type --delay 0 est");
      screen_.act("key Return");
    });
    EXPECT_EQ(dialogs().saveFile(request), request.folder + "/newest") << busy;
    writer.join();
    showPicture();
  }
}

TEST_F(SdlWindowTest, ATerminationSignalAnswersWithCancelAndTheCloseButtonWaits) {
  openWithPicture({640, 480});
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    SDL_Event close{};
    close.window = {SDL_WINDOWEVENT, 0, windowId(), SDL_WINDOWEVENT_CLOSE};
    SDL_PushEvent(&close);
    SDL_Delay(50);
    EXPECT_FALSE(screen_.find(kMarkedButton).empty());
    kill(getpid(), SIGHUP);
  });
  BoxRequest request;
  request.buttons = Buttons::kOkCancel;
  EXPECT_FALSE(dialogs().box(request));
  player.join();
  EXPECT_GT(alarm(100), 0u);  // rings when nobody takes the event
  std::vector<WindowEvent::Kind> ends;
  for (const WindowEvent& event : window().takeEvents()) {
    if (event.kind <= WindowEvent::kSessionEnd) ends.push_back(event.kind);
  }
  EXPECT_EQ(ends, (std::vector{WindowEvent::kClose, WindowEvent::kSessionEnd}));
  EXPECT_EQ(alarm(0), 0u);
  kill(getpid(), SIGTERM);  // who asks again wants an end
  EXPECT_TRUE(window().takeEvents().empty());
  EXPECT_GT(alarm(0), 0u);
  EXPECT_FALSE(dialogs().box(request));  // no more questions
}

TEST_F(SdlWindowTest, TheCloseButtonAsksAboveAnOpenDialog) {
  openWithPicture({640, 480});
  std::atomic<int> asked = 0;
  dialogs().setClosing([&] { return ++asked == 2; });
  window().grabKeyboard(true);
  std::thread player([&] {
    screen_.waitForColor(kMarkedButton);
    SDL_Event close{};
    close.window = {SDL_WINDOWEVENT, 0, windowId(), SDL_WINDOWEVENT_CLOSE};
    SDL_PushEvent(&close);
    EXPECT_TRUE(screen_.waitFor([&] { return asked == 1; }));
    EXPECT_FALSE(screen_.find(kMarkedButton).empty()) << "who stays goes on where he was";
    screen_.act("key alt+F4");
  });
  BoxRequest request;
  request.buttons = Buttons::kOkCancel;
  EXPECT_FALSE(dialogs().box(request));
  player.join();
  window().grabKeyboard(false);
  dialogs().setClosing({});
  for (const WindowEvent& event : window().takeEvents()) EXPECT_NE(event.kind, WindowEvent::kClose);
}

TEST_F(SdlWindowTest, AnotherThreadIsServedDuringDialogsAndRefusedAfterClosing) {
  openWithPicture({640, 480});
  std::atomic<bool> done = false;
  std::thread game([&] {
    BoxRequest request;
    std::thread other([&] {
      screen_.waitForColor(kMarkedButton);
      const std::thread::id self = std::this_thread::get_id();
      std::thread::id ran = self;
      EXPECT_TRUE(window().callOnWindowThread([&] { ran = std::this_thread::get_id(); }));
      EXPECT_NE(ran, self);
      screen_.act("sleep 0.3 key Return");
    });
    EXPECT_TRUE(dialogs().box(request));
    other.join();
    const uint32_t pixel = kSun;
    const Rect one{0, 0, 1, 1};
    window().update(&pixel, 4, {&one, 1});
    window().present(0);
    EXPECT_EQ(screen_.waitForColor(kSun).top, 100);
    done = true;
    while (window().callOnWindowThread([] {})) {
    }
    EXPECT_FALSE(dialogs().box(request));
    EXPECT_FALSE(window().present(1));
  });
  while (!done) window().waitForEvent(100);
  window().close();
  game.join();
}

TEST_F(SdlWindowTest, JoysticksComeAndGo) {
  openWithPicture({640, 480});
  Joysticks& joysticks = platform_->joysticks();
  const size_t before = joysticks.connected().size();
  const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, 2, 16, 1);
  ASSERT_GE(index, 0) << SDL_GetError();
  const std::vector<JoystickFacts> all = joysticks.connected();
  ASSERT_EQ(all.size(), before + 1);
  const JoystickFacts pad = all.back();
  EXPECT_EQ(pad.axes, 2);
  EXPECT_EQ(pad.buttons, 16);
  EXPECT_FALSE(pad.name.empty());

  SDL_Joystick* const hand = SDL_JoystickOpen(index);
  SDL_JoystickSetVirtualAxis(hand, 0, -30000);
  SDL_JoystickSetVirtualButton(hand, 3, 1);
  SDL_JoystickSetVirtualHat(hand, 0, SDL_HAT_DOWN);
  const auto reads = [&](const std::function<bool(const JoystickState&)>& as) {
    return screen_.waitFor(
        [&] { return window().waitForEvent(0), as(joysticks.read(pad.id).value_or(JoystickState{})); });
  };
  EXPECT_TRUE(reads([](const JoystickState& s) { return s.x == -30000 && s.buttons == 8 && s.down && !s.up; }));
  // The pad of a known layout is no further button.
  SDL_JoystickSetVirtualButton(hand, SDL_CONTROLLER_BUTTON_DPAD_LEFT, 1);
  EXPECT_TRUE(reads([](const JoystickState& s) { return s.left && s.buttons == 8; }));
  SDL_JoystickClose(hand);
  SDL_JoystickDetachVirtual(index);
  EXPECT_EQ(joysticks.read(pad.id), std::nullopt);
  EXPECT_EQ(joysticks.connected().size(), before);
}

// As the settings do it, to assign them.
TEST_F(SdlWindowTest, SheetsSeeJoystickButtons) {
  openWithPicture({640, 480});
  Joysticks& joysticks = platform_->joysticks();
  const int index = SDL_JoystickAttachVirtual(SDL_JOYSTICK_TYPE_GAMECONTROLLER, 2, 16, 1);
  ASSERT_GE(index, 0) << SDL_GetError();
  const JoystickFacts pad = joysticks.connected().back();
  SDL_Joystick* const hand = SDL_JoystickOpen(index);
  std::thread player([&] {
    screen_.waitFor([&] { return screen_.find(kMarkedButton).width() > 0; });
    SDL_JoystickSetVirtualButton(hand, 3, 1);
  });
  EXPECT_EQ(dialogs().sheet(sjis("設定"), "settings", PointerGoes::kNowhere,
                            [&](Sheet& sheet) {
                              sheet.button(sjis("ボタン"));
                              const std::optional<JoystickState> state = joysticks.read(pad.id);
                              if (state && state->buttons == 8) sheet.close(7);
                            }),
            7);
  player.join();
  SDL_JoystickClose(hand);
  SDL_JoystickDetachVirtual(index);
}

// In a process of its own: the desktop does not come back.
TEST(SdlPlatform, TheEndOfTheDesktopIsTheEndOfTheSession) {
  const auto logOff = [] {
    std::optional<VirtualScreen> screen(std::in_place);
    if (!screen->running()) _exit(0);
    std::unique_ptr<Platform> platform = makeSdlPlatform();
    Window& window = platform->window();
    window.open({.title = {}, .client = {320, 240}, .position = {}});
    std::thread end([&] {  // while the window waits for the player
      std::this_thread::sleep_for(std::chrono::milliseconds(200));
      screen.reset();
    });
    const auto ended = [](const WindowEvent& event) { return event.kind == WindowEvent::kSessionEnd; };
    for (; !std::ranges::any_of(window.takeEvents(), ended); window.present(0)) window.waitForEvent(1000);
    end.join();
    platform.reset();
    _exit(0);
  };
  EXPECT_EXIT(logOff(), testing::ExitedWithCode(0), "");
}

// Closing may take for ever, when the desktop goes away meanwhile or a sound server hangs.
TEST(SdlPlatform, NothingKeepsAProgramThatHasWrittenAll) {
  constexpr int kCode = 7;
  const auto close = [&](int with) {
    std::optional<VirtualScreen> screen(std::in_place);
    if (!screen->running()) _exit(kCode);
    std::unique_ptr<Platform> platform = makeSdlPlatform();
    platform->window().open({.title = {}, .client = {320, 240}, .position = {}});
    platform->allIsWritten(kCode);
    if (with) raise(with);
    screen.reset();
    platform.reset();
    _exit(0);
  };
  for (const int with : {0, SIGTERM, SIGALRM}) EXPECT_EXIT(close(with), testing::ExitedWithCode(kCode), "") << with;
}

// What calls itself a graphics device there is a program. In a process of its own: what it loads leaks.
TEST(SdlPlatform, DrawsItselfWhereNoDeviceDoes) {
  const auto openWindow = [] {
    setenv("SDL_RENDER_DRIVER", "opengl", 1);
    const VirtualScreen screen;
    if (!screen.running()) _exit(0);
    const std::unique_ptr<Platform> platform = makeSdlPlatform();
    platform->window().open({.title = {}, .client = {320, 240}, .position = {}});
    _exit(platform->window().rendererName() == "software" ? 0 : 1);
  };
  EXPECT_EXIT(openWindow(), testing::ExitedWithCode(0), "");
}

TEST(SdlPlatform, WithoutADisplayQuestionsAreRefused) {
  unsetenv("DISPLAY");
  unsetenv("WAYLAND_DISPLAY");
  const std::unique_ptr<Platform> platform = makeSdlPlatform();
  EXPECT_FALSE(platform->window().open({"x", {640, 480}}));
  BoxRequest request;
  request.text = "?";
  EXPECT_FALSE(platform->dialogs().box(request));
  EXPECT_EQ(platform->dialogs().openFile({}), std::nullopt);
  EXPECT_TRUE(platform->window().monitors().empty());
}

}  // namespace
}  // namespace vn
