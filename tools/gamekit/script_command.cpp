// gamekit script and gamekit scene: all sources of a folder become files of a game's SCRIPT folder. Scenes use the
// variables of the scripts, so both read all scripts.
#include <algorithm>
#include <filesystem>

#include "gamekit/gamekit.h"
#include "gamekit/scene.h"

namespace vn::gamekit {

namespace {

class Sources {
 public:
  explicit Sources(const std::string& folder)
      : project([this](const std::string& name) { return read(name); }), folder_(folder) {
    forEach(".script", [&](const std::string& name, const std::string& file) { project.add(name, file, read(file)); });
  }

  template <class Work>
  void forEach(const char* extension, Work work) const {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder_))
      if (entry.path().extension() == extension) files.push_back(entry.path().filename());
    if (files.empty()) throw std::runtime_error("there is no " + std::string(extension) + " file in " + folder_);
    std::sort(files.begin(), files.end());
    for (const auto& file : files) work(file.stem().string(), file.string());
  }
  std::string read(const std::string& file) const { return std::string(asText(readFile(folder_ + "/" + file))); }

  ScriptProject project;

 private:
  const std::string folder_;
};

}  // namespace

int script(Arguments arguments) {
  const std::vector<std::string>& folders = arguments.files(2);
  Sources sources(folders[0]);
  for (const auto& [name, data] : sources.project.build()) writeFile(folders[1] + "/" + name, data);
  return 0;
}

int scene(Arguments arguments) {
  const std::vector<std::string>& folders = arguments.files(2);
  Sources sources(folders[0]);
  sources.project.build();  // scenes call the functions of the library
  std::map<std::string, SceneFile> scenes;
  sources.forEach(".scene", [&](const std::string& name, const std::string& file) {
    scenes[name] = makeScene(sources.project, file, sources.read(file));
  });
  for (const auto& [name, made] : scenes) writeFile(folders[1] + "/" + name + ".TOB", made.data);
  writeFile(folders[1] + "/NVS_INIT.DAT", sceneList(scenes));
  return 0;
}

}  // namespace vn::gamekit
