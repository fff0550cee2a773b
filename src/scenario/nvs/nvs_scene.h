// The text scene: what players spend their hours in. A scene file's text appears in the message window page by page,
// with names, voices, backgrounds, characters and choices. Game owns the one scene, scripts make, run and end it
// (commands/scene_commands.cpp). Each part does one thing and reaches the others through here:
//
//   files        scene files, the way through them, which texts were read
//   interpreter  runs a scene's text and its embedded commands (scene_operations.h), gathers what is to be read
//   run          pages, choices and other waits; skipping and auto play
//   layers       backgrounds and sprites of two pages; `effects` move them, `transitions` exchange the pages
//   windows      message window, name plate, choices; `fonts` they write with; `bar` the buttons below
//   sounds       sound effects and voices
//   backlog      what was read and chosen
//   state        what saves keep of all that
#pragma once

#include <memory>
#include <vector>

#include "scenario/nvs/backlog_list.h"
#include "scenario/nvs/button_bar.h"
#include "scenario/nvs/scene_effects.h"
#include "scenario/nvs/scene_fonts.h"
#include "scenario/nvs/scene_interpreter.h"
#include "scenario/nvs/scene_layers.h"
#include "scenario/nvs/scene_links.h"
#include "scenario/nvs/scene_run.h"
#include "scenario/nvs/scene_sounds.h"
#include "scenario/nvs/scene_state.h"
#include "scenario/nvs/scene_transitions.h"
#include "scenario/nvs/scene_windows.h"
#include "scenario/nvs/tob_file.h"

namespace vn {

class DrawList;
class SceneOverlayCanvas;
class ScenePlainCanvas;
class StageCanvas;
class SurfaceObjectBase;
struct SavedScene;

class NvsScene {
 public:
  explicit NvsScene(Game& game);
  ~NvsScene();
  NvsScene(const NvsScene&) = delete;

  // On a canvas of scripts, or with null on its own pair. 0; 2: the canvas cannot be used.
  int Open(StageCanvas* canvas);
  // Runs the text from the cursor until something stops it. `resume`: the scene goes on where it has paused or was
  // saved. 0 it has ended; others as SceneResult and SceneExit say, or what the scene itself gave.
  int Run(bool resume);
  void EndScene();  // nothing of it stays but files' flags and the screen

  bool running() const { return running_; }  // in Run: it must not be destroyed

  // --- Saves. docs/save_files.md lists the bytes.
  int WriteSavedState(ByteWriter& to, bool withHistory);  // 0; 2 nothing runs
  // Null: 1 damaged, or its scene files are missing; 2 the history is damaged.
  std::unique_ptr<SavedScene> ReadSavedState(ByteReader& from, bool withHistory, int& code) const;
  void Take(std::unique_ptr<SavedScene> saved);  // ends what runs; the next Run(true) shows it and goes on there
  std::string GetSaveMessageText();              // the page on the screen, with its speaker in brackets

  void SetHistoryLength();  // as the player wishes

  // 0 the shown one, else the one that is being prepared. Null when a script has destroyed it.
  StageCanvas* page(int which) const;
  // Where windows, choices and the bar stand: over the pages and their transitions. Null as above.
  DrawList* windowList() const;
  // The controls of a layout file, there and in the control layer. They report numbers from `firstId` on, and go with
  // all others of the tag.
  std::vector<Weak<SurfaceObjectBase>> LoadControls(std::string_view layout, int32_t firstId, uint32_t priority,
                                                    int32_t tag);

  Game& game;
  SceneState state;
  SceneLinks links;
  TobFile files;
  BacklogList backlog;
  SceneFonts fonts;
  SceneSounds sounds;
  SceneLayers layers;
  SceneEffects effects;
  SceneTransitions transitions;
  SceneWindows windows;
  ButtonBar bar;
  SceneRun run;
  SceneInterpreter interpreter;

 private:
  int begin(bool resume);
  int RestoreAfterLoad(SavedScene& saved);  // 0; -1 unwind

  std::unique_ptr<SceneOverlayCanvas> ownScreen_;
  std::unique_ptr<ScenePlainCanvas> ownNext_;
  Weak<StageCanvas> screen_;
  std::unique_ptr<SavedScene> loaded_;  // until it runs
  bool running_ = false;
};

// To the player, in a box with an error's icon. Code page 932.
void ShowSceneError(const Game& game, const std::string& text);

}  // namespace vn
