#include "resources/file_list.h"

#include <algorithm>
#include <cstring>

#include "base/text.h"
#include "platform/encoding.h"

namespace vn {

struct FileList::Scanned {
  FileSystem& files;
  const std::string base;            // the scanned folder; a path has at most kMaxPath bytes with it
  const std::string patternFolders;  // that the pattern begins with, each with its '\'
  const std::string pattern;
  const FolderMode mode;
  const bool recursive;
  const std::function<bool()>& goesOn;
  bool stopped = false;
  std::vector<FileListRecord> records;
  std::string names;           // one behind the other, each with its zero
  std::vector<HostPath> open;  // the folders that lead to the current one, as they really lie

  void add(const std::string& name, const FileFacts& facts) {
    // Every file counts as not yet backed up, as it does on the old system after each change.
    const uint8_t attributes = (facts.folder ? 16 : 8) | (facts.hidden ? 2 : 0) | (facts.readOnly ? 1 : 0);
    const uint32_t size = facts.folder ? 0 : static_cast<uint32_t>(facts.size);
    records.push_back({nullptr, localTime(facts.written), size, attributes});
    names.append(name.c_str(), name.size() + 1);
  }

  // A link to a folder that holds one of the open ones would lead round in a circle.
  bool leadsBack(const HostPath& target) const {
    const HostPath below = target.ends_with('/') ? target : target + '/';
    return std::any_of(open.begin(), open.end(),
                       [&](const HostPath& folder) { return (folder + '/').starts_with(below); });
  }

  bool fits(const std::string& name) const { return base.size() + name.size() <= kMaxPath; }

  void scan(const HostPath& folder, const std::string& below) {
    stopped = stopped || !goesOn();
    const std::optional<HostPath> real = stopped ? std::nullopt : files.disk().target(folder);
    if (!real || leadsBack(*real)) return;
    open.push_back(*real);
    const std::vector<FileFacts> entries = files.disk().list(folder);
    if (mode != FolderMode::kFilesOnly || recursive) {
      for (const FileFacts& entry : entries) {
        const std::string name = below + entry.name + '\\';
        if (!entry.folder || !fits(name)) continue;
        if (mode != FolderMode::kFilesOnly) add(name, entry);
        if (recursive) scan(folder + '/' + toUtf8(entry.name), name);
      }
    }
    if (mode != FolderMode::kFoldersOnly) addFiles(patternFolders.empty() ? entries : listBelow(below), below);
    open.pop_back();
  }

  std::vector<FileFacts> listBelow(const std::string& below) {
    const std::optional<HostPath> path = files.paths().toExisting(base + below + patternFolders);
    return path ? files.disk().list(*path) : std::vector<FileFacts>();
  }

  void addFiles(const std::vector<FileFacts>& entries, const std::string& below) {
    for (const FileFacts& entry : entries)
      if (!entry.folder && fits(below + entry.name) && matchesPattern(entry.name, pattern))
        add(below + entry.name, entry);
  }
};

uint32_t FileList::Scan(std::optional<std::string_view> folder, std::optional<std::string_view> pattern,
                        FolderMode mode, bool recursive, const std::function<bool()>& goesOn) {
  std::string full = files_.paths().baseDirectory();
  if (folder && !files_.paths().MakeFullPath(full, *folder)) return 0;
  endWithSeparator(full);
  if (full.size() > kMaxPath) return 0;
  Clear();
  const std::optional<HostPath> path = files_.paths().toExisting(full);
  if (!path) return 0;
  std::string folders(pattern.value_or("*.*"));
  const std::string names = GetFileNamePart(folders, false);
  folders.resize(folders.size() - names.size());
  Scanned result{files_, full, folders, names, mode, recursive, goesOn, false, {}, {}, {}};
  result.scan(*path, {});
  if (result.stopped || result.records.empty()) return 0;

  names_ = MemoryBlock(memory_, static_cast<uint32_t>(result.names.size()));
  if (!names_) return 0;
  std::memcpy(names_.data(), result.names.data(), result.names.size());
  const char* name = reinterpret_cast<const char*>(names_.data());
  for (FileListRecord& record : result.records) {
    record.name = name;
    name += std::strlen(name) + 1;
  }
  records_ = std::move(result.records);
  return static_cast<uint32_t>(records_.size());
}

void FileList::Clear() {
  records_.clear();
  names_.reset();
}

}  // namespace vn
