// The sample game, read to an end on the offline platform: how long the game's thread works for a frame. Threads that
// decode pictures and sound beside it do not count. Each reading has the same frames: the best of all readings
// counts (--benchmark_min_time=30 gives some), and the slowest frames are listed. The goal is that none takes more than
// 10 ms on a quiet machine.
// Virtual machines may need 5 ms for each 2 MB that their host has to find first: such frames move from run to run.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <ctime>

#include "demo/demo_reader.h"

namespace vn {
namespace {

double threadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

void ReadToTheEnd(benchmark::State& state) {
  struct Frame {
    double milliseconds;
    uint32_t time;  // in the game
  };
  std::vector<Frame> frames;
  for (auto _ : state) {
    DemoReader reader;
    reader.answer = static_cast<int32_t>(state.range(0));
    size_t count = 0;
    double last = 0;
    reader.onFrame = [&] {
      const double spent = threadMilliseconds() - last;
      if (count == frames.size()) frames.push_back({spent, now()});
      frames[count].milliseconds = std::min(frames[count].milliseconds, spent);
      ++count;
      last = threadMilliseconds();
    };
    reader.read(DEMO_GAME);
  }
  frames.erase(frames.begin());  // it comes with the start
  std::sort(frames.begin(), frames.end(),
            [](const Frame& a, const Frame& b) { return a.milliseconds > b.milliseconds; });
  for (size_t i = 0; i < 12; ++i) std::printf("%6.2f ms at %u ms\n", frames[i].milliseconds, frames[i].time);
  state.counters["median_ms"] = frames[frames.size() / 2].milliseconds;
  state.counters["p99_ms"] = frames[frames.size() / 100].milliseconds;
  state.counters["worst_ms"] = frames[0].milliseconds;
}
BENCHMARK(ReadToTheEnd)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
