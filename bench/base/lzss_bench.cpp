/*
 * Packs and unpacks the same 4 MB of generated text and reports both speeds in unpacked bytes, so
 * the two can be compared. The fixed seed gives each benchmark equal data, made before its timed
 * loop. Unpack writes into a buffer that already has the full size.
 */
#include <benchmark/benchmark.h>

#include <random>

#include "base/lzss.h"

namespace vn {

// Text-like data: words of a small vocabulary, now and then a number.
static Bytes sample() {
  std::mt19937 random(1);
  Bytes data;
  while (data.size() < 4 << 20) {
    const uint32_t word = random() % 800;
    // The word's number alone decides its 3 to 9 letters, so a word that comes up again has the
    // same bytes and gives the packer something to match.
    for (uint32_t i = 0, x = word * 7919 + 1; i < 3 + word % 7; ++i, x = x * 1103515245 + 12345)
      data.push_back(static_cast<uint8_t>('a' + (x >> 16) % 26));
    data.push_back(random() % 16 ? ' ' : static_cast<uint8_t>(random()));
  }
  return data;
}

static void Pack(benchmark::State& state) {
  const Bytes data = sample();
  size_t size = 0;
  for (auto _ : state) size = lzssPack(data)->size();
  state.SetBytesProcessed(state.iterations() * data.size());
  state.counters["ratio"] = double(size) / data.size();
}
BENCHMARK(Pack)->Unit(benchmark::kMillisecond);

static void Unpack(benchmark::State& state) {
  const Bytes data = sample(), packed = *lzssPack(data);
  Bytes out(data.size());
  for (auto _ : state) benchmark::DoNotOptimize(lzssUnpack(packed, out));
  state.SetBytesProcessed(state.iterations() * data.size());
}
BENCHMARK(Unpack)->Unit(benchmark::kMillisecond);

}  // namespace vn
