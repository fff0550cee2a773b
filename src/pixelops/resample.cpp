#include "pixelops/resample.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <vector>

#include "display/kernels/row_loops.h"
#include "pixelops/operations.h"

namespace vn {

namespace {

struct Kernel {
  float radius;
  float (*weight)(float x);
};
constexpr Kernel linear{1, [](float x) { return std::max(0.0f, 1 - std::fabs(x)); }};
constexpr Kernel quadratic{1.5f, [](float x) {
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
  Taps(const Kernel& kernel, int32_t source, int32_t target) : ends_(target) {
    const float scale = static_cast<float>(target) / static_cast<float>(source);
    const float shrink = std::min(scale, 1.0f), radius = kernel.radius / shrink;
    for (int32_t i = 0; i < target; ++i) {
      const float centre = static_cast<float>(i) / scale;
      const size_t first = taps_.size();
      float sum = 0;
      for (int64_t j = std::ceil(centre - radius), last = std::floor(centre + radius); j <= last; ++j) {
        const float weight = kernel.weight((centre - static_cast<float>(j)) * shrink);
        // Beyond the edges the picture goes on mirrored.
        const int64_t index = std::clamp<int64_t>(j < 0         ? -j
                                                  : j >= source ? 2 * int64_t{source} - j - 1
                                                                : j,
                                                  0, source - 1);
        taps_.push_back({static_cast<int32_t>(index), weight});
        sum += weight;
      }
      for (size_t tap = first; tap < taps_.size(); ++tap) taps_[tap].weight /= sum;
      ends_[i] = taps_.size();
    }
  }
  const Tap* begin(int32_t i) const { return taps_.data() + (i ? ends_[i - 1] : 0); }
  const Tap* end(int32_t i) const { return taps_.data() + ends_[i]; }

 private:
  std::vector<Tap> taps_;
  std::vector<size_t> ends_;
};

// Weighted sums of whole pixels, side by side.
struct Sums {
  static constexpr int32_t Room = 16;
  float channels[4 * Room];
};

KERNEL void addWeighted(Sums& sums, const uint32_t* pixels, float weight) {
  const uint8_t* bytes = reinterpret_cast<const uint8_t*>(pixels);
  for (int32_t i = 0; i < 4 * Sums::Room; ++i) sums.channels[i] += weight * static_cast<float>(bytes[i]);
}

KERNEL void roundSums(uint8_t* out, const Sums& sums) {
  for (int32_t i = 0; i < 4 * Sums::Room; ++i) {
    out[i] = static_cast<uint8_t>(static_cast<int32_t>(std::clamp(sums.channels[i] + 0.5f, 0.0f, 255.0f)));
  }
}

uint32_t mixRow(const uint32_t* row, const Tap* tap, const Tap* end) {
  float sums[4] = {0.5f, 0.5f, 0.5f, 0.5f};
  for (; tap != end; ++tap) {
    const uint32_t pixel = row[tap->index];
    for (int c = 0; c < 4; ++c) sums[c] += tap->weight * static_cast<float>(static_cast<int32_t>(pixel >> 8 * c & 255));
  }
  uint32_t mixed = 0;
  for (int c = 0; c < 4; ++c)
    mixed |= static_cast<uint32_t>(static_cast<int32_t>(std::clamp(sums[c], 0.0f, 255.0f))) << 8 * c;
  return mixed;
}

}  // namespace

bool ResampleRect(const PixelArea& to, const Rect& target, const PixelArea& from, const Rect& source,
                  Filter filter) try {
  const Kernel& kernel = filter == Filter::kLinear ? linear : quadratic;
  const int32_t sourceRows = static_cast<int32_t>(source.height()), rows = static_cast<int32_t>(target.height());
  const Taps columnTaps(kernel, static_cast<int32_t>(source.width()), static_cast<int32_t>(target.width()));
  const Taps rowTaps(kernel, sourceRows, rows);
  // A few columns at a time: every source row becomes as wide as they are, then the rows are mixed.
  std::vector<uint32_t> narrow(size_t{Sums::Room} * sourceRows);
  for (int32_t first = 0; first < target.width(); first += Sums::Room) {
    const int32_t columns = static_cast<int32_t>(std::min<int64_t>(Sums::Room, target.width() - first));
    for (int32_t y = 0; y < sourceRows; ++y) {
      const uint32_t* row = pixelAt(from, source.left, source.top + y);
      for (int32_t i = 0; i < columns; ++i) {
        narrow[size_t{Sums::Room} * y + i] = mixRow(row, columnTaps.begin(first + i), columnTaps.end(first + i));
      }
    }
    for (int32_t y = 0; y < rows; ++y) {
      Sums sums{};
      for (const Tap* tap = rowTaps.begin(y); tap != rowTaps.end(y); ++tap) {
        addWeighted(sums, &narrow[size_t{Sums::Room} * tap->index], tap->weight);
      }
      uint32_t mixed[Sums::Room];
      roundSums(reinterpret_cast<uint8_t*>(mixed), sums);
      std::copy_n(mixed, columns, pixelAt(to, target.left + first, target.top + y));
    }
  }
  return true;
} catch (const std::bad_alloc&) {
  return false;
}

}  // namespace vn
