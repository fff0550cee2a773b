// gamekit build: all sources of a folder become the files of a game's SCRIPT folder. Scripts and scenes together,
// always: scenes hold the places of the scripts' variables.
#include "gamekit/build.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iterator>

#include "base/text.h"
#include "gamekit/folder_update.h"
#include "gamekit/mentions.h"
#include "gamekit/saved_variables.h"
#include "platform/host/disk.h"

namespace vn::gamekit {

namespace {

class Sources {
 public:
  explicit Sources(const std::string& folder)
      : project_([this](const std::string& name) { return read(name); }), folder_(folder) {
    if (!std::filesystem::is_directory(folder)) throw std::runtime_error("there is no folder " + folder);
    scripts_ = named(".SCRIPT");
    scenes_ = named(".SCENE");
    if (scripts_.empty()) throw std::runtime_error("there is no file NAME.script in " + folder);
    for (const std::map<std::string, std::string> texts = readAll(scripts_); const auto& [name, file] : scripts_)
      project_.add(name, file, texts.at(name));
    if (std::filesystem::exists(folder + "/" + kSavedVariablesFile)) savedBefore_ = read(kSavedVariablesFile);
    std::erase(savedBefore_, '\r');
    saved_ = project_.orderSavedVariables(savedBefore_, notes_);
  }

  std::map<std::string, Bytes> build() {
    std::map<std::string, Bytes> files = project_.build();
    const std::map<std::string, SceneFile> scenes = makeScenes(project_, readAll(scenes_));
    for (const auto& [name, scene] : scenes) {
      files[name + ".TOB"] = scene.data;
      parts_[inCapitals(name)] = scene.parts;
    }
    if (!scenes.empty()) files["NVS_INIT.DAT"] = sceneList(scenes);
    return files;
  }

  // The places in saves that new variables have got are theirs for good.
  void keepSavedVariables() const {
    // Half a file would give the variables of all saves other places.
    const std::string file = folder_ + "/" + kSavedVariablesFile;
    if (saved_ != savedBefore_ && !replaceFile(*makeHostDisk(), file, asBytes(saved_), Links::kFollow))
      throw std::runtime_error("cannot write " + file);
    for (const std::string& note : notes_) std::fprintf(stderr, "gamekit build: %s\n", note.c_str());
  }

  // What the sources name and nobody has made. `target` is the SCRIPT folder of a game, whose files lie around it.
  std::vector<std::string> missing(const std::string& target) {
    GameParts game{.scenes = parts_, .folder = std::filesystem::weakly_canonical(target).parent_path().string()};
    for (const auto& [name, file] : scripts_) game.scripts.insert(inCapitals(name));
    return gamekit::missing(project_.takeMentions(), game);
  }

 private:
  // By name, in the order of the files: without saved_variables.txt it is that of the variables.
  struct ByFile {
    bool operator()(const std::string& a, const std::string& b) const { return a + '.' < b + '.'; }
  };
  using Files = std::map<std::string, std::string, ByFile>;

  Files named(const std::string& extension) const {
    Files files;
    std::map<std::string, std::string> known;  // to games, which ignore case
    for (const auto& entry : std::filesystem::directory_iterator(folder_)) {
      const std::filesystem::path& file = entry.path();
      if (toUpper(file.extension().string()) != extension || !entry.is_regular_file()) continue;
      if (const std::string unknown = unknownInName(file.stem().string()); !unknown.empty())
        throw std::runtime_error(file.filename().string() + ": games do not know names with " + unknown);
      const auto [twin, isNew] = known.try_emplace(inCapitals(file.stem().string()), file.filename().string());
      if (!isNew) throw std::runtime_error(twin->second + " and " + file.filename().string() + " have the same name");
      files[file.stem().string()] = file.filename().string();
    }
    return files;
  }
  std::string read(const std::string& file) const { return readSource(folder_ + "/" + file, file); }

  // By name. All files in another encoding are told at once.
  std::map<std::string, std::string> readAll(const Files& files) const {
    std::map<std::string, std::string> texts;
    Mistakes mistakes;
    for (const auto& [name, file] : files) {
      try {
        texts[name] = read(file);
      } catch (const ScriptSourceError& error) {
        mistakes.add(error);
      }
    }
    mistakes.tell();
    return texts;
  }

  ScriptProject project_;
  const std::string folder_;
  Files scripts_, scenes_;
  std::map<std::string, SceneParts> parts_;
  std::string savedBefore_, saved_;
  std::vector<std::string> notes_;
};

}  // namespace

int build(Arguments arguments) {
  constexpr size_t kMostWarnings = 30;
  const std::vector<std::string>& folders = arguments.files(1, 2);
  const bool isGame = folders.size() == 1;
  const std::string from = folders[0] + (isGame ? "/source" : ""), scripts = folders.back() + "/SCRIPT";
  // Beside its SCRIPT folder nothing would be played.
  const std::string to = isGame || std::filesystem::is_directory(scripts) ? scripts : folders[1];
  Sources sources(from);
  std::string others;
  for (const std::string& name : updateFolder(to, from, sources.build(), [&] { sources.keepSavedVariables(); }))
    others += " " + to + "/" + name;
  std::vector<std::string> warnings;
  if (!others.empty())
    warnings.push_back("no source here makes" + others +
                       ": delete what is old; all sources of a game lie in one folder");
  std::ranges::copy(sources.missing(to), std::back_inserter(warnings));
  for (size_t i = 0; i < std::min(warnings.size(), kMostWarnings); ++i)
    std::fprintf(stderr, "gamekit build: warning: %s\n", warnings[i].c_str());
  if (warnings.size() > kMostWarnings)
    std::fprintf(stderr, "gamekit build: warning: and %zu more\n", warnings.size() - kMostWarnings);
  return 0;
}

}  // namespace vn::gamekit
