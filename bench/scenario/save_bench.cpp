// What a save costs the player: in the game's own thread, of which he notices more than a frame, and on the disk. The
// history is full, and every page in it has a voice and a picture.
#include <benchmark/benchmark.h>

#include "platform/host/disk.h"
#include "scenario/save/save_file.h"
#include "scenario/scene_reader.h"

namespace vn {
namespace {

class LongRead : public SceneReader {
 public:
  LongRead() {
    drawWindows();
    for (bool& enabled : window.enabled) enabled = true;
    std::string source;
    for (int i = 0; i < kPages; ++i)
      source +=
          "【山田|YMD_" + std::to_string(i) +
          "】\n「春はあけぼの。やうやう白くなりゆく山ぎは、すこしあかりて、\n　紫だちたる雲のほそくたなびきたる」\n\n";
    scene("A", source);
    hold(kControl);
    at(kPages * 16, [&] { let(kControl); });
  }
  // At a page, late in the story.
  template <class Work>
  void readAnd(Work work) {
    at(kPages * 16 + 500, [=, this] {
      work();
      framesLeft = 0;
    });
    read("A");
  }

 private:
  static constexpr int kPages = 400;
};

void SaveGame(benchmark::State& state) {
  LongRead game;
  game.readAnd([&] {
    for (auto _ : state) {
      if (game.game->saves.BeginSaving(0, 1) != 0) state.SkipWithError("it cannot be saved");
      state.PauseTiming();  // from here on frames pass
      game.game->saves.FinishSaving();
      state.ResumeTiming();
    }
  });
}
BENCHMARK(SaveGame)->Unit(benchmark::kMillisecond)->Iterations(100);

// Twelve slots, as a screen of them shows.
void ListSlots(benchmark::State& state) {
  constexpr int kSlots = 12;
  LongRead game;
  game.readAnd([&] {
    for (int slot = 0; slot < kSlots; ++slot) game.game->saves.SaveSlotFile(0, slot);
    for (auto _ : state) {
      for (int slot = 0; slot < kSlots; ++slot) {
        SaveSlots::SlotInfo info;
        if (game.game->saves.ReadSlotInfo(info, 0, slot) != 0) state.SkipWithError("there is no slot");
      }
    }
  });
}
BENCHMARK(ListSlots)->Unit(benchmark::kMillisecond);

// What another thread does, with the time until the medium has it.
void WriteToDisk(benchmark::State& state) {
  const TemporaryFolder folder;
  const auto disk = makeHostDisk();
  const Bytes file(120'000, 'x');
  for (auto _ : state) benchmark::DoNotOptimize(replaceFile(*disk, folder.path() + "/A.SAV", file));
}
BENCHMARK(WriteToDisk)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
}  // namespace vn
