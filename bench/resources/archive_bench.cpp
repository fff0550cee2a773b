// Wanted: opening 20,000 entries below 50 ms, a look-up below 2 µs, plain entries at the speed of the disk cache.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <filesystem>

#include "gamekit/gamekit.h"
#include "gamekit/pack.h"
#include "platform/offline/offline.h"
#include "resources/file_system.h"
#include "resources/yrc_archive.h"

namespace vn {
namespace {

constexpr int kEntries = 20000;
constexpr uint32_t kBig = 4 << 20;

// Entry 123 is picture\bg1\scene123.ymg, the one that loadSmallFile asks for in capitals.
std::string entryName(int i) {
  return "picture\\bg" + std::to_string(i / 100) + "\\scene" + std::to_string(i) + ".ymg";
}

// The folder that all benchmarks here share. The same 4 MiB lie in it as a bare file and in three
// archives, so differences between the readBig runs come from the way they are stored. The base
// folder and the decoder must be set before the archives are mounted by name.
struct Game {
  Game() {
    std::filesystem::create_directories(folder);
    std::vector<gamekit::PackEntry> small;
    for (int i = 0; i < kEntries; ++i) small.push_back({entryName(i), Bytes(100, static_cast<uint8_t>(i))});
    gamekit::writeFile(folder + "/MANY.YRC", gamekit::packArchive("MANY.YRC", small, {}));
    Bytes big(kBig);
    // Means (i / 3) ^ (i >> 9), cut to a byte: 1536 gives 512 ^ 3 = 515, stored as 3. Most values
    // repeat three times, which gives the packer something to find.
    for (size_t i = 0; i < big.size(); ++i) big[i] = static_cast<uint8_t>(i / 3 ^ i >> 9);
    gamekit::writeFile(folder + "/big.bin", big);
    gamekit::writeFile(folder + "/PLAIN.YRC", gamekit::packArchive("PLAIN.YRC", {{"big", big}}, {.compress = false}));
    gamekit::writeFile(folder + "/HIDDEN.YRC",
                       gamekit::packArchive("HIDDEN.YRC", {{"big", big}}, {.scramble = true, .compress = false}));
    gamekit::writeFile(folder + "/PACKED.YRC", gamekit::packArchive("PACKED.YRC", {{"big", big}}, {}));
    files.paths().InitBaseDirectory(folder);
    registerYrcDecoder(files);
    for (const char* archive : {"MANY.YRC", "PLAIN.YRC", "HIDDEN.YRC", "PACKED.YRC"})
      files.MountArchive(archive, 1, {.ownFolder = true, .append = true});
  }
  ~Game() { std::filesystem::remove_all(folder); }

  const std::string folder = std::filesystem::temp_directory_path().string() + "/stagerun-bench";
  std::unique_ptr<OfflinePlatform> platform = makeOfflinePlatform({.virtualTime = false});
  FileSystem files{platform->disk(), platform->system()};
};

// Built when the first benchmark asks for it and removed when the program ends.
Game& game() {
  static Game game;
  return game;
}

void openArchive(benchmark::State& state) {
  ScriptWorld world;
  // Sets the option that "records" stands for. It belongs to the shared files, so it is put back
  // to 0 after the loop.
  game().files.GetYadAssistFunc2(1)({world, {0, static_cast<int32_t>(state.range(0))}});
  for (auto _ : state) {
    // Uses group 2, so that the archives mounted in group 1 stay for the other benchmarks. Closing
    // is part of the measured time.
    game().files.MountArchive("MANY.YRC", 2, {.append = true});
    game().files.UnmountArchive(2, 0);
  }
  game().files.GetYadAssistFunc2(1)({world, {0, 0}});
}
BENCHMARK(openArchive)->ArgName("records")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void lookUpName(benchmark::State& state) {
  const auto reader = game().files.GetArchiveReader(-1, 0);
  std::vector<std::string> names;
  // 7919 shares no factor with 20000, so these are 1000 different names from all over the archive:
  // 0, 7919, 15838, 3757. Building them beforehand keeps that out of the timing.
  for (int i = 0; i < 1000; ++i) names.push_back(entryName(i * 7919 % kEntries));
  size_t i = 0;
  for (auto _ : state) benchmark::DoNotOptimize(reader->HasName(names[i++ % names.size()]));
}
BENCHMARK(lookUpName);

// The whole way of a game's file: disk first, then the archives.
void loadSmallFile(benchmark::State& state) {
  MemoryBlock block;
  for (auto _ : state) game().files.LoadFile("MANY\\PICTURE\\BG1\\SCENE123.YMG", heapBlocks(), block);
}
BENCHMARK(loadSmallFile);

// What the disk cache gives at best: one read into new memory.
void readRaw(benchmark::State& state) {
  const auto file = game().platform->disk().open(game().folder + "/big.bin", OpenMode::kRead);
  for (auto _ : state) {
    // A new block in every pass, so that the cost of getting memory is included.
    MemoryBlock block(heapBlocks(), kBig);
    file->readAt(0, {block.data(), block.size()});
  }
  // Widened before multiplying, since the total soon passes 32 bits: 1024 passes of 4 MiB are
  // already 4 GiB.
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations()) * kBig);
}
BENCHMARK(readRaw)->Unit(benchmark::kMillisecond);

// LoadFile returns 0 on success. Anything else marks the run as failed instead of reporting a
// speed.
void readBig(benchmark::State& state, const char* name) {
  MemoryBlock block;
  for (auto _ : state)
    if (game().files.LoadFile(name, heapBlocks(), block)) state.SkipWithError("cannot load");
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations()) * kBig);
}
BENCHMARK_CAPTURE(readBig, disk, "big.bin")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readBig, plain, "PLAIN\\big")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readBig, scrambled, "HIDDEN\\big")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readBig, packed, "PACKED\\big")->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
