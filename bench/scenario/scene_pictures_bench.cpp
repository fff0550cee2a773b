// What the pictures of a text scene cost in one frame, 1280 x 720 with three characters: 16 ms are there, and a player
// who skips wants a new page in less than 5.
#include <benchmark/benchmark.h>

#include <cmath>

#include "scenario/scene_pictures.h"

namespace vn {
namespace {

// Each benchmark builds its own Stage before its timed loop, so drawing the pictures and running
// the first frame are not part of the measured time.
struct Stage : ScenePictures {
  Stage() {
    images.SetImageCacheLimit(64);
    framesLeft = INT32_MAX;
    drawRoom("DAY.BMP", [](int32_t x, int32_t y) { return static_cast<uint32_t>(x * 199 + y * 911) & 0xFFFFFF; });
    drawRoom("NIGHT.BMP", 0x102040);
    for (const char* name : {"A.YMG", "B.YMG"}) {
      // An ellipse in a picture of 400 x 680: opaque inside, half transparent where edge lies from
      // 1 to 1.05, empty beyond. At (200, 400) edge is 0, at (400, 400) it is exactly 1 and so
      // already in the ring.
      drawPerson(name, 400, 680, [](int32_t x, int32_t y) {
        const double edge = std::hypot((x - 200) / 200.0, (y - 400) / 400.0);
        return edge < 1 ? 0xFF804020 : edge < 1.05 ? 0x80804020 : 0;
      });
    }
    scene->layers.SetBackgroundImage("DAY.BMP", 0);
    for (int i = 0; i < 3; ++i) {
      scene->layers.SetSpriteImage({i}, "A.YMG", SpriteDepth::kKeep);
      scene->layers.PlaceSpriteAtPreset({i}, i, false);
    }
    RunFrame();
  }
};

void SkippedPage(benchmark::State& state) {
  Stage stage;
  stage.scene->state.run.skipToChoice = 1;
  bool other = false;
  for (auto _ : state) {
    // Turned before its first use: the Stage began with A.YMG, so the first page takes B.YMG, and
    // no page asks for the picture of the one before.
    other = !other;
    stage.scene->layers.ResetSceneLayers();
    stage.scene->layers.SetSpriteImage({0, 1}, other ? "B.YMG" : "A.YMG", SpriteDepth::kKeep);
    stage.scene->transitions.StartCrossTransition(500);
    stage.RunFrame();
  }
}
BENCHMARK(SkippedPage)->Unit(benchmark::kMillisecond);

void CrossFadeFrame(benchmark::State& state) {
  Stage stage;
  stage.scene->layers.SetBackgroundImage("NIGHT.BMP", 1);
  for (auto _ : state) {
    // Started again whenever none is running, so that the loop goes on timing frames of a fade.
    if (!stage.scene->page(0)->IsTransitionRunning()) stage.scene->transitions.StartCrossTransition(500);
    stage.RunFrame();
  }
}
BENCHMARK(CrossFadeFrame)->Unit(benchmark::kMillisecond);

void CharacterChangeFrame(benchmark::State& state) {
  Stage stage;
  for (auto _ : state) {
    const SceneLayers::SpriteSlot hana = stage.scene->layers.sprite({0});
    // No effect means no change is under way; the picture now shown then decides which one comes
    // next.
    if (!hana.entry->effect) {
      const bool other = hana.record->imageName.view() == "A.YMG";
      stage.scene->effects.StartSpCfade({0}, other ? "B.YMG" : "A.YMG", -1, 500, SpriteDepth::kKeep);
    }
    stage.RunFrame();
  }
}
BENCHMARK(CharacterChangeFrame)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
