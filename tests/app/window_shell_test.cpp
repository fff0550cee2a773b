// The window around the game, as the player meets it.
#include <gtest/gtest.h>

#include "app/program_fixture.h"
#include "platform/encoding.h"

namespace vn {
namespace {

constexpr char kClose[] = "『New game』\nを終了しますか？", kTitle[] = "タイトルに戻ります。\nよろしいですか？";

// A test schedules its steps first and then calls play(), which runs the whole program.
// Expectations inside a step look at the running program, those after play() at the log of
// questions and the files it left.
struct WindowShellTest : testing::Test {
  void put(uint32_t time, WindowEvent::Kind kind, int32_t code = 0) {
    program.at(time, [this, kind, code] { program.platform->put({.kind = kind, .code = code}); });
  }
  void choose(uint32_t time, WindowCommand command) {
    put(time, WindowEvent::kMenu, WindowShell::kFirstMenuItem + static_cast<int32_t>(command));
  }
  Window& window() { return program.platform->window(); }
  // Reads what the last run left on the disk, so it has to follow play(). The folder comes along
  // with the settings and is dropped.
  EngineScreenRecord savedScreen() {
    Settings settings;
    std::string folder;
    readUserFile(asBytes(program.textOf("game/USER.CFG")), settings, folder);
    return settings.screen;
  }
  // writeGame makes the settings anew each time.
  void keepSettings() {
    // The capture reads the file at once, while the hook puts it back later. So this stands after
    // the play() that wrote the file, and is called again before each run that shall find the
    // newest state.
    program.spoil = [this, file = program.textOf("game/USER.CFG")] { program.folder.make("game/USER.CFG", file); };
  }

  Program program;
};

// The two presses at 100 share one question, answered no. The press at 600 comes after that answer
// and asks again, and its yes ends the program.
TEST_F(WindowShellTest, ClosingAsksOnceForAllPressesMeanwhile) {
  put(100, WindowEvent::kClose);
  put(100, WindowEvent::kClose);
  put(600, WindowEvent::kClose);
  program.answers = {"no", "yes"};
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, std::string(kClose) + " [no]\n" + kClose + " [yes]\n");
}

// The second answer stays unused: after the yes, the other press opens no question.
TEST_F(WindowShellTest, WhoHasClosedIsNotAskedAgain) {
  put(100, WindowEvent::kClose);
  put(100, WindowEvent::kClose);
  program.answers = {"yes", "no"};
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, std::string(kClose) + " [yes]\n");
}

TEST_F(WindowShellTest, TheMenuDoesWhatTheGameAllows) {
  // The last loop has no way out. The run ends after the yes to the title question, when the
  // script starts again with ScriptBootFlg set and leaves by its first line.
  program.game.scripts["MAIN"] = R"(
    if ScriptBootFlg != 0 { end }
    while not IsActionPressed(7) { yield }
    SetAppSetting(10, 1)
    while 1 { yield }
  )";
  choose(100, WindowCommand::kTitle);  // not yet
  choose(200, WindowCommand::kSave);
  program.at(300, [&] { program.app->window.EnableMenuCommand(MenuCommand::kSave, true); });
  program.at(350, [&] { EXPECT_FALSE(program.app->window.IsMenuCommandEnabled(MenuCommand::kTitle)); });
  choose(400, WindowCommand::kSave);
  choose(500, WindowCommand::kTitle);
  // A posted command asks just as one from the menu does, and here gets the second answer. Loading
  // was not enabled, so it is refused.
  program.at(600, [&] { EXPECT_TRUE(program.app->window.PostWindowCommand(WindowCommand::kTitle, false)); });
  program.at(600, [&] { EXPECT_FALSE(program.app->window.PostWindowCommand(WindowCommand::kLoad, false)); });
  program.answers = {"no", "yes"};
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(program.events, std::string(kTitle) + " [no]\n" + kTitle + " [yes]\n");
}

TEST_F(WindowShellTest, TheScreenModeChangesByMenuAndMaximiseButton) {
  program.game.settings.screen.screenMode = kWindowScreen;
  put(100, WindowEvent::kMaximise);
  program.at(200, [&] {
    EXPECT_TRUE(window().fullScreen());
    // Taking the notice also clears it, so one switch is reported once.
    EXPECT_TRUE(program.app->window.TakeScreenModeSwitched());
    EXPECT_FALSE(program.app->window.TakeScreenModeSwitched());
  });
  choose(300, WindowCommand::kScreenMode);
  program.at(400, [&] {
    EXPECT_FALSE(window().fullScreen());
    program.app->window.AllowScreenModeSwitching(false);
    // 1 means refused and 0 done. The menu command at 500 meets the same ban.
    EXPECT_EQ(program.app->window.ChangeScreenMode(true), 1);
  });
  choose(500, WindowCommand::kScreenMode);
  program.at(600, [&] {
    EXPECT_FALSE(window().fullScreen());
    program.app->window.AllowScreenModeSwitching(true);
    EXPECT_EQ(program.app->window.ChangeScreenMode(true), 0);
  });
  program.endAt(700);
  EXPECT_EQ(program.play(), 0);
  EXPECT_EQ(savedScreen().screenMode, kFullScreen);
  // With screenModes at 1 the way back to a window is refused, though nothing has called
  // AllowScreenModeSwitching(false) in this run.
  program.game.settings.app.screenModes = 1;
  put(100, WindowEvent::kMaximise);
  program.at(200, [&] {
    EXPECT_TRUE(window().fullScreen());
    EXPECT_EQ(program.app->window.ChangeScreenMode(false), 1);
  });
  program.endAt(300);
  program.play();
}

TEST_F(WindowShellTest, OpensWhereThePlayerLeftIt) {
  program.game.settings.screen.screenMode = kWindowScreen;
  program.at(100, [&] {
    EXPECT_EQ(window().position(), (Point{320, 180}));
    window().setPosition({40, 50});
  });
  program.endAt(200);
  program.play();
  EXPECT_EQ(int32_t{savedScreen().left}, 40);
  keepSettings();
  program.at(100, [&] {
    EXPECT_EQ(window().position(), (Point{40, 50}));
    window().setPosition({700, 400});  // a part of it is beside the desktop
  });
  program.endAt(200);
  program.play();
  keepSettings();
  program.at(100, [&] {
    EXPECT_EQ(window().position(), (Point{700, 400}));
    window().setPosition({1900, 50});  // which another desktop may not show
  });
  program.endAt(200);
  program.play();
  keepSettings();
  // The stored 1900 is not used, and the window stands where it did without a stored place.
  program.at(100, [&] { EXPECT_EQ(window().position(), (Point{320, 180})); });
  program.endAt(200);
  program.play();
}

TEST_F(WindowShellTest, ThePlayerChoosesItsSize) {
  program.game.settings.screen.screenMode = kWindowScreen;
  program.at(100, [&] {
    WindowShell& shell = program.app->window;
    // Drops a notice left from the start, so that the next ones belong to the calls below.
    shell.TakeScreenModeSwitched();
    EXPECT_EQ(shell.ChangeScreenMode(false), 0);
    EXPECT_FALSE(shell.TakeScreenModeSwitched()) << "it is in a window";
    EXPECT_EQ(shell.SetWindowSize(1), 0);
    EXPECT_TRUE(shell.TakeScreenModeSwitched());
    EXPECT_EQ(window().clientSize(), (Size{1024, 576}));
    shell.AllowScreenModeSwitching(false);
    // The ban holds the size back but does not lose it: 800 x 450 comes with the next switch to
    // the window.
    shell.SetWindowSize(2);
    EXPECT_EQ(window().clientSize(), (Size{1024, 576}));
    shell.AllowScreenModeSwitching(true);
    shell.ChangeScreenMode(true);
    shell.ChangeScreenMode(false);
    EXPECT_EQ(window().clientSize(), (Size{800, 450})) << "with the next switch to the window";
    shell.ChangeScreenMode(true);
    shell.SetWindowSize(1);
    // Here the window leaves full screen without the shell, which learns of it by the event and
    // then applies the size chosen meanwhile.
    window().setFullScreen(false, -1);  // as the desktop does by its own key
    shell.Handle({.kind = WindowEvent::kScreenMode});
    EXPECT_EQ(window().clientSize(), (Size{1024, 576}));
    EXPECT_EQ(shell.SetWindowSize(3), 0);
    EXPECT_EQ(window().clientSize(), (Size{1024, 576}));
  });
  program.endAt(200);
  program.play();
  // The size is carried over by this file, not by USER.CFG, so this one is put back for the next
  // run.
  program.spoil = [file = program.textOf("game/SAVEDATA/APP_CFG.DAT"), this] {
    program.folder.make("game/SAVEDATA/APP_CFG.DAT", file);
  };
  program.at(100, [&] {
    EXPECT_EQ(window().clientSize(), (Size{1024, 576}));
    program.app->window.SetWindowSize(0);
    EXPECT_EQ(window().clientSize(), (Size{1280, 720}));
  });
  program.endAt(200);
  program.play();
}

}  // namespace
}  // namespace vn
