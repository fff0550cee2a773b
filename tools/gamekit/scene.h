// Makes scene files from readable sources. What those can say stands in scene_reference.h, which "gamekit help scene"
// prints; what their commands do, in src/scenario/nvs/*_operations.cpp.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "gamekit/script.h"

namespace vn::gamekit {

struct ScenePlace {
  std::string label, scene;  // "": its begin; the same scene
};

// What a call finds behind a label. The scene's begin has the label "".
struct ScenePart {
  enum First { kNothing, kText, kPage } first = kNothing;  // it goes on with the page, or begins another one
  bool open = false;                                       // text is left on the page when it returns
  bool returns = false;                                    // as far as the sources tell
  std::vector<ScenePlace> next;                            // to which it leads, with the scene's name in capitals
};
using SceneParts = std::map<std::string, ScenePart>;

struct SceneFile {
  Bytes data;          // NAME.TOB
  uint32_t flags = 0;  // one for each message, then one for each choice
  SceneParts parts;    // with all of its labels
};

// Scripts and scenes share their variables: the project knows them. What is wrong is thrown as one ScriptSourceError,
// with a line for each mistake in all scenes.
SceneFile makeScene(ScriptProject& project, const std::string& fileName, const std::string& text);
std::map<std::string, SceneFile> makeScenes(ScriptProject& project, const std::map<std::string, std::string>& sources);
// "NVS_INIT.DAT": the scenes by name, and the sizes of their flag sets.
Bytes sceneList(const std::map<std::string, SceneFile>& scenes);

}  // namespace vn::gamekit
