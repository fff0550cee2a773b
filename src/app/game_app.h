// The program: owns everything that a game needs, starts it in a fixed order, runs it and ends it. RunProgram makes the
// one. Each part is a file of this folder:
//
//   start_up        the order of the start, with every refusal
//   settings_store  the settings records, their files, and the folders of the player's files
//   frame_loop      one frame after the other, from any depth
//   screen_output   shows what the game composes in the window
//   window_shell    the window around it: place, screen mode, menu and its commands, closing, pointer
//   start_log       what the program found on the machine
//   messages        boxes for the player
//
// The game runs on the window thread or, when the settings say so, on a thread of its own. Either way one thread takes
// the window's events, runs the scripts and shows the frames; the other only serves the window. So the parts need no
// locks.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "app/frame_loop.h"
#include "app/input_settings.h"
#include "app/messages.h"
#include "app/screen_output.h"
#include "app/settings_store.h"
#include "app/start_log.h"
#include "app/window_shell.h"
#include "display/images/graphics_library.h"
#include "display/images/spi_plugin_host.h"
#include "display/screen/display.h"
#include "framework/frame_timing.h"
#include "framework/game_pointer.h"
#include "framework/input_manager.h"
#include "framework/key_bindings.h"
#include "framework/monitor_list.h"
#include "framework/processor_info.h"
#include "framework/stop_state.h"
#include "framework/task_list.h"
#include "framework/text_input.h"
#include "objects/text/font_system.h"
#include "platform/platform.h"
#include "resources/file_system.h"
#include "sound/movies/film_libraries.h"
#include "sound/sound_system.h"

namespace vn {

struct Game;
struct GameServices;
struct ScriptWorld;

class GameApp {
 public:
  explicit GameApp(Platform& platform);
  ~GameApp();
  GameApp(const GameApp&) = delete;

  int Run(const std::vector<std::string>& arguments);  // as RunProgram
  GameServices services();                             // for the scripts
  void ApplyInputSettings();                           // gives the player's keys and buttons to the actions

  Platform& platform;
  StopState stop;
  FileSystem files{platform.disk(), platform.system()};
  InputManager input{platform.window(), platform.joysticks()};
  KeyBindingTable keys{&input};
  InputSettings inputSettings;
  TextInput typing{platform.window()};
  Messages messages{platform.dialogs()};
  SettingsStore store{files, messages};
  Settings& settings = store.settings;
  ProcessorInfo processor{};
  MonitorList monitors;
  FrameTiming timing;
  SoundSystem sound{platform.mixer(), files};
  FilmLibraries movies{platform, files, sound, settings.config};
  YgpPluginHost images{files};
  SpiPluginHost spiPlugins{files, images};
  FontSystem fonts{platform.fonts()};
  TaskList passTasks, frameTasks;
  std::unique_ptr<GraphicsLibraryBinding> graphicsLibrary;
  Display display;
  ScreenOutput screen{display, platform.window(), timing};
  GamePointer pointer{platform.window(), input.mouse, settings};
  WindowShell window{*this};
  FrameLoop frames{*this};

  std::unique_ptr<StartLog> log;              // null: the settings want none
  std::unique_ptr<EngineBitmap> firstCanvas;  // the screen image, until the scripts start and own it
  std::unique_ptr<ScriptWorld> world;
  std::unique_ptr<Game> game;  // from the start of the scripts to the end of the program

 private:
  void play();
  void playOnOwnThread();
  void write(bool started);  // and ends the game, before the window closes
};

}  // namespace vn
