// gamekit script and gamekit scene: all sources of a folder become files of a game's SCRIPT folder. Scenes use the
// variables of the scripts, so both read all scripts.
#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iterator>

#include "base/text.h"
#include "gamekit/gamekit.h"
#include "gamekit/mentions.h"
#include "gamekit/saved_variables.h"
#include "platform/host/disk.h"

namespace vn::gamekit {

namespace {

class Sources {
 public:
  explicit Sources(const std::string& folder)
      : project([this](const std::string& name) { return read(name); }), folder_(folder) {
    if (!std::filesystem::is_directory(folder)) throw std::runtime_error("there is no folder " + folder);
    scripts_ = named(".SCRIPT");
    scenes_ = named(".SCENE");
    if (scripts_.empty()) throw std::runtime_error("there is no file NAME.script in " + folder);
    for (const std::map<std::string, std::string> texts = readAll(scripts_); const auto& [name, file] : scripts_)
      project.add(name, file, texts.at(name));
    if (std::filesystem::exists(folder + "/" + kSavedVariablesFile)) savedBefore_ = read(kSavedVariablesFile);
    std::erase(savedBefore_, '\r');
    saved_ = project.orderSavedVariables(savedBefore_, notes_);
  }

  // The places in saves that new variables have got are theirs for good.
  void keepSavedVariables() const {
    for (const std::string& note : notes_) std::fprintf(stderr, "gamekit script: %s\n", note.c_str());
    // Half a file would give the variables of all saves other places.
    const std::string file = folder_ + "/" + kSavedVariablesFile;
    if (saved_ != savedBefore_ && !replaceFile(*makeHostDisk(), file, asBytes(saved_), Links::kFollow))
      throw std::runtime_error("cannot write " + file);
  }

  std::map<std::string, std::string> scenes() const {
    if (scenes_.empty()) throw std::runtime_error("there is no file NAME.scene in " + folder_);
    return readAll(scenes_);
  }

  // Tells what the sources name and nobody has made. `target` is the SCRIPT folder of a game, whose files lie around
  // it.
  void tellMissing(const char* command, const std::string& target, const std::map<std::string, SceneFile>& made = {}) {
    constexpr size_t kMost = 30;
    GameParts game{.folder = std::filesystem::weakly_canonical(target).parent_path().string()};
    for (const auto& [name, file] : scripts_) game.scripts.insert(inCapitals(name));
    for (const auto& [name, file] : scenes_) game.scenes[inCapitals(name)];
    for (const auto& [name, scene] : made) game.scenes[inCapitals(name)] = scene.parts;
    std::vector<Mention> mentions = places_;
    std::ranges::move(project.takeMentions(), std::back_inserter(mentions));
    const std::vector<std::string> lines = missing(mentions, game);
    for (size_t i = 0; i < std::min(lines.size(), kMost); ++i)
      std::fprintf(stderr, "gamekit %s: warning: %s\n", command, lines[i].c_str());
    if (lines.size() > kMost)
      std::fprintf(stderr, "gamekit %s: warning: and %zu more\n", command, lines.size() - kMost);
  }

  // What the scripts alone name, "gamekit script" tells about. Scenes find files where scripts let them be searched.
  void passScripts() {
    for (const Mention& mention : project.takeMentions())
      if (mention.what == kSearchFolder || mention.what == kArchive) places_.push_back(mention);
  }

  ScriptProject project;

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

  const std::string folder_;
  Files scripts_, scenes_;
  std::string savedBefore_, saved_;
  std::vector<std::string> notes_;
  std::vector<Mention> places_;
};

}  // namespace

int script(Arguments arguments) {
  const std::vector<std::string>& folders = arguments.files(2);
  Sources sources(folders[0]);
  const std::map<std::string, Bytes> files = sources.project.build();
  sources.keepSavedVariables();
  for (const auto& [name, data] : files) writeFile(folders[1] + "/" + name, data);
  // What the sources no longer say must not go on: an old list of voices silences the others.
  for (const char* name : {"USER_VAR.SOB", "VOICEINF.DAT", "SOB_INIT.DAT"})
    if (!files.contains(name)) std::filesystem::remove(folders[1] + "/" + name);
  sources.tellMissing("script", folders[1]);
  return 0;
}

int scene(Arguments arguments) {
  const std::vector<std::string>& folders = arguments.files(2);
  Sources sources(folders[0]);
  sources.project.build();  // scenes call the functions of the library
  sources.passScripts();
  const std::map<std::string, SceneFile> scenes = makeScenes(sources.project, sources.scenes());
  for (const auto& [name, made] : scenes) writeFile(folders[1] + "/" + name + ".TOB", made.data);
  writeFile(folders[1] + "/NVS_INIT.DAT", sceneList(scenes));
  sources.tellMissing("scene", folders[1], scenes);
  return 0;
}

}  // namespace vn::gamekit
