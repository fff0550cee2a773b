// The one object through which script commands, scenes and screens reach everything. The application builds it over its
// services when the scripts start, and destroys it before them; tests build it in game_fixture.h.
//
// A new piece adds a reference to GameServices when the application owns the thing, or a member to Game when it belongs
// to the scripts. Members are destroyed in reverse order.
#pragma once

#include <map>
#include <optional>

#include "base/random.h"
#include "effects/layer/dcp_plugin_host.h"
#include "effects/transitions/tcp_plugin_host.h"
#include "framework/stopwatch.h"
#include "objects/graphic_object_factory.h"
#include "objects/text/gdi_text_font.h"
#include "objects/text/text_drawer.h"
#include "objects/widgets/control_layer.h"
#include "objects/widgets/image_set.h"
#include "objects/widgets/image_set_data.h"
#include "objects/widgets/image_strip.h"
#include "objects/windows/screen_input.h"
#include "platform/dialogs.h"
#include "resources/file_list.h"
#include "resources/preloader.h"
#include "scenario/engine/dropped_files.h"
#include "scenario/engine/resource_set.h"
#include "scenario/engine/screen_object_host.h"
#include "scenario/engine/script_blocks.h"
#include "scenario/engine/script_engine.h"
#include "scenario/engine/script_objects.h"
#include "scenario/nvs/scene_links.h"
#include "scenario/save/save_slots.h"
#include "scenario/screens/message_box.h"
#include "sound/movies/film_movie.h"
#include "sound/sound_channel_manager.h"
#include "words/args.h"
#include "words/text_pool.h"

namespace vn {

class Display;
class FilmLibraries;
class FrameRunner;
class FrameTiming;
class GamePointer;
class InputManager;
class KeyBindingTable;
class NvsScene;
class Platform;
class SpiPluginHost;
class StopState;
class TaskList;
class TextInput;
class WindowCommands;
class YgpPluginHost;
struct FontSystem;
struct Settings;

struct GameServices {
  Platform& platform;
  ScriptWorld& world;
  FileSystem& files;
  TaskList& passTasks;   // ticked in every pass, before the script step
  TaskList& frameTasks;  // ticked once a frame, right before showing
  FrameRunner& frames;
  StopState& stop;
  SoundSystem& sound;
  FilmLibraries& movies;
  Settings& settings;
  WindowCommands& window;
  Display& display;
  FrameTiming& timing;
  YgpPluginHost& images;
  SpiPluginHost& spiPlugins;
  FontSystem& fonts;
  InputManager& input;
  KeyBindingTable& keys;
  TextInput& typing;
  GamePointer& pointer;
};

struct Game : GameServices, ScriptHost {
  explicit Game(const GameServices& services);
  ~Game() override;
  Game(const Game&) = delete;

  // Begins "MAIN" anew. Scripts see in "ScriptBootFlg" the restart entry, negated unless `positive`. 1 when there is no
  // such script.
  int RestartMain(bool positive);

  // All that outlives a single game: the scripts' system data, and which texts were read. The codes of
  // ScriptEngine::SaveSystemData; -1 also when the texts' file cannot be written.
  int SaveSystemData();
  std::vector<KeptFile> SystemFiles() const;  // the same, for a save that writes them beside itself

  // For the script machine.
  bool loadFile(std::string_view name, MemoryBlock& file) override;
  int32_t callCommand(int number, const Args& args) override;  // commands/command_table.cpp
  void lookAround() override;

  ScriptEngine scripts;
  int32_t restartEntry = 1;

  SubtractiveRandom random;
  std::optional<MersenneTwister> twister;  // seeded on first use

  StopwatchArray stopwatches;
  TextRequest inputDialog;  // as scripts have set it up

  ScriptBlocks blocks;                       // for files whose bytes scripts may see
  TextPool texts;                            // of the engine, whose addresses scripts ask for
  std::map<Address, ScriptBlock> allocated;  // memory that scripts asked for
  FilePreloader preloader;
  ScriptObjects<FileObject> fileObjects;
  FileList fileList;
  DroppedFiles droppedFiles;

  const EffectServices effectServices;
  DcpPluginHost effects;
  TcpPluginHost transitions;
  ScreenObjectHost screen;

  SoundChannelManager channels;
  int32_t musicNumber = 0;  // that PlayBgmByNumber has started, 0 for none

  std::unique_ptr<FilmMovie> movie;  // that scripts play by command, null for none

  GdiTextFont helpFont;
  ControlLayer controls;
  ScreenInput screenInput;       // who gets a click
  GraphicObjectFactory widgets;  // makes the controls of scripts and scenes
  // Animations of scripts: with their pictures; without them; cells in a surface.
  ScriptObjects<ImageSet> imageSets;
  ScriptObjects<ImageSetData> imageSetData;
  ScriptObjects<ImageStrip> imageStrips;
  ResourceSetA spriteSet;
  ResourceSetB controlSet;

  TextDrawer textDrawer;        // the messages of scripts, their choices and the last of them
  Weak<ChoiceMenu> choiceMenu;  // shows which of the choices were taken before

  bool settingsChanged = false;  // by the program's dialogs; texts have not followed yet

  SceneLinks sceneLinks;  // of scenes that begin from now on
  SaveSlots saves;
  std::unique_ptr<NvsScene> scene;  // null: there is none
  MessageBoxWindow messageBox;
};

}  // namespace vn
