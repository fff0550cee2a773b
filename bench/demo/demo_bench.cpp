// A minute of the sample game, read on the offline platform: how long its frames take to make.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <optional>

#include "demo/demo_reader.h"

namespace vn {
namespace {

void AMinuteOfReading(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  std::vector<double> frames;  // milliseconds
  for (auto _ : state) {
    DemoReader reader;
    reader.longest = 60'000;
    std::optional<Clock::time_point> last;  // the first frame comes with the start
    reader.onFrame = [&] {
      const Clock::time_point now = Clock::now();
      if (last) frames.push_back(std::chrono::duration<double, std::milli>(now - *last).count());
      last = now;
    };
    reader.read(DEMO_GAME);
  }
  std::sort(frames.begin(), frames.end());
  const auto at = [&](double part) {
    return frames[static_cast<size_t>(part * static_cast<double>(frames.size() - 1))];
  };
  state.counters["median_ms"] = at(0.5);
  state.counters["p99_ms"] = at(0.99);
  state.counters["worst_ms"] = at(1);
}
BENCHMARK(AMinuteOfReading)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
