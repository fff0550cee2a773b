// What the commands in a scene's text do, by their numbers. A family is one file, as the commands of scripts are.
#pragma once

#include <vector>

#include "base/name_in.h"
#include "scenario/nvs/scene_args.h"
#include "scenario/nvs/scene_operation_names.h"

namespace vn {

class NvsScene;

// The numbers below 12 are the interpreter's own. The result is a SceneResult.
using SceneHandler = int (*)(NvsScene& scene, const SceneArgs& args);
struct SceneOperation {
  NameIn<kSceneOperationNames> name;
  SceneHandler handler;
};
using SceneFamily = std::vector<SceneOperation>;

SceneHandler sceneHandler(uint32_t operation);  // null: there is no such number

}  // namespace vn
