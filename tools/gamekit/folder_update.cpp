#include "gamekit/folder_update.h"

#include <filesystem>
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

struct UnseenFolder {
  const std::string path;
  ~UnseenFolder() {
    std::error_code error;
    fs::remove_all(path, error);
  }
};

}  // namespace

std::vector<std::string> updateFolder(const std::string& folder, const std::string& sources,
                                      std::map<std::string, Bytes> files, const std::function<void()>& keepMore) {
  fs::create_directories(folder);
  const std::string listPath = folder + "/" + kBuiltFiles;
  const std::string old = fs::exists(listPath) ? std::string(asText(readFile(listPath))) : "";
  std::string list = lineOf(asBytes(fs::relative(sources, folder).string()), "");
  const bool isOwn = old.starts_with(list);
  std::vector<fs::path> gone;
  std::vector<std::string> unknown;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder)) {
    const std::string name = entry.path().filename().string(), end = inCapitals(entry.path().extension().string());
    if (files.contains(name)) {
      check(!entry.is_directory(), entry.path().string() + " is a folder");
    } else if (entry.is_regular_file() && (end == ".SOB" || end == ".TOB" || end == ".DAT")) {
      if (old.empty()) unknown.push_back(name);
      if (isOwn && old.find('\n' + lineOf(readFile(entry.path().string()), name)) != old.npos)
        gone.push_back(entry.path());
    }
  }
  for (const auto& [name, data] : files) list += lineOf(data, name);
  files[kBuiltFiles] = Bytes(list.begin(), list.end());

  const UnseenFolder unseen{makeHostDisk()->unfinishedFile(listPath)};
  for (const auto& [name, data] : files) writeFile(unseen.path + "/" + name, data);
  keepMore();
  // First what is gone: where letters have no case, it may have the name of a new file.
  for (const fs::path& path : gone) fs::remove(path);
  for (const auto& [name, data] : files) fs::rename(unseen.path + "/" + name, folder + "/" + name);
  return unknown;
}

}  // namespace vn::gamekit
