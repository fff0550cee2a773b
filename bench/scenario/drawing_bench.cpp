// Drawing by script: what a command costs beside the operation that it calls. The goals: a full-screen blend as fast as
// the operation, and a thousand small ones below 3 ms on a quiet machine.
#include <benchmark/benchmark.h>

#include <chrono>

#include "scenario/game_fixture.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;

template <class Work>
void keepBest(double& best, Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  best = std::min(best, std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
}

void FullScreenBlend(benchmark::State& state) {
  GameFixture game;
  game.add("MAIN", R"(
    local to = CreateSurface(1280, 720, 32, 2)
    local from = CreateSurface(1280, 720, 32, 2)
    FillValue(from, 0x80FF8000)
    while 1 {
      AlphaBlt(to, from)
      yield
    }
  )");
  game.restart();
  DibSurface to, from;
  to.Create(kWidth, kHeight, 32, kWithRegion);
  from.Create(kWidth, kHeight, 32, kPlainSurface);
  from.FillArgb(0x80FF8000);
  double script = 1e9, plain = 1e9;
  for (auto _ : state) {
    keepBest(script, [&] { game.game->scripts.Run(); });
    keepBest(plain, [&] { to.AlphaBlt(&from, 0, 0); });
  }
  state.counters["script_us"] = script;
  state.counters["plain_us"] = plain;
}
BENCHMARK(FullScreenBlend);

void ThousandSmallBlends(benchmark::State& state) {
  GameFixture game;
  game.add("MAIN", R"(
    local to = CreateSurface(1280, 720, 32, 2)
    local from = CreateSurface(32, 32, 32, 0)
    FillValue(from, 0x80FF8000)
    while 1 {
      local i = 0
      while i < 1000 {
        AlphaBlt(to, from, i * 13 % 1250, i * 7 % 690)
        i += 1
      }
      yield
    }
  )");
  game.restart();
  double best = 1e9;
  for (auto _ : state) keepBest(best, [&] { game.game->scripts.Run(); });
  state.counters["us"] = best;
}
BENCHMARK(ThousandSmallBlends);

}  // namespace
}  // namespace vn
