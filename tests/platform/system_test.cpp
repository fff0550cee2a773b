#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>

#include "platform/host/system.h"
#include "platform/temporary_folder.h"

namespace vn {
namespace {

class TestSystem : public HostSystem {
 public:
  using HostSystem::HostSystem;
  std::optional<std::string> clipboardText() override { return std::nullopt; }
  bool setClipboardText(const std::string&) override { return false; }
  void keepAwake(bool) override {}
  bool openAddress(const std::string&) override { return false; }
  bool openFile(const std::string&) override { return false; }
  std::vector<std::string> windowTitles() override { return {}; }
};

TEST(System, LetsOneCopyRunAndCallsIt) {
  const TemporaryFolder home;
  TestSystem first(home.path()), second(home.path());
  const std::string game = "\x95\x5C/..\\game";
  EXPECT_TRUE(first.lockSingleCopy(game));
  EXPECT_FALSE(second.lockSingleCopy(game));
  EXPECT_FALSE(first.calledByOtherCopy());
  EXPECT_TRUE(second.callOtherCopy(game));
  EXPECT_TRUE(first.calledByOtherCopy());
  EXPECT_FALSE(first.calledByOtherCopy());
  EXPECT_TRUE(second.lockSingleCopy("another game"));
  first.releaseSingleCopy();
  EXPECT_FALSE(second.callOtherCopy(game));
  EXPECT_TRUE(second.lockSingleCopy(game));
}

TEST(System, TakesTheFoldersThatTheDesktopNames) {
  const TemporaryFolder home;
  home.make(".config/user-dirs.dirs", "# comment\nXDG_DOCUMENTS_DIR=\"$HOME/書類\"\nXDG_PICTURES_DIR=\"relative\"\n");
  const std::string oldHome = getenv("HOME") ? getenv("HOME") : "";
  setenv("HOME", home.path().c_str(), 1);
  unsetenv("XDG_CONFIG_HOME");
  unsetenv("XDG_DATA_HOME");
  TestSystem system;
  EXPECT_EQ(system.specialFolder(SpecialFolder::kDocuments), home.path() + "/書類");
  EXPECT_EQ(system.specialFolder(SpecialFolder::kPictures), home.path() + "/Pictures");
  EXPECT_EQ(system.specialFolder(SpecialFolder::kUserData), home.path() + "/.local/share");
  EXPECT_FALSE(std::filesystem::exists(home.path() + "/書類")) << "who only looks makes no folders";
  setenv("HOME", oldHome.c_str(), 1);
}

TEST(System, TellsAboutTheMachine) {
  TestSystem system;
  const SystemFacts facts = system.facts();
  EXPECT_FALSE(facts.systemName.empty());
  EXPECT_GT(facts.memoryTotal, facts.memoryFree);
  const auto drives = system.drives();
  const auto isRoot = [](const DriveFacts& drive) { return drive.root == "/" && drive.total; };
  // Where packages are built, a folder may serve as the whole system, and nothing is mounted at its root.
  const bool mounted = TemporaryFolder::textOf("/proc/self/mounts").find(" / ") != std::string::npos;
  EXPECT_EQ(std::any_of(drives.begin(), drives.end(), isRoot), mounted);
  const auto processes = system.processes();
  EXPECT_TRUE(std::any_of(processes.begin(), processes.end(),
                          [](const ProcessFacts& p) { return p.path.find("test_platform") != std::string::npos; }));
  std::string error;
  EXPECT_EQ(system.loadLibrary("NOTHING.DLL", &error), nullptr);
  EXPECT_NE(error.find("/nothing.so"), std::string::npos) << error;
}

}  // namespace
}  // namespace vn
