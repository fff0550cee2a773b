// What the commands in a scene's text do, by their numbers. A family is one file, as the commands of scripts are.
#pragma once

#include <vector>

#include "base/name_in.h"
#include "scenario/nvs/scene_args.h"
#include "scenario/nvs/scene_operation_names.h"

namespace vn {

class NvsScene;

constexpr uint32_t kInterpretersOwn = 12;  // the numbers below
// The result is a SceneResult.
using SceneHandler = int (*)(NvsScene& scene, const SceneArgs& args);
enum class SceneRole : uint8_t {
  kDeed,   // is done once
  kText,   // builds what the player reads, or waits for its end
  kInText  // waits in a page until the text reaches its place; no other one may stand there
};
struct SceneOperation {
  NameIn<kSceneOperationNames> name;
  SceneHandler handler;
  SceneRole role = SceneRole::kDeed;
};
using SceneFamily = std::vector<SceneOperation>;

struct SceneOperationEntry {
  SceneHandler handler;
  SceneRole role;
};
const SceneOperationEntry* findSceneOperation(uint32_t number);  // null: there is no such number

}  // namespace vn
