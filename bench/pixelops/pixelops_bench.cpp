// Full-screen drawing at 1280 x 720, in milliseconds, the best of all runs. Where pixman has the same operation it runs
// in turn with ours: "ratio" is our time by its, below 1 when we are faster.
#include <benchmark/benchmark.h>
#include <pixman.h>

#include <chrono>
#include <cmath>
#include <functional>
#include <memory>
#include <random>

#include "display/images/dib_image.h"
#include "display/images/pixelops.h"

namespace vn {
namespace {

constexpr int32_t kWidth = 1280, kHeight = 720;

// The table is made on the first call and shared by all benchmarks here. Its operations are
// function pointers that are called directly, without an active library.
const GraphicsLibrary& library() {
  static const std::unique_ptr<GraphicsLibrary> table(GetLibrary());
  return *table;
}

enum Content { kNoise, kFigure, kOpaque };  // every alpha; a figure with soft edges on nothing; alpha 255 everywhere

// The seed is fixed, and each pixel draws the same count of random numbers whatever its content.
// Two pictures of one content therefore differ only in whether their colours are multiplied by
// alpha, which lets blend give both sides the same image in two forms.
class Picture : public DibImage {
 public:
  explicit Picture(Content content, bool multiplied = false, int bits = 32) {
    Create(kWidth, kHeight, bits);
    std::mt19937 random(1);
    for (int32_t y = 0; y < kHeight; ++y) {
      for (int32_t x = 0; x < kWidth; ++x) {
        // With 8 bits the content plays no part: the picture is a ramp from 0 at the left to 254
        // at the right.
        if (bits == 8) {
          GetRowPointer(y)[x] = x * 255 / kWidth;
          continue;
        }
        // 1 on an ellipse around the centre that reaches 300 pixels sideways and 350 up and down,
        // less inside it.
        const double radius = std::hypot((x - kWidth / 2) / 300.0, (y - kHeight / 2) / 350.0);
        // Drawn even where the content replaces it, so that the colours that follow stay the same.
        uint32_t alpha = random() & 255;
        // Alpha falls from 255 to 0 over the last 255 / 5000 of the radius, about 15 pixels
        // sideways.
        if (content == kFigure) alpha = std::clamp<int>((1 - radius) * 5000, 0, 255);
        if (content == kOpaque) alpha = 255;
        uint32_t pixel = alpha << 24;
        // A multiplied colour never exceeds its alpha: 200 at alpha 128 becomes 200 * 128 / 255 =
        // 100.
        for (int shift = 0; shift < 24; shift += 8)
          pixel |= (random() & 255) * (multiplied ? alpha : 255) / 255 << shift;
        reinterpret_cast<uint32_t*>(GetRowPointer(y))[x] = pixel;
      }
    }
  }
};

// A view of the picture's own pixels, not a copy: pixman draws into the same memory as our code.
// The picture must outlive it, so declare the picture first. Releasing the image leaves the pixels
// alone.
struct Pixman {
  pixman_image_t* image;
  Pixman(Picture& picture, pixman_format_code_t format)
      : image(pixman_image_create_bits(format, kWidth, kHeight, reinterpret_cast<uint32_t*>(picture.GetPixels()),
                                       picture.GetPitch())) {}
  ~Pixman() { pixman_image_unref(image); }
};

double timed(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Runs both sides within one pass, so that a busy moment of the machine tends to hit both. Only
// our time is reported as the time of the iteration. With best times of 2 and 4 ms, the ratio is
// 0.5.
void compare(benchmark::State& state, const std::function<void()>& ours, const std::function<void()>& theirs = {}) {
  double best = 1e9, other = 1e9;
  for (auto _ : state) {
    const double time = timed(ours);
    state.SetIterationTime(time);
    best = std::min(best, time);
    if (theirs) other = std::min(other, timed(theirs));
  }
  state.counters["ms"] = best * 1000;
  // Without a counterpart there is nothing to divide by, and only "ms" is shown.
  if (!theirs) return;
  state.counters["pixman"] = other * 1000;
  state.counters["ratio"] = best / other;
}

void blend(benchmark::State& state, BlendMethod method, Content content, uint8_t opacity) {
  // kAddAlpha expects colours already multiplied by alpha, the other methods plain ones. Pixman's
  // OVER always needs them multiplied, hence the separate picture below.
  Picture to(kOpaque), from(content, method == BlendMethod::kAddAlpha);
  Picture multiplied(content, true);
  const Pixman target(to, PIXMAN_x8r8g8b8), source(multiplied, PIXMAN_a8r8g8b8);
  // Pixman's colours have 16 bits a channel. Times 257 maps 255 to 65535 exactly, and 128 to
  // 32896.
  const pixman_color_t half{0, 0, 0, static_cast<uint16_t>(opacity * 257)};
  // A mask scales the source by its alpha. At full opacity none is passed, which spares pixman the
  // extra work.
  pixman_image_t* mask = opacity == 255 ? nullptr : pixman_image_create_solid_fill(&half);
  compare(
      state, [&] { library().BltRect(to, from, 0, 0, nullptr, method, opacity, false); },
      [&] {
        pixman_image_composite32(PIXMAN_OP_OVER, source.image, mask, target.image, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
      });
  if (mask) pixman_image_unref(mask);
}

// Turned by 17 degrees and enlarged until it covers the screen.
void turn(benchmark::State& state, BlendMethod method, uint32_t mode) {
  Picture to(kOpaque), from(method == BlendMethod::kCopy ? kOpaque : kFigure, true);
  const double angle = 0.3, scale = 1.6, c = std::cos(angle) * scale, s = std::sin(angle) * scale;
  const double x = kWidth / 2.0, y = kHeight / 2.0;
  // The shift keeps the centre in place: c * 640 - s * 360 plus the first shift is 640 again, and
  // the second row gives 360 likewise.
  const AffineMatrix matrix{c, s, -s, c, x - c * x + s * y, y - s * x - c * y};
  const Pixman target(to, PIXMAN_x8r8g8b8), source(from, PIXMAN_a8r8g8b8);
  pixman_f_transform_t forward{{{c, -s, matrix.tx}, {s, c, matrix.ty}, {0, 0, 1}}}, inverse;
  pixman_transform_t transform;
  // Our matrix leads from the source to the screen, while pixman wants the way from a screen pixel
  // back to the source.
  pixman_f_transform_invert(&inverse, &forward);
  pixman_transform_from_pixman_f_transform(&transform, &inverse);
  pixman_image_set_transform(source.image, &transform);
  pixman_image_set_filter(source.image, mode ? PIXMAN_FILTER_BILINEAR : PIXMAN_FILTER_NEAREST, nullptr, 0);
  // For kCopy the source is opaque and simply replaces the target. The figure has to be blended.
  const pixman_op_t op = method == BlendMethod::kCopy ? PIXMAN_OP_SRC : PIXMAN_OP_OVER;
  compare(
      state,
      [&] { library().AffineBltMatrixRect(to, from, matrix, nullptr, method, mode, 255, false, false, 0, nullptr); },
      [&] { pixman_image_composite32(op, source.image, nullptr, target.image, 0, 0, 0, 0, 0, 0, kWidth, kHeight); });
}

void stretch(benchmark::State& state, uint32_t mode) {
  Picture to(kOpaque), from(kOpaque);
  const Rect part{100, 50, 1000, 600};
  const Pixman target(to, PIXMAN_x8r8g8b8), source(from, PIXMAN_x8r8g8b8);
  const double width = part.width() / double{kWidth}, height = part.height() / double{kHeight};
  // This already leads from the screen to the source, so it is not inverted as in turn: column 0
  // reads at part.left, and each further column moves on by width.
  const pixman_f_transform_t steps{{{width, 0, part.left * 1.0}, {0, height, part.top * 1.0}, {0, 0, 1}}};
  pixman_transform_t transform;
  pixman_transform_from_pixman_f_transform(&transform, &steps);
  pixman_image_set_transform(source.image, &transform);
  pixman_image_set_filter(source.image, mode ? PIXMAN_FILTER_BILINEAR : PIXMAN_FILTER_NEAREST, nullptr, 0);
  const auto ours = [&] {
    library().StretchBltRect(to, from, nullptr, 0, 0, &part, BlendMethod::kCopy, mode, 255, false);
  };
  // Only these two modes have a counterpart set up here. The others are timed alone and show no
  // ratio.
  if (mode != kSampleNearest && mode != kSampleBilinear) return compare(state, ours);
  compare(state, ours, [&] {
    pixman_image_composite32(PIXMAN_OP_SRC, source.image, nullptr, target.image, 0, 0, 0, 0, 0, 0, kWidth, kHeight);
  });
}

void allMethods(benchmark::State& state) {
  Picture to(kOpaque), from(kNoise);
  const BlendMethod method = BlendMethod(state.range(0));
  const uint8_t opacity = static_cast<uint8_t>(state.range(1));
  compare(state, [&] { library().BltRect(to, from, 0, 0, nullptr, method, opacity, false); });
}

void fade(benchmark::State& state, AlphaMode mode) {
  Picture to(kOpaque), first(kNoise), second(kNoise);
  compare(state, [&] { library().CrossFadeRect(to, first, second, 100, mode, {}, {}, {}, {}); });
}
void rule(benchmark::State& state, int32_t vagueness, AlphaMode mode) {
  // The 8-bit rule is the ramp from left to right, so the change sweeps across the screen.
  Picture to(kOpaque), first(kNoise), second(kNoise), rule(kNoise, false, 8);
  compare(state,
          [&] { library().RuleTransitionRect(to, first, second, rule, 100, vagueness, mode, {}, {}, {}, {}, {}); });
}
// The operation is a member that itself holds a function pointer, so it is read from the table and
// then called with the picture alone. It works in place: each pass starts from the result of the
// last one.
void convert(benchmark::State& state, Drawn<bool> (*GraphicsLibrary::*operation)(EngineBitmap&)) {
  Picture picture(kNoise);
  compare(state, [&] { (library().*operation)(picture); });
}
void blur(benchmark::State& state, int32_t extent, bool weighted) {
  Picture picture(kNoise);
  compare(state, [&] { library().BoxBlurRect(picture, extent, extent, nullptr, weighted); });
}

// Manual time is essential: compare also runs pixman inside the loop, and the ordinary clock would
// count both sides.
#define SCREEN(function, name, ...) \
  BENCHMARK_CAPTURE(function, name, __VA_ARGS__)->UseManualTime()->Unit(benchmark::kMillisecond)

SCREEN(blend, alpha_noise, BlendMethod::kAlpha, kNoise, 255);
SCREEN(blend, alpha_figure, BlendMethod::kAlpha, kFigure, 255);
SCREEN(blend, alpha_opaque, BlendMethod::kAlpha, kOpaque, 255);
SCREEN(blend, alpha_noise_dimmed, BlendMethod::kAlpha, kNoise, 128);
SCREEN(blend, alpha_figure_dimmed, BlendMethod::kAlpha, kFigure, 128);
SCREEN(blend, multiplied_noise, BlendMethod::kAddAlpha, kNoise, 255);
SCREEN(blend, multiplied_figure, BlendMethod::kAddAlpha, kFigure, 255);
SCREEN(blend, multiplied_opaque, BlendMethod::kAddAlpha, kOpaque, 255);
SCREEN(turn, nearest, BlendMethod::kCopy, kSampleNearest);
SCREEN(turn, bilinear, BlendMethod::kCopy, kSampleBilinear);
SCREEN(turn, bilinear_blended, BlendMethod::kAddAlpha, kSampleBilinear);
SCREEN(stretch, nearest, kSampleNearest);
SCREEN(stretch, bilinear, kSampleBilinear);
SCREEN(stretch, linear_filter, kSampleLinearFilter);
SCREEN(stretch, quadratic_filter, kSampleQuadraticFilter);
SCREEN(fade, color, AlphaMode::kColorOnly);
SCREEN(fade, straight_alpha, AlphaMode::kStraight);
SCREEN(fade, additive_alpha, AlphaMode::kAdditive);
SCREEN(rule, soft, 64, AlphaMode::kColorOnly);
SCREEN(rule, softest, 512, AlphaMode::kColorOnly);
SCREEN(rule, soft_straight_alpha, 64, AlphaMode::kStraight);
SCREEN(rule, softest_straight_alpha, 512, AlphaMode::kStraight);
SCREEN(convert, to_additive_alpha, &GraphicsLibrary::ConvertAlphaToAddAlpha);
SCREEN(convert, to_straight_alpha, &GraphicsLibrary::ConvertAddAlphaToAlpha);
SCREEN(blur, small, 3, false);
SCREEN(blur, large, 60, false);
SCREEN(blur, weighted, 3, true);
// The range includes its end, so 32 methods with two opacities give 64 runs.
BENCHMARK(allMethods)
    ->ArgNames({"method", "opacity"})
    ->ArgsProduct({benchmark::CreateDenseRange(0, 31, 1), {255, 128}})
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vn
