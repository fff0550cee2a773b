/*
 * Finds a name by turning it into a row of full names, the base directory first and then the
 * search folders, and trying them on disk and after that in the mounted archives. Readers take the
 * lists through lists() and walk that snapshot without a lock, while change() edits a copy and
 * swaps it in. Archives are matched by text alone, so prefixes go through folderKey and names
 * through archiveName, which both give lower case.
 */
#include "resources/file_system.h"

#include <algorithm>

#include "base/text.h"
#include "platform/log.h"

namespace vn {

namespace {

// An index below 0 stands for the last element; nothing when there is none.
template <class List>
auto at(const List& list, int32_t index) {
  // With -1 and three elements this is 2. With an empty list size() - 1 wraps to the largest
  // size_t, which the check below turns into end().
  const size_t position = index < 0 ? list.size() - 1 : static_cast<size_t>(index);
  return position < list.size() ? list.begin() + position : list.end();
}

// The closing separator keeps a prefix from matching half a name: "c:\game\bg\" does not fit
// "c:\game\bgm\a.ogg", as "c:\game\bg" would.
std::string folderKey(std::string path) {
  endWithSeparator(path);
  return toLower(path);
}

// Calls `serve(reader, rest of the name)` for each archive whose folder holds the name, until one serves it.
template <class Mounts, class Serve>
bool askArchives(const Mounts& mounts, const std::string& fullName, Serve serve) {
  // A refusal passes the name on to the next mount. With the prefix "c:\game\" the name
  // "c:\game\bgm\a.ogg" is asked for as "bgm\a.ogg".
  for (const auto& mount : mounts)
    if (fullName.starts_with(mount.prefix) &&
        serve(*mount.reader, std::string_view(fullName).substr(mount.prefix.size())))
      return true;
  return false;
}

// The name as archives know it. Steps like ".." and doubled separators work there as they do on disk.
std::string archiveName(const std::string& fullPath) { return toLower(normalisePath(fullPath).value_or(fullPath)); }

// `block` changes only on success. An empty file ends in kYadNoMemory, since a block of size 0
// holds nothing.
int loadWhole(HostFile& file, BlockAllocator& memory, MemoryBlock& block) {
  const uint64_t size = file.size();
  if (size > UINT32_MAX) return kYadNoSize;
  MemoryBlock loaded(memory, static_cast<uint32_t>(size));
  if (!loaded) return kYadNoMemory;
  if (file.readAt(0, {loaded.data(), loaded.size()}) != size) return kYadReadFailed;
  block = std::move(loaded);
  return kYadOk;
}

}  // namespace

// decoders_ gets this object while lock_ and lists_ do not exist yet, so its constructor may not
// look up files. lists_ starts with an empty set rather than null, because readers and change()
// use it without a check.
FileSystem::FileSystem(Disk& disk, System& system)
    : disk_(disk),
      system_(system),
      paths_(disk, system),
      decoders_(*this, {"Yad", "DecodeObject"}),
      lists_(std::make_shared<Lists>()) {}

FileSystem::~FileSystem() = default;

std::shared_ptr<const FileSystem::Lists> FileSystem::lists() const {
  ScopedHold hold(lock_);
  return lists_;
}

template <class Change>
auto FileSystem::change(Change change) {
  // Copied before the lock is taken, so changes must come one at a time: of two at once, the later
  // swap would lose what the other did. Mounts in the copy share their readers.
  auto next = std::make_shared<Lists>(*lists());
  const auto result = change(*next);
  std::shared_ptr<const Lists> old = std::move(next);  // dropped after the lock: closing archives takes time
  // Declared after `old` and so destroyed before it, which is what puts the release of the former
  // lists outside the lock.
  ScopedHold hold(lock_);
  lists_.swap(old);
  return result;
}

std::vector<std::string> FileSystem::candidates(std::string_view name, const Lists& lists) const {
  std::vector<std::string> result(1);
  const int kind = paths_.MakeFullPath(result[0], name);
  if (kind == 0) return {};
  if (kind == 1) return result;  // absolute
  for (const std::string& folder : lists.folders) {
    std::string path;
    if (MakeFullPath(path, name, folder)) result.push_back(std::move(path));
  }
  return result;
}

std::unique_ptr<HostFile> FileSystem::openOnDisk(const std::string& fullPath) {
  const std::optional<HostPath> path = paths_.toExisting(fullPath);
  return path ? disk_.open(*path, OpenMode::kRead) : nullptr;
}

std::optional<FileFacts> FileSystem::factsOnDisk(const std::string& fullPath) {
  std::string folder = fullPath;
  const std::string name = SplitFileName(folder);
  if (name.empty()) return std::nullopt;  // a folder is found by its name alone, without a separator behind it
  if (name.find_first_of("*?") == std::string::npos) {
    const std::optional<HostPath> path = paths_.toExisting(fullPath);
    return path ? disk_.facts(*path) : std::nullopt;
  }
  const std::optional<HostPath> path = paths_.toExisting(folder);
  if (!path) return std::nullopt;
  if (matchesPattern(".", name)) return disk_.facts(*path);  // the folder itself comes first, even an empty one
  for (FileFacts& entry : disk_.list(*path))
    if (matchesPattern(entry.name, name)) return std::move(entry);
  return std::nullopt;
}

// Reading

std::unique_ptr<Stream> FileSystem::OpenStream(std::string_view name, PackedEntries packed, std::string* resolved,
                                               int* error) {
  int unused;
  int& code = error ? *error : unused;
  const auto lists = this->lists();
  const std::vector<std::string> names = candidates(name, *lists);
  code = names.empty() ? kYadBadArgument : kYadNotFound;
  for (const std::string& path : names) {
    std::shared_ptr<HostFile> file = openOnDisk(path);
    if (!file) continue;
    // The first file that opens ends the search, even when it is too large for a stream: no later
    // folder or archive steps in for it.
    code = file->size() > UINT32_MAX ? kYadNoSize : kYadOk;
    if (code) return nullptr;
    if (resolved) *resolved = path;
    return std::make_unique<FileStream>(std::move(file));
  }
  // Only after every name has failed on disk, so a file in the last search folder still goes
  // before an archive in the base directory.
  for (const std::string& path : names) {
    const std::string full = archiveName(path);
    std::unique_ptr<Stream> stream;
    askArchives(lists->mounts, full, [&](const ArchiveReader& reader, std::string_view entry) {
      int why = 0;
      stream = reader.OpenEntryStreamByName(entry, &why);
      // An entry that cannot be streamed is unpacked whole into the heap if the caller allows it;
      // else the next archive gets its turn.
      MemoryBlock block;
      if (!stream && why == kYadNotStreamable && packed == PackedEntries::kIntoMemory &&
          reader.ReadEntryByName(entry, heapBlocks(), block) == kYadOk)
        stream = std::make_unique<MemoryStream>(std::move(block));
      return stream != nullptr;
    });
    if (!stream) continue;
    code = kYadOk;
    if (resolved) *resolved = full;
    return stream;
  }
  return nullptr;
}

int FileSystem::LoadFile(std::string_view name, BlockAllocator& memory, MemoryBlock& block, std::string* resolved) {
  const auto lists = this->lists();
  const std::vector<std::string> names = candidates(name, *lists);
  if (names.empty()) return kYadBadArgument;
  for (const std::string& path : names) {
    const std::unique_ptr<HostFile> file = openOnDisk(path);
    if (!file) continue;
    // As in OpenStream, the first file that opens decides: if it cannot be loaded, its error is
    // returned and no archive is asked.
    const int code = loadWhole(*file, memory, block);
    if (code == kYadOk && resolved) *resolved = path;
    return code;
  }
  for (const std::string& path : names) {
    const std::string full = archiveName(path);
    const bool served = askArchives(lists->mounts, full, [&](const ArchiveReader& reader, std::string_view entry) {
      const int code = reader.ReadEntryByName(entry, memory, block);
      // kYadNotFound is the common case and stays quiet. Other errors are told only here, for the
      // caller gets kYadOk from a later archive or kYadNotFound.
      if (code != kYadOk && code != kYadNotFound)
        logWarning("archive entry cannot be read (" + std::to_string(code) + "): " + full);
      return code == kYadOk;
    });
    if (!served) continue;
    if (resolved) *resolved = full;
    return kYadOk;
  }
  return kYadNotFound;
}

// Search folders

int FileSystem::AddSearchFolder(std::string_view path, SearchPlace place) {
  std::string full;
  if (!paths_.MakeFullPath(full, path)) return 1;
  // Neither existence nor duplicates are checked: a folder added twice is searched twice and has
  // to be removed twice.
  return change([&](Lists& lists) {
    lists.folders.insert(place == SearchPlace::kBack ? lists.folders.end() : lists.folders.begin(), folderKey(full));
    return 0;
  });
}

int FileSystem::RemoveSearchFolder(std::string_view path) {
  std::string full;
  if (!paths_.MakeFullPath(full, path)) return 1;
  return change([&](Lists& lists) {
    const auto found = std::find(lists.folders.begin(), lists.folders.end(), folderKey(full));
    if (found == lists.folders.end()) return -1;
    lists.folders.erase(found);
    return 0;
  });
}

int FileSystem::RemoveSearchFolder(int32_t index) {
  return change([&](Lists& lists) {
    const auto found = at(lists.folders, index);
    if (found == lists.folders.end()) return -1;
    lists.folders.erase(found);
    return 0;
  });
}

std::optional<std::string> FileSystem::GetSearchFolder(int32_t index) const {
  const auto lists = this->lists();
  const auto found = at(lists->folders, index);
  return found == lists->folders.end() ? std::nullopt : std::optional(*found);
}

uint32_t FileSystem::GetSearchFolderCount() const { return static_cast<uint32_t>(lists()->folders.size()); }

void FileSystem::ClearSearchFolders() {
  change([](Lists& lists) {
    lists.folders.clear();
    return 0;
  });
}

// Look-up

int FileSystem::FindFile(std::string& out, std::string_view name, FileFacts* facts) {
  const std::vector<std::string> names = candidates(name, *lists());
  if (names.empty()) return 1;
  for (const std::string& path : names) {
    // Written before the look-up, so after a failure `out` holds the last name tried.
    out = path;
    const std::optional<FileFacts> found = factsOnDisk(path);
    if (!found) continue;
    if (facts) *facts = *found;
    return 0;
  }
  std::string unused;
  return paths_.MakeFullPath(unused, name) == 1 ? 2 : 3;
}

int FileSystem::FindFileAnywhere(std::string& out, std::string_view name, FileFacts* facts) {
  const int onDisk = FindFile(out, name, facts);
  // Found and bad path end here. Codes 2 and 3 both go on to the archives, and become 2 if none
  // has the name.
  if (onDisk <= 1) return onDisk;
  const auto lists = this->lists();
  for (const std::string& path : candidates(name, *lists)) {
    out = archiveName(path);
    if (askArchives(lists->mounts, out,
                    [](const ArchiveReader& reader, std::string_view entry) { return reader.HasName(entry); }))
      return -1;
  }
  return 2;
}

// A bad path gives no names, skips the loop and ends in 1 below, as an absolute name does; only a
// relative one ends in 2.
int FileSystem::OpenFileHandle(std::unique_ptr<HostFile>& file, std::string_view name, std::string* resolved) {
  const std::vector<std::string> names = candidates(name, *lists());
  for (const std::string& path : names) {
    file = openOnDisk(path);
    if (!file) continue;
    if (resolved) *resolved = path;
    return 0;
  }
  std::string unused;
  return paths_.MakeFullPath(unused, name) == 2 ? 2 : 1;
}

// Archives

int FileSystem::MountArchive(std::string_view path, int32_t archiveId, MountOptions options,
                             std::shared_ptr<ArchiveReader>* reader) {
  std::string full;
  if (FindFile(full, path) != 0) return kYadBadArgument;
  const std::shared_ptr<HostFile> file = openOnDisk(full);
  if (!file) return kYadNotFound;

  Mount mount{nullptr, full, archiveId};
  int code = kYadBadFormat;
  // A decoder that claims the extension has the only say: if it fails, its code is returned and
  // the others are not asked.
  if (const auto decoder = FindYadDecoderByExtension(path)) {
    mount.reader = decoder->OpenArchive(full, file, code);
  } else {
    int refused;
    for (const auto& record : decoders_.records())
      if ((mount.reader = record->object->OpenArchive(full, file, refused))) break;
  }
  if (!mount.reader) {
    logWarning("archive cannot be opened (" + std::to_string(code) + "): " + full);
    return code;
  }

  if (options.ownFolder)
    RemoveFileExtension(mount.prefix);
  else
    SplitFileName(mount.prefix);
  // C:\GAME\SCRIPT.YRC has become "C:\GAME\SCRIPT" or "C:\GAME\" by now, and the key is
  // "c:\game\script\" or "c:\game\".
  mount.prefix = folderKey(std::move(mount.prefix));
  if (reader) *reader = mount.reader;
  return change([&](Lists& lists) {
    // Archives on one drive stand together, in the order of their priority.
    const auto sameDrive = [&](const Mount& other) { return other.prefix[0] == mount.prefix[0]; };
    // From c1 c2 d1, a new archive on c: gives new c1 c2 d1, or c1 c2 new d1 with append. A drive
    // without archives goes to the front of the list, with append to its end. Server paths all
    // begin with a backslash and count as one drive.
    auto place = std::find_if(lists.mounts.begin(), lists.mounts.end(), sameDrive);
    if (options.append)
      place = std::find_if_not(place, lists.mounts.end(), sameDrive);
    else if (place == lists.mounts.end())
      place = lists.mounts.begin();
    lists.mounts.insert(place, mount);
    return 0;
  });
}

void FileSystem::UnmountArchive(std::string_view folder) {
  std::string full;
  if (!paths_.MakeFullPath(full, folder)) return;
  change([&](Lists& lists) {
    // Returns the count only because change() needs an answer. A reader lives on while a running
    // read or a caller still holds it.
    return std::erase_if(lists.mounts, [&](const Mount& m) { return m.prefix == folderKey(full); });
  });
}

void FileSystem::UnmountArchive(int32_t archiveId, int32_t index) {
  change([&](Lists& lists) {
    // Here -2 asks for the index, not -1 as in findMount, so this call takes -1 for an ordinary
    // id.
    const auto found = archiveId == -2 ? at(lists.mounts, index)
                                       : std::find_if(lists.mounts.begin(), lists.mounts.end(),
                                                      [&](const Mount& m) { return m.id == archiveId; });
    if (found != lists.mounts.end()) lists.mounts.erase(found);
    return 0;
  });
}

void FileSystem::ClearArchives() {
  change([](Lists& lists) {
    lists.mounts.clear();
    return 0;
  });
}

uint32_t FileSystem::GetArchiveCount() const { return static_cast<uint32_t>(lists()->mounts.size()); }

std::optional<FileSystem::Mount> FileSystem::findMount(int32_t archiveId, int32_t index) const {
  const auto lists = this->lists();
  const auto found = archiveId == -1 ? at(lists->mounts, index)
                                     : std::find_if(lists->mounts.begin(), lists->mounts.end(),
                                                    [&](const Mount& m) { return m.id == archiveId; });
  return found == lists->mounts.end() ? std::nullopt : std::optional(*found);
}

std::optional<std::string> FileSystem::GetArchivePrefix(int32_t archiveId, int32_t index) const {
  const std::optional<Mount> mount = findMount(archiveId, index);
  return mount ? std::optional(mount->prefix) : std::nullopt;
}

std::shared_ptr<ArchiveReader> FileSystem::GetArchiveReader(int32_t archiveId, int32_t index) const {
  const std::optional<Mount> mount = findMount(archiveId, index);
  return mount ? mount->reader : nullptr;
}

int FileSystem::ReadArchiveEntry(int32_t archiveId, int32_t index, std::string_view name, BlockAllocator& memory,
                                 MemoryBlock& block, std::string* resolved) {
  const auto lists = this->lists();
  const auto mount =
      std::find_if(lists->mounts.begin(), lists->mounts.end(), [&](const Mount& m) { return m.id == archiveId; });
  if (mount == lists->mounts.end()) return kYadNotFound;
  // The name goes to the reader as given, without search folders or prefix. An index below -1
  // becomes a very large number, -2 for instance 4294967294, and is left to the reader.
  const int code = index == -1 ? mount->reader->ReadEntryByName(name, memory, block)
                               : mount->reader->ReadEntryByIndex(static_cast<uint32_t>(index), memory, block);
  if (code == kYadOk && resolved)
    *resolved = mount->prefix + (name.empty() ? numberedEntryName(index) : std::string(name));
  return code;
}

}  // namespace vn
