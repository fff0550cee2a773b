// What a click or the key that decides does while screens of scripts lie over each other: never nothing, and never two
// things.
#include "objects/windows/screen_input.h"

#include "display/pictures.h"
#include "display/screen/display.h"
#include "objects/compositor/canvas_objects.h"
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
    for (SceneOverlayCanvas* canvas : {&own, &other}) canvas->Create(640, 480, 32, kWithStage);
    font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
    show(own);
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
    call("CmdProcessControlInput");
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
  SceneOverlayCanvas own, other;
  GlyphFont font{game.platform->fonts()};
  UiWindowEx* window = nullptr;
  std::vector<int32_t> used;
  std::function<void()> step;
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

// Scripts put screens over each other, over a message with and without controls, and leave them as carefully or
// carelessly as scripts are written.
TEST_F(ScreenInputTest, AnyScreensOverAMessage) {
  Dice dice(39);
  struct Screen {
    SceneOverlayCanvas* before;
    UiObject* button;
    bool saved;
    int32_t id;
  };
  std::string text;
  for (int i = 0; i < 9; ++i) text += std::to_string(i) + "$&";
  for (int round = 0; round < 150; ++round) {
    game.game->widgets.DeleteObjectsByTag(1, false);
    std::vector<Screen> screens;
    SceneOverlayCanvas* shown = &own;
    std::string told;
    game.game->widgets.tag = 1;
    int32_t nextId = 1;
    UiObject* const first = dice.chance(50) ? add({500, 0}, 0) : nullptr;
    say(text);
    frames(3);
    for (int i = 0; i < 12; ++i) {
      if (screens.size() < 3 && dice.chance(50)) {
        Screen screen{.before = shown, .button = nullptr, .saved = call("CmdSaveControls") == 0, .id = nextId++};
        if (dice.chance(60)) shown = shown == &own ? &other : &own;
        const bool elsewhere = shown != screen.before;
        if (elsewhere) show(*shown);
        const Point at{60 * screen.id % 400, 40 * static_cast<int32_t>(screens.size())};
        screen.button = add(at, screen.id);
        told += " open" + std::to_string(elsewhere);
        screens.push_back(screen);
        frames(dice.number(1, 3));
      } else if (!screens.empty() && dice.chance(50)) {
        const Screen screen = screens.back();
        screens.pop_back();
        const bool elsewhere = shown != screen.before;
        const bool deletes = !elsewhere || dice.chance(50),
                   restores = screen.saved || (screens.empty() && dice.chance(50));
        told += " close" + std::to_string(elsewhere) + std::to_string(deletes) + std::to_string(restores);
        if (elsewhere && dice.chance(50)) show(*screen.before);
        if (deletes) game.game->widgets.DeleteObject(screen.button);
        if (restores) call("CmdRestoreControls");
        if (elsewhere) show(*screen.before);
        shown = screen.before;
        if (elsewhere && screens.empty() && !first && dice.chance(30)) add({500, 40}, 99), told += " more";
        frames(dice.number(0, 3));
      }
      const bool free = screens.empty();
      const size_t before = page();
      takeUsed();
      const bool byKey = dice.chance(50);
      if (!free && dice.chance(50)) {  // the button that lies on top
        const Screen& top = screens.back();
        const Point at{top.button->GetX() + 10, top.button->GetY() + 10};
        if (byKey)
          move(at), tap();
        else
          click(at);
        EXPECT_EQ(takeUsed(), Used{top.id}) << round << told << " key" << byKey;
        EXPECT_EQ(page(), before) << round << told << " key" << byKey;
        continue;
      }
      if (byKey)
        move(kBeside), tap();
      else
        click(kBeside);
      frames(2);
      EXPECT_EQ(takeUsed(), Used{}) << round << told << " key" << byKey;
      EXPECT_EQ(page(), before + (free && before < 9 ? 1 : 0)) << round << told << " key" << byKey;
      if (free && !first && dice.chance(20)) add({500, 40}, 99), told += " more";
      if (HasFailure()) return;
    }
    while (!screens.empty()) {
      game.game->widgets.DeleteObject(screens.back().button);
      if (screens.back().saved) call("CmdRestoreControls");
      screens.pop_back();
    }
    show(own);
  }
}

}  // namespace
}  // namespace vn
