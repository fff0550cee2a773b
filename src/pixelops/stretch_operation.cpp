// Drawing in another size, mirrored or not.
#include <algorithm>
#include <utility>

#include "pixelops/nearest_stretch.h"
#include "pixelops/operations.h"
#include "pixelops/resample.h"
#include "pixelops/smooth_stretch.h"

namespace vn {

namespace {

// How the drawn part of one axis walks through the source, in 16.16.
struct Walk {
  // A count of 0 means that nothing of the axis is visible.
  int32_t first = 0, count = 0;  // destination pixels
  int64_t start = 0, step = 0;
};

// `target` lies at `at` and covers `length` pixels; low to high is the source. Smooth sampling meets the source at
// pixel centres: destination pixel i at (i + 1/2) * step - 1/2.
Walk walk(int64_t low, int64_t high, int64_t at, int64_t length, bool mirrored, int32_t clipLow, int32_t clipHigh,
          bool smooth) {
  Walk walk;
  const int64_t first = std::max<int64_t>(at, clipLow), end = std::min<int64_t>(at + length, clipHigh);
  if (first >= end) return walk;
  walk.first = static_cast<int32_t>(first);
  walk.count = static_cast<int32_t>(end - first);
  // Rounded down, so the walk can't run past the end of the source: 100 pixels drawn as 300 give a
  // step of 21845.
  walk.step = ((high - low) << 16) / length;
  // `hidden` is the way through the source that the clipped pixels before the first would have
  // taken, `whole` the way from the first target pixel to the last.
  const int64_t hidden = (first - at) * walk.step, whole = (length - 1) * walk.step;
  if (smooth) {
    // Sharing what remains equally between both ends gives the half-pixel shift: 2 pixels drawn as
    // 4 have a step of 0.5 and a whole of 1.5, so the margin is (1 - 1.5) / 2 = -0.25.
    const int64_t margin = (((high - low - 1) << 16) - whole) / 2;
    walk.start = (low << 16) + margin + (mirrored ? whole - hidden : hidden);
  } else {
    // The mirrored walk starts just below `high`, since `high` itself is already outside: for 10
    // the shift then yields pixel 9.
    walk.start = mirrored ? (high << 16) - 1 - hidden : (low << 16) + hidden;
  }
  // Turned round only now, because the distances above are reckoned with a positive step.
  if (mirrored) walk.step = -walk.step;
  return walk;
}

Drawn<int> StretchBltRect(EngineBitmap& to, EngineBitmap& from, const Size* size, int32_t x, int32_t y,
                          const Rect* source, BlendMethod method, uint32_t mode, uint8_t opacity, bool hold) {
  const PixelArea target = pixelsOf(to, 32), picture = pixelsOf(from, 32);
  if (!target.pixels || !picture.pixels) return {-1, {}};
  Rect read = source ? *source : boundsOf(picture);
  const int64_t width = size ? size->width : target.width, height = size ? size->height : target.height;
  if (width == 0 || height == 0 || read.width() == 0 || read.height() == 0) return {-1, {}};
  // Nothing is stretched here, so the plain copy with its own clipping does it. Negative sizes
  // don't come this way: they mirror.
  if (width > 0 && height > 0 && width == read.width() && height == read.height()) {
    return BltRect(to, from, x, y, source, method, opacity, hold);
  }

  // Two negative sizes cancel each other; only one of them mirrors. This must be settled before
  // the swaps below, which make the source's size positive.
  const bool mirrored = (width < 0) != (read.width() < 0), flipped = (height < 0) != (read.height() < 0);
  if (read.left > read.right) std::swap(read.left, read.right);
  if (read.top > read.bottom) std::swap(read.top, read.bottom);
  if (!boundsOf(picture).contains(read)) return {2, {}};
  // A negative size extends to the left or upwards: x = 100 with a width of -30 covers 70 to 99.
  const int64_t left = std::min<int64_t>(x, x + width), top = std::min<int64_t>(y, y + height);
  const Rect clip = clippedArea(to, nullptr), placed = Rect::at(left, top, std::abs(width), std::abs(height));

  const bool smooth = samplesSmoothly(method, mode, hold);
  const Walk columns = walk(read.left, read.right, left, std::abs(width), mirrored, clip.left, clip.right, smooth);
  const Walk rows = walk(read.top, read.bottom, top, std::abs(height), flipped, clip.top, clip.bottom, smooth);
  if (columns.count == 0 || rows.count == 0) return {-1, {}};
  if (opacity == 0 || !stretches(method)) return {0, {}};
  const Rect drawn = Rect::at(columns.first, rows.first, columns.count, rows.count);
  // Drawing over pixels that are still to be read would spoil them, so the source is held steady
  // where the two areas meet. Only the clipped part counts as drawn.
  const SteadySource steady(picture, overlap(picture, read, target, drawn));

  const uint32_t filter = mode & 15;
  // The resampling filters serve only a plain, opaque and unmirrored copy that lies wholly inside
  // the clip. Everything else goes on to the strips below.
  if ((filter == kSampleLinearFilter || filter == kSampleQuadraticFilter) && method == BlendMethod::kCopy && !hold &&
      opacity == 255 && width > 0 && height > 0 && !mirrored && !flipped && clip.contains(placed)) {
    const Filter kind = filter == kSampleLinearFilter ? Filter::kLinear : Filter::kQuadratic;
    if (!ResampleRect(target, placed, *steady, read, kind)) return {3, {}};
    return {0, drawn};
  }

  row::Plain* const rule = blendOf(method, opacity, hold).rule;
  if (smooth) {
    // Strips are the outer loop, so that one SmoothColumns sees all rows in turn and can reuse its
    // mixed ones. 2500 columns make strips of 1024, 1024 and 452.
    for (int32_t first = 0; first < columns.count; first += SmoothColumns::kMost) {
      const int32_t count = std::min(SmoothColumns::kMost, columns.count - first);
      SmoothColumns strip(*steady, read, columns.start + first * columns.step, columns.step, count);
      std::array<uint32_t, SmoothColumns::kMost> pixels;
      for (int32_t i = 0; i < rows.count; ++i) {
        uint32_t* const row = pixelAt(target, columns.first + first, rows.first + i);
        strip.row(rule ? pixels.data() : row, rows.start + i * rows.step);
        if (rule) rule(row, pixels.data(), count, opacity);
      }
    }
    return {0, drawn};
  }
  for (int32_t first = 0; first < columns.count; first += NearestColumns::kMost) {
    const int32_t count = std::min(NearestColumns::kMost, columns.count - first);
    const NearestColumns strip(steady->width, columns.start + first * columns.step, columns.step, count);
    std::array<uint32_t, NearestColumns::kMost> pixels;
    int64_t sampled = -1;  // the source row that the last row shows
    const uint32_t* last = nullptr;
    for (int32_t i = 0; i < rows.count; ++i) {
      uint32_t* const row = pixelAt(target, columns.first + first, rows.first + i);
      const int64_t y = (rows.start + i * rows.step) >> 16;
      // When enlarging, successive rows often show the same source row. With a rule its samples
      // are still in `pixels`; without one they are copied from the row just drawn. A new strip
      // starts with -1, so its first row is always sampled.
      if (std::exchange(sampled, y) != y) {
        strip.row(rule ? pixels.data() : row, pixelAt(*steady, 0, y));
      } else if (!rule) {
        std::copy_n(last, count, row);
      }
      last = row;
      // The rule runs for every row, even with reused samples, because the destination beneath
      // differs.
      if (rule) rule(row, pixels.data(), count, opacity);
    }
  }
  return {0, drawn};
}

}  // namespace

void addStretches(GraphicsLibrary& library) { library.StretchBltRect = StretchBltRect; }

}  // namespace vn
