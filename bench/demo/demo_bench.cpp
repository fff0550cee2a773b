// A minute of the sample game, read on the offline platform: how long the game's thread works for a frame. Threads that
// decode sound beside it do not count. The goal is that no frame takes more than 16 ms, the time until the next one.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <optional>

#include "demo/demo_reader.h"

namespace vn {
namespace {

double threadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

void AMinuteOfReading(benchmark::State& state) {
  std::vector<double> frames;  // milliseconds
  for (auto _ : state) {
    DemoReader reader;
    reader.longest = 60'000;
    std::optional<double> last;  // the first frame comes with the start
    reader.onFrame = [&] {
      const double now = threadMilliseconds();
      if (last) frames.push_back(now - *last);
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
