/*
 * Resizes a picture in two passes, first across and then down. For each axis, Taps lists which
 * source pixels go into each result pixel and with what weight, taken from one of two curves.
 * ResampleRect then works through the target in narrow strips: mix reduces every source row to the
 * strip's columns in a buffer, and mixes the buffer's rows into the target.
 */
#include "pixelops/resample.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <new>
#include <vector>

#include "pixelops/operations.h"

namespace vn {

namespace {

struct Curve {
  float radius;
  float (*weight)(float x);
};
constexpr Curve linear{1, [](float x) { return std::max(0.0f, 1 - std::fabs(x)); }};
// The two pieces meet at 0.5, where both give 0.5. At distance 1 the weight is still 0.125, so
// this curve softens a picture even at unchanged size.
constexpr Curve quadratic{1.5f, [](float x) {
                            x = std::fabs(x);
                            if (x < 0.5f) return 0.75f - x * x;
                            return x < 1.5f ? (x - 1.5f) * (x - 1.5f) / 2 : 0.0f;
                          }};

// What goes into each result pixel along one axis.
struct Tap {
  int32_t index;  // of the source pixel, counted from the source rectangle's first
  float weight;
};
class Taps {
 public:
  // When reducing, the curve is widened by 1 / scale so that no source pixel is skipped; when
  // enlarging, it keeps its own radius. From 4 pixels to 2 with the linear curve, the radius is 2,
  // and result 1 has its centre at 2 and takes pixels 1, 2 and 3 with weights 0.25, 0.5 and 0.25.
  Taps(const Curve& curve, int32_t source, int32_t target) : ends_(target) {
    const double scale = static_cast<double>(target) / source;
    const double shrink = std::min(scale, 1.0), radius = curve.radius / shrink;
    for (int32_t i = 0; i < target; ++i) {
      const double centre = i / scale;
      const size_t first = taps_.size();
      float sum = 0;
      for (int64_t j = std::ceil(centre - radius), last = std::floor(centre + radius); j <= last; ++j) {
        const float weight = curve.weight(static_cast<float>((centre - static_cast<double>(j)) * shrink));
        // Beyond the edges the picture goes on mirrored.
        const int64_t folded = j < 0 ? -j : j >= source ? 2 * int64_t{source} - j - 1 : j;
        // In a very small source the mirrored index may still lie outside: with a single pixel, -1
        // folds to 1 and is brought back to 0.
        taps_.push_back({static_cast<int32_t>(std::clamp<int64_t>(folded, 0, source - 1)), weight});
        sum += weight;
      }
      // Makes the weights of one result pixel add up to 1, which mix relies on; otherwise
      // brightness would vary from pixel to pixel.
      for (size_t tap = first; tap < taps_.size(); ++tap) taps_[tap].weight /= sum;
      ends_[i] = taps_.size();
    }
  }
  // All taps lie in one array, and those of pixel i run from the end of pixel i - 1 to its own
  // end.
  const Tap* begin(int32_t i) const { return taps_.data() + (i ? ends_[i - 1] : 0); }
  const Tap* end(int32_t i) const { return taps_.data() + ends_[i]; }

 private:
  std::vector<Tap> taps_;
  std::vector<size_t> ends_;
};

using Channels [[gnu::vector_size(16)]] = float;

// The weighted mean of at(index), rounded.
template <class At>
uint32_t mix(const Tap* tap, const Tap* end, At at) {
  using Bytes [[gnu::vector_size(4)]] = uint8_t;
  using Words [[gnu::vector_size(16)]] = int32_t;
  // Starting at a half turns the truncation at the end into rounding. All four channels, alpha
  // included, are mixed independently.
  Channels sum = {0.5f, 0.5f, 0.5f, 0.5f};
  for (; tap != end; ++tap) {
    sum += tap->weight * __builtin_convertvector(std::bit_cast<Bytes>(at(tap->index)), Channels);
  }
  // The weights make up 1, so that only their own rounding could lead beyond 255.
  sum = sum < 255.0f ? sum : 255.0f;
  return std::bit_cast<uint32_t>(__builtin_convertvector(__builtin_convertvector(sum, Words), Bytes));
}

}  // namespace

// Target and source areas must not share pixels, because the first strip is written before the
// later ones read the source.
bool ResampleRect(const PixelArea& to, const Rect& target, const PixelArea& from, const Rect& source,
                  Filter filter) try {
  const Curve& curve = filter == Filter::kLinear ? linear : quadratic;
  const int32_t sourceRows = static_cast<int32_t>(source.height()), rows = static_cast<int32_t>(target.height());
  const Taps columnTaps(curve, static_cast<int32_t>(source.width()), static_cast<int32_t>(target.width()));
  const Taps rowTaps(curve, sourceRows, rows);
  // A few columns at a time, which stay in the processor's cache: every source row becomes as wide as they are, then
  // the rows are mixed.
  constexpr int32_t Strip = 16;
  // This is the last allocation, and no target pixel has been written yet, so running out of
  // memory leaves the target untouched.
  std::vector<uint32_t> narrow(size_t{Strip} * sourceRows);
  for (int32_t first = 0; first < target.width(); first += Strip) {
    // The last strip may be narrower: a width of 40 makes strips of 16, 16 and 8. The buffer's
    // rows stay 16 apart all the same.
    const int32_t columns = static_cast<int32_t>(std::min<int64_t>(Strip, target.width() - first));
    for (int32_t y = 0; y < sourceRows; ++y) {
      const uint32_t* const row = pixelAt(from, source.left, source.top + y);
      for (int32_t i = 0; i < columns; ++i) {
        narrow[size_t{Strip} * y + i] =
            mix(columnTaps.begin(first + i), columnTaps.end(first + i), [=](int32_t x) { return row[x]; });
      }
    }
    for (int32_t y = 0; y < rows; ++y) {
      uint32_t* const row = pixelAt(to, target.left + first, target.top + y);
      for (int32_t i = 0; i < columns; ++i) {
        row[i] = mix(rowTaps.begin(y), rowTaps.end(y), [&](int32_t j) { return narrow[size_t{Strip} * j + i]; });
      }
    }
  }
  return true;
} catch (const std::bad_alloc&) {
  return false;
}

}  // namespace vn
