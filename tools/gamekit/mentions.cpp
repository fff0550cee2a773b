#include "gamekit/mentions.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <memory>
#include <utility>

#include "base/text.h"
#include "display/images/ymg.h"
#include "gamekit/gamekit.h"
#include "gamekit/guess.h"
#include "gamekit/reference.h"
#include "platform/encoding.h"
#include "platform/host/disk.h"
#include "resources/yrc_archive.h"
#include "scenario/nvs/screen_layout.h"

namespace vn::gamekit {

namespace {

namespace fs = std::filesystem;

// A file that sources name. What is packed in an archive has no beginning that can be read by itself.
struct NamedFile {
  bool isThere = false, archived = false;
  Bytes begin = {};
};

// A game's files, on the disk and in the archives beside its settings.
class GameFiles {
 public:
  // `ownFolders`: archives that scripts open, and that may stand for the folders of their names.
  GameFiles(const std::string& folder, const std::set<std::string>& ownFolders) : folder_(folder) {
    if (folder.empty() || !disk_->find(folder + "/USER.CFG")) return;
    known_ = true;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      const std::string name = inCapitals(entry.path().lexically_relative(folder).generic_string());
      if (entry.is_directory()) continue;
      files_.insert(name);
      named_.emplace(inCapitals(entry.path().filename().string()), name);
      if (entry.path().parent_path() != folder || !name.ends_with(".YRC")) continue;
      int error = 0;
      std::shared_ptr<HostFile> data = disk_->open(entry.path().string(), OpenMode::kRead);
      auto archive = data ? YrcDecoderObject().OpenArchive(fromUtf8(name), std::move(data), error) : nullptr;
      known_ = known_ && archive;  // one with keys may hold everything
      archives_.emplace_back(ownFolders.contains(name) ? name.substr(0, name.rfind('.')) + "/" : "",
                             std::move(archive));
    }
  }

  bool hasArchive(const std::string& name) const { return !known_ || files_.contains(withSlashes(name)); }

  // Also below the folders that the scripts let the game search. Thousands of lines name the same few files.
  const NamedFile& find(const std::string& path, const std::vector<std::string>& searched) {
    const auto [found, isNew] = found_.try_emplace(withSlashes(path));
    if (isNew) found->second = known_ ? look(found->first, searched) : NamedFile{.isThere = true};
    return found->second;
  }

  // Where a file of that name lies, or of one that ends as such files do; nothing when there is none.
  std::string placeOf(const std::string& path, std::string_view what) const {
    static constexpr std::pair<std::string_view, const char*> kUsualEnds[] = {
        {"picture", ".YMG"}, {"sound", ".OGG"},     {"movie", ".MPG"},
        {"parts", ".TXT"},   {"animation", ".YND"}, {"layout", ".GMP"}};
    std::string name = withSlashes(path);
    name.erase(0, name.rfind('/') + 1);
    const auto end = std::ranges::find(kUsualEnds, what, &std::pair<std::string_view, const char*>::first);
    if (name.find('.') == std::string::npos && end != std::end(kUsualEnds)) name += end->second;
    const auto found = named_.find(name);
    return found == named_.end() ? "" : found->second;
  }
  // Plug-ins may show any picture.
  bool hasPlugins() const {
    const auto first = files_.lower_bound("PLUGIN/");
    return first != files_.end() && first->starts_with("PLUGIN/");
  }

 private:
  NamedFile look(const std::string& path, const std::vector<std::string>& searched) const {
    constexpr size_t kBegin = 4096;
    NamedFile file{.isThere = true, .begin = Bytes(kBegin)};
    std::vector<std::string> places = {path};
    for (const std::string& folder : searched)
      places.push_back(withSlashes(folder) + (folder.ends_with('/') ? "" : "/") + path);
    if (const auto place = std::ranges::find_if(places, [&](const auto& each) { return files_.contains(each); });
        place != places.end()) {
      const auto data = disk_->open(disk_->find(folder_ + "/" + *place).value_or(""), OpenMode::kRead);
      file.begin.resize(data ? data->readAt(0, file.begin) : 0);
      return file;
    }
    for (const auto& [own, archive] : archives_)
      for (const size_t begin : {size_t{0}, path.starts_with(own) ? own.size() : 0}) {
        std::string name = fromUtf8(path.substr(begin));
        for (size_t at = 0; (at = findCharacter(name, '/', at)) != std::string::npos;) name[at] = '\\';
        if (!archive->HasName(name)) continue;
        const std::unique_ptr<Stream> stream = archive->OpenEntryStreamByName(name);
        file.archived = true;
        file.begin.resize(stream ? stream->Read(file.begin.data(), kBegin) : 0);
        return file;
      }
    return {};
  }

  // In capitals, as the names are kept.
  static std::string withSlashes(const std::string& path) {
    std::string name = inCapitals(path);
    std::ranges::replace(name, '\\', '/');
    return name;
  }

  const std::string folder_;
  const std::unique_ptr<Disk> disk_ = makeHostDisk();
  std::vector<std::pair<std::string, std::unique_ptr<ArchiveReader>>> archives_;  // CG.YRC may stand for "CG/"
  std::set<std::string> files_;                                                   // "CG/SEA.YMG"
  std::map<std::string, std::string> named_;                                      // by their own names
  std::map<std::string, NamedFile> found_;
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

// Why games cannot play or show a file, by its first bytes or else by its name; nothing when they can.
std::string wrongKind(std::string_view what, const std::string& path, const NamedFile& file) {
  const std::string name = inCapitals(path), end = name.substr(std::min(name.rfind('.'), name.size()));
  const std::string_view begin = asText(file.begin);
  const std::string which = begin.empty() ? end + " files" : path;
  const auto endsWith = [&](std::initializer_list<std::string_view> ends) {
    return end.empty() || std::ranges::find(ends, end) != ends.end();
  };
  if (what == "sound" || what == "music" || what == "voice") {
    if (begin.empty() ? endsWith({".OGG"}) : begin.find("\1vorbis") != begin.npos) return {};
    return "games cannot play " + which + ": theirs are Ogg Vorbis, and end with .OGG";
  }
  if (what == "picture") {
    if (begin.empty() ? endsWith({".YMG", ".BMP"}) : begin.starts_with("YMG") || begin.starts_with("BM")) return {};
    return "games cannot show " + which + ": " + (end == ".PNG" ? "" : "save it as PNG, and ") +
           "gamekit picture makes one that ends with .YMG";
  }
  if (what == "movie" && !endsWith({".MPG", ".MPEG", ".MPV", ".DAT", ".AVI", ".MOV", ".MP4", ".WMV", ".ASF", ".WMA"}))
    return "games cannot play " + end + " files: make it an .MPG or .MP4";
  if (what == "movie" && file.archived && !endsWith({".MPG", ".MPEG", ".MPV", ".DAT", ".AVI", ".MOV", ".MP4"}))
    return "games cannot play " + path + " out of an archive: gamekit help scene";
  return {};
}

// A person's picture whose left top corner would be that of the screen when he stands in the middle.
bool hasNoPlace(const NamedFile& file) {
  YmgHeader header;
  return readYmgHeader(file.begin, header) == kYgpDone && header.offsetX == 0 && header.offsetY == 0 &&
         header.width < kScreenMiddle.x;
}

std::string folderOf(const std::string& path) { return inCapitals(path.substr(0, path.find_last_of("/\\") + 1)); }

}  // namespace

std::vector<std::string> missing(const std::vector<Mention>& mentions, const GameParts& game) {
  // Files are often made last, and labels may be there for their author: thousands of either hide nothing else.
  constexpr size_t kMostNamed = 20;
  struct WrongFiles {
    std::string kind, line;  // what is wrong with them; it tells the first one, and names the others
    size_t others = 0;
  };
  std::vector<WrongFiles> wrongFiles;
  std::vector<std::string> lines, labels;
  std::set<std::string> told;
  std::set<std::string> ownFolders;
  if (std::ranges::find(mentions, kOwnFolder, &Mention::what) != mentions.end())
    for (const Mention& each : mentions)
      if (each.what == kArchive) ownFolders.insert(inCapitals(each.name));
  GameFiles files(game.folder, ownFolders);
  std::vector<std::string> searched;
  std::set<std::pair<std::string, std::string>> named;  // labels and their scenes, "" for any
  bool anyLabel = false, unpacked = false;
  for (const Mention& mention : mentions) {
    if (mention.what == kSearchFolder) searched.push_back(mention.name);
    if (mention.what == "label") named.emplace(mention.name, inCapitals(mention.scene));
    anyLabel |= mention.what == kAnyLabel;
    unpacked |= mention.what == kArchive && !files.hasArchive(mention.name);
  }
  const auto lineOf = [](const Mention& mention, const std::string& what, const char* is = "there is no ") {
    return mention.place.text() + ": " + is + what;
  };
  const auto tell = [&](const Mention& mention, const std::string& what, const char* is = "there is no ") {
    const std::string line = lineOf(mention, what, is);
    if (told.insert(line).second) (mention.what == kIdleLabel ? labels : lines).push_back(line);
  };
  const auto tellFile = [&](const Mention& mention, const std::string& kind, const std::string& what,
                            const char* is = "there is no ") {
    if (!told.insert(kind + "\n" + mention.name).second) return;
    const auto known = std::ranges::find(wrongFiles, kind, &WrongFiles::kind);
    if (known == wrongFiles.end())
      wrongFiles.push_back({kind, lineOf(mention, what, is)});
    else if (++known->others <= kMostNamed)
      known->line += (known->others == 1 ? " (also " : ", ") + mention.name + " in " + mention.place.text();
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
    } else if (mention.what == kNote) {
      tell(mention, mention.name, "");
    } else if (mention.what == kPlaced) {
      if (hasNoPlace(files.find(mention.name, searched)))
        tellFile(mention, kPlaced,
                 "nobody stands there: " + mention.name +
                     " has no place of its own, which gamekit picture gives it with --offset=X,Y",
                 "");
    } else if (mention.what == kUnheard) {
      tellFile(mention, kUnheard, "nobody hears the voice " + mention.name + ": no `speaker` has such a beginning", "");
    } else if (mention.what == kIdleLabel) {
      const bool isNamed =
          anyLabel || named.contains({mention.name, ""}) || named.contains({mention.name, inCapitals(mention.scene)});
      if (!isNamed) tell(mention, "no scene names the label '" + mention.name + "'; \\* is a *", "");
    } else if (mention.what == kArchive) {
      if (!files.hasArchive(mention.name))
        tell(mention, "archive " + mention.name +
                          " in the game's folder yet: gamekit pack makes it, and then missing files are told");
    } else if (mention.what == "argb") {  // no alpha
      tell(mention,
           "nothing is seen of " + mention.name + ": 0xFF" + std::string(8 - mention.name.size(), '0') +
               mention.name.substr(2) + " is that colour",
           "");
    } else if (const std::string meant = effectMeant(mention.what, mention.name); !meant.empty()) {
      tell(mention, mention.what + " '" + mention.name + "'" + meant);
    } else if (const std::vector<std::string> paths = filesOf(mention); !paths.empty()) {
      const auto there =
          std::ranges::find_if(paths, [&](const auto& path) { return files.find(path, searched).isThere; });
      const std::string& path = there == paths.end() ? paths[0] : *there;
      const std::string wrong = files.hasPlugins() ? "" : wrongKind(mention.what, path, files.find(path, searched));
      const std::string kind = mention.what == "parts" ? "text" : mention.what;
      if (!wrong.empty()) tellFile(mention, kind + name.substr(std::min(name.rfind('.'), name.size())), wrong, "");
      if (!wrong.empty() || there != paths.end() || unpacked) continue;
      // "SE\rain.ogg" has the sign of a line's end in it.
      const bool escaped = std::ranges::any_of(paths[0], [](char c) { return c == '\n' || c == '\r' || c == '\t'; });
      const std::string place = escaped ? "" : files.placeOf(paths[0], mention.what);
      const std::string file = kind + " " + paths[0] + " in the game's folder";
      if (escaped)
        tellFile(mention, kind + " \\", kind + " of that name: write / between a folder and a file");
      else if (!place.empty())
        tellFile(mention, folderOf(paths[0]) + " " + folderOf(place), file + "; is '" + place + "' meant?");
      else
        tellFile(mention, kind, file);
    }
  }
  for (const auto& [kind, line, others] : wrongFiles)
    lines.push_back(line + (others > kMostNamed ? " and " + std::to_string(others - kMostNamed) + " more" : "") +
                    (others > 0 ? ")" : ""));
  lines.insert(lines.end(), labels.begin(), labels.end());
  return lines;
}

}  // namespace vn::gamekit
