// Makes scene files from readable sources. What those can say stands in scene_reference.h, which "gamekit help scene"
// prints; what their commands do, in src/scenario/nvs/*_operations.cpp.
#pragma once

#include <map>
#include <string>

#include "gamekit/script.h"

namespace vn::gamekit {

struct SceneFile {
  Bytes data;          // NAME.TOB
  uint32_t flags = 0;  // one for each message, then one for each choice
};

// Scripts and scenes share their variables: the project knows them.
SceneFile makeScene(ScriptProject& project, const std::string& fileName, const std::string& text);
// "NVS_INIT.DAT": the scenes by name, and the sizes of their flag sets.
Bytes sceneList(const std::map<std::string, SceneFile>& scenes);

}  // namespace vn::gamekit
