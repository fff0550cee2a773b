// Blocks of mixed sizes that come and go in script memory, next to the system's own allocator. It gets slower when a
// long game has left many holes of different sizes: the time is taken after six million blocks.
#include <benchmark/benchmark.h>

#include <random>

#include "words/script_memory.h"

namespace vn {
namespace {

// `take` and `give` a block a turn; some live long.
template <class Take, class Give>
void comeAndGo(benchmark::State& state, Take take, Give give) {
  constexpr int kBefore = 6'000'000;
  std::minstd_rand random(7);
  std::vector<decltype(take(1u))> living(4096);
  const auto turn = [&] {
    auto& place = living[random() % living.size()];
    if (place) give(place);
    place = take(1 + (random() % 8 ? random() % 100 : random() % 20000));
  };
  for (int i = 0; i < kBefore; ++i) turn();
  for (auto _ : state) turn();
  for (auto block : living)
    if (block) give(block);
}

void ScriptBlocks(benchmark::State& state) {
  ScriptMemory memory;
  comeAndGo(
      state, [&](uint32_t size) { return memory.allocate(size); }, [&](Address block) { memory.release(block); });
}
BENCHMARK(ScriptBlocks);

void SystemBlocks(benchmark::State& state) {
  comeAndGo(
      state, [](uint32_t size) { return std::calloc(size, 1); }, [](void* block) { std::free(block); });
}
BENCHMARK(SystemBlocks);

}  // namespace
}  // namespace vn
