// A text scene as saves keep it: read and checked as a whole before the running game hears of it. SaveSlots reads one,
// NvsScene takes it over, and its next run shows it again (scene_restore.cpp). docs/save_files.md describes the bytes.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "objects/windows/choice_list.h"
#include "scenario/nvs/backlog_list.h"
#include "scenario/nvs/scene_interpreter.h"
#include "scenario/nvs/scene_run.h"
#include "scenario/nvs/scene_sounds.h"
#include "scenario/nvs/scene_state.h"
#include "scenario/nvs/tob_file.h"

namespace vn {

struct SavedScene {
  std::unique_ptr<TobFile::Saved> files;
  SceneState state;
  BacklogList backlog;
  std::array<SceneSounds::Loop, SceneSounds::kChannels> loops;
  std::vector<ChoiceItem> choices;                 // that the player has before him
  int32_t firstMark = -1;                          // of the choices that were taken; -1: they have none
  GatheredText page;                               // in the message window
  GatheredText gathered;                           // for the next page
  std::array<RecordedView, kPages> viewsBefore{};  // as BackgroundLayer has them
  SceneResume resume = SceneResume::kText;
};

}  // namespace vn
