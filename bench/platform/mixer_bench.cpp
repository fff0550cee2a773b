#include <benchmark/benchmark.h>

#include <algorithm>
#include <atomic>

#include "platform/common/mixer_core.h"
#include "platform/threads.h"

namespace vn {
namespace {

struct PulledMixer : MixerCore {
  PulledMixer() { setPulledByDevice(true); }
  using MixerCore::render;
};

// One second of 32 voices; their rates differ. "load" is the share of one core that this takes.
void BM_Mix32Voices(benchmark::State& state) {
  const uint32_t rates[] = {44100, 22050, 48000, 32000};
  PulledMixer mixer;
  std::vector<std::unique_ptr<Voice>> voices;
  for (uint32_t i = 0; i < 32; ++i) {
    const uint32_t rate = state.range(0) ? uint32_t(state.range(0)) : rates[i % 4];
    auto block = std::make_shared<SampleBlock>(SampleFormat{rate, 2, 16}, rate * 4);
    for (size_t k = 0; k < block->data.size(); ++k) block->data[k] = uint8_t(k * 7 + i);
    voices.push_back(mixer.createVoice(block, true));
    voices.back()->setVolume(-1000);
    voices.back()->play(true);
  }
  std::vector<int16_t> piece(2 * 1024);
  for (auto _ : state) {
    for (uint32_t frames = 0; frames < kMixerRate; frames += 1024) mixer.render(piece.data(), 1024, 1024);
    benchmark::DoNotOptimize(piece.data());
  }
  state.counters["load"] =
      benchmark::Counter(double(state.iterations()), benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(BM_Mix32Voices)->ArgName("rate")->Arg(0)->Arg(44100)->Arg(48000)->Unit(benchmark::kMillisecond);

// How long a device waits for its sound while a thread adds four minutes of another one: the worst of all callbacks, in
// the best of all runs.
void BM_WhileASoundGrows(benchmark::State& state) {
  const std::vector<uint8_t> piece(1 << 16);
  std::vector<int16_t> taken(2 * 1024);
  double best = 1e9;
  for (auto _ : state) {
    double worst = 0;
    PulledMixer mixer;
    const auto block = std::make_shared<SampleBlock>(SampleFormat{}, 0);
    block->complete = false;
    const auto voice = mixer.createVoice(block, true);
    std::atomic<bool> done = false;
    Thread loader("sound", [&] {
      for (int i = 0; i < 640; ++i) voice->append(piece.data(), uint32_t(piece.size()), i == 639);
      done = true;
    });
    while (!done) {
      const uint64_t start = counter();
      mixer.render(taken.data(), 1024, 1024);
      worst = std::max(worst, double(counter() - start) / kTicksPerMillisecond);
    }
    loader.join();
    best = std::min(best, worst);
  }
  state.counters["worst_ms"] = best;
}
BENCHMARK(BM_WhileASoundGrows)->Iterations(30)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
