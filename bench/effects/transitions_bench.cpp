// The slowest frames of transitions on a whole screen, each the best of many, beside pixman copying such a picture.
#include <benchmark/benchmark.h>
#include <pixman.h>
#include <time.h>

#include <limits>
#include <random>

#include "display/images/graphics_library.h"
#include "effects/effect_fixture.h"
#include "effects/transitions/tcp_plugin_host.h"
#include "objects/compositor/canvas_objects.h"
#include "words/args.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;

// In ms of this thread's work.
double workTime() {
  // This clock stands still while the thread waits or is off the processor, and it leaves out what
  // other threads do.
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

template <class Work>
double best(int times, Work work) {
  double shortest = std::numeric_limits<double>::max();
  for (int i = 0; i < times; ++i) {
    const double start = workTime();
    work();
    // Makes the compiler carry out pending writes to memory before the clock is read again.
    benchmark::ClobberMemory();
    shortest = std::min(shortest, workTime() - start);
  }
  return shortest;
}

// Keeps the pictures, the plugin host and the script world that a transition needs. The
// constructor sets the active graphics library and the destructor clears it, so Stages should
// follow one another and not overlap.
class Stage {
 public:
  Stage() : library_(GetLibrary()) {
    SetActiveGraphicsLibrary(library_.get());
    host_.RegisterBuiltIns(game_.services);
    screen_.Create(kWidth, kHeight, 32, kWithoutStage);
    // The fixed seed fills the pictures with the same noise in each Stage, so that different
    // transitions work on equal pixels.
    std::mt19937 random(1);
    for (DibSurface* picture : {&old_, &next_, &to_}) {
      picture->Create(kWidth, kHeight, 32, kPlainSurface);
      auto* pixels = reinterpret_cast<uint32_t*>(picture->GetPixels());
      for (int i = 0; i < kWidth * kHeight; ++i) pixels[i] = static_cast<uint32_t>(random());
    }
  }
  ~Stage() { SetActiveGraphicsLibrary(nullptr); }

  // In ms. `at` gets the progress of 64 at which it was.
  double slowestFrame(std::string_view name, std::vector<ArgValue> words, int& at) {
    // The table below has a 0 in this place, since the picture exists only within a Stage. `words`
    // is a copy, so the caller's list keeps its 0.
    if (name == "rule") words[1] = &rule();
    double slowest = 0;
    const auto transition = host_.CreateObject(&screen_, name, Args(world_, words));
    if (!transition) return -1;
    // A transition that needs the whole picture gets it in one call, the others get it in bands
    // from top to bottom.
    const int32_t rows = transition->GetKind() & kTransitionWhole ? kHeight : DrawStage::bandHeight(kWidth);
    for (int step = 0; step <= 64; step += 4) {
      // 1024 ms in 64 steps make 16 ms a step. The seven tries move on by 2 ms each: step 32
      // starts at 512 and is drawn at 514 to 526. The next step measured begins 64 ms later, so no
      // time comes twice.
      uint32_t now = static_cast<uint32_t>(step) * 16;
      const double time = best(7, [&] {
        transition->Update(now += 2);
        for (int32_t y = 0; y < kHeight; y += rows) {
          const Point place{0, y};
          transition->Draw({place, {kWidth, rows}, &to_, place, &old_, place, &next_, place});
        }
      });
      // This has to come before `slowest` is raised. Of equal times the earliest step stays in
      // `at`.
      if (time > slowest) at = step;
      slowest = std::max(slowest, time);
    }
    return slowest;
  }
  double start(std::string_view name, const std::vector<ArgValue>& words) {
    return best(9, [&] { host_.CreateObject(&screen_, name, Args(world_, words)); });
  }
  double pixmanCopy() {
    const auto imageOf = [](DibSurface& picture) {
      return pixman_image_create_bits(PIXMAN_x8r8g8b8, kWidth, kHeight,
                                      reinterpret_cast<uint32_t*>(picture.GetPixels()), picture.GetPitch());
    };
    pixman_image_t *from = imageOf(next_), *to = imageOf(to_);
    const double time = best(
        50, [&] { pixman_image_composite32(PIXMAN_OP_SRC, from, nullptr, to, 0, 0, 0, 0, 0, 0, kWidth, kHeight); });
    pixman_image_unref(from);
    pixman_image_unref(to);
    return time;
  }

 private:
  DibSurface& rule() {
    // Made anew at each call and owned by the Stage, so the reference outlives the transition that
    // slowestFrame creates with it.
    rule_.Create(kWidth, kHeight, 8, kPlainSurface);
    rule_.FillGradient(1, 0, 255);
    return rule_;
  }

  // Declared first, so it is created before the other members and destroyed after them. In the
  // same way host_ needs game_ to stand above it, as it is built from game_.files.
  std::unique_ptr<GraphicsLibrary> library_;
  EffectFixture game_;
  ScriptWorld world_;
  TcpPluginHost host_{game_.files};
  SceneOverlayCanvas screen_;
  DibSurface old_, next_, to_, rule_;
};

void transition(benchmark::State& state, std::string_view name, std::vector<ArgValue> words) {
  Stage stage;
  double slowest = 0;
  int at = 0;
  for (auto _ : state) slowest = stage.slowestFrame(name, words, at);
  // What follows the loop goes into counters of its own and not into the library's time.
  state.counters["slowest_ms"] = slowest;
  state.counters["start_ms"] = stage.start(name, words);
  state.counters["pixman_copy_ms"] = stage.pixmanCopy();
  state.SetLabel("at " + std::to_string(at) + " of 64");
}
// Puts 1024 before the other words, the duration that slowestFrame divides into its 64 steps.
#define TRANSITION(label, name, ...) \
  BENCHMARK_CAPTURE(transition, label, name, std::vector<ArgValue>{1024, __VA_ARGS__})->Iterations(1)
TRANSITION(cross, "cross", 0);
TRANSITION(rule, "rule", 0, 32);
TRANSITION(tone, "tone", 0x123456, 0);
TRANSITION(addsub, "addsub", 0);
TRANSITION(hblur, "hblur", 0, 20);
TRANSITION(hblurFade, "hblur", 1, 100);
TRANSITION(scroll, "scroll", 0, 2, 0);
TRANSITION(scrollFade, "scroll", 1, 3, 0);
TRANSITION(wave, "wave", 0, 100, 900, 0, 0);
TRANSITION(mosaic, "mosaic", 0, 64, 0);
TRANSITION(rotaxis, "rotaxis", 0);
TRANSITION(zoomflipSqueeze, "zoomflip", 0, 0);
TRANSITION(zoomflipZoom, "zoomflip", 4, 0);
TRANSITION(zoomflipTrail, "zoomflip", 5, 0);
TRANSITION(zoomflipFade, "zoomflip", 6, 0);
TRANSITION(rotcenter, "rotcenter", 0, 0);
TRANSITION(rotcenterTrail, "rotcenter", 2, 0);
TRANSITION(ripple, "ripple", -1, -1, 32, 0, 0, 24);
TRANSITION(rippleStrong, "ripple", 0, 0, 128, 0, 0, 127);
// Written out because quake has the 1024 as its fourth word, where the macro would put it first.
BENCHMARK_CAPTURE(transition, quake, "quake", std::vector<ArgValue>{4, 30, 20, 1024, 0, 0})->Iterations(1);

void patterns(benchmark::State& state) {
  Stage stage;
  std::vector<std::pair<double, int>> times;
  for (auto _ : state) {
    int at = 0;
    // The time comes first in each pair, so sorting goes by time and the pattern's number follows
    // along. The step in `at` is not used here.
    for (int i = 0; i < 87; ++i) times.emplace_back(stage.slowestFrame("trans", {1024, i, 0}, at), i);
  }
  // Sorting through reverse iterators puts the longest times in front. A pattern that could not be
  // created has -1 and lands at the end, outside the twelve listed.
  std::sort(times.rbegin(), times.rend());
  std::string slowest = "slowest, in ms:";
  for (size_t i = 0; i < 12; ++i) {
    char text[32];
    // Pattern 12 with 3.456 ms becomes " 12 3.46".
    std::snprintf(text, sizeof(text), " %d %.2f", times[i].second, times[i].first);
    slowest += text;
  }
  state.SetLabel(slowest);
  state.counters["pixman_copy_ms"] = stage.pixmanCopy();
}
BENCHMARK(patterns)->Iterations(1);

}  // namespace
}  // namespace vn
