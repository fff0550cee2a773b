#include "gamekit/mentions.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <utility>

#include "base/text.h"
#include "gamekit/gamekit.h"
#include "gamekit/guess.h"
#include "gamekit/reference.h"
#include "platform/encoding.h"
#include "platform/host/disk.h"
#include "resources/yrc_archive.h"

namespace vn::gamekit {

namespace {

namespace fs = std::filesystem;

// A game's files, on the disk and in the archives beside its settings.
class GameFiles {
 public:
  explicit GameFiles(std::string folder) : folder_(std::move(folder)) {
    if (folder_.empty() || !disk_->find(folder_ + "/USER.CFG")) return;
    known_ = true;
    for (const FileFacts& file : disk_->list(folder_)) {
      if (file.folder || !toUpper(file.name).ends_with(".YRC")) continue;
      int error = 0;
      std::shared_ptr<HostFile> data = disk_->open(folder_ + "/" + toUtf8(file.name), OpenMode::kRead);
      archives_.push_back(data ? YrcDecoderObject().OpenArchive(file.name, std::move(data), error) : nullptr);
      known_ = known_ && archives_.back();  // one with keys may hold everything
    }
  }

  bool mayHave(const std::string& path) {
    std::string name = fromUtf8(path);
    for (size_t at = 0; (at = findCharacter(name, '/', at)) != std::string::npos;) name[at] = '\\';
    // MAIN may have said that a folder or an archive is searched, too: then the end of the path is enough.
    const auto holds = [&](const auto& archive) { return archive->HasName(name); };
    if (!known_ || std::ranges::any_of(archives_, holds)) return true;
    std::string host = toUtf8(name);
    std::ranges::replace(host, '\\', '/');
    if (disk_->find(folder_ + "/" + host)) return true;
    return std::ranges::any_of(disk_->list(folder_), [&](const FileFacts& file) {
      return file.folder && disk_->find(folder_ + "/" + toUtf8(file.name) + "/" + host);
    });
  }

 private:
  const std::string folder_;
  const std::unique_ptr<Disk> disk_ = makeHostDisk();
  std::vector<std::unique_ptr<ArchiveReader>> archives_;
  bool known_ = false;
};

// The files that a word stands for, of which one must be there.
std::vector<std::string> filesOf(const Mention& mention) {
  static constexpr std::string_view kFiles[] = {"picture", "sound", "movie", "parts", "animation", "layout"};
  if (std::ranges::find(kFiles, mention.what) != std::end(kFiles)) return {mention.name};
  if (mention.what == "voice") return {"VOICE/" + mention.name + ".OGG"};
  if (mention.what != "music") return {};
  const int number = std::atoi(mention.name.c_str());
  if (number == 0) return {mention.name};
  std::vector<std::string> files;
  for (const char* part : {"", "B"}) {
    char name[32];
    std::snprintf(name, sizeof(name), "BGM/BGM%02d%s.OGG", number, part);
    files.push_back(name);
  }
  return files;
}

}  // namespace

std::vector<std::string> missing(const std::vector<Mention>& mentions, const GameParts& game) {
  std::vector<std::string> lines;
  GameFiles files(game.folder);
  const auto tell = [&](const Mention& mention, const std::string& what) {
    const std::string line = mention.place.file + ":" + std::to_string(mention.place.line) + ": there is no " + what;
    if (std::ranges::find(lines, line) == lines.end()) lines.push_back(line);
  };
  for (const Mention& mention : mentions) {
    const std::string name = inCapitals(mention.name);
    Guess guess(name);
    if (mention.what == "script") {
      if (game.scripts.contains(name)) continue;
      for (const std::string& each : game.scripts) guess.offer(each);
      tell(mention, "script '" + mention.name + "' among the sources" + guess.text());
    } else if (mention.what == "scene") {
      if (game.scenes.empty() || game.scenes.contains(name)) continue;
      for (const auto& [each, labels] : game.scenes) guess.offer(each);
      tell(mention, "scene '" + mention.name + "' among the sources" + guess.text());
    } else if (mention.what == "label") {
      const auto hasLabel = [&](const auto& scene) { return scene.second.contains(mention.name); };
      const auto scene = game.scenes.find(inCapitals(mention.scene));
      const bool isThere = !mention.scene.empty() ? scene == game.scenes.end() || hasLabel(*scene)
                                                  : std::ranges::any_of(game.scenes, hasLabel);
      if (isThere) continue;
      const std::string where = mention.scene.empty() ? "any scene" : "the scene '" + mention.scene + "'";
      tell(mention, "label '" + mention.name + "' in " + where);
    } else if (const std::string meant = effectMeant(mention.what, mention.name); !meant.empty()) {
      tell(mention, mention.what + " '" + mention.name + "'" + meant);
    } else if (const std::vector<std::string> paths = filesOf(mention); !paths.empty()) {
      if (std::ranges::any_of(paths, [&](const std::string& path) { return files.mayHave(path); })) continue;
      // "SE\rain.ogg" has the sign of a line's end in it.
      const bool escaped = std::ranges::any_of(paths[0], [](char c) { return c == '\n' || c == '\r' || c == '\t'; });
      tell(mention, escaped ? mention.what + " of that name: write / between a folder and a file"
                            : mention.what + " " + paths[0] + " in the game's folder");
    }
  }
  return lines;
}

}  // namespace vn::gamekit
