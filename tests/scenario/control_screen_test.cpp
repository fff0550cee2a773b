// Screens as scripts build them, used by mouse, wheel and keys: one of settings, and one on which a message waits.
#include "display/screen/display.h"
#include "gamekit/picture.h"
#include "objects/compositor/canvas_objects.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

constexpr int32_t kEscape = 1, kReturn = 28, kTab = 15, kLeft = 203, kRight = 205, kEnd = 207, kDown = 208;

struct ScreenOfControls : testing::Test {
  ScreenOfControls() {
    const auto picture = [&](const char* name, int32_t width, int32_t height, auto colorAt) {
      gamekit::Picture made{width, height, {}};
      for (int32_t i = 0; i < width * height; ++i) made.pixels.push_back(0xFF000000 | colorAt(i % width));
      game.make(name, std::string(asText(gamekit::packPicture(made))));
    };
    picture("CHECK.YMG", 180, 30, [](int32_t x) { return 0x300000 + 0x200000 * (x / 30); });
    picture("RADIO.YMG", 120, 30, [](int32_t x) { return 0x3000 + 0x2000 * (x / 30); });
    picture("THUMB.YMG", 64, 10, [](int32_t x) { return 0x30 + 0x20 * (x / 16); });
    picture("PLACES.YMG", 200, 100, [](int32_t x) { return 0x010101 * (x / 50); });
  }
  // The player does something every 200 ms.
  ScreenOfControls& then(std::function<void()> act) {
    game.at(time_ += 208, std::move(act));
    return *this;
  }
  ScreenOfControls& click(Point place) {
    then([=, this] { game.move(place); });
    return then([this] { game.click(); });
  }
  ScreenOfControls& tap(std::initializer_list<int32_t> keys) {
    for (const int32_t key : keys) then([=, this] { game.tap(key); });
    return *this;
  }
  SceneReader game;

 private:
  uint32_t time_ = 0;
};

struct ControlScreen : ScreenOfControls {
  ControlScreen() {
    game.add("MAIN", R"(
      shared told = text[200] ""
      local canvas
      local radio
      local bar
      local list
      local id = 0
      local word[20]
      function add(control, id) {
        SetControlId(control, id)
        AddControl(control, -1)
        return control
      }
      canvas = CreateOverlayCanvas(1280, 720, 32, 3)
      SetScreenImage(canvas)
      SetControlCanvas(canvas)
      add(CreateWidgetObject(100, 100, "CHECK.YMG", 0), 10)
      radio = add(CreateWidgetObject(100, 150, "RADIO.YMG", 2), 20)
      add(CreateWidgetObject(140, 150, "RADIO.YMG", 2, 0, radio, 0, -1, -1, 0), 21)
      bar = add(CreateSurfaceImageWidget(100, 200, 0), 30)
      SetImageWidgetContent(bar, 232, 101, 1, 50, 0, 20)
      list = CreateListContainer(100, 300, GetSystemFont(0, 1), 100, 300, "THUMB.YMG", 2, 2, 100, 400, 300)
      while id < 50 {
        SetListEntry(list, "行", 0, 0)
        id += 1
      }
      add(list, 1000)
      add(CreateWidgetKind10("PLACES.YMG", 4, 800, 100, 1), 200)
      add(CreatePushButton(800, 400, 100, 50, 0, -1, -1, 0), 999)
      while id != 999 {
        yield
        ProcessControlInput()
        id = GetControlEvent()
        if id >= 0 {
          FormatText(word, "%d ", id)
          AppendText(told, word)
        }
      }
      FormatText(word, "= %d %d %d", GetWidgetObjectValue(radio), GetDisplayObjectState(bar), GetDisplayObjectState(list))
      AppendText(told, word)
      retNvsExp = told
    )");
  }
  std::string play() {
    game.play();
    return game.text();
  }
};

TEST_F(ControlScreen, WorksByMouse) {
  click({115, 115}).click({155, 165});
  then([this] { game.move({200, 208}); }).then([this] { game.wheel(-2); });
  click({115, 208});  // the arrow
  click({150, 330}).then([this] { game.wheel(-5); }).then([this] { game.click(); });
  click({870, 150}).click({820, 150});  // a place, and then it is chosen
  click({850, 420});
  EXPECT_EQ(play(), "10 21 30 30 1 6 201 999 = 1 51 6") << game.log;
}

TEST_F(ControlScreen, WorksByKeys) {
  tap({kDown, SceneReader::kDecideKey});  // the check box
  tap({kDown, SceneReader::kDecideKey});  // the second radio button: the first one is chosen
  tap({kDown, kDown, kRight, kEnd});      // an arrow, the slider
  tap({kTab, kDown, SceneReader::kDecideKey, kEnd, SceneReader::kDecideKey});  // the list: the last arrow is disabled
  tap({kTab, kRight, SceneReader::kDecideKey});                                // a place on the map
  tap({kTab, SceneReader::kDecideKey});
  EXPECT_EQ(play(), "10 21 30 30 1 49 201 999 = 1 100 49") << game.log;
}

// --- A message that waits among all kinds of controls.

struct MessageAmongControls : ScreenOfControls {
  MessageAmongControls() {
    game.settings.config.unreadAtOnce = 1;
    game.drawWindows();
    game.add("MAIN", R"(
      local screen = CreateOverlayCanvas(1280, 720, 32, 2)
      local font = CreateGlyphFont("ＭＳ ゴシック", 24)
      local window
      local made
      shared over = 0
      function add(control, id) {
        SetControlId(control, id)
        AddControl(control, -1)
        return control
      }
      SetScreenImage(screen)
      SetControlCanvas(screen)
      AttachTextInput(1)
      add(CreatePushButton(0, 0, 90, 40, 0, -1, -1, 0), 0)
      add(CreateTextSprite(100, 0, 90, 40, 0, "OK", font, 0), 1)
      add(CreateWidgetObject(200, 0, "CHECK.YMG", 0), 2)
      add(CreateHotSpot(300, 0, 90, 40, -2, -2, 1, 1), 3)
      made = add(CreateSurfaceImageWidget(400, 0, 0), 4)
      SetImageWidgetContent(made, 232, 101, 1, 50, 0, 20)
      add(CreateWidgetKind10("PLACES.YMG", 4, 0, 100, 1), 5)
      made = CreateListContainer(300, 100, font, 100, 200, "THUMB.YMG", 2, 2, 100, 550, 100)
      SetListEntry(made, "行", 0, 0)
      add(made, 10)
      add(CreateTextEntry(700, 100, font, 200), 11)
      made = CreateWidgetKind6(700, 300, 200, 40, 4, font, 0)
      Kind6Draw(made, "はい")
      Kind6Draw(made, "いいえ")
      add(made, 20)
      made = add(CreatePushButton(1000, 0, 90, 40, 0, -1, -1, 0), 12)
      SetControlVisible(made, 0)
      made = add(CreateTextSprite(1100, 0, 90, 40, 0, "OK", font, 0), 13)
      SetControlVisible(made, 0)
      window = CreateExtendedWindow(100, 500, 1000, 100, font)
      SetMessageText(message("0$&1$&2$&3$&4$&5$&6$&7$&8$&9$"))
      ExtendedWindowOpA(window, 0)
      while over == 0 {
        yield
        ProcessControlInput()
      }
    )");
  }
  // The page that is to be seen.
  int32_t page() const { return static_cast<int32_t>(game.game->textDrawer.position()) / 3; }
  ScreenOfControls& expectPage(int32_t wanted, const std::string& what) {
    return then([=, this] { EXPECT_EQ(page(), wanted) << what; });
  }
  void play() {
    then([this] { game.game->stop.Quit(); });
    game.play();
  }
};

TEST_F(MessageAmongControls, ClicksOnControlsTurnNoPage) {
  struct Case {
    const char* name;
    Point place;
  };
  constexpr Case kCases[] = {{"push button", {20, 20}},  {"text button", {120, 20}}, {"check box", {210, 20}},
                             {"hot spot", {320, 20}},    {"arrow", {405, 8}},        {"track", {430, 8}},
                             {"area map", {120, 150}},   {"list", {350, 110}},       {"text entry", {750, 110}},
                             {"choice menu", {750, 290}}};
  int32_t turned = 0;
  const auto unlock = [this] {  // what was chosen once
    for (UiObject* child : game.game->controls.children()) child->SetLocked(false);
  };
  for (const Case& each : kCases) {
    click(each.place);
    expectPage(turned, each.name);
    then(unlock);
    then([&] { game.platform->put({.kind = WindowEvent::kButtonDown, .code = 0, .position = each.place}); });
    expectPage(turned, std::string(each.name) + ", held");
    then([&] { game.platform->put({.kind = WindowEvent::kButtonUp, .code = 0, .position = each.place}); });
    expectPage(turned, std::string(each.name) + ", let go");
  }
  for (const Point beside : {Point{640, 450}, Point{1020, 20}, Point{1120, 20}}) {
    click(beside);
    expectPage(++turned, "beside, at " + std::to_string(beside.x));
  }
  play();
}

TEST_F(MessageAmongControls, KeysThatControlsTakeTurnNoPage) {
  const auto focus = [this](int32_t id) {
    for (UiObject* child : game.game->controls.children()) {
      if (child->GetId() != id) continue;
      EXPECT_EQ(game.game->controls.SetFocus(child), 0) << id;
    }
  };
  // The last one is a text entry, which hands the keys on.
  for (const int32_t id : {0, 1, 2, 3, 5, 10, 20, 11}) {
    then([=] { focus(id); });
    tap({kReturn});
    expectPage(0, "control " + std::to_string(id));
  }
  then([=] { focus(11); });
  then([this] { game.hold(SceneReader::kControl); });
  then([this] { game.let(SceneReader::kControl); });
  expectPage(0, "Control, which skips, while the player types");
  then([this] { game.game->controls.SetFocus(nullptr); });
  tap({kReturn});
  expectPage(1, "none");
  // The pointer lights it, but the message waits.
  then([this] { game.move({20, 20}); });
  tap({kReturn});
  expectPage(2, "under the pointer");
  then([this] { game.game->textDrawer.Clear(); });
  then([this] { game.game->controls.TakeActivatedId(); });
  tap({kReturn});
  then([this] { EXPECT_EQ(game.game->controls.TakeActivatedId(), -1) << "Return turns the last page first"; });
  tap({kReturn});
  then([this] { EXPECT_EQ(game.game->controls.TakeActivatedId(), 0) << "and then presses what is lit"; });
  play();
}

// Scripts that turn their pages by themselves may be left in the middle of one.
TEST_F(ScreenOfControls, KeysPressWhatIsLitOnTheTitleAfterAMessage) {
  game.add("MAIN", R"(
    shared starts
    starts += 1
    if starts == 1 {
      local screen = CreateOverlayCanvas(1280, 720, 32, 2)
      local button
      SetScreenImage(screen)
      SetControlCanvas(screen)
      button = CreatePushButton(0, 0, 90, 40, 0, -1, -1, 0)
      SetControlId(button, 7)
      AddControl(button, -1)
      SetupTextDrawer(screen, 0, 10, 100, CreateGlyphFont("ＭＳ ゴシック", 24), 255, 0, 0)
      SetMessageText(message("あ$い"))
      DrawMessageToPageEnd()
      while 1 {
        yield
        ProcessControlInput()
        if IsDecidePressed() { DrawMessageToPageEnd() }
      }
    }
    while 1 {
      yield
      ProcessControlInput()
    }
  )");
  const auto expectPressed = [this](int32_t id) {
    tap({kReturn});
    then([=, this] { EXPECT_EQ(game.game->controls.TakeActivatedId(), id); });
  };
  then([this] { game.move({20, 20}); });
  expectPressed(-1);
  then([this] { EXPECT_EQ(game.game->RestartMain(false), 0); });
  expectPressed(7);
  then([this] { game.game->stop.Quit(); });
  game.play();
}

// What lies over it may be a screen on a canvas of its own or on the same one, or a question of the program.
TEST_F(MessageAmongControls, RestsBehindOtherScreens) {
  ControlLayer* controls = nullptr;
  SceneOverlayCanvas other;
  other.Create(1280, 720, 32, kWithOverlay);
  FrameSource* own = nullptr;
  const auto clicks = [&](int32_t wanted, const char* where) {
    click({640, 450});
    tap({kReturn});
    then([this] { game.hold(SceneReader::kControl); });
    then([this] { game.let(SceneReader::kControl); });
    expectPage(wanted, where);
  };
  then([&] {
    controls = &game.game->controls;
    own = game.game->display.GetScreenImage();
    EXPECT_EQ(controls->SaveChildren(), 0);
  });
  clicks(0, "its controls are put aside");
  then([&] { EXPECT_EQ(controls->SaveChildren(), 1); });
  clicks(0, "and a second time");
  then([&] { EXPECT_EQ(controls->RestoreChildren(), 0); });
  click({640, 450});
  expectPage(1, "they are back");
  then([&] { game.game->display.SetScreenImage(&other); });
  clicks(1, "another canvas is shown");
  then([&] { game.game->display.SetScreenImage(own); });
  click({640, 450});
  expectPage(2, "its own is back");
  then([&] { controls->RemoveAllChildren(); });
  then([&] {
    game.at(game.time() + 1000, [this] { game.tap(1); });
    game.at(game.time() + 500, [this] { game.move({640, 450}); });
    game.at(game.time() + 600, [this] { game.click(); });
    EXPECT_EQ(game.game->messageBox.ShowModal({.text = "?"}), MessageBoxWindow::kNo);
    EXPECT_EQ(page(), 2) << "a question is open";
  });
  for (int i = 0; i < 8; ++i) then([] {});
  click({640, 450});
  expectPage(3, "it was answered");
  play();
}

TEST(TextButtons, HaveLettersAlsoWithoutAFont) {
  GameFixture game;
  EXPECT_GT(game.run(R"(
    local canvas = CreateOverlayCanvas(320, 240, 32, 1)
    SetControlCanvas(canvas)
    local plain = GetDisplayObjectSurface(CreateTextSprite(0, 0, 90, 40), 0)
    local lettered = GetDisplayObjectSurface(CreateTextSprite(0, 0, 90, 40, 0, "田"), 0)
    local i = 0
    retNvsExp = 0
    while i < 3600 {
      retNvsExp += GetPixel(plain, i % 90, i / 90) != GetPixel(lettered, i % 90, i / 90)
      i += 1
    })"),
            20);
}

// --- A question that closes.

// Its default button, to which the pointer is led, lies over the second of two slots for saves.
TEST_F(ScreenOfControls, BehindAQuestionThePlayerGoesOnWhereHeWas) {
  game.add("MAIN", R"(
    shared told = text[200] ""
    local canvas = CreateOverlayCanvas(1280, 720, 32, 2)
    local word[20]
    local id
    function slot(number, x, y, width, height) {
      local button = CreatePushButton(x, y, width, height, 0, -1, -1, 0)
      SetControlId(button, number)
      AddControl(button, -1)
    }
    SetScreenImage(canvas)
    SetControlCanvas(canvas)
    slot(1, 100, 100, 200, 60)
    slot(2, 400, 300, 500, 200)
    while 1 {
      yield
      ProcessControlInput()
      id = GetControlEvent()
      if id > 0 {
        FormatText(word, "%d", id)
        AppendText(told, word)
        if id == 1 and SystemService(7, 2, "上書きしますか？", -1, -1, 1, canvas) == 1 { AppendText(told, "!") }
        retNvsExp = told
      }
    }
  )");
  const Point first{200, 130}, second{420, 480};
  const auto decide = [this] { game.tap(SceneReader::kDecideKey); };
  const auto press = [this] { game.move(game.pointer.position()), game.click(); };  // wherever it was led
  const auto key = [this](int32_t code) { return [=, this] { game.tap(code); }; };
  const auto moveTo = [this](Point place) { return [=, this] { game.move(place); }; };
  const struct {
    std::vector<std::function<void()>> acts;
    const char* told;
  } cases[] = {
      {{moveTo(first), press, decide, decide}, "11"},
      {{moveTo(first), press, press, press}, "11"},
      {{moveTo(first), [this] { game.settings.screen.autoPointerMove = 0; }, press, decide, decide}, "11"},
      {{moveTo(first), press, key(kLeft), decide, decide}, "1!1"},
      {{key(kTab), decide, decide, decide}, "11"},
      {{key(kTab), decide, decide, key(kTab), decide}, "12"},
      {{moveTo(first), press, moveTo(second), key(kEscape), press}, "12"},  // there he has moved it himself
  };
  game.keys.Bind(kActionCancel, 0, kEscape);
  for (const auto& each : cases) {
    game.stop.Restarted();
    game.settings.screen.autoPointerMove = 1;
    game.move({10, 10});
    uint32_t time = game.time();
    for (const auto& act : each.acts) game.at(time += 600, act);
    game.at(time + 600, [this] { game.stop.ReturnToTitle(); });
    game.play();
    EXPECT_EQ(game.text(), each.told) << &each - cases << game.log;
  }
}

// --- What the player has not seen yet he neither answers nor skips.

struct BehindAPage : ScreenOfControls {
  using Presses = std::vector<std::pair<uint32_t, int32_t>>;     // milliseconds behind the first one, and the key
  static constexpr int32_t kClick = 0, kHeld = -1, kWheel = -2;  // or these, where the pointer is led; Return is held

  BehindAPage() {
    game.settings.config.unreadAtOnce = 1;
    game.variables += R"(
      const FIRST = 100
      local screen = CreateOverlayCanvas(1280, 720, 32, 2)
      local font = CreateGlyphFont("ＭＳ ゴシック", 24)
      local window
      local menu
      function frame() {
        yield
        ProcessControlInput()
      }
      function say(text) {
        SetMessageText(text)
        ExtendedWindowOpA(window, 1)
        frame()
        while GetExtendedWindowValueA(window) < 3 { frame() }
      }
      function ask() {
        Kind6Draw(menu, "右へ")
        Kind6Draw(menu, "左へ")
        while 1 {
          frame()
          local chosen = GetControlEvent()
          if chosen >= 0 { return chosen - FIRST }
        }
      }
      SetScreenImage(screen)
      SetControlCanvas(screen)
      window = CreateExtendedWindow(100, 500, 1000, 100, font)
      menu = CreateWidgetKind6(340, 260, 600, 48, 12, font, 0)
      SetControlId(menu, FIRST)
      AddControl(menu, -1)
      retNvsExp = -9
      yield  // what was pressed as the last one ended is gone
    )";
  }
  // What the script answers; -9: nothing in three seconds.
  int32_t play(const std::string& main, const Presses& presses) {
    game.add("MAIN", game.variables + main);
    game.stop.Restarted();
    game.move({640, 230});  // where the first choice will be
    const auto press = [this](int32_t key) {
      if (key == kHeld) return game.hold(kReturn);
      if (key == kWheel) return game.wheel(-1);
      if (key != kClick) return game.tap(key);
      game.move(game.pointer.position());
      game.click();
    };
    for (const auto& [time, key] : presses) {
      game.at(300 + time, [=] { press(key); });
      for (uint32_t later = 600; key == kHeld && later < 3000; later += 32) {
        game.at(300 + later,
                [this] { game.platform->put({.kind = WindowEvent::kKeyDown, .code = kReturn, .repeated = true}); });
      }
    }
    game.at(3300, [this] { game.let(kReturn), game.stop.ReturnToTitle(); });
    game.play();
    return game.result();
  }
};

TEST_F(BehindAPage, NothingIsAnsweredByMistake) {
  const std::string question = "retNvsExp = SystemService(7, 2, \"消しますか\", -1, -1, 0, screen)";
  const std::string page = "say(message(\"あ$\"))\n", behind = page + question, choice = page + "retNvsExp = ask()";
  const std::string choices = "ask()\nResetWindow(menu)\nretNvsExp = ask()";
  const std::string pageBehind = "ask()\nResetWindow(menu)\n" + page + "retNvsExp = 5";
  const std::string byKey = page + "while IsCancelPressed() == 0 { frame() }\n" + question;
  const std::string twice = behind + "\n" + question, between = behind + "\n" + page + "retNvsExp = 5";
  const std::string later = page + "local until = GetTime() + 1000\nwhile GetTime() < until { frame() }\n" + question;
  const std::string soon = page + "local until = GetTime() + 250\nwhile GetTime() < until { frame() }\n" + question;
  std::string manyPages;
  for (int i = 0; i < 10; ++i) manyPages += page;
  manyPages += "retNvsExp = ask()";
  const std::string threePages = page + page + choice, threeBehind = page + page + behind;
  Presses steady;
  for (uint32_t time = 0; time < 2800; time += 200) steady.push_back({time, kClick});
  struct Case {
    const std::string& script;
    Presses presses;
    int32_t answer;
  };
  const Case cases[] = {
      {behind, {{0, kReturn}, {100, kReturn}}, -1},
      {behind, {{0, kReturn}, {700, kReturn}}, 1},
      {behind, {{0, kClick}, {300, kClick}}, -1},
      {behind, {{0, kClick}, {700, kClick}}, 1},
      {behind, {{0, kHeld}}, -1},
      {behind, {{0, kReturn}, {150, kRight}, {300, kReturn}}, 0},
      {twice, {{0, kReturn}, {700, kReturn}, {1000, kReturn}, {1150, kReturn}}, -1},  // its buttons look the same
      {between, {{0, kReturn}, {450, kReturn}, {900, kReturn}}, 5},
      {byKey, {{0, kReturn}, {100, kEscape}, {200, kReturn}}, 1},
      {later, {{0, kClick}, {1330, kClick}}, 1},
      {soon, {{0, kClick}, {420, kClick}}, -1},
      {manyPages, steady, -9},
      {threePages, {{0, kClick}, {420, kClick}, {800, kClick}, {1250, kClick}}, -9},  // he keeps his pace
      {threePages, {{0, kClick}, {420, kClick}, {800, kClick}, {1250, kClick}, {1650, kClick}}, 0},
      {threePages, {{0, kClick}, {700, kClick}, {1500, kClick}, {1950, kClick}}, 0},  // he has looked
      {threeBehind, {{0, kReturn}, {500, kReturn}, {1000, kReturn}, {1500, kReturn}}, -1},
      {choice, {{0, kReturn}, {200, kReturn}}, -9},
      {choice, {{0, kClick}, {200, kClick}, {400, kClick}, {550, kClick}, {700, kClick}}, -9},
      {choice, steady, 0},                         // he sees in the end that nothing happens
      {choice, {{0, kClick}, {1000, kClick}}, 0},  // the mouse has not moved
      {choice, {{0, kReturn}, {1000, kReturn}}, 0},
      {choice, {{0, kHeld}}, -9},
      {choices, {{0, kClick}, {120, kClick}, {240, kClick}, {360, kClick}, {480, kClick}}, -9},
      {choices, {{0, kClick}, {400, kClick}}, 0},
      {pageBehind, {{0, kRight}, {200, kReturn}, {800, kReturn}}, 5},  // the menu still has the keys
  };
  for (const Case& each : cases) EXPECT_EQ(play(each.script, each.presses), each.answer) << &each - cases << game.log;
}

// A script that waits for a press, as for the end of an opening movie, does not see the one that has led to it.
TEST_F(BehindAPage, NothingIsSkippedByMistake) {
  game.scene("PAGE", "一\n\n[script call \"OPENING\"]").scene("WAIT", "[Wait 900][script call \"OPENING\"]");
  const std::string pressed[] = {"IsDecidePressed() or IsLeftClicked()", "IsKeyPressed(28) or IsLeftClicked()",
                                 "FirstActionPressed(0, 0) >= 0 or IsLeftClicked()"};
  for (const std::string& test : pressed) {
    game.add("OPENING", "answer = 0\nwhile answer < 60 and not (" + test + ") {\n answer += 1\n yield\n}");
    for (const char* begin : {"NvsRunScript(0, \"PAGE\")", "NvsRunScript(0, \"WAIT\")", "say(message(\"あ$\"))"}) {
      const std::string main = std::string("NvsStartFrame(0, 0, 0)\n") + begin +
                               (begin[0] == 's' ? "\ncall \"OPENING\"" : "") + "\nretNvsExp = answer";
      for (const int32_t key : {kReturn, kClick, kHeld}) EXPECT_EQ(play(main, {{0, key}}), 60) << test << begin << key;
      EXPECT_LT(play(main, {{0, kReturn}, {400, kReturn}}), 30) << test << begin;
    }
  }
}

// One press ends one of them. Scripts that only let a frame pass, or ask for others, have had none; and who has called
// one that waits may ask which key it was.
TEST_F(BehindAPage, EachPressIsForOneScript) {
  const std::string pressed = "(IsDecidePressed() or IsLeftClicked() or IsWheelDown())";
  game.add("OPENING", "answer = 0\nwhile answer < 60 and not " + pressed + " {\n answer += 1\n yield\n}");
  game.add("FRAME", "yield").add("ASK", "answer = " + pressed).add("UPDATE", "yield\nanswer = " + pressed);
  game.add("LAST", "call \"OPENING\"\nretNvsExp = answer").add("STEP", "yield\nyield");
  game.add("AREA", R"(
    local area = CreateHotSpot(600, 200, 80, 50)
    SetControlId(area, 1)
    AddControl(area, -1)
    while GetControlEvent() < 0 {
      yield
      ProcessControlInput()
    })");
  game.scene("TWO", "[script call \"OPENING\"][script call \"OPENING\"]");
  const std::pair<const char*, int32_t> cases[] = {
      {"call \"OPENING\"\ncall \"OPENING\"\nretNvsExp = answer", 60},
      {"NvsStartFrame(0, 0, 0)\nNvsRunScript(0, \"TWO\")\nretNvsExp = answer", 60},
      {"while not (IsDecidePressed() or IsLeftClicked()) { yield }\nPlayMovie()\nretNvsExp = 5 + IsLeftClicked()", 5},
      {"while not (IsDecidePressed() or IsLeftClicked()) { call \"FRAME\" }\nretNvsExp = 1", 1},
      {"answer = 0\nwhile answer == 0 {\n yield\n call \"ASK\"\n}\nretNvsExp = IsDecidePressed() or IsLeftClicked()",
       1},
      {"call \"OPENING\"\nretNvsExp = IsDecidePressed() or IsLeftClicked()", 1},
      {"while not (IsDecidePressed() or IsLeftClicked()) { call \"UPDATE\" }\nretNvsExp = 1", 1},
      {"answer = 0\nwhile answer == 0 {\n call \"UPDATE\"\n call \"ASK\"\n}\nretNvsExp = 1", 1},
      {"while not (IsDecidePressed() or IsLeftClicked()) { yield }\njump \"LAST\"", 60},
      {"call \"AREA\"\ncall \"OPENING\"\nretNvsExp = answer", 60},
  };
  for (const auto& [script, answer] : cases)
    for (const int32_t key : {kReturn, kClick}) EXPECT_EQ(play(script, {{0, key}}), answer) << script << key;
  EXPECT_EQ(play(cases[0].first, {{0, kWheel}}), 60);

  // Who has asked for nothing has had nothing. Some of these presses come in the last frame of a step.
  const std::string steps = "answer = 0\nwhile answer == 0 {\n call \"STEP\"\n call \"ASK\"\n}\nretNvsExp = 1";
  for (const int32_t key : {kReturn, kClick})
    EXPECT_EQ(play(steps, {{0, key}, {50, key}, {100, key}, {150, key}}), 1) << key;
}

}  // namespace
}  // namespace vn
