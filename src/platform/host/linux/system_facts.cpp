// What the host tells of itself.
#include <langinfo.h>
#include <locale.h>
#include <mntent.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#include <x86intrin.h>
#endif

#include "platform/encoding.h"
#include "platform/host/system.h"

namespace vn {

namespace {

// The value behind `key` in a file of lines such as "KEY=value" or "Key:   123 kB"; quotes are taken off.
std::string valueOf(const char* path, std::string_view key) {
  std::ifstream file(path);
  for (std::string line; std::getline(file, line);) {
    if (!line.starts_with(key)) continue;
    const size_t first = line.find_first_not_of("=: \"", key.size()), last = line.find_last_not_of("\" ");
    return first == std::string::npos ? "" : line.substr(first, last + 1 - first);
  }
  return {};
}

uint64_t kilobytes(std::string_view key) {
  return std::strtoull(valueOf("/proc/meminfo", key).c_str(), nullptr, 10) * 1024;
}

std::string languageName() {
  const locale_t locale = newlocale(LC_ALL_MASK, "", nullptr);
  if (!locale) return {};
  const std::string name = nl_langinfo_l(_NL_IDENTIFICATION_LANGUAGE, locale);
  freelocale(locale);
  return fromUtf8(name);
}

bool isRemovable(const std::string& device) {
  // A partition's folder lies in that of its whole device.
  const std::string folder = "/sys/class/block/" + std::string(device, device.rfind('/') + 1);
  for (const char* file : {"/removable", "/../removable"})
    if (std::ifstream text(folder + file); text) return text.get() == '1';
  return false;
}

// Nothing for a file system that holds no files of the player.
DriveKind kindOf(const mntent& mount, bool& wanted) {
  static constexpr std::array kNetworks{"nfs", "nfs4", "cifs", "smb3", "fuse.sshfs", "9p"};
  const std::string_view device = mount.mnt_fsname, type = mount.mnt_type;
  wanted = true;
  if (type == "iso9660" || type == "udf") return DriveKind::kDisc;
  if (std::find(kNetworks.begin(), kNetworks.end(), type) != kNetworks.end()) return DriveKind::kNetwork;
  if (std::string_view(mount.mnt_dir) == "/") return type == "tmpfs" ? DriveKind::kMemory : DriveKind::kFixed;
  wanted = device.starts_with("/dev/") && type != "squashfs";
  return isRemovable(std::string(device)) ? DriveKind::kRemovable : DriveKind::kFixed;
}

}  // namespace

SystemFacts HostSystem::facts() {
  utsname kernel{};
  uname(&kernel);
  std::string name = valueOf("/etc/os-release", "PRETTY_NAME");
  if (name.empty()) name = kernel.sysname;
  return {.systemName = fromUtf8(name),
          .systemVersion = fromUtf8(kernel.release),
          .language = languageName(),
          .memoryTotal = kilobytes("MemTotal"),
          .memoryFree = kilobytes("MemAvailable"),
          .swapTotal = kilobytes("SwapTotal"),
          .swapFree = kilobytes("SwapFree"),
          .processors = std::max(1u, std::thread::hardware_concurrency())};
}

CpuRegisters HostSystem::cpu([[maybe_unused]] uint32_t leaf, [[maybe_unused]] uint32_t subleaf) {
  CpuRegisters result;
#if defined(__x86_64__) || defined(__i386__)
  __get_cpuid_count(leaf, subleaf, &result.a, &result.b, &result.c, &result.d);
#endif
  return result;
}

uint64_t HostSystem::cpuTicks() {
#if defined(__x86_64__) || defined(__i386__)
  return __rdtsc();
#else
  return 0;
#endif
}

std::vector<DriveFacts> HostSystem::drives() {
  std::vector<DriveFacts> result;
  std::set<std::string> devices;  // one may be mounted in several places
  FILE* mounts = setmntent("/proc/self/mounts", "r");
  if (!mounts) return result;
  while (const mntent* mount = getmntent(mounts)) {
    bool wanted = false;
    const DriveKind kind = kindOf(*mount, wanted);
    if (!wanted || !devices.insert(mount->mnt_fsname).second) continue;
    DriveFacts drive{mount->mnt_dir, kind, 0, 0};
    struct statvfs space {};
    // Asking a network drive may take as long as its server is silent.
    if (kind != DriveKind::kNetwork && statvfs(mount->mnt_dir, &space) == 0) {
      drive.total = uint64_t{space.f_blocks} * space.f_frsize;
      drive.free = uint64_t{space.f_bavail} * space.f_frsize;
    }
    result.push_back(std::move(drive));
  }
  endmntent(mounts);
  return result;
}

std::vector<ProcessFacts> HostSystem::processes() {
  std::vector<ProcessFacts> result;
  std::error_code error;
  for (const auto& entry : std::filesystem::directory_iterator("/proc", error)) {
    const auto id = static_cast<uint32_t>(std::strtoul(entry.path().filename().c_str(), nullptr, 10));
    struct stat facts {};
    if (id == 0 || stat(entry.path().c_str(), &facts) != 0 || facts.st_uid != getuid()) continue;
    const auto program = std::filesystem::read_symlink(entry.path() / "exe", error);
    if (!error) result.push_back({id, program.string()});
  }
  std::sort(result.begin(), result.end(), [](const auto& a, const auto& b) { return a.id < b.id; });
  return result;
}

}  // namespace vn
