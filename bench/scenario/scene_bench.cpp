// How fast a long scene loads, and what a page costs while the reader skips: texts are laid out, drawn and composed,
// and the history learns of them. Times are those of the processor; the clock of the game stands still meanwhile.
#include <benchmark/benchmark.h>

#include <chrono>

#include "scenario/nvs/tob_file.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

std::string story(int pages) {
  std::string source;
  for (int i = 0; i < pages; ++i) {
    source +=
        "【山田】\n「春はあけぼの。やうやう白くなりゆく山ぎは、すこしあかりて、\n　紫だちたる雲のほそくたなびきたる」\n"
        "\n";
    if (i % 100 == 0) source += "*page" + std::to_string(i) + "\n";
  }
  return source;
}

void LoadLongScene(benchmark::State& state) {
  SceneReader game;
  gamekit::ScriptProject project;
  game.make("SCRIPT/A.TOB", std::string(asText(gamekit::makeScene(project, "A", story(10000)).data)));
  for (auto _ : state) {
    TobFile files(*game.game);
    files.SetFolder("SCRIPT");
    if (files.Start("A") != 0) state.SkipWithError("it does not load");
  }
}
BENCHMARK(LoadLongScene)->Unit(benchmark::kMillisecond);

void SkipPages(benchmark::State& state) {
  constexpr int kPages = 500;
  SceneReader game;
  game.drawWindows();
  game.scene("A", story(kPages));
  game.hold(SceneReader::kControl);
  double worst = 0, sum = 0;
  int frames = 0;
  for (auto _ : state) {
    std::chrono::steady_clock::time_point before{};
    game.every([&] {
      const auto at = std::chrono::steady_clock::now();
      const double milliseconds = std::chrono::duration<double, std::milli>(at - before).count();
      if (frames++ > 1) worst = std::max(worst, milliseconds), sum += milliseconds;
      before = at;
    });
    game.read("A");
  }
  state.counters["ms a page"] = sum / frames;
  state.counters["ms worst"] = worst;
}
BENCHMARK(SkipPages)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace vn
