// Composing the screen: a full background with characters as tall as the screen, as scenes show them.
#include <benchmark/benchmark.h>

#include <cmath>

#include "display/images/graphics_library.h"
#include "objects/compositor/canvas_objects.h"
#include "objects/compositor/sprite.h"

namespace {

using namespace vn;

constexpr int32_t kWidth = 1280, kHeight = 720;

class Scene {
 public:
  // Sets the stage up once for each benchmark: the library must be active before the surfaces are
  // made, and the first picture is composed here, outside the timed loops.
  explicit Scene(int characters) : library_(GetLibrary()) {
    SetActiveGraphicsLibrary(library_.get());
    canvas.Create(kWidth, kHeight, 32, kWithOverlay);
    background_.Create(kWidth, kHeight, 32, kPlainSurface);
    background_.FillGradient(1, 0x203060, 0xE0C080);
    canvas.GetStage()->SetBackgroundImage(&background_, 0, 0, true);
    drawCharacter();
    for (int i = 0; i < characters; ++i) {
      sprites.push_back(std::make_unique<Sprite>());
      // Characters overlap, each 37 pixels further right. The last of twenty starts at 19 * 37 =
      // 703 and ends at 1263, still on the screen.
      sprites.back()->SetImage(&picture_, nullptr, i * 37, 0);
      canvas.GetStage()->mainList.Insert(sprites.back().get(), 100, 0);
    }
    canvas.PresentChanges(true);
  }
  ~Scene() {
    // The sprites point to picture_, which is declared after them and would be destroyed first.
    // Clearing them here keeps the picture alive for as long as a sprite refers to it.
    sprites.clear();
    SetActiveGraphicsLibrary(nullptr);
  }

  SceneOverlayCanvas canvas;
  std::vector<std::unique_ptr<Sprite>> sprites;

 private:
  // Opaque inside, with a soft outline, and empty around it.
  void drawCharacter() {
    picture_.Create(560, kHeight, 32, kPlainSurface);
    picture_.setHasAlpha(true);
    for (int32_t y = 0; y < kHeight; ++y) {
      auto* row = reinterpret_cast<uint32_t*>(picture_.GetRowPointer(y));
      // Half the width of the figure in this row: the head swings around 60 pixels, and the body
      // widens from 152 at row 180 to almost 220 at the bottom. That stays below 280, so the
      // outline fits into the 560 columns.
      const double half = y < 180 ? 60 + 40 * std::sin(y / 50.0) : 130 + y / 8.0;
      for (int32_t x = 0; x < 560; ++x) {
        // Rises from 0 at the outline to 1 three pixels further in. A point 1.5 pixels inside gets
        // 0.5, which becomes alpha 127.
        const double inside = std::clamp((half - std::abs(x - 280.0)) / 3, 0.0, 1.0);
        // The colour is not scaled by alpha. Adding up to 63 to the lowest byte, 0x20, cannot
        // carry into the next one.
        row[x] = static_cast<uint32_t>(inside * 255) << 24 | (inside > 0 ? 0x804020u + y % 64 : 0);
      }
    }
  }

  std::unique_ptr<GraphicsLibrary> library_;
  DibSurface background_, picture_;
};

void everythingMoves(benchmark::State& state) {
  Scene scene(static_cast<int>(state.range(0)));
  int32_t step = 1;
  for (auto _ : state) {
    // Goes -1, +1, -1, so every sprite changes in each pass but never drifts from its place.
    step = -step;
    for (auto& sprite : scene.sprites) sprite->MoveBy(step, 0);
    benchmark::DoNotOptimize(scene.canvas.PresentChanges(true));
  }
}
BENCHMARK(everythingMoves)->Arg(1)->Arg(3)->Arg(20)->Unit(benchmark::kMillisecond);

void everythingFades(benchmark::State& state) {
  Scene scene(20);
  uint8_t opacity = 100;
  for (auto _ : state) {
    // Switches between 101 and 100: a new value each time, and always translucent.
    opacity ^= 1;
    for (auto& sprite : scene.sprites) sprite->SetOpacity(opacity);
    benchmark::DoNotOptimize(scene.canvas.PresentChanges(true));
  }
}
BENCHMARK(everythingFades)->Unit(benchmark::kMillisecond);

// Snow in front of three characters: many small places everywhere.
void snowFalls(benchmark::State& state) {
  Scene scene(3);
  DibSurface flake;
  flake.Create(12, 12, 32, kPlainSurface);
  flake.setHasAlpha(true);
  flake.FillArgb(0xA0FFFFFF);
  std::vector<std::unique_ptr<Sprite>> snow;
  for (int i = 0; i < 300; ++i) {
    snow.push_back(std::make_unique<Sprite>());
    // Multiplying by large primes scatters the flakes the same way in every run: flake 1 lands at
    // 239, 329.
    snow.back()->SetImage(&flake, nullptr, i * 7919 % kWidth, i * 104729 % kHeight);
    scene.canvas.GetStage()->mainList.Insert(snow.back().get(), 1, 0);
  }
  for (auto _ : state) {
    // A flake that leaves at the bottom comes back at the top: 718 + 3 becomes 1.
    for (auto& each : snow) each->SetPosition(each->GetX(), (each->GetY() + 3) % kHeight);
    benchmark::DoNotOptimize(scene.canvas.PresentChanges(true));
  }
}
BENCHMARK(snowFalls)->Unit(benchmark::kMillisecond);

void nothingChanges(benchmark::State& state) {
  Scene scene(20);
  for (auto _ : state) benchmark::DoNotOptimize(scene.canvas.PresentChanges(true));
}
BENCHMARK(nothingChanges)->Unit(benchmark::kMicrosecond);

}  // namespace
