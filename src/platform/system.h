// What else the program asks of the machine it runs on. Texts are code page 932 unless they are host paths.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vn {

enum class SpecialFolder : uint8_t { kDocuments, kPictures, kUserData, kCommonData, kDesktop, kSystem, kTemporary };

constexpr SpecialFolder kSpecialFolders[] = {
    SpecialFolder::kDocuments, SpecialFolder::kPictures, SpecialFolder::kUserData, SpecialFolder::kCommonData,
    SpecialFolder::kDesktop,   SpecialFolder::kSystem,   SpecialFolder::kTemporary};

// A shared library found by name beside the program or by a host path.
class Library {
 public:
  virtual ~Library() = default;
  virtual void* find(const char* name) = 0;  // address of an exported function, null when absent
  template <class Function>
  Function* function(const char* name) {
    return reinterpret_cast<Function*>(find(name));
  }
};

struct SystemFacts {
  std::string systemName, systemVersion, language;
  uint64_t memoryTotal = 0, memoryFree = 0, swapTotal = 0, swapFree = 0;
  uint32_t processors = 1;
};
enum class DriveKind : uint8_t { kUnknown, kRemovable, kFixed, kNetwork, kDisc, kMemory };
struct DriveFacts {
  std::string root;  // host path
  DriveKind kind = DriveKind::kUnknown;
  uint64_t total = 0, free = 0;
};
struct ProcessFacts {
  uint32_t id = 0;
  std::string path;  // host path of its program
};
// Processor facts by leaf, empty registers where the processor has none.
struct CpuRegisters {
  uint32_t a = 0, b = 0, c = 0, d = 0;
};

struct ProgramRequest {
  std::string program;                 // host path, or the name of one that the system knows
  std::vector<std::string> arguments;  // UTF-8; no shell sees them
  std::string folder;                  // host path where it begins
  bool captured = false;               // what it prints can be read
};
// A program that was started. It goes on when this dies, but may stumble over having nobody to print to.
class ChildProcess {
 public:
  virtual ~ChildProcess() = default;
  virtual bool running() = 0;
  // What it has printed by now; never waits. Once running() has told the end, it comes to an end as well, even when
  // programs that this one left behind go on printing.
  virtual size_t read(std::span<uint8_t> target) = 0;
};

class System {
 public:
  virtual ~System() = default;
  virtual std::string programFile() = 0;                        // host path
  virtual std::string programFolder() = 0;                      // host path
  virtual std::string specialFolder(SpecialFolder folder) = 0;  // host path; may be missing
  // One copy of a program runs: false when another holds the name. Released by the system after a crash.
  virtual bool lockSingleCopy(const std::string& name) = 0;
  virtual void releaseSingleCopy() = 0;
  virtual bool callOtherCopy(const std::string& name) = 0;  // its window comes to the front; false: there is none

  virtual std::optional<std::string> clipboardText() = 0;
  virtual bool setClipboardText(const std::string& text) = 0;
  // By its plain name ("pixelops", also "PIXELOPS.DLL") beside the program, or by a host path; `error` says why not.
  virtual std::unique_ptr<Library> loadLibrary(const std::string& nameOrPath, std::string* error = nullptr) = 0;
  virtual void keepAwake(bool on) = 0;
  virtual bool openAddress(const std::string& address) = 0;  // http, https and mailto only
  virtual bool openFile(const std::string& hostPath) = 0;    // a document or folder, with the desktop's program for it
  virtual std::unique_ptr<ChildProcess> startProgram(
      const ProgramRequest& request) = 0;  // null when it cannot be started
  virtual void startScreenSaver() = 0;

  virtual SystemFacts facts() = 0;
  virtual CpuRegisters cpu(uint32_t leaf, uint32_t subleaf) = 0;
  virtual uint64_t cpuTicks() = 0;  // the processor's own counter, 0 when it has none
  virtual std::vector<DriveFacts> drives() = 0;
  virtual std::vector<ProcessFacts> processes() = 0;  // of this user
  virtual std::vector<std::string> windowTitles() = 0;
};

// "http:", "https:" and "mailto:" in any case: what openAddress hands on.
bool isAddress(const std::string& text);

}  // namespace vn
