#include "platform/disk.h"

#include <dirent.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <set>
#include <tuple>
#include <unordered_map>

#include "base/text.h"
#include "platform/common/scheduler.h"
#include "platform/encoding.h"
#include "platform/host/disk.h"
#include "platform/host/linux/host_time.h"
#include "platform/threads.h"

namespace vn {

namespace {

namespace fs = std::filesystem;

// How the names of files begin that are being written beside an old one.
constexpr std::string_view kUnfinished = ".new-";

bool operator==(const timespec& a, const timespec& b) { return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec; }
bool isBefore(const timespec& a, const timespec& b) {
  return a.tv_sec != b.tv_sec ? a.tv_sec < b.tv_sec : a.tv_nsec < b.tv_nsec;
}

std::string_view withoutEndSlash(std::string_view path) {
  while (path.size() > 1 && path.ends_with('/')) path.remove_suffix(1);
  return path;
}

HostPath parentOf(std::string_view path) {
  const size_t slash = path.rfind('/');
  if (slash == std::string_view::npos) return ".";
  return HostPath(withoutEndSlash(path.substr(0, slash + 1)));
}

std::string_view nameOf(std::string_view path) { return path.substr(path.rfind('/') + 1); }

HostPath join(const HostPath& folder, std::string_view name) {
  return (folder.ends_with('/') ? folder : folder + '/') + HostPath(name);
}

// What the system's calls take to set the time of writing and leave that of reading.
std::array<timespec, 2> writtenAt(FileTime time) { return {{{0, UTIME_OMIT}, toHostTime(time)}}; }

// Gives a file or folder that the engine has just changed the virtual time of the change.
void stampFile(int file) {
  if (Scheduler* scheduler = Scheduler::active()) futimens(file, writtenAt(scheduler->moment()).data());
}
void stampPath(const HostPath& path) {
  if (Scheduler* scheduler = Scheduler::active())
    utimensat(AT_FDCWD, path.c_str(), writtenAt(scheduler->moment()).data(), 0);
}

// Only then a power cut cannot undo what was renamed there.
void flushFolder(const HostPath& path) {
  const int folder = timeIsVirtual() ? -1 : ::open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder < 0) return;
  fsync(folder);
  ::close(folder);
}

class OpenFile : public HostFile {
 public:
  explicit OpenFile(int file) : file_(file) {}
  ~OpenFile() override { ::close(file_); }

  uint64_t size() const override {
    struct stat facts;
    return fstat(file_, &facts) == 0 ? static_cast<uint64_t>(facts.st_size) : 0;
  }
  size_t readAt(uint64_t position, std::span<uint8_t> target) override {
    return transfer(pread, target.data(), target.size(), position);
  }
  size_t writeAt(uint64_t position, std::span<const uint8_t> source) override {
    const size_t done = transfer(pwrite, source.data(), source.size(), position);
    stampFile(file_);
    return done;
  }
  bool resize(uint64_t size) override {
    const bool done = ftruncate(file_, static_cast<off_t>(size)) == 0;
    stampFile(file_);
    return done;
  }
  bool flush() override { return timeIsVirtual() || fsync(file_) == 0; }

 private:
  template <class Call, class Byte>
  size_t transfer(Call call, Byte* data, size_t size, uint64_t position) {
    size_t done = 0;
    while (done < size) {
      const ssize_t step = call(file_, data + done, size - done, static_cast<off_t>(position + done));
      if (step < 0 && errno == EINTR) continue;
      if (step <= 0) break;
      done += static_cast<size_t>(step);
    }
    return done;
  }

  const int file_;
};

std::optional<FileFacts> factsAt(int folder, const char* path, std::string name) {
  struct stat facts;
  if (fstatat(folder, path, &facts, AT_SYMLINK_NOFOLLOW) != 0) return std::nullopt;
  const bool link = S_ISLNK(facts.st_mode);
  if (link && fstatat(folder, path, &facts, 0) != 0) return std::nullopt;
  const bool isFolder = S_ISDIR(facts.st_mode);
  return FileFacts{.name = std::move(name),
                   .size = isFolder ? 0 : static_cast<uint64_t>(facts.st_size),
                   .written = fromHostTime(facts.st_mtim),
                   .folder = isFolder,
                   .hidden = nameOf(path).starts_with('.'),
                   .readOnly = (facts.st_mode & 0222) == 0,
                   .link = link};
}

class HostDisk : public Disk {
 public:
  std::optional<HostPath> find(const HostPath& wanted) override {
    const HostPath path(withoutEndSlash(wanted));
    if (path.empty()) return std::nullopt;
    if (access(path.c_str(), F_OK) == 0) return path;
    std::string name;
    if (!fromUtf8Exactly(nameOf(path), name) || name.empty() || name == "." || name == "..") return std::nullopt;
    const std::optional<HostPath> folder = find(parentOf(path));
    const auto listing = folder ? listingOf(*folder) : nullptr;
    if (!listing) return std::nullopt;
    const std::string key = toUpper(name);
    const auto found = std::lower_bound(listing->entries.begin(), listing->entries.end(), key,
                                        [](const Entry& entry, const std::string& key) { return entry.key < key; });
    if (found == listing->entries.end() || found->key != key) return std::nullopt;
    return join(*folder, found->hostName);
  }

  HostPath absolute(const HostPath& path) override {
    std::error_code error;
    const HostPath full = fs::absolute(path, error).lexically_normal();
    return error ? path : HostPath(withoutEndSlash(full));
  }

  std::optional<HostPath> target(const HostPath& path) override {
    constexpr int kMostLinks = 40;
    std::error_code error;
    fs::path at = withoutEndSlash(path);
    // The last step may lead to what is not there yet.
    for (int i = 0; i < kMostLinks && fs::is_symlink(fs::symlink_status(at, error)); ++i)
      at = at.parent_path() / fs::read_symlink(at, error);
    if (const fs::path real = fs::canonical(at, error); !error) return real.string();
    const fs::path folder = fs::canonical(fs::absolute(at, error).parent_path(), error);
    return error ? std::nullopt : std::optional((folder / at.filename()).string());
  }

  std::unique_ptr<HostFile> open(const HostPath& path, OpenMode mode) override {
    // Where a link leads is found out before anything is written, not while.
    static constexpr int kFlags[] = {O_RDONLY, O_RDWR | O_NOFOLLOW, O_RDWR | O_CREAT | O_EXCL,
                                     O_RDWR | O_CREAT | O_TRUNC | O_NOFOLLOW};
    if ((mode == OpenMode::kReadWrite || mode == OpenMode::kCreateAlways) && !leaveOtherNames(path)) return nullptr;
    // Anything but a plain file, such as a pipe, might block.
    const int file = ::open(path.c_str(), kFlags[static_cast<int>(mode)] | O_CLOEXEC | O_NONBLOCK, 0666);
    if (file < 0) return nullptr;
    auto result = std::make_unique<OpenFile>(file);
    struct stat facts;
    if (fstat(file, &facts) != 0 || !S_ISREG(facts.st_mode)) return nullptr;
    if (mode == OpenMode::kCreateNew || mode == OpenMode::kCreateAlways) {
      stampFile(file);
      stampPath(parentOf(path));
    }
    return result;
  }

  std::optional<FileFacts> facts(const HostPath& wanted) override {
    const HostPath path(withoutEndSlash(wanted));
    return factsAt(AT_FDCWD, path.c_str(), fromUtf8(nameOf(path)));
  }

  std::vector<FileFacts> list(const HostPath& folder) override {
    std::vector<FileFacts> result;
    const auto listing = listingOf(folder);
    const int handle = listing ? ::open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC) : -1;
    if (handle < 0) return result;
    result.reserve(listing->entries.size());
    for (const Entry& entry : listing->entries)
      if (auto facts = factsAt(handle, entry.hostName.c_str(), entry.name)) result.push_back(std::move(*facts));
    ::close(handle);
    return result;
  }

  bool makeFolder(const HostPath& wanted) override {
    const HostPath path(withoutEndSlash(wanted));
    struct stat facts;
    if (stat(path.c_str(), &facts) == 0) return S_ISDIR(facts.st_mode);
    const HostPath parent = parentOf(path);
    if (path.empty() || parent == path || !makeFolder(parent)) return false;
    if (mkdir(path.c_str(), 0777) != 0) return errno == EEXIST;
    stampPath(path);
    stampPath(parent);
    return true;
  }

  bool remove(const HostPath& path) override {
    if (::remove(path.c_str()) != 0) return false;
    stampPath(parentOf(withoutEndSlash(path)));
    return true;
  }

  bool rename(const HostPath& from, const HostPath& to) override {
    if (::rename(from.c_str(), to.c_str()) != 0) return errno == EXDEV && copyFile(*this, from, to) && remove(from);
    stampPath(parentOf(withoutEndSlash(from)));
    stampPath(parentOf(withoutEndSlash(to)));
    flushFolder(parentOf(withoutEndSlash(to)));
    return true;
  }

  bool setWritten(const HostPath& path, FileTime time) override {
    return utimensat(AT_FDCWD, path.c_str(), writtenAt(time).data(), 0) == 0;
  }

  bool setReadOnly(const HostPath& path, bool readOnly) override {
    struct stat facts;
    if (!leaveOtherNames(path) || stat(path.c_str(), &facts) != 0) return false;
    const mode_t mode = facts.st_mode & 07777;
    return chmod(path.c_str(), readOnly ? mode & ~0222u : mode | S_IWUSR) == 0;
  }

  bool mayWrite(const HostPath& path) override {
    if (access(path.c_str(), W_OK) == 0) return true;
    if (errno == ENOENT) return mayWrite(parentOf(path));
    struct stat facts;  // of a read-only disk the system tells no more than that
    if (errno != EROFS || stat(path.c_str(), &facts) != 0) return errno != EACCES;
    const mode_t right = facts.st_uid == geteuid() ? S_IWUSR : group_member(facts.st_gid) ? S_IWGRP : S_IWOTH;
    return geteuid() == 0 || (facts.st_mode & right) != 0;
  }

  // A short name: the old file's may already be as long as names can be.
  HostPath unfinishedFile(const HostPath& path) override {
    static std::atomic<uint32_t> count = 0;
    const HostPath folder = parentOf(path);
    {
      ScopedHold hold(lock_);
      if (tidied_.insert(folder).second) removeLeftOvers(folder);
    }
    return join(folder, unfinishedName(getpid(), ++count));
  }

 private:
  // A file may have further names, anywhere on the disk. What is changed under this one gets a copy of its own.
  bool leaveOtherNames(const HostPath& path) {
    struct stat facts;
    if (lstat(path.c_str(), &facts) != 0 || !S_ISREG(facts.st_mode) || facts.st_nlink < 2) return true;
    const HostPath copy = unfinishedFile(path);
    const std::array<timespec, 2> times = {{{0, UTIME_OMIT}, facts.st_mtim}};
    std::error_code error;
    if (fs::copy_file(path, copy, error) && utimensat(AT_FDCWD, copy.c_str(), times.data(), 0) == 0 &&
        ::rename(copy.c_str(), path.c_str()) == 0)
      return true;
    unlink(copy.c_str());
    return false;
  }

  static std::string unfinishedName(int writer, uint32_t number) {
    return std::string(kUnfinished) + std::to_string(writer) + "-" + std::to_string(number);
  }

  static void removeLeftOvers(const HostPath& folder) {
    std::error_code error;
    for (fs::directory_iterator at(folder, error), end; !error && at != end; at.increment(error)) {
      const std::string name = at->path().filename();
      int writer = 0;
      uint32_t number = 0;
      // Nothing else may go: it could be the player's.
      if (std::sscanf(name.c_str(), "%*[^0-9]%d-%u", &writer, &number) != 2 || name != unfinishedName(writer, number))
        continue;
      if (writer > 0 && kill(writer, 0) != 0 && errno == ESRCH) fs::remove_all(at->path(), error);
    }
  }

  struct Entry {
    std::string key, name;  // code page 932: in capitals, and as it is
    HostPath hostName;
  };

  // The names of one folder in order. It may be used again while the folder has not changed since; a change within the
  // same tick of the host's clock as the one before would not show, so a listing of that tick is not used again.
  struct Listing {
    timespec changed{};
    bool settled = false;
    std::vector<Entry> entries;
  };

  std::shared_ptr<const Listing> listingOf(const HostPath& folder) {
    constexpr size_t kMostFolders = 1000;
    ScopedHold hold(lock_);
    struct stat facts;
    if (stat(folder.c_str(), &facts) != 0 || !S_ISDIR(facts.st_mode)) return nullptr;
    if (listings_.size() > kMostFolders) listings_.clear();
    std::shared_ptr<const Listing>& known = listings_[folder];
    if (!known || !known->settled || !(known->changed == facts.st_ctim)) known = readFolder(folder, facts.st_ctim);
    return known;
  }

  static std::shared_ptr<const Listing> readFolder(const HostPath& folder, timespec changed) {
    timespec time{};
    clock_gettime(CLOCK_REALTIME_COARSE, &time);  // the clock of the folder's own time
    auto listing = std::make_shared<Listing>();
    listing->changed = changed;
    listing->settled = isBefore(changed, time);
    DIR* entries = opendir(folder.c_str());
    if (!entries) return listing;
    while (const dirent* entry = readdir(entries)) {
      const std::string_view hostName = entry->d_name;
      std::string name;
      // What is being written is not there yet, and a backslash in a name would turn it into a path.
      if (hostName == "." || hostName == ".." || hostName.starts_with(kUnfinished) ||
          !fromUtf8Exactly(hostName, name) || findCharacter(name, '\\') != std::string::npos)
        continue;
      std::string key = toUpper(name);
      listing->entries.push_back({std::move(key), std::move(name), HostPath(hostName)});
    }
    closedir(entries);
    std::sort(listing->entries.begin(), listing->entries.end(), [](const Entry& a, const Entry& b) {
      return std::tie(a.key, a.name, a.hostName) < std::tie(b.key, b.name, b.hostName);
    });
    return listing;
  }

  Lock lock_;
  std::set<HostPath> tidied_;  // folders without left-overs
  std::unordered_map<HostPath, std::shared_ptr<const Listing>> listings_;
};

}  // namespace

std::unique_ptr<Disk> makeHostDisk() { return std::make_unique<HostDisk>(); }

std::span<const uint8_t> mapFile(const HostPath& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return {};
  struct stat facts;
  void* data = MAP_FAILED;
  if (fstat(file, &facts) == 0 && facts.st_size > 0)
    data = mmap(nullptr, static_cast<size_t>(facts.st_size), PROT_READ, MAP_PRIVATE, file, 0);
  ::close(file);
  if (data == MAP_FAILED) return {};
  return {static_cast<const uint8_t*>(data), static_cast<size_t>(facts.st_size)};
}

}  // namespace vn
