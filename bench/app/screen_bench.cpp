// Frames of a game without a screen image. A picture that stands still should cost next to nothing.
#include <benchmark/benchmark.h>

#include <chrono>

#include "app/screen_output.h"
#include "display/screen/blit_primitive.h"
#include "display/screen/display.h"
#include "display/screen/surface_image.h"
#include "framework/frame_timing.h"
#include "platform/offline/offline.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;

// A game without a screen image: a background and `range(0)` small pictures, all of which move or none.
void Primitives(benchmark::State& state) {
  const auto platform = makeOfflinePlatform({});
  Display display;
  FrameTiming timing;
  ScreenOutput output(display, platform->window(), timing);
  display.screenSize = {kWidth, kHeight};
  platform->window().open({.title = "", .client = display.screenSize});
  SurfaceImage background, picture;
  background.Create(kWidth, kHeight);
  picture.Create(32, 32);
  picture.SetColorKeyRGB(255, 0, 255);
  std::vector<std::unique_ptr<SurfaceBlitPrimitive>> members;
  for (int64_t i = 0; i <= state.range(0); ++i) {
    members.push_back(std::make_unique<SurfaceBlitPrimitive>());
    members.back()->Init(i == 0 ? &background : &picture, nullptr, static_cast<int32_t>(i * 13 % 1250),
                         static_cast<int32_t>(i * 7 % 690));
    display.primitives.AddAfterEqual(members.back().get(), i == 0 ? 9 : 1, 0);
  }
  members[0]->SetPosition(0, 0);
  double best = 1e9;
  for (auto _ : state) {
    if (state.range(1)) {
      for (size_t i = 1; i < members.size(); ++i) members[i]->MoveBy(members[i]->GetX() > 1200 ? -1200 : 1, 0);
    }
    const auto start = std::chrono::steady_clock::now();
    output.ComposeFrame();
    const std::chrono::duration<double, std::micro> passed = std::chrono::steady_clock::now() - start;
    best = std::min(best, passed.count());
  }
  state.counters["us"] = best;
}
BENCHMARK(Primitives)->ArgNames({"pictures", "move"})->Args({1000, 0})->Args({1000, 1})->Args({10, 1});

}  // namespace
}  // namespace vn
