#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>

#include "platform/host/disk.h"
#include "platform/threads.h"

namespace vn {
namespace {

// A game's folder with as many files as a large game has.
class GameFolder {
 public:
  GameFolder() : path_((std::filesystem::temp_directory_path() / "stagerun-bench-XXXXXX").string()) {
    path_ = mkdtemp(path_.data());
    std::filesystem::create_directories(path_ + "/Data/Voice");
    for (int i = 0; i < kFiles; ++i) std::ofstream(file("Voice", i)) << i;
  }
  ~GameFolder() { std::filesystem::remove_all(path_); }
  std::string file(const std::string& folder, int i) const {
    return path_ + "/Data/" + folder + "/第" + std::to_string(i) + ".ogg";
  }
  std::string folder() const { return path_ + "/Data/Voice"; }

  static constexpr int kFiles = 5000;

 private:
  std::string path_;
};

// 0 the name as it is, 1 in another case, 2 a name that is not there.
void FindFile(benchmark::State& state) {
  const GameFolder game;
  const auto disk = makeHostDisk();
  int i = 0;
  for (auto _ : state) {
    i = (i + 1) % GameFolder::kFiles;
    benchmark::DoNotOptimize(
        disk->find(game.file(state.range(0) == 0 ? "Voice" : "VOICE", i) + (state.range(0) == 2 ? "x" : "")));
  }
}
BENCHMARK(FindFile)->DenseRange(0, 2);

void ListFolder(benchmark::State& state) {
  const GameFolder game;
  const auto disk = makeHostDisk();
  for (auto _ : state) benchmark::DoNotOptimize(disk->list(game.folder()));
}
BENCHMARK(ListFolder)->Unit(benchmark::kMillisecond);

// Two threads that take turns in virtual time, as a rehearsal with a sound thread does all the time.
void PassTheTurn(benchmark::State& state) {
  const VirtualTime time;
  bool done = false;
  Thread other("other", [&] {
    while (!done) sleepFor(1);
  });
  for (auto _ : state) sleepFor(1);
  done = true;
}
BENCHMARK(PassTheTurn);

void TakeLock(benchmark::State& state) {
  Lock lock;
  for (auto _ : state) ScopedHold hold(lock);
}
BENCHMARK(TakeLock);

}  // namespace
}  // namespace vn
