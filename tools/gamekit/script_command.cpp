// gamekit script: all sources of a folder become the files of a game's SCRIPT folder.
#include <algorithm>
#include <filesystem>

#include "gamekit/gamekit.h"
#include "gamekit/script.h"

namespace vn::gamekit {

int script(Arguments arguments) {
  const std::vector<std::string>& folders = arguments.files(2);
  const auto read = [&](const std::string& name) { return std::string(asText(readFile(folders[0] + "/" + name))); };

  std::vector<std::filesystem::path> sources;
  for (const auto& entry : std::filesystem::directory_iterator(folders[0]))
    if (entry.path().extension() == ".script") sources.push_back(entry.path().filename());
  if (sources.empty()) throw std::runtime_error("there is no .script file in " + folders[0]);
  std::sort(sources.begin(), sources.end());

  ScriptProject project(read);
  for (const auto& source : sources) project.add(source.stem().string(), source.string(), read(source.string()));
  for (const auto& [name, data] : project.build()) writeFile(folders[1] + "/" + name, data);
  return 0;
}

}  // namespace vn::gamekit
