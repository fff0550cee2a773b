#include "gamekit/folder_update.h"

#include <filesystem>
#include <set>
#include <sstream>

#include "gamekit/gamekit.h"
#include "platform/host/disk.h"

namespace vn::gamekit {

namespace fs = std::filesystem;

namespace {

// "1b2f08c4 START.TOB"
std::string lineOf(ByteView data, const std::string& name) {
  std::ostringstream line;
  line << std::hex << checksum(data) << ' ' << name << '\n';
  return line.str();
}

// The note stands behind an empty line.
constexpr std::string_view kBeforeNote = "\n\n";

std::string lastList(const std::string& folder) {
  const std::string path = folder + "/" + kBuiltFiles;
  return fs::exists(path) ? std::string(asText(readFile(path))) : "";
}

struct UnseenFolder {
  const std::string path;
  ~UnseenFolder() {
    std::error_code error;
    fs::remove_all(path, error);
  }
};

}  // namespace

std::string lastNote(const std::string& folder) {
  const std::string list = lastList(folder);
  const size_t at = list.find(kBeforeNote);
  return at == list.npos ? "" : list.substr(at + kBeforeNote.size());
}

std::vector<std::string> updateFolder(const std::string& folder, const std::string& sources,
                                      std::map<std::string, Bytes> files, const std::string& note,
                                      const std::function<void()>& keepMore) {
  fs::create_directories(folder);
  const std::string old = lastList(folder), head = lineOf(asBytes(fs::relative(sources, folder).string()), "");
  std::string list = head;
  for (const auto& [name, data] : files) list += lineOf(data, name);
  list += "\n" + note;
  files[kBuiltFiles] = Bytes(list.begin(), list.end());

  // What stands in the old list, too, and is still as it was made.
  const auto isOwn = [&](const std::string& name) {
    return old.starts_with(head) && old.find(' ' + name + '\n') != old.npos &&
           old.find('\n' + lineOf(readFile(folder + "/" + name), name)) != old.npos;
  };
  std::set<std::string> made;  // as the game finds them
  for (const auto& [name, data] : files) made.insert(inCapitals(name));
  std::vector<std::string> replaced, others;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
    const std::string name = entry.path().filename().string(), end = inCapitals(entry.path().extension().string());
    if (made.contains(inCapitals(name))) {
      check(!entry.is_directory(), entry.path().string() + " is a folder");
      replaced.push_back(name);
    } else if (entry.is_regular_file() && (end == ".SOB" || end == ".TOB" || end == ".DAT")) {
      (isOwn(name) ? replaced : others).push_back(name);
    }
  }

  const UnseenFolder unseen{makeHostDisk()->unfinishedFile(folder + "/" + kBuiltFiles)};
  for (const auto& [name, data] : files) writeFile(unseen.path + "/new/" + name, data);
  fs::create_directory(unseen.path + "/old");
  std::vector<std::pair<std::string, std::string>> moves;
  for (const std::string& name : replaced) moves.emplace_back(folder + "/" + name, unseen.path + "/old/" + name);
  for (const auto& [name, data] : files) moves.emplace_back(unseen.path + "/new/" + name, folder + "/" + name);
  size_t done = 0;
  try {
    for (; done < moves.size(); ++done) fs::rename(moves[done].first, moves[done].second);
    keepMore();
  } catch (...) {
    while (done-- > 0) fs::rename(moves[done].second, moves[done].first);
    throw;
  }
  return others;
}

}  // namespace vn::gamekit
