// gamekit build: all sources of a folder become the files of a game's SCRIPT folder. Scripts and scenes together,
// always: scenes hold the places of the scripts' variables.
#include "gamekit/build.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <iterator>
#include <optional>
#include <ranges>

#include "base/text.h"
#include "gamekit/folder_update.h"
#include "gamekit/mentions.h"
#include "gamekit/saved_variables.h"
#include "platform/encoding.h"
#include "platform/host/disk.h"
#include "resources/yrc_archive.h"

namespace vn::gamekit {

namespace {

constexpr char kVariables[] = "USER_VAR.SOB";

// As a game would find it, which ignores case. What is not there yet is made with this name.
std::string existing(const std::string& path) { return makeHostDisk()->find(path).value_or(path); }

// Of the game whose SCRIPT folder this is.
std::string gameOf(const std::string& scripts) {
  return std::filesystem::weakly_canonical(scripts).parent_path().string();
}

// What the game finds in its SCRIPT folder, on the disk or in an archive that opens by itself; nothing when there is
// none.
Bytes fileOf(const std::string& scripts, const std::string& name) {
  const std::unique_ptr<Disk> disk = makeHostDisk();
  if (const auto file = disk->find(scripts + "/" + name)) return readFile(*file);
  const auto pathOf = [&](const std::string& archive) { return disk->find(gameOf(scripts) + "/" + archive); };
  std::vector<std::string> archives = {"SCRIPT.YRC"};  // the highest patch, which the game asks first, is the last
  for (std::string patch = "PATCH.YRC"; pathOf(patch); patch = "PATCH" + std::to_string(archives.size()) + ".YRC")
    archives.push_back(patch);
  for (const std::string& archive : std::views::reverse(archives)) {
    const auto path = pathOf(archive);
    int error = 0;
    const auto reader =
        path ? YrcDecoderObject().OpenArchive(archive, disk->open(*path, OpenMode::kRead), error) : nullptr;
    MemoryBlock file;
    for (const std::string folder : {"SCRIPT\\", ""})
      if (reader && reader->ReadEntryByName(folder + fromUtf8(name), heapBlocks(), file) == 0)
        return Bytes(file.bytes().begin(), file.bytes().end());
  }
  return {};
}

// Whether saves hold any variable of this table.
bool holdsSaved(const Bytes& variables) {
  ByteReader table(variables);
  table.skip(4);
  table.skip(table.u32());
  for (uint32_t left = table.u32(); left > 0 && table.ok(); --left) {
    table.skip(1);
    if (table.u8() != 0) return true;
    table.skip(8);
  }
  return false;
}

class Sources {
 public:
  // `target` is the SCRIPT folder of a game, whose files lie around it.
  Sources(const std::string& folder, const std::string& target)
      : project_([this](const std::string& name) { return read(name); }), folder_(folder), target_(target) {
    if (!std::filesystem::is_directory(folder)) throw std::runtime_error("there is no folder " + folder);
    scripts_ = named(".SCRIPT");
    scenes_ = named(".SCENE");
    if (scripts_.empty()) throw std::runtime_error("there is no file NAME.script in " + folder);
    for (const std::map<std::string, std::string> texts = readAll(scripts_); const auto& [name, file] : scripts_)
      project_.add(name, file, texts.at(name));
    if (std::filesystem::exists(folder + "/" + kSavedVariablesFile)) savedBefore_ = read(kSavedVariablesFile);
    if (savedBefore_) std::erase(*savedBefore_, '\r');
    const std::string last = savedBefore_ ? "" : lastNote(target);
    isOrderLost_ = !savedBefore_ && last.empty();
    if (!last.empty())
      notes_.push_back(folder + "/" + kSavedVariablesFile +
                       " was missing, and is made again as the last build had it: saves need it");
    saved_ = project_.orderSavedVariables(savedBefore_.value_or(last), notes_);
  }

  std::map<std::string, Bytes> build() {
    std::map<std::string, Bytes> files = project_.build();
    const std::map<std::string, SceneFile> scenes = makeScenes(project_, readAll(scenes_));
    for (const auto& [name, scene] : scenes) {
      files[name + ".TOB"] = scene.data;
      parts_[inCapitals(name)] = scene.parts;
    }
    if (!scenes.empty()) files["NVS_INIT.DAT"] = sceneList(scenes);
    if (isOrderLost_ && files.contains(kVariables)) checkOrder(files);
    return files;
  }

  const std::string& savedVariables() const { return saved_; }
  // The places in saves that new variables have got are theirs for good.
  void keepSavedVariables() const {
    // Half a file would give the variables of all saves other places.
    const std::string file = folder_ + "/" + kSavedVariablesFile;
    if (saved_ != savedBefore_.value_or("") && !replaceFile(*makeHostDisk(), file, asBytes(saved_), Links::kFollow))
      throw std::runtime_error("cannot write " + file);
    for (const std::string& note : notes_) std::fprintf(stderr, "gamekit build: %s\n", note.c_str());
  }

  // What the sources name and nobody has made.
  std::vector<std::string> missing() {
    GameParts game{.scenes = parts_, .folder = gameOf(target_)};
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

  // Saves tell nothing but the order: in another one players would find the values of other variables. Only where the
  // game was made of the same sources it is known to be that of the declarations.
  void checkOrder(const std::map<std::string, Bytes>& files) const {
    const auto isThere = [&](const auto& file) { return fileOf(target_, file.first) == file.second; };
    check(!holdsSaved(fileOf(target_, kVariables)) || std::ranges::all_of(files, isThere),
          folder_ + "/" + kSavedVariablesFile +
              " is missing, which tells whose values older saves hold: take it from a backup or an older commit. An "
              "empty one begins anew, and spoils older saves");
  }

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
  const std::string folder_, target_;
  Files scripts_, scenes_;
  std::map<std::string, SceneParts> parts_;
  std::optional<std::string> savedBefore_;
  std::string saved_;
  bool isOrderLost_ = false;
  std::vector<std::string> notes_;
};

}  // namespace

int build(Arguments arguments) {
  constexpr size_t kMostWarnings = 30;
  const std::vector<std::string>& folders = arguments.files(1, 2);
  const bool isGame = folders.size() == 1;
  const std::string from = isGame ? existing(folders[0] + "/source") : folders[0],
                    scripts = existing(folders.back() + "/SCRIPT");
  // Beside its SCRIPT folder nothing would be played.
  const std::string to = isGame || std::filesystem::is_directory(scripts) ? scripts : folders[1];
  Sources sources(from, to);
  std::string others;
  for (const std::string& name :
       updateFolder(to, from, sources.build(), sources.savedVariables(), [&] { sources.keepSavedVariables(); }))
    others += " " + to + "/" + name;
  std::vector<std::string> warnings;
  if (!others.empty())
    warnings.push_back("no source here makes" + others +
                       ": delete what is old; all sources of a game lie in one folder");
  std::ranges::copy(sources.missing(), std::back_inserter(warnings));
  for (size_t i = 0; i < std::min(warnings.size(), kMostWarnings); ++i)
    std::fprintf(stderr, "gamekit build: warning: %s\n", warnings[i].c_str());
  if (warnings.size() > kMostWarnings)
    std::fprintf(stderr, "gamekit build: warning: and %zu more\n", warnings.size() - kMostWarnings);
  return 0;
}

}  // namespace vn::gamekit
