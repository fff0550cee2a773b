#include <benchmark/benchmark.h>

#include "platform/common/mixer_core.h"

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

}  // namespace
}  // namespace vn
