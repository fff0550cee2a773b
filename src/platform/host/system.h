// What every platform of this system shares of System: facts, processor, libraries, special folders and the lock that
// lets one copy run. The window's side (clipboard, screen saver, other windows) is left to the platform.
#pragma once

#include "platform/system.h"

namespace vn {

void nameThisThread(const std::string& name);  // for debuggers

class HostSystem : public System {
 public:
  // With a `home` all special folders and the lock lie in it; else they are the user's own.
  explicit HostSystem(std::string home = {});
  ~HostSystem() override;

  std::string programFile() override;
  std::string programFolder() override;
  std::string specialFolder(SpecialFolder folder) override;
  bool lockSingleCopy(const std::string& name) override;
  void releaseSingleCopy() override;
  bool callOtherCopy(const std::string& name) override;
  std::unique_ptr<Library> loadLibrary(const std::string& nameOrPath, std::string* error) override;
  std::unique_ptr<ChildProcess> startProgram(const ProgramRequest& request) override;
  void startScreenSaver() override;
  SystemFacts facts() override;
  CpuRegisters cpu(uint32_t leaf, uint32_t subleaf) override;
  uint64_t cpuTicks() override;
  std::vector<DriveFacts> drives() override;
  std::vector<ProcessFacts> processes() override;

  // Whether another copy has asked this one to come to the front since the last question. The window's platform asks
  // while it pumps events.
  bool calledByOtherCopy();

 private:
  struct SingleCopy;  // what the one copy that runs holds

  const std::string home_;
  const std::unique_ptr<SingleCopy> copy_;
};

}  // namespace vn
