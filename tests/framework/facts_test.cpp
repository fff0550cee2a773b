/*
 * Checks how a processor is recognised from its CPUID answers and how windows are placed on a set
 * of monitors, both from made-up facts instead of the machine's own. For the processor, a system
 * object hands out registers from a table that the test fills before the identification runs. The
 * monitor test needs no system, as the list is given its rectangles directly.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <map>

#include "framework/monitor_list.h"
#include "framework/processor_info.h"
#include "platform/system.h"

namespace vn {
namespace {

// A system of which only the processor is asked.
struct TestSystem : System {
  std::map<std::pair<uint32_t, uint32_t>, CpuRegisters> leaves;
  CpuRegisters cpu(uint32_t leaf, uint32_t subleaf) override {
    // A leaf that was not set answers with zeros.
    const auto found = leaves.find({leaf, subleaf});
    return found == leaves.end() ? CpuRegisters() : found->second;
  }
  void setVendor(const char* name, uint32_t highest) {
    CpuRegisters leaf{highest};
    // CPUID spreads the twelve letters over b, d and c in this order: Genu, ineI, ntel.
    std::memcpy(&leaf.b, name, 4);
    std::memcpy(&leaf.d, name + 4, 4);
    std::memcpy(&leaf.c, name + 8, 4);
    leaves[{0, 0}] = leaf;
  }
  std::string programFile() override { return {}; }
  std::string programFolder() override { return {}; }
  std::string specialFolder(SpecialFolder) override { return {}; }
  bool lockSingleCopy(const std::string&) override { return false; }
  void releaseSingleCopy() override {}
  bool callOtherCopy(const std::string&) override { return false; }
  std::optional<std::string> clipboardText() override { return {}; }
  bool setClipboardText(const std::string&) override { return false; }
  std::unique_ptr<Library> loadLibrary(const std::string&, std::string*) override { return nullptr; }
  void keepAwake(bool) override {}
  bool openAddress(const std::string&) override { return false; }
  bool openFile(const std::string&) override { return false; }
  std::unique_ptr<ChildProcess> startProgram(const ProgramRequest&) override { return nullptr; }
  void startScreenSaver() override {}
  SystemFacts facts() override { return {}; }
  uint64_t cpuTicks() override { return 0; }
  std::vector<DriveFacts> drives() override { return {}; }
  std::vector<ProcessFacts> processes() override { return {}; }
  std::vector<std::string> windowTitles() override { return {}; }
};

TEST(ProcessorInfo, NamesProcessorsOldAndNew) {
  const struct {
    const char* vendor;
    uint32_t signature, descriptors, brandId;
    const char* name;
    uint32_t level2;
  } cases[] = {
      {"GenuineIntel", 0x00000650, 0x00004043, 0, "Intel Celeron(Convington)", 0},
      {"GenuineIntel", 0x00000683, 0x00008200, 0, "Intel Pentium III(Coppermine)", 256},
      {"GenuineIntel", 0x000906ED, 0, 0, "Intel P6 Family(Unknown)", 2048},
      {"AuthenticAMD", 0x00000F28, 0, 0x105, "AMD Athlon 64 2700+(ClawHammer)", 512},
      {"AuthenticAMD", 0x00A20F12, 0, 0, "AMD Hammer(Unknown)", 512},
      {"SomebodyElse", 0x00000F00, 0, 0, "Unknown", 512},
  };
  for (const auto& c : cases) {
    TestSystem system;
    system.setVendor(c.vendor, 4);
    system.leaves[{1, 0}] = {c.signature, 0, 1, 1u << 23 | 1u << 25};
    // The low byte of leaf 2 is a count, so the descriptors begin one byte higher: 0x8200 becomes
    // 0x820001.
    system.leaves[{2, 0}] = {c.descriptors << 8 | 1};
    // Ways, partitions, line size and sets are stored less 1: 8 * 1 * 64 * 64 bytes here, 16 * 1 *
    // 64 * 2048 in the next.
    system.leaves[{4, 0}] = {1u << 5 | 1, 7u << 22 | 63, 63};     // 32 KB of data
    system.leaves[{4, 1}] = {2u << 5 | 3, 15u << 22 | 63, 2047};  // 2 MB
    system.leaves[{0x80000000, 0}] = {0x80000006};
    system.leaves[{0x80000001, 0}] = {0, c.brandId, 0, 1u << 29};
    // The level 2 size in KB lies in the upper 16 bits of c. The expected sizes tell the source:
    // descriptors on the older Intel processors, 2048 from leaf 4, 512 from here.
    system.leaves[{0x80000006, 0}] = {0, 0, 512u << 16};
    std::memcpy(static_cast<void*>(&system.leaves[{0x80000002, 0}]), "   Some brand", 14);
    ProcessorInfo info{};
    IdentifyCpu(system, info);
    EXPECT_STREQ(info.name, c.name);
    EXPECT_EQ(info.level2Kb, c.level2) << c.name;
    EXPECT_STREQ(info.brand, info.hasBrand ? "Some brand" : "");
    EXPECT_TRUE(info.mmx && info.extendedMmx);
    info.mmx = 0;
    // The second call gets the info that the first one filled, which tells it from a fresh one,
    // where mmx is 0 as well.
    IdentifyCpu(system, info);
    EXPECT_EQ(info.mmx, 0) << "what the settings cleared stays cleared";
  }
}

TEST(MonitorList, PlacesWindows) {
  const MonitorList list({{"Panel", {0, 0, 1920, 1080}, {0, 30, 1920, 1080}},
                          {"Panel", {1920, 0, 4480, 1440}, {1920, 0, 4480, 1440}},
                          {"Other", {-800, 0, 0, 600}, {-800, 0, 0, 600}}});
  EXPECT_EQ(list.monitors()[1].name, "Panel[2]");
  EXPECT_EQ(list.monitors()[2].name, "Other");
  const struct {
    Point from;
    Size size;
    bool keep;
    int result;
    Point to;
  } cases[] = {
      {{2000, 100}, {1280, 720}, true, 0, {2000, 100}},
      {{10, 10}, {1280, 720}, true, 1, {320, 195}},
      {{10, 40}, {2000, 1200}, true, 1, {2200, 120}},  // only the second monitor is large enough
      {{10, 10}, {9000, 9000}, true, 1, {1920, 0}},
      {{-5000, 0}, {400, 300}, false, 1, {-600, 150}},  // the nearest
      {{5, 5}, {0, 10}, true, -1, {5, 5}},
  };
  // Result 0 means the place was kept, 1 that the window was moved, -1 that an empty size was
  // refused. A moved one goes to the middle of the monitor's second rectangle: x = (1920 - 1280) /
  // 2 = 320, y = 30 + (1050 - 720) / 2 = 195. The one of 9000 x 9000 fits nowhere and starts at
  // the corner of the largest monitor.
  for (const auto& c : cases) {
    Point at = c.from;
    EXPECT_EQ(list.FitRect(at.x, at.y, c.size.width, c.size.height, c.keep, true), c.result);
    EXPECT_EQ(at, c.to) << at.x << ' ' << at.y;
  }
  EXPECT_EQ(list.FindMonitorForSize(2000, 1200), 1);
  // An empty list has no monitor to choose.
  EXPECT_EQ(MonitorList().FindMonitorForSize(1, 1), -1);
}

}  // namespace
}  // namespace vn
