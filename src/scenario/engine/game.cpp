#include "scenario/engine/game.h"

#include "display/screen/display.h"
#include "framework/frame_runner.h"
#include "framework/frame_timing.h"
#include "framework/input_manager.h"
#include "framework/settings.h"
#include "framework/text_input.h"
#include "objects/text/font_system.h"
#include "platform/encoding.h"
#include "platform/threads.h"
#include "scenario/nvs/nvs_scene.h"

namespace vn {

Game::Game(const GameServices& services)
    : GameServices(services),
      scripts(*this),
      random(now()),
      blocks(world.memory),
      texts(world.memory),
      preloader(files, blocks),
      fileObjects(world.handles, Family::kFile),
      fileList(files, blocks),
      droppedFiles(world.memory, files.paths()),
      effectServices{files, images, fonts, channels, movies, random},
      effects(files),
      transitions(files),
      screen(world.handles, display.primitives),
      channels(sound),
      helpFont(fonts.platform),
      controls({.pointer = pointer,
                .input = input,
                .keys = keys,
                .typing = typing,
                .settings = settings,
                .sounds = channels}),
      screenInput(controls, input, pointer,
                  [this](const DrawStage* stage) {
                    FrameSource* shown = display.GetScreenImage();
                    return !shown || ResolveStage(shown) == stage;
                  }),
      widgets(images),
      imageSets(world.handles, Family::kImageSet),
      imageSetData(world.handles, Family::kImageSet),
      imageStrips(world.handles, Family::kRecord),
      spriteSet({files, images, screen}),
      controlSet({files, images, screen}, widgets, controls),
      textDrawer(world.memory, scripts.blocks),
      saves(*this),
      messageBox(*this) {
  // What a script asked last belongs to its last message.
  scripts.onUnload = [this] { textDrawer.CommitStrings(); };
  effects.RegisterBuiltIns(effectServices);
  transitions.RegisterBuiltIns(effectServices);

  constexpr int32_t kHelpSize = 14;
  helpFont.SetFont(kHelpSize, false, false, sjis("ＭＳ ゴシック"));
  helpFont.textColor = 0;
  controls.helpFont = &helpFont;
  widgets.ime = &typing.ime;
  widgets.scriptMemory = &world.memory;
  controls.SetTracking(settings.config.popUpHints, settings.config.popUpHintDelay, 0);
}
Game::~Game() = default;

bool Game::loadFile(std::string_view name, MemoryBlock& file) { return files.LoadFile(name, heapBlocks(), file) == 0; }

// A script that goes on for so long after the end was asked for would not come to it by itself.
void Game::lookAround() {
  stop.Answered();
  if (!frames.LookAround()) stop.Insist();
}

int Game::RestartMain(bool positive) {
  scripts.ResetRun(positive ? restartEntry : -restartEntry);
  if (scripts.LoadScriptFile("MAIN") != 0) return 1;
  timing.EndOverrides();
  // The screens that were open have gone: what is made from now on is not theirs.
  screenInput.messages.Forget();
  screen.objectOwner = screen.spriteOwner = 0;
  widgets.tag = 0;
  return 0;
}

int Game::SaveSystemData() {
  constexpr int kNoFlags = 2, kNotWritten = -1;  // a game without a list of scenes has no flags
  saves.FinishSaving();
  const int texts = scene ? scene->files.flags.SaveRecords() : 0;
  const int code = scripts.SaveSystemData();
  return code == 0 && texts != 0 && texts != kNoFlags ? kNotWritten : code;
}

std::vector<KeptFile> Game::SystemFiles() const {
  std::vector<KeptFile> files = scripts.SystemFiles();
  if (scene)
    if (std::optional<KeptFile> texts = scene->files.flags.recordFile()) files.push_back(std::move(*texts));
  return files;
}

}  // namespace vn
