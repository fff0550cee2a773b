// Unpacks pictures like those of a game, 1280 x 720 pixels. The goal is 300 MB of pixels a second on one core.
#include <benchmark/benchmark.h>

#include <cmath>

#include "display/images/dib_surface.h"
#include "display/images/ymg_loader.h"
#include "gamekit/picture.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;

// Hashes the position in wrapping 32-bit arithmetic, so the grain looks random, keeps no state and
// is the same in each run.
uint32_t noise(uint32_t x, uint32_t y) {
  uint32_t h = x * 374761393 + y * 668265263;
  h = (h ^ h >> 13) * 1274126177;
  return h ^ h >> 16;
}

uint32_t shade(double red, double green, double blue) {
  // Without the clamp a level above 255 would spill into the channel beside it, and a negative one
  // could not be converted to unsigned.
  const auto level = [](double value) { return static_cast<uint32_t>(std::clamp(value, 0.0, 255.0)); };
  return 0xFF000000 | level(red) << 16 | level(green) << 8 | level(blue);
}

// A painted background: soft colours with a fine grain.
gamekit::Picture background(uint32_t grain) {
  gamekit::Picture picture{kWidth, kHeight, {}};
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      const double cloud = std::sin(x * 0.011 + std::sin(y * 0.023) * 2) * std::sin(y * 0.017 + x * 0.003) * 40;
      // A grain of 3 adds 0, 1 or 2 to the three channels alike. With 0 the colours stay smooth
      // and no remainder by zero is taken.
      const double g = grain ? noise(x, y) % grain : 0;
      picture.pixels.push_back(
          shade(90 + cloud + y * 0.1 + g, 130 + cloud + y * 0.08 + g, 200 - y * 0.1 + cloud / 2 + g));
    }
  }
  return picture;
}

// A character: flat colours with outlines and soft edges in the middle of nothing.
gamekit::Picture character() {
  gamekit::Picture picture{kWidth, kHeight, {}};
  for (int32_t y = 0; y < kHeight; ++y) {
    for (int32_t x = 0; x < kWidth; ++x) {
      const double r = std::hypot((x - 640) / 250.0, (y - 380) / 400.0) + std::sin(y * 0.05) * 0.03;
      // The factor 300 makes the edge thin: r = 0.9975 gives 0.75 and so an alpha of 191, while 1
      // and beyond gives 0.
      const uint32_t alpha = static_cast<uint32_t>(std::clamp((1 - r) * 300, 0.0, 1.0) * 255);
      // The sum lies between -6 and 6, so its absolute value reaches each of the seven colours and
      // no index beyond them.
      const int part = static_cast<int>(std::sin(x * 0.02) * 3 + std::cos(y * 0.015 + x * 0.01) * 3);
      const uint32_t colors[] = {0x202020, 0xF8D8C0, 0xE0B8A0, 0x6040A0, 0x503090, 0xFFFFFF, 0xC03040};
      picture.pixels.push_back(alpha ? alpha << 24 | colors[std::abs(part) % 7] : 0);
    }
  }
  return picture;
}

void unpack(benchmark::State& state, const gamekit::Picture& picture) {
  struct Target : DecodeTarget {
    Room Allocate(int32_t width, int32_t height, int bits, bool, bool) override {
      // The surface is made at the first decoding and kept for the later ones, which then write
      // into the same memory. Release does nothing, so that the surface stays.
      if (!surface.GetPixels()) surface.Create(width, height, bits, 0);
      return {surface.GetPixels(), surface.GetPitch(), nullptr};
    }
    void Release() override {}
    DibSurface surface;
  } target;
  const Bytes file = packPicture(picture);
  PictureNotes notes;
  for (auto _ : state) {
    if (YmgLoaderObject().DecodeInto(file, target, false, notes) != kYgpDone) state.SkipWithError("not unpacked");
  }
  // A picture has 1280 * 720 * 4 = 3,686,400 bytes, so 300 MB a second means about 12.3 ms for
  // each.
  state.SetBytesProcessed(state.iterations() * int64_t{kWidth} * kHeight * 4);
  state.counters["file"] = static_cast<double>(file.size());
}

// The argument is evaluated whenever the library calls the benchmark, but ahead of the timed loop,
// so drawing the picture does not count.
BENCHMARK_CAPTURE(unpack, background, background(0));
BENCHMARK_CAPTURE(unpack, background_with_grain, background(3));
BENCHMARK_CAPTURE(unpack, character, character());

void pack(benchmark::State& state) {
  const gamekit::Picture picture = background(3);
  for (auto _ : state) benchmark::DoNotOptimize(packPicture(picture));
}
BENCHMARK(pack)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace vn
