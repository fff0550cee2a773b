// The whole program on the offline platform: how long a start takes, and a frame in which everything changes.
#include <benchmark/benchmark.h>

#include <cstdlib>
#include <filesystem>

#include "app/run_program.h"
#include "gamekit/new_game.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

constexpr int kFrames = 1000;

void playProgram(benchmark::State& state, const std::string& script) {
  std::string folder = (std::filesystem::temp_directory_path() / "stagerun-bench-XXXXXX").string();
  if (!mkdtemp(folder.data())) return state.SkipWithError("no temporary folder");
  gamekit::NewGame game;
  game.scripts["MAIN"] = script;
  gamekit::writeGame(folder, game);
  for (auto _ : state) {
    const auto platform = makeOfflinePlatform({.home = folder + "/home"});
    RunProgram(*platform, {"/L", folder});
  }
  std::filesystem::remove_all(folder);
}

void StartAndEnd(benchmark::State& state) { playProgram(state, "yield\n end"); }

// 1280 x 720; the time of one frame is a thousandth of what is measured.
void ThousandFullFrames(benchmark::State& state) {
  playProgram(state, "local n = " + std::to_string(kFrames) + R"(
    while n > 0 {
      n -= 1
      FillObject(GetScreenImage(), n % 256, 0, 0)
      yield
    }
    end
  )");
}

BENCHMARK(StartAndEnd)->Unit(benchmark::kMillisecond);
BENCHMARK(ThousandFullFrames)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
