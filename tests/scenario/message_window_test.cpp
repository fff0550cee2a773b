// Scripts' message windows and choice menus, by their commands: how messages are written, waited for and skipped.
#include "objects/windows/ui_window_ex.h"

#include <gtest/gtest.h>

#include "display/pictures.h"
#include "objects/compositor/canvas_objects.h"
#include "scenario/game_fixture.h"

namespace vn {
namespace {

constexpr int32_t kReturn = 28, kControl = 29;

// The fixture holds one message window of six full-width letters by two lines, and drives it frame
// by frame. A test hands over a text with start(), lets frames pass or puts in keys and clicks,
// then compares the pen, the state and the reason of the last stop. Exact frame counts matter, as
// one letter is written in each frame unless a test changes the settings.
struct MessageWindowTest : testing::Test {
  MessageWindowTest() {
    game.platform->window().open({.title = "", .client = {640, 480}, .position = {}});
    game.platform->window().setPictureSize({640, 480});
    game.keys.Allocate(kActionCount);
    game.keys.BindDefaults();
    game.settings.config.unreadSpeed = 0;  // a character in each frame
    // The stage must exist before open(), which hands it to the widgets, and the font before the
    // window that is made with it.
    canvas.Create(640, 480, 32, kWithStage);
    font.SetFont(24, false, false, sjis("ＭＳ ゴシック"));
    open();
  }
  // Also called again by a test that restarts the game and needs a new window. The size is 8 + 144
  // + 8 by 8 + 56 + 8: margins of 8 around 6 letters of 24 and 2 lines of 28.
  void open() {
    game.game->widgets.SetStage(canvas.GetStage());
    window =
        make<UiWindowEx>("CmdCreateExtendedWindow", {10, 20, 8 + 24 * 6 + 8, 8 + 28 * 2 + 8, &font, 0, 0, 0, 0, 5});
    frame();
  }

  int32_t call(const std::string& name, const std::vector<ArgValue>& values) { return game.call(name, values); }
  template <class T>
  T* make(const std::string& name, const std::vector<ArgValue>& values) {
    // Gives null if the command has failed or made an object of another kind.
    return game.world->handles.find<T>(static_cast<Handle>(call(name, values)));
  }
  // Builds the record that scripts hand over: the text number in bytes 1 and 2, the text from byte
  // 3 on, and a closing zero. A letter of two bytes thus takes 2 + 4 = 6. The number is what the
  // tests of skipping use to tell read texts from unread ones.
  void say(const std::string& utf8, uint16_t number = 0) {
    const std::string text = sjis(utf8);
    const Address record = game.world->memory.allocate(static_cast<uint32_t>(text.size()) + 4);
    game.world->memory.store(record + 1, number);
    game.world->memory.setText(record + 3, text, 1000);
    EXPECT_EQ(call("CmdSetMessageText", {static_cast<int32_t>(record)}), 0);
  }
  // No frame runs here, so a state checked right after it is the work of the command itself.
  int32_t start(const std::string& utf8, bool maySkip = false) {
    say(utf8);
    return call("CmdExtendedWindowOpA", {window, maySkip});
  }

  // EndStep() closes the step before, ahead of new input. Events must be handled before
  // input.Update(), and RunFrame() comes last so that the window works with the input of this very
  // frame.
  void frame() {
    game.game->screenInput.EndStep();
    for (int i = 0; i < drawsBetween; ++i) game.frameTasks.Tick(now());
    for (const WindowEvent& event : game.platform->window().takeEvents()) game.input.Handle(event);
    game.pointer.UpdateMousePosition();
    game.input.Update();
    game.RunFrame();
  }
  void frames(int count) {
    for (; count > 0; --count) frame();
  }
  void key(int32_t code, bool down) {
    game.platform->put({.kind = down ? WindowEvent::kKeyDown : WindowEvent::kKeyUp, .code = code});
  }
  // The message hears of them in the second frame.
  void tap() {
    key(kReturn, true);
    frame();
    key(kReturn, false);
    frame();
  }
  // The default place lies beside the message window, which reaches from (10, 20) to (170, 92): a
  // click anywhere free turns the page.
  void click(Point at = {300, 300}) {
    game.platform->put({.kind = WindowEvent::kButtonDown, .code = 0, .position = at});
    frame();
    game.platform->put({.kind = WindowEvent::kButtonUp, .code = 0, .position = at});
    frame();
  }
  // How many cells the pen has come, and in which line.
  std::pair<int32_t, int32_t> pen() { return {(window->pen().x - 8) / 12, (window->pen().y - 8) / 28}; }

  GameFixture game;
  SceneOverlayCanvas canvas;
  GlyphFont font{game.platform->fonts()};
  UiWindowEx* window = nullptr;
  int drawsBetween = 0;  // pictures of something that moves smoothly, between two frames
};

using Pen = std::pair<int32_t, int32_t>;

TEST_F(MessageWindowTest, WritesAsFastAsThePlayerReads) {
  // A full-width letter is two cells, so the pen gains 2 in a frame. The backslash ends the line
  // and "$" waits for the player. After the tap the last letter follows in the same frame that
  // hears the key.
  ASSERT_TRUE(window);
  EXPECT_EQ(start("あい\\うえ$お"), 0);
  EXPECT_EQ(pen(), Pen(0, 0));
  frame();
  EXPECT_EQ(pen(), Pen(2, 0));
  frames(2);
  EXPECT_EQ(pen(), Pen(2, 1));  // line ends take no time
  frames(9);
  EXPECT_EQ(pen(), Pen(4, 1));
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  // The reason of a stop as these tests meet it: 1 for a "$" within a page, 2 for one right before
  // "&", 3 for one at the end of the text or for a full page, 5 for the end without a wait.
  EXPECT_EQ(window->lastStop(), 1);
  tap();
  EXPECT_EQ(pen(), Pen(6, 1));
  frame();
  EXPECT_EQ(window->state(), UiWindowEx::kFinished);
  EXPECT_EQ(window->lastStop(), 5);

  // A larger value is slower: eight frames now yield two letters.
  game.settings.config.unreadSpeed = 100;
  start("あいう");
  frames(8);
  EXPECT_EQ(pen(), Pen(4, 0));
}

TEST_F(MessageWindowTest, ClicksCompleteThePageAndTurnIt) {
  start("あいうえ$&かき$");
  frame();
  click();
  // Three frames alone would have written three letters, or 6 cells. The click has completed the
  // page up to its wait.
  EXPECT_EQ(pen(), Pen(8, 0));
  EXPECT_EQ(window->lastStop(), 2);
  frames(5);
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  click();
  EXPECT_EQ(pen(), Pen(2, 0));
  frames(2);
  EXPECT_EQ(window->lastStop(), 3);
  click();
  EXPECT_EQ(window->state(), UiWindowEx::kFinished);

  // With the flag at 0 a click does not complete the page: three frames give three letters.
  call("CmdSetExtendedWindowFlag", {window, 0});
  start("あいうえ");
  frame();
  click();
  EXPECT_EQ(pen(), Pen(6, 0));
}

TEST_F(MessageWindowTest, LeavesClicksToControls) {
  DibSurface strip;
  strip.Create(40, 10, 32, kPlainSurface);
  strip.FillArgb(0xFFFFFFFF);
  SurfaceSprite* button = game.game->widgets.CreateImageRefSprite(&strip, {}, {.x = 300, .y = 300}, 5);
  ASSERT_TRUE(button);
  game.game->controls.AddChild(button);
  start("あ$い");
  frames(3);
  // This point lies on the strip, which covers 40 by 10 from (300, 300), so the click belongs to
  // the control. The next one hits nothing and turns the page.
  click({305, 305});
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  click({10, 200});
  EXPECT_EQ(window->state(), UiWindowEx::kTyping);
}

// What counts is whether the controls have taken it since, and not what they took before.
TEST_F(MessageWindowTest, OldInputIsForgotten) {
  game.game->controls.AddChild(window);
  game.game->controls.SetEnabled(false);
  EXPECT_EQ(call("CmdProcessControlInput", {}), -1);
  start("あ$い");
  frames(3);
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  tap();
  EXPECT_EQ(window->state(), UiWindowEx::kTyping);
  frames(3);
  start("あ$い");
  frames(3);
  // The message acts on a press one frame after it came. In between, a script may let the controls
  // process the input, and then the message must leave it alone. The same is tried with the mouse
  // below.
  key(kReturn, true);
  frame();
  call("CmdProcessControlInput", {});
  frames(2);
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  game.platform->put({.kind = WindowEvent::kButtonDown, .code = 0, .position = {300, 300}});
  frame();
  call("CmdProcessControlInput", {});
  frames(2);
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
}

TEST_F(MessageWindowTest, RestsOnlyBehindScreensThatCameLater) {
  ControlLayer& controls = game.game->controls;
  ASSERT_EQ(controls.SaveChildren(), 1);  // nothing stands there, but another screen begins all the same
  UiObject* button = game.game->widgets.CreatePushButton({0, 0, 10, 10}, {}, 0);
  controls.AddChild(button);
  // The message begins after the first save, so it belongs to the screen that is current now and
  // hears the tap. The save further down puts the button aside and begins a newer screen, behind
  // which the message rests.
  start("あ$い$う$");
  frames(2);
  tap();
  EXPECT_EQ(window->state(), UiWindowEx::kTyping);
  frames(2);
  ASSERT_EQ(controls.SaveChildren(), 0);
  tap();
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  EXPECT_FALSE(game.game->screenInput.messages.IsPresent(*window));
  controls.RestoreChildren();
  controls.RemoveChild(button);  // the screen has gone, and the message is there
  EXPECT_TRUE(game.game->screenInput.messages.IsPresent(*window));
  tap();
  EXPECT_EQ(window->state(), UiWindowEx::kTyping);
  controls.AddChild(button);
  ASSERT_EQ(controls.SaveChildren(), 0);
  start("あ$");
  EXPECT_TRUE(game.game->screenInput.messages.IsPresent(*window)) << "it has begun anew, on this screen";
  controls.RestoreChildren();
  frame();
  ASSERT_EQ(controls.SaveChildren(), 0);
  EXPECT_FALSE(game.game->screenInput.messages.IsPresent(*window)) << "this is a third one";
}

// For a screen of pictures alone nothing has to be put aside, and nothing comes back.
TEST_F(MessageWindowTest, GoesOnAfterScreensWithoutControls) {
  start("あ$い$う$");
  frames(2);
  for (const bool restores : {true, false}) {
    // 1 means that there was nothing to put aside. A message that is running stays present then,
    // whether or not the script restores afterwards.
    ASSERT_EQ(call("CmdSaveControls", {}), 1);
    if (restores) {
      ASSERT_EQ(call("CmdRestoreControls", {}), 1);
      game.game->controls.AddChild(game.game->widgets.CreatePushButton({0, 0, 10, 10}, {}, 0));
      frame();
      EXPECT_TRUE(game.game->screenInput.messages.IsPresent(*window));
      game.game->controls.RemoveAllChildren();
    }
    EXPECT_TRUE(game.game->screenInput.messages.IsPresent(*window)) << restores;
  }
}

// Lists, menus and other windows have the same font, and all of them draw while a message waits.
TEST_F(MessageWindowTest, FontsStayAsTheyAreForOthers) {
  GlyphFont ruby(game.platform->fonts());
  ruby.SetFont(12, false, false, sjis("ＭＳ ゴシック"));
  UiWindow* other = make<UiWindow>("CmdCreateWindow", {10, 300, 100, 40, &font, 0, 0, 0, 0, 5});
  EXPECT_EQ(call("CmdSetWindowSource", {window, &font, &ruby}), 0);
  game.settings.config.unreadAtOnce = 1;
  // "<4>" makes the following letters 4 larger, so the pen moves by 24 and then 28. The shared
  // font has to be back at 24 whenever the window is not drawing, as the other window's letter
  // shows.
  start("あ<4>い$う");
  frames(2);
  ASSERT_EQ(window->state(), UiWindowEx::kWaiting);
  EXPECT_EQ(font.height(), 24);
  EXPECT_EQ(window->pen().x, 8 + 24 + 28);
  other->DrawString(sjis("山"), 0, 0);
  EXPECT_EQ(other->pen().x, 8 + 24);
  tap();
  EXPECT_EQ(window->pen().x, 8 + 24 + 28 + 28);  // the letters are still large

  // With 1 the window writes in columns from the right. The turned letters must not leave their
  // angle in the shared font, hence the checks of the escapement.
  EXPECT_EQ(call("CmdWindowOpC", {window, 1}), 0);
  EXPECT_EQ(window->pen(), Point(window->GetWidth() - 8 + 1, 8));  // in the first column
  for (const GlyphFont* each : {&font, &ruby}) {
    EXPECT_EQ(each->faceName(), sjis("ＭＳ ゴシック"));
    EXPECT_EQ(each->escapement(), 0);
  }
  start("ー");
  frames(2);
  EXPECT_EQ(window->pen().y, 8 + 24);
  EXPECT_EQ(font.escapement(), 0);
}

TEST_F(MessageWindowTest, LosesNoTextThatNeedsMorePages) {
  start("あいうえおかきくけこさしすせそた&ち");
  // Sixteen letters stand before the "&", more than two lines hold. The window makes a page break
  // of its own and waits there instead of dropping the rest.
  frames(13);
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  EXPECT_EQ(window->lastStop(), 3);
  const Pen full = pen();
  EXPECT_EQ(full.second, 1);
  // The position counts bytes of the Shift-JIS text. If it stood in the middle of a letter, the
  // conversion would garble the rest and the check would fail.
  std::string rest = toUtf8(game.game->textDrawer.body().substr(game.game->textDrawer.position()));
  EXPECT_TRUE(rest.ends_with("さしすせそた&ち")) << rest;
  tap();
  EXPECT_EQ(pen(), Pen(2, 0));
}

TEST_F(MessageWindowTest, SkipsAsThePlayerWishes) {
  game.add("MAIN", "flags 10, 0\nretNvsExp = 1");
  const auto begin = [&](const char* text, uint16_t number, bool maySkip = true) {
    say(text, number);
    call("CmdExtendedWindowOpA", {window, maySkip});
    return window->state();
  };
  key(kControl, true);
  frame();
  // With the key held, the command itself runs through the first "$" and stops at the page end, so
  // that the page is seen for a frame. The next frame writes the last page and ends as skipped.
  EXPECT_EQ(begin("あ$い$&う", 1), UiWindowEx::kTyping);
  EXPECT_EQ(pen(), Pen(4, 0));  // up to the next page
  frame();
  EXPECT_EQ(window->state(), UiWindowEx::kSkipped);
  EXPECT_EQ(pen(), Pen(2, 0));
  begin("あ$い$&うえ$", 1);
  key(kControl, false);
  frames(2);
  EXPECT_EQ(pen(), Pen(4, 0));  // the rest comes as usual
  frames(2);
  EXPECT_EQ(window->state(), UiWindowEx::kWaiting);
  key(kControl, true);
  frame();
  // Nobody has read text 1 to its end as far as the game knows, so the held key does nothing. As
  // soon as the setting is off again, the same held key skips the message that is already running.
  game.settings.config.skipReadTextOnly = 1;
  EXPECT_EQ(begin("あ$い$&う", 1), UiWindowEx::kReady);
  frames(3);
  game.settings.config.skipReadTextOnly = 0;
  frames(2);
  EXPECT_EQ(window->state(), UiWindowEx::kSkipped);
  key(kControl, false);
  frame();
  game.settings.config.skipRead = 1;
  EXPECT_EQ(begin("あ", 2), UiWindowEx::kReady);  // nobody has read it
}

TEST_F(MessageWindowTest, ShowsWhatThePlayerHasTurnedTo) {
  game.add("MAIN", "flags 10, 0\nyield");
  ASSERT_EQ(game.restart(), 0);
  game.game->scripts.Run();
  // The window is made anew because the restart has come between. Reading the text once to its end
  // is what lets the second start skip it.
  open();
  game.settings.config.skipRead = 1;
  start("あ", true);
  frames(3);
  ASSERT_EQ(window->state(), UiWindowEx::kFinished);
  start("あ", true);
  EXPECT_EQ(window->state(), UiWindowEx::kSkipped) << "it was read";
  // A tap ends the message before, and then the next one is shown although it was read, or the
  // player would miss what he turned to. Pictures drawn between the frames must not use that up.
  // The loop leaves drawsBetween at 3 for the rest of the test.
  for (drawsBetween = 0; drawsBetween < 3; ++drawsBetween) {
    start("い$");
    frames(3);
    tap();
    ASSERT_EQ(window->state(), UiWindowEx::kFinished);
    start("あ", true);
    EXPECT_EQ(window->state(), UiWindowEx::kReady) << drawsBetween;
  }
  frames(40);
  start("あ", true);
  EXPECT_EQ(window->state(), UiWindowEx::kSkipped) << "he has turned long ago";
  // The press is one frame old and the message has not acted on it yet, but it already counts as
  // the player's turn.
  key(kReturn, true);
  frame();
  start("あ", true);
  EXPECT_EQ(window->state(), UiWindowEx::kReady) << "the script has turned the page by itself";
}

TEST_F(MessageWindowTest, NamesStandInAWindowOfTheirOwn) {
  UiWindow* plate = make<UiWindow>("CmdCreateWindow", {10, 0, 100, 40, &font, 0, 0, 0, 0, 5});
  ASSERT_TRUE(plate);
  // A window cannot be its own name plate: 2, and nothing is attached.
  EXPECT_EQ(call("CmdAttachWindowToExtendedWindow", {window, window, 2}), 2);
  EXPECT_EQ(call("CmdAttachWindowToExtendedWindow", {window, plate, 2}), 0);
  // "#" opens the name, which goes up to the "$"; what follows the backslash is a second form that
  // scripts can fetch and that the plate need not show.
  start("#山田\\YMD$あ&い");
  EXPECT_TRUE(plate->IsVisible());
  const Address buffer = game.world->memory.allocate(16);
  EXPECT_EQ(call("CmdGetExtendedWindowText", {window, static_cast<int32_t>(buffer)}), 1);
  EXPECT_EQ(game.world->memory.text(buffer), "YMD");
  // The plate keeps its distance of 20 above the window: 40 - 20 = 20.
  window->MoveTo(20, 40);
  EXPECT_EQ(plate->GetY(), 20);
  window->Show(false);
  EXPECT_FALSE(plate->IsVisible());
  window->Show(true);
  EXPECT_TRUE(plate->IsVisible());
  frames(2);
  EXPECT_FALSE(plate->IsVisible());  // the next page is nobody's
  start("#山田$あ");
  start("あ");
  EXPECT_FALSE(plate->IsVisible());
  // Sixteen characters in the second form are too many. The command refuses the message as a
  // whole, so the pen does not move.
  EXPECT_EQ(start("#山田\\0123456789abcdef$あ"), 2);
  frames(3);
  EXPECT_EQ(pen(), Pen(0, 0));  // nothing is written then
  // The window has to forget a plate that is deleted; a later name is then accepted without one.
  game.game->widgets.DeleteObject(plate);
  EXPECT_EQ(start("#山田$あ"), 0);
  frames(3);
}

TEST_F(MessageWindowTest, LettersOfAllSizesStandOnTheLine) {
  // Finds the lowest row that differs from the background, taken from the corner pixel, within
  // columns `from` up to but not including `to`; -1 if nothing is drawn there.
  const auto bottom = [&](int32_t from, int32_t to) {
    int32_t last = -1;
    for (int32_t y = 0; y < window->canvas().GetHeight(); ++y)
      for (int32_t x = from; x < to; ++x)
        if (window->canvas().GetPixel(x, y) != window->canvas().GetPixel(0, 0)) last = y;
    return last;
  };
  game.settings.config.unreadAtOnce = 1;
  // The letters are 24, 24 + 12 = 36 and again 24 wide, so they reach from 8 to 32, 68 and 92. The
  // columns asked for leave a little room at the borders of the large one.
  start("山<12>山<-12>山");
  frames(2);
  EXPECT_NEAR(bottom(8, 32), bottom(34, 66), 1);
  EXPECT_NEAR(bottom(8, 32), bottom(68, 92), 1);
  EXPECT_EQ(font.height(), 24);
  // However much is taken away, a letter keeps a size of 1. The next message begins with the full
  // size again.
  start("<-1000>山$");
  frames(2);
  EXPECT_EQ(window->pen().x, 8 + 1);
  start("山");
  frames(2);
  EXPECT_EQ(window->pen().x, 8 + 24);
}

TEST_F(MessageWindowTest, ScriptsDriveIt) {
  // As traced here, 0 goes on to the next stop, 1 to the end of the page, 2 to the end of the
  // text, and 3 only releases a waiting message and gives 1 if none waits. Other numbers give 2.
  const auto control = [&](int32_t command) { return call("CmdExtendedWindowOpC", {window, command}); };
  EXPECT_EQ(control(0), 1);
  start("あ$い$&う<b>え$お");
  EXPECT_EQ(control(3), 1);
  EXPECT_EQ(control(0), 0);
  EXPECT_EQ(pen(), Pen(2, 0));
  EXPECT_EQ(control(3), 0);
  EXPECT_EQ(control(1), 0);
  EXPECT_EQ(pen(), Pen(4, 0));
  EXPECT_EQ(control(0), 0);
  EXPECT_EQ(window->lastStop(), 255);  // a tag that is none; its letters are there all the same
  EXPECT_EQ(control(2), 0);
  // Three letters take 6 cells, and what remains of the unknown tag takes the other 2.
  EXPECT_EQ(pen(), Pen(2 + 2 + 2 + 2, 0));
  EXPECT_EQ(window->state(), UiWindowEx::kFinished);
  EXPECT_EQ(control(4), 2);
  EXPECT_EQ(call("CmdExtendedWindowOpB", {window}), 0);
  EXPECT_EQ(pen(), Pen(0, 0));
  call("CmdClearMessageText", {});
  EXPECT_EQ(call("CmdExtendedWindowOpA", {window, 0}), 0);
  frames(2);
  EXPECT_EQ(window->state(), UiWindowEx::kFinished);
}

// One that goes on by itself when the player presses something turns one page with it.
TEST_F(MessageWindowTest, ScriptsTurnThePageOnce) {
  for (const int32_t command : {0, 3}) {
    start("あ$&いい$&うう$");
    frames(3);
    key(kReturn, true);
    frame();
    // The key is already down, and the script advances the message in the same step. If the
    // message then used the press as well, it would run on to the third page and stop with 3
    // instead of 2. Command 0 has written both letters at once, command 3 just lets the first one
    // come.
    EXPECT_EQ(call("CmdExtendedWindowOpC", {window, command}), 0);
    key(kReturn, false);
    frame();
    EXPECT_EQ(pen(), Pen(command == 0 ? 4 : 2, 0)) << "it is written as fast as ever";
    frames(9);
    EXPECT_EQ(pen(), Pen(4, 0));
    EXPECT_EQ(window->lastStop(), 2);
  }
}

TEST_F(MessageWindowTest, OutlivesItsFont) {
  {
    // The font dies while a text is half written and its size is changed by a tag. Neither the
    // later frames nor deleting the window may touch it.
    GlyphFont other(game.platform->fonts());
    other.SetFont(20, false, false, sjis("ＭＳ ゴシック"));
    EXPECT_EQ(call("CmdSetWindowSource", {window, &other, 0}), 0);
    start("あ<3>いうえお$");
    frames(2);
  }
  frames(9);
  game.game->widgets.DeleteObject(window);
  frames(2);
}

TEST_F(MessageWindowTest, WaitMarksGiveBackWhatTheyCover) {
  DibSurface cells;
  cells.Create(48, 24, 32, kPlainSurface);
  cells.FillArgb(0xFF00FF00);
  ImageStrip strip;
  // The mark is put at (8, 8), right on top of the letter, so that hiding it has to bring back
  // both the background and the strokes beneath.
  ASSERT_EQ(
      strip.UseSurface(&cells, {.cells = 2, .interval = 50, .sprite = &window->sprite(), .x = 8, .y = 8, .endMode = 2}),
      0);
  EXPECT_EQ(call("CmdExtendedWindowOpD", {window, &strip}), 1);
  start("山$い");
  frames(3);
  EXPECT_EQ(window->canvas().GetPixel(20, 20) & 0xFFFFFF, 0xFF00u);
  tap();
  const uint32_t behind = window->canvas().GetPixel(9, 9);
  EXPECT_EQ(behind, window->canvas().GetPixel(0, 0));
  bool written = false;
  // Row 25 crosses the letter near its foot, and columns 8 to 31 are its own, so the letter
  // written after the tap cannot be mistaken for it.
  for (int32_t x = 8; x < 32; ++x) written |= window->canvas().GetPixel(x, 25) != behind;
  EXPECT_TRUE(written);
}

// Whatever stands in a message and however large its window is, the player comes to its end.
TEST_F(MessageWindowTest, AnyMessageComesToItsEnd) {
  constexpr std::string_view kPieces[] = {"あ",    "ソ",    "―",          "」", "word ", "@1",  "$", "&", "\\",
                                          "<-30>", "<200>", "<\"うえ\">", "<<", "<12",   "<\"", "[", "#", "%"};
  // The fixed seed gives the same messages in each run, and the text is printed on failure.
  // Windows may be smaller than a single letter, and tags may be left open.
  Dice dice(7);
  for (int i = 0; i < 100; ++i) {
    std::string text;
    for (int n = dice.number(0, 60); n > 0; --n) text += kPieces[dice.number(0, std::size(kPieces) - 1)];
    call("CmdWindowOpA", {window, dice.number(1, 400), dice.number(1, 200)});
    call("CmdWindowOpC", {window, dice.chance(50)});
    start(text);
    // The limit turns a message that never ends into a failed check instead of an endless loop.
    for (int taps = 0; taps < 300 && window->state() < UiWindowEx::kFinished; ++taps) tap();
    EXPECT_GE(window->state(), UiWindowEx::kFinished) << text;
    EXPECT_EQ(font.height(), 24) << text;
  }
}

// --- Menus.

TEST_F(MessageWindowTest, MenusAreMadeByCommands) {
  ChoiceMenu* menu = make<ChoiceMenu>("CmdCreateWidgetKind6", {20, 200, 200, 40, 4, &font, 6});
  ASSERT_TRUE(menu);
  int32_t chosen = 0;
  EXPECT_EQ(call("CmdKind6SetColours", {menu, 0x112233, 0x445566}), 1);
  EXPECT_EQ(menu->inks[0].color, 0x112233u);
  const uint32_t hovered = menu->inks[static_cast<int>(ChoiceLook::kHovered)].color;
  // -1 leaves a colour as it is. The second colour, 0x00FFFF, is the same number as the end mark
  // 65535 and must still be taken as a colour in this place; the 65535 after it is the end, so the
  // hover colour stays.
  EXPECT_EQ(call("CmdKind6SetColours", {menu, -1, 0x00FFFF, 65535}), 1);
  EXPECT_EQ(menu->inks[0].color, 0x112233u);
  EXPECT_EQ(menu->inks[static_cast<int>(ChoiceLook::kChosenBefore)].color, 0x00FFFFu);
  EXPECT_EQ(menu->inks[static_cast<int>(ChoiceLook::kHovered)].color, hovered);
  EXPECT_EQ(call("CmdKind6Draw", {menu, std::string_view("yes"), std::string_view("help"), 65535}), 0);
  // The item is disabled, and `chosen` is where the menu puts the outcome once Choose() is called.
  EXPECT_EQ(call("CmdKind6Draw", {menu, std::string_view("no"), 0, 1, 7, 0, -1, 0, &chosen}), 0);
  EXPECT_EQ(call("CmdKind6Draw", {menu, 0}), 1);
  EXPECT_EQ(call("CmdKind6Draw", {menu, std::string_view("")}), 0);  // or the next ones would count wrong
  EXPECT_EQ(menu->items()[0].tip, "help");
  EXPECT_TRUE(menu->items()[1].disabled);
  game.game->controls.AddChild(menu);
  menu->Choose(1);
  EXPECT_EQ(chosen, 1);
  EXPECT_EQ(call("CmdKind6SetState", {menu, 0, 1}), 0);
  EXPECT_EQ(call("CmdKind6SetState", {menu, 3, 1}), 1);

  int32_t x = 0, y = 0;
  EXPECT_EQ(call("CmdMeasureWindowText", {menu, 1, 0, &x, &y}), 1);
  // Asked for an item, the command tells where its middle is: item 1 starts one height and one gap
  // down, 40 + 4, and half a height is 20.
  EXPECT_EQ(y, menu->GetY() + 44 + 20);
  EXPECT_EQ(call("CmdMeasureWindowText", {menu, 3, 0, &x, &y}), 0);
  // For a message window the same argument may be the address of a text, which is then measured:
  // two letters of 24 give 48 by 24. A small number like 10 below is not taken for a text and
  // gives a place in the window.
  const auto text = static_cast<int32_t>(game.world->memory.publish(sjis("あい")));
  EXPECT_EQ(call("CmdMeasureWindowText", {window, text, 0, &x, &y}), 1);
  EXPECT_EQ(std::pair(x, y), std::pair(48, 24));
  EXPECT_EQ(call("CmdMeasureWindowText", {window, 10, 10, &x, &y}), 1);
  EXPECT_EQ(std::pair(x, y), std::pair(8, 8 + 14));

  EXPECT_EQ(call("CmdKind6SetArea", {menu, 100, 20, 8, 65535}), 0);
  // Three items count, the empty one included: 8 + 60 + 8.
  EXPECT_EQ(menu->GetHeight(), 8 + 3 * 20 + 8);
  EXPECT_EQ(call("CmdResetWindow", {menu}), 1);
  EXPECT_TRUE(menu->items().empty());
  for (const char* command : {"CmdKind6Draw", "CmdKind6SetArea", "CmdKind6SetContent"})
    EXPECT_EQ(call(command, {window, 0}), 4) << command;
}

// 65535 is the end of what a script has given, and what lies behind it belongs to others.
TEST_F(MessageWindowTest, CommandsReadNoFurtherThanTheirArguments) {
  ChoiceMenu* menu = make<ChoiceMenu>("CmdCreateWidgetKind6", {20, 200, 200, 40, 4, &font, 6});
  ScrollBar* bar = make<ScrollBar>("CmdCreateSurfaceImageWidget", {300, 10, 0, 65535});
  // Lays out the arguments as a script would, then the end mark and twelve words that lead
  // nowhere. A command that reads past the mark meets these and gives another result.
  const auto callWith = [&](const std::string& name, std::vector<Word> words) {
    constexpr Word kNowhere = 0x11;  // no text, variable or object is there
    words.push_back(65535);
    words.resize(words.size() + 12, kNowhere);
    const Address first = game.world->memory.allocate(static_cast<uint32_t>(words.size()) * 4);
    for (size_t i = 0; i < words.size(); ++i) game.world->memory.setWord(first + static_cast<Address>(4 * i), words[i]);
    return game.callAt(name, first);
  };
  const auto handle = [&](Watched* object, Family family) { return game.world->handles.handleOf(object, family); };
  const Word ownMenu = handle(menu, Family::kControl), ownWindow = handle(window, Family::kControl),
             ownBar = handle(bar, Family::kControl), ownFont = handle(&font, Family::kFont);
  const Word text = game.world->memory.publish("text"), picture = game.world->memory.publish("C.BMP");
  DibSurface cells;
  cells.Create(100, 20, 32, kPlainSurface);
  game.make("x", "");
  ASSERT_EQ(cells.SaveImage(game.images, "C.BMP", 0), 0);

  EXPECT_EQ(callWith("CmdKind6SetContent", {ownMenu, 2, 0, 0, picture, 0, 0, 0}), 0);
  EXPECT_EQ(callWith("CmdKind6SetContent", {ownMenu, 2, 0, 0, picture, 0, 0, picture}), 0);
  EXPECT_EQ(menu->GetSprite(-2), nullptr);
  for (const std::vector<Word>& some :
       {std::vector<Word>{ownMenu, text}, {ownMenu, text, 0, 0, 7}, {ownMenu, text, 0, 0, 7, text}})
    EXPECT_EQ(callWith("CmdKind6Draw", some), 0);
  EXPECT_EQ(callWith("CmdSetWindowMargins", {ownWindow, 1, 2, 3, 4, 5, 6}), 1);
  // Six of eight values are given. The right inset is then 2, as the second value says, so the
  // half-given second group is not used.
  EXPECT_EQ(window->insets().right, 2);
  EXPECT_EQ(callWith("CmdSetImageWidgetContent", {ownBar, 232, 101, 1, 50}), 0);
  for (const std::vector<Word>& some : {std::vector<Word>{0, 0, 90, 40, ownFont}, {0, 0, 90, 40, ownFont, 0, 0}})
    for (const char* command : {"CmdCreateWindow", "CmdCreateExtendedWindow"}) EXPECT_NE(callWith(command, some), 0);

  say("<1><2>あ");
  // INT32_MIN has no positive counterpart in int32_t, so the command must cope with it without
  // negating it.
  EXPECT_EQ(call("CmdSkipMessageText", {INT32_MIN, 0}), 2);
}

TEST_F(MessageWindowTest, LooksAreSetByCommands) {
  EXPECT_EQ(call("CmdSetWindowMargins", {window, 1, 2, 3, 4, 5, 6, 7, 8}), 1);
  EXPECT_EQ(window->margins().bottom, 4);
  EXPECT_EQ(window->insets().left, 5);
  EXPECT_EQ(call("CmdSetWindowTextLayout", {window, 1, 3, 2, 0}), 1);
  EXPECT_FALSE(window->layout.wrap);
  EXPECT_EQ(call("CmdSetWindowTextLayout", {window, 1, -1, -1, 0, 2, -1}), 1);
  EXPECT_EQ(window->layout.rubyGap, -1) << "all gaps may be smaller than nothing";
  EXPECT_EQ(call("CmdSetWindowTextLayout", {window, 1, 3, 2, 0, 65535}), 1);
  EXPECT_EQ(window->layout.rubyGap, -1) << "left out, it stays";
  EXPECT_EQ(call("CmdSetWindowTextColour", {window, 0xFF0000}), 1);
  start("山");
  frame();
  // The window's colour is used for its own letters. The shared font still has white, as the other
  // users of it expect.
  EXPECT_EQ(font.textColor, 0xFFFFFFu);
  bool red = false;
  for (int32_t x = 0; x < 30; ++x) red |= (window->canvas().GetPixel(x, 20) & 0xFFFFFF) == 0xFF0000;
  EXPECT_TRUE(red);
  EXPECT_EQ(call("CmdWindowOpC", {window, 1}), 0);
  EXPECT_TRUE(window->vertical());
  EXPECT_EQ(call("CmdWindowOpA", {window, 50, 60}), 0);
  EXPECT_EQ(window->GetWidth(), 50);
  EXPECT_EQ(call("CmdWindowOpB", {window, 1}), 0);
  EXPECT_EQ(call("CmdSetWindowImage", {window, std::string_view("NO.YMG"), 0, 0, 0}), 8);
  EXPECT_EQ(call("CmdIsNotExtendedWindow", {window}), 0);
  EXPECT_EQ(call("CmdIsNotExtendedWindow", {0}), 1);
}

TEST_F(MessageWindowTest, FollowsThePlayersSettings) {
  ChoiceMenu* menu = make<ChoiceMenu>("CmdCreateWidgetKind6", {20, 200, 200, 40, 4, &font, 6});
  game.settings.config.windowColor = 0x123456;
  game.settings.config.windowAlpha = 99;
  game.settings.config.markChosen = 0;
  game.settings.config.fontEdge = kShadowEdge;
  game.settings.config.historyPages = 7;
  // The first argument of 1 asks to apply the settings only if they were changed in a dialog; with
  // 0 they are applied regardless.
  EXPECT_EQ(call("CmdApplyTextSettings", {1, 0, window, menu, &font, 1, 1}), 0);
  EXPECT_TRUE(menu->markChosen);  // nobody has changed them in a dialog
  EXPECT_EQ(call("CmdApplyTextSettings", {0, 0, window, menu, &font, 1, 1}), 0);
  // The new colour and alpha show once the background is drawn afresh, with alpha in the top byte.
  window->NewPage(true);
  EXPECT_EQ(window->canvas().GetPixel(1, 1), 99u << 24 | 0x123456);
  EXPECT_FALSE(menu->markChosen);
  EXPECT_EQ(font.edgeMode, kShadowEdge);
  EXPECT_EQ(font.height(), 24);
  // The store holds one text more than the seven pages of history.
  EXPECT_EQ(game.game->textDrawer.storedTextCapacity(), 8);
}

}  // namespace
}  // namespace vn
