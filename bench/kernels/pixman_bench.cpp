// The kernels beside pixman on pictures of the screen's size, in one run. `ratio` is our time by pixman's, each the
// best of many; the goals are at most 1, and for the keyed copy at most 2 (pixman copies without a key there).
#include <benchmark/benchmark.h>
#include <pixman.h>

#include <chrono>
#include <memory>
#include <random>
#include <vector>

#include "display/kernels/bilinear_rows.h"
#include "display/kernels/blend_rows.h"
#include "display/kernels/copy_rows.h"

namespace vn {
namespace {

constexpr int Width = 1280, Height = 720;

// The fixed seed gives pictures of the same size the same noise, so source and target start out
// equal where their sizes agree.
struct Picture {
  int width, height;
  std::vector<uint32_t> pixels;

  explicit Picture(int width = Width, int height = Height)
      : width(width), height(height), pixels(size_t(width) * size_t(height)) {
    std::mt19937 random(1);
    for (uint32_t& pixel : pixels) pixel = static_cast<uint32_t>(random());
  }
  uint8_t* bytes() { return reinterpret_cast<uint8_t*>(pixels.data()); }
  PixelArea area() { return {bytes(), width * 4, width, height}; }
  PixelSource source() { return {bytes(), width * 4}; }
};

using Image = std::unique_ptr<pixman_image_t, decltype(&pixman_image_unref)>;

// The image uses the picture's memory without copying or owning it, so the Picture must outlive it
// and its vector must not grow. Callers declare the images after the pictures, which destroys them
// first.
Image imageOf(Picture& picture, pixman_format_code_t format) {
  return {pixman_image_create_bits(format, picture.width, picture.height, picture.pixels.data(), picture.width * 4),
          &pixman_image_unref};
}

void composite(pixman_op_t operation, const Image& from, pixman_image_t* mask, const Image& to) {
  pixman_image_composite32(operation, from.get(), mask, to.get(), 0, 0, 0, 0, 0, 0, Width, Height);
}

// Times both functions in turn within each iteration, so a slow phase of the machine meets both.
// Only times are compared, not the pixels that come out: 200 us for ours and 250 us for pixman
// give a ratio of 0.8.
template <class Ours, class Theirs>
void compare(benchmark::State& state, Ours ours, Theirs theirs) {
  const auto seconds = [](auto& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    benchmark::ClobberMemory();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
  };
  // Starts at one second, so the first reading below that replaces it.
  double best = 1, theirBest = 1;
  for (auto _ : state) {
    best = std::min(best, seconds(ours));
    theirBest = std::min(theirBest, seconds(theirs));
  }
  state.counters["ours_us"] = best * 1e6;
  state.counters["pixman_us"] = theirBest * 1e6;
  state.counters["ratio"] = best / theirBest;
}

void BlendByAlpha(benchmark::State& state) {
  Picture from, to;
  if (state.range(0)) {  // a figure: nothing around it, soft edges, opaque within
    for (int y = 0; y < Height; ++y) {
      for (int x = 0; x < Width; ++x) {
        // The figure is centred on column 640. At a distance of 320 alpha is 0, at 319 it is 32,
        // at 313 it is 224, and from 312 inwards the clamp holds it at 255. So each soft edge is
        // seven pixels wide.
        const uint32_t alpha = static_cast<uint32_t>(std::clamp((320 - std::abs(x - Width / 2)) * 32, 0, 255));
        uint32_t& pixel = from.pixels[size_t(y * Width + x)];
        // Keeps the random colour and replaces the random alpha. Without the figure alpha stays
        // random, so nearly every pixel has to be mixed.
        pixel = alpha << 24 | (pixel & 0xFFFFFF);
      }
    }
  }
  const Image source = imageOf(from, PIXMAN_a8r8g8b8), target = imageOf(to, PIXMAN_x8r8g8b8);
  compare(
      state, [&] { AlphaBlendRows32(to.area(), from.source(), 255); },
      [&] { composite(PIXMAN_OP_OVER, source, nullptr, target); });
}
BENCHMARK(BlendByAlpha)->ArgName("figure")->Arg(0)->Arg(1);

void CrossFade(benchmark::State& state) {
  Picture from, to;
  const Image source = imageOf(from, PIXMAN_x8r8g8b8), target = imageOf(to, PIXMAN_x8r8g8b8);
  // Pixman's colour channels have 16 bits, so 0x8000 is about half, like the 128 of 255 given to
  // our kernel. As a mask it scales a source that counts as opaque, since x8r8g8b8 has no alpha.
  const pixman_color_t half = {0, 0, 0, 0x8000};
  const Image opacity(pixman_image_create_solid_fill(&half), &pixman_image_unref);
  compare(
      state, [&] { OpacityBlendRows32(to.area(), from.source(), 128); },
      [&] { composite(PIXMAN_OP_OVER, source, opacity.get(), target); });
}
BENCHMARK(CrossFade);

// From pictures of other sizes onto the screen's.
void StretchBilinear(benchmark::State& state) {
  Picture from(static_cast<int>(state.range(0)), static_cast<int>(state.range(1))), to;
  const Image source = imageOf(from, PIXMAN_a8r8g8b8), target = imageOf(to, PIXMAN_a8r8g8b8);
  // Taking one off the size keeps the last pixel's right neighbour within the picture: for a width
  // of 640, target column 1279 reads at about 638.5, between columns 638 and 639.
  const double xStep = (from.width - 1.0) / Width, yStep = (from.height - 1.0) / Height;
  pixman_transform_t scale;
  pixman_transform_init_scale(&scale, pixman_double_to_fixed(xStep), pixman_double_to_fixed(yStep));
  pixman_image_set_transform(source.get(), &scale);
  pixman_image_set_filter(source.get(), PIXMAN_FILTER_BILINEAR, nullptr, 0);
  // Our steps have 32 bits after the point, so a step of 0.5 would be 0x80000000. Pixman's fixed
  // numbers have 16, so its positions are a little coarser.
  const SmoothSteps steps{0, 0, static_cast<uint64_t>(xStep * 0x1p32), static_cast<uint64_t>(yStep * 0x1p32)};
  compare(
      state, [&] { BilinearRows32(to.area(), from.source(), steps); },
      [&] { composite(PIXMAN_OP_SRC, source, nullptr, target); });
}
BENCHMARK(StretchBilinear)->ArgNames({"width", "height"})->Args({640, 360})->Args({1024, 576})->Args({1920, 1080});

void CopyWithKey(benchmark::State& state) {
  Picture from, to;
  const Image source = imageOf(from, PIXMAN_a8r8g8b8), target = imageOf(to, PIXMAN_a8r8g8b8);
  // Every third pixel gets the key, so pixels to skip and pixels to copy lie close together and no
  // long run of either makes the work easier.
  for (size_t i = 0; i < from.pixels.size(); i += 3) from.pixels[i] = 0x00FF00FF;
  compare(
      state, [&] { CopyRows32(to.area(), from.source(), 0x00FF00FF); },
      [&] { composite(PIXMAN_OP_SRC, source, nullptr, target); });
}
BENCHMARK(CopyWithKey);

}  // namespace
}  // namespace vn
