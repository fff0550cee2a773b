// A game without a screen, made from script sources, for tests of commands and scenes:
//
//   GameFixture game;
//   EXPECT_EQ(game.run("retNvsExp = TextLength(\"abc\")"), 3);
#pragma once

#include <memory>
#include <string>

#include "display/images/spi_plugin_host.h"
#include "display/screen/display.h"
#include "framework/frame_runner.h"
#include "framework/frame_timing.h"
#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/settings.h"
#include "framework/stop_state.h"
#include "framework/task_list.h"
#include "framework/text_input.h"
#include "gamekit/script.h"
#include "gamekit/script_code.h"
#include "objects/graphics.h"
#include "objects/text/font_system.h"
#include "platform/encoding.h"
#include "platform/offline/offline.h"
#include "platform/temporary_folder.h"
#include "resources/file_system.h"
#include "resources/yrc_archive.h"
#include "scenario/engine/game.h"
#include "scenario/engine/window_commands.h"
#include "sound/movies/film_libraries.h"
#include "sound/sound_system.h"

namespace vn {

// A window that remembers what it was told.
class PlainWindow : public WindowCommands {
 public:
  void EnableMenuCommand(MenuCommand command, bool enable) override { enabled[static_cast<int>(command)] = enable; }
  bool IsMenuCommandEnabled(MenuCommand command) const override { return enabled[static_cast<int>(command)]; }
  bool PostWindowCommand(WindowCommand command, bool) override {
    invoked.push_back(command);
    return true;
  }
  SystemDialog openDialog() const override { return SystemDialog::kNone; }
  bool ShowMessageDialog(const MessageDialog& dialog) override {
    told.push_back(toUtf8(dialog.text));
    return true;
  }
  uint8_t fullScreenAvailability() const override { return 1; }
  bool screenModeSwitchingAllowed() const override { return switching; }
  void AllowScreenModeSwitching(bool allow) override { switching = allow; }
  int ChangeScreenMode(bool full) override {
    if (!switching) return 1;
    fullScreen = full;
    return 0;
  }
  bool TakeScreenModeSwitched() override { return false; }
  int SetWindowSize(int32_t preset) override {
    sizePreset = preset;
    return 0;
  }
  void SetSystemKeyMode(uint8_t mode) override { systemKeyMode = mode; }

  bool enabled[kMenuCommandCount] = {}, switching = true, fullScreen = false;
  std::vector<WindowCommand> invoked;
  std::vector<std::string> told;
  int32_t sizePreset = 0;
  uint8_t systemKeyMode = 0;
};

// How scripts run on this processor: interpreted, and as machine code where there is a translator.
#if defined(__x86_64__)
inline constexpr bool kNativeModes[] = {false, true};
#else
inline constexpr bool kNativeModes[] = {false};
#endif

class GameFixture : public FrameRunner {
 public:
  GameFixture() {
    files.paths().InitBaseDirectory(folder.path() + "/game");
    registerYrcDecoder(files);
    images.RegisterBuiltIns();
    restart();
  }

  // A file of the game; `name` is UTF-8 with '/'.
  std::string make(const std::string& name, const std::string& text) { return folder.make("game/" + name, text); }
  std::string textOf(const std::string& name) { return TemporaryFolder::textOf(folder.path() + "/game/" + name); }

  // A script of the game; MAIN runs first.
  GameFixture& add(const std::string& name, const std::string& source) {
    scripts[name] = source;
    return *this;
  }
  // Ends the game and starts the program anew: everything but the files is forgotten. Then MAIN is loaded, when there
  // is one; what LoadInitFiles and LoadScriptFile answer.
  int restart() {
    end();
    world = std::make_unique<ScriptWorld>();
    if (!scripts.empty()) {
      gamekit::ScriptProject project;
      for (const auto& [name, source] : scripts) project.add(name, name, source);
      for (const auto& [name, data] : project.build()) make("SCRIPT/" + name, std::string(asText(data)));
    }
    game = std::make_unique<Game>(services(sound));
    if (scripts.empty()) return 0;
    ScriptEngine& engine = game->scripts;
    EXPECT_EQ(engine.SetNativeMode(native), 0);
    const int code = engine.LoadInitFiles("SCRIPT\\SOB_INIT.DAT", "SCRIPT\\USER_VAR.SOB", "SCRIPT\\FUNC_LIB.SOB");
    engine.LoadVoiceInfo("SCRIPT\\VOICEINF.DAT");
    return code ? code : engine.LoadScriptFile("MAIN");
  }
  void end() { game.reset(); }  // which saves the system data
  GameServices services(SoundSystem& sound) {
    return {.platform = *platform,
            .world = *world,
            .files = files,
            .passTasks = passTasks,
            .frameTasks = frameTasks,
            .frames = *this,
            .stop = stop,
            .sound = sound,
            .movies = movies,
            .settings = settings,
            .window = window,
            .display = display,
            .timing = timing,
            .images = images,
            .spiPlugins = spiPlugins,
            .fonts = fonts,
            .input = input,
            .keys = keys,
            .typing = typing,
            .pointer = pointer};
  }
  // Script steps with a frame between them, until the game ends.
  ScriptEngine::RunResult play() {
    ScriptEngine::RunResult result;
    while ((result = game->scripts.Run()) == ScriptEngine::kYielded && RunFrame() != 0) {
    }
    return result;
  }
  // The value that a script leaves in "retNvsExp"; a failure when it does not end well.
  int32_t run(const std::string& main) {
    add("MAIN", main);
    EXPECT_EQ(restart(), 0);
    EXPECT_EQ(play(), ScriptEngine::kEnded);
    return result();
  }
  int32_t result() {
    return static_cast<int32_t>(world->memory.word(game->scripts.engineVariable(EngineVariable::kRetNvsExp)));
  }
  // The text whose address the script left there.
  std::string text() { return toUtf8(world->memory.text(static_cast<Address>(result()))); }
  // A command by its name in scripts; what it answers.
  int32_t call(const std::string& command, const std::vector<ArgValue>& words = {}) {
    return callCommand(command, Args(*world, words));
  }
  int32_t callAt(const std::string& command, Address words) { return callCommand(command, Args::at(*world, words)); }

  // Time goes on by a frame. 0 once `framesLeft` have passed, or when everything must unwind.
  int RunFrame() override {
    if (framesLeft == 0 || stop.unwinds()) return 0;
    --framesLeft;
    sleepFor(16);
    passTasks.Tick(now());
    movies.Update();
    frameTasks.Tick(now());
    if (FrameSource* shown = display.GetScreenImage()) shown->PresentChanges(true);
    return -1;
  }
  bool LookAround() override { return !stop.unwinds(); }
  int framesLeft = 100000;
  bool native = false;  // scripts run as machine code: one of kNativeModes

  std::string log;  // all lines since the beginning

  TemporaryFolder folder;
  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({.home = folder.path() + "/home"});
  FileSystem files{platform->disk(), platform->system()};
  SoundSystem sound{platform->mixer(), files};
  FilmLibraries movies{*platform, files, sound, settings.config};
  TaskList passTasks, frameTasks;
  Settings settings;
  StopState stop;
  PlainWindow window;
  ActiveGraphics graphics;
  Display display;
  FrameTiming timing;
  YgpPluginHost images{files};
  SpiPluginHost spiPlugins{files, images};
  FontSystem fonts{platform->fonts()};
  InputManager input{platform->window(), platform->joysticks()};
  KeyBindingTable keys{&input};
  TextInput typing{platform->window()};
  GamePointer pointer{platform->window(), input.mouse, settings};
  std::map<std::string, std::string> scripts;
  std::unique_ptr<ScriptWorld> world;
  std::unique_ptr<Game> game;

 private:
  int32_t callCommand(const std::string& command, const Args& args) {
    const int number = gamekit::findCommand(command);
    if (number < 0) throw std::invalid_argument("there is no command " + command);
    return game->callCommand(number, args);
  }
  LogListener listener_{[this](Level, const std::string& line) { log += toUtf8(line) + "\n"; }};
};

}  // namespace vn
