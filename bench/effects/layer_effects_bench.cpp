// Whole frames of a full screen while an effect runs: the slowest frame, and all of them on average, each the best of
// several runs. Beside them pixman's time for one smooth enlargement of such a picture.
#include <benchmark/benchmark.h>
#include <pixman.h>

#include <chrono>
#include <numeric>

#include "effects/effect_page.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;

// Uses a test fixture outside a test runner: the constructor calls SetUp and the destructor
// TearDown, which the runner would do otherwise. TestBody is there because a GoogleTest class
// cannot be created without one.
class Screen : public EffectPage {
 public:
  Screen() : EffectPage({kWidth, kHeight}) {
    SetUp();
    page->GetStage()->SetBackgroundImage(room.get(), 0, 0, true);
    next->GetStage()->SetBackgroundImage(sea.get(), 0, 0, true);
    // Each of these is 24 times as wide as it is high: PAPER_0 is 240 x 10 and PAPER_7 is 744 x
    // 31.
    for (int i = 0; i < 8; ++i) store("SYS\\PAPER_" + std::to_string(i) + ".YMG", {24 * (10 + 3 * i), 10 + 3 * i});
    for (int i = 0; i < 3; ++i) store("SYS\\GR_LT" + std::to_string(i) + ".YMG", {80 * (i + 1), 16 * (i + 1)});
    for (int i = 0; i < 5; ++i) store("SYS\\SNOW_" + std::to_string(i) + ".YMG", {7 + 4 * i, 7 + 4 * i});
    store("SYS\\NOISE.YMG", {320, 240});
  }
  ~Screen() override { TearDown(); }
  void TestBody() override {}

  // The milliseconds of each frame.
  std::vector<double> run(std::string_view name, const std::vector<ArgValue>& words) {
    constexpr int kFrames = 60;
    std::vector<double> times;
    // Each run starts from the same background, whatever the effect of the run before did to it.
    page->GetStage()->SetBackgroundImage(room.get(), 0, 0, true);
    // If the effect is refused from the first run on, the single reading of -1 ends up in both
    // counters of frames, as no real time is below it.
    if (!begin(name, words)) return {-1};
    for (int i = 0; i < kFrames; ++i) {
      // The sleep lies outside the measured stretch. Sixty steps of 16 ms cover 960 ms.
      sleepFor(16);
      const auto start = std::chrono::steady_clock::now();
      tasks.Tick(now());
      benchmark::DoNotOptimize(page->PresentChanges(true));
      times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    tasks.Clear();
    tasks.Tick(now());
    return times;
  }
  double pixmanZoom() {
    const auto imageOf = [](DibSurface& picture) {
      return pixman_image_create_bits(PIXMAN_x8r8g8b8, kWidth, kHeight,
                                      reinterpret_cast<uint32_t*>(picture.GetPixels()), picture.GetPitch());
    };
    pixman_image_t *from = imageOf(*room), *to = imageOf(*sea);
    pixman_transform_t half;
    // The transform leads from target to source: target column 1000 reads source column 700. So a
    // part of about 896 x 504 pixels fills the screen, enlarged some 1.43 times.
    pixman_transform_init_scale(&half, pixman_double_to_fixed(0.7), pixman_double_to_fixed(0.7));
    pixman_image_set_transform(from, &half);
    pixman_image_set_filter(from, PIXMAN_FILTER_BILINEAR, nullptr, 0);
    double best = 1000;
    for (int i = 0; i < 20; ++i) {
      const auto start = std::chrono::steady_clock::now();
      // This overwrites the pixels of `sea`, which is also the background of `next`; frames
      // therefore calls pixmanZoom after its last run.
      pixman_image_composite32(PIXMAN_OP_SRC, from, nullptr, to, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
      best =
          std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    pixman_image_unref(from);
    pixman_image_unref(to);
    return best;
  }

  // Members are initialized before the constructor's body, which hands both pointers to the
  // stages, and they are still there when the destructor calls TearDown.
  std::unique_ptr<DibSurface> room = picture({kWidth, kHeight}), sea = picture({kWidth, kHeight});
};

void frames(benchmark::State& state, std::string_view name, std::vector<ArgValue> words) {
  constexpr int kRuns = 7;
  Screen screen;
  std::vector<double> best;
  for (auto _ : state) {
    for (int run = 0; run < kRuns; ++run) {
      const std::vector<double> times = screen.run(name, words);
      if (best.empty()) best = times;
      // The minimum is taken for each frame number by itself. If frame 10 takes 9, 3 and 4 ms in
      // three runs, it counts as 3, so a chance delay drops out while a frame that is slow in each
      // run stays.
      for (size_t i = 0; i < best.size(); ++i) best[i] = std::min(best[i], times[i]);
    }
  }
  state.counters["slowest_ms"] = *std::max_element(best.begin(), best.end());
  state.counters["mean_ms"] = std::accumulate(best.begin(), best.end(), 0.0) / static_cast<double>(best.size());
  state.counters["pixman_zoom_ms"] = screen.pixmanZoom();
}
// One iteration already holds seven runs of 60 frames. The counters carry the result; the
// library's own time includes the sleeps. A {} among the words makes a default ArgValue.
#define FRAMES(label, name, ...) \
  BENCHMARK_CAPTURE(frames, label, name, std::vector<ArgValue>{__VA_ARGS__})->Iterations(1)
FRAMES(snow, "snow", 2000, 1000, 600, 1, {}, 1, 1);
FRAMES(rain, "rain", 2000, 1000, 600, 1, {}, 1, 1);
FRAMES(paper, "paper", 2000, 1000, 600, 1, {}, 1, 1);
FRAMES(light, "light", 2000, 1000, 600, 1, {}, 1, 1);
FRAMES(noise, "noise", 100, 1000, 1, 1);
FRAMES(quake, "quake", 4, 30, 20, 2000, {}, 0, 1, 1, 0);
FRAMES(zoom, "bg_zoom", 500, 300, "2", {}, 900);
FRAMES(turn, "bg_rot", 0, 0, 200, "1.5", {}, 900);
FRAMES(blurredZoom, "bg_blur", 0, 640, 360, {}, {}, "1.5", {}, 900, 80, {}, {}, 0, 0, 0, 1);
FRAMES(blurredTurn, "bg_blur", 0, 640, 360, {}, {}, "1.5", "0.3", 900, 80, {}, {}, 0, 0, 0, 1);
FRAMES(raster, "bg_rast", 20, 200, 900, 0, 0, 0, 1, 0);
FRAMES(haze, "bg_haze", "(1,0,10)", 200, 900, 0, 0, 0, 1, 0);
FRAMES(loop, "bg_loop", 0, 2000, 0, 0);
FRAMES(cross, "bg_cross", 900, 0, 0, 0, 0);
FRAMES(motion, "bg_panime", "500 >8+4 <8-4", 500, 1, 1, 0, 1, 0);

}  // namespace
}  // namespace vn
