#include <dlfcn.h>
#include <fcntl.h>
#include <pthread.h>
#include <pwd.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "base/text.h"
#include "platform/encoding.h"
#include "platform/host/system.h"

namespace vn {

namespace {

namespace fs = std::filesystem;

std::string environment(const char* name) {
  const char* value = std::getenv(name);
  return value ? value : "";
}

std::string userHome() {
  if (std::string home = environment("HOME"); !home.empty()) return home;
  const passwd* user = getpwuid(getuid());
  return user && user->pw_dir ? user->pw_dir : "";
}

std::string folderOr(const char* variable, const std::string& other) {
  const std::string folder = environment(variable);
  return folder.starts_with('/') ? folder : other;
}

// The desktop's own names for the user's folders, kept in lines such as XDG_DESKTOP_DIR="$HOME/デスクトップ".
std::string desktopFolder(const std::string& kind, const char* usual) {
  const std::string home = userHome(), key = "XDG_" + kind + "_DIR=\"";
  std::ifstream file(folderOr("XDG_CONFIG_HOME", home + "/.config") + "/user-dirs.dirs");
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(key) || !line.ends_with('"')) continue;
    std::string folder = line.substr(key.size(), line.size() - key.size() - 1);
    if (folder.starts_with("$HOME")) folder = home + folder.substr(5);
    if (folder.starts_with('/')) return folder;
  }
  return home + "/" + usual;
}

class LoadedLibrary : public Library {
 public:
  explicit LoadedLibrary(void* handle) : handle_(handle) {}
  ~LoadedLibrary() override { dlclose(handle_); }
  void* find(const char* name) override { return dlsym(handle_, name); }

 private:
  void* const handle_;
};

// The file that says that this copy runs lies beside a socket on which it hears others call.
std::string lockPath(const std::string& home, const std::string& name, const char* ending) {
  std::string folder = home;
  if (folder.empty()) folder = environment("XDG_RUNTIME_DIR");
  if (folder.empty()) {
    folder = "/tmp/stagerun-" + std::to_string(getuid());
    mkdir(folder.c_str(), 0700);
    struct stat facts {};
    if (lstat(folder.c_str(), &facts) != 0 || !S_ISDIR(facts.st_mode) || facts.st_uid != getuid()) return {};
  }
  uint64_t hash = 0xCBF29CE484222325;  // the name may hold anything
  for (const char c : name) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001B3;
  char file[40];
  std::snprintf(file, sizeof file, "/stagerun-%016llx%s", static_cast<unsigned long long>(hash), ending);
  return folder + file;
}

bool fillAddress(const std::string& path, sockaddr_un& address) {
  address = {.sun_family = AF_UNIX, .sun_path = {}};
  if (path.size() >= sizeof address.sun_path) return false;
  std::memcpy(address.sun_path, path.data(), path.size());
  return true;
}

}  // namespace

// A locked file says that a copy runs; the system takes the lock off when its owner dies.
struct HostSystem::SingleCopy {
  int lock = -1, calls = -1;
};

void nameThisThread(const std::string& name) { pthread_setname_np(pthread_self(), name.substr(0, 15).c_str()); }

HostSystem::HostSystem(std::string home) : home_(std::move(home)), copy_(std::make_unique<SingleCopy>()) {}
HostSystem::~HostSystem() { HostSystem::releaseSingleCopy(); }

std::string HostSystem::programFile() {
  std::error_code error;
  return fs::read_symlink("/proc/self/exe", error).string();
}

std::string HostSystem::programFolder() { return fs::path(HostSystem::programFile()).parent_path().string(); }

std::string HostSystem::specialFolder(SpecialFolder folder) {
  static constexpr const char* kOwnNames[] = {"documents", "pictures", "userdata", "commondata",
                                              "desktop",   "system",   "temporary"};
  std::string path;
  if (!home_.empty()) {
    path = home_ + "/" + kOwnNames[static_cast<int>(folder)];
  } else {
    switch (folder) {
      case SpecialFolder::kDocuments:
        path = desktopFolder("DOCUMENTS", "Documents");
        break;
      case SpecialFolder::kPictures:
        path = desktopFolder("PICTURES", "Pictures");
        break;
      case SpecialFolder::kDesktop:
        path = desktopFolder("DESKTOP", "Desktop");
        break;
      case SpecialFolder::kUserData:
      case SpecialFolder::kCommonData:  // a player may not write to any folder for all users
        path = folderOr("XDG_DATA_HOME", userHome() + "/.local/share");
        break;
      case SpecialFolder::kSystem:
        path = "/usr";
        break;
      case SpecialFolder::kTemporary:
        path = folderOr("TMPDIR", "/tmp");
        break;
    }
  }
  return path;
}

std::unique_ptr<Library> HostSystem::loadLibrary(const std::string& nameOrPath, std::string* error) {
  std::string path = nameOrPath;
  if (path.find('/') == std::string::npos) {
    path = toLower(path);
    if (path.ends_with(".dll")) path.resize(path.size() - 4);
    path = programFolder() + "/" + path + ".so";
  }
  if (void* handle = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL)) return std::make_unique<LoadedLibrary>(handle);
  if (error) *error = fromUtf8(dlerror());
  return nullptr;
}

bool HostSystem::lockSingleCopy(const std::string& name) {
  releaseSingleCopy();
  const std::string path = lockPath(home_, name, ".lock");
  copy_->lock = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
  if (copy_->lock < 0) return true;  // nowhere to look: better two copies than none
  if (flock(copy_->lock, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
    releaseSingleCopy();
    return false;
  }
  sockaddr_un address;
  const std::string callPath = lockPath(home_, name, ".call");
  if (!fillAddress(callPath, address)) return true;
  unlink(callPath.c_str());  // of a copy that died
  copy_->calls = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  bind(copy_->calls, reinterpret_cast<const sockaddr*>(&address), sizeof address);
  return true;
}

void HostSystem::releaseSingleCopy() {
  for (int* handle : {&copy_->calls, &copy_->lock}) {
    if (*handle >= 0) close(*handle);
    *handle = -1;
  }
}

bool HostSystem::callOtherCopy(const std::string& name) {
  sockaddr_un address;
  if (!fillAddress(lockPath(home_, name, ".call"), address)) return false;
  const int caller = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
  const bool sent = sendto(caller, "!", 1, 0, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 1;
  if (caller >= 0) close(caller);
  return sent;
}

bool HostSystem::calledByOtherCopy() {
  bool called = false;
  for (char call; copy_->calls >= 0 && recv(copy_->calls, &call, 1, 0) > 0;) called = true;
  return called;
}

}  // namespace vn
