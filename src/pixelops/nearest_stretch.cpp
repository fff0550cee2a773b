/*
 * Stretches rows by nearest pixel. The constructor works out once which source column each result
 * pixel shows, and row() then only looks the pixels up, so one object serves every row of the same
 * stretch. Where eight results fit into eight neighbouring source pixels, the AVX2 version of pick
 * loads those and permutes them; otherwise pixels are fetched one by one.
 */
#include "pixelops/nearest_stretch.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "display/kernels/row_loops.h"

namespace vn {

namespace {

using Places = NearestColumns::Places;
constexpr int32_t kGroup = NearestColumns::kGroup;

inline void pickEach(uint32_t* out, const uint32_t* from, const Places& places, int32_t first, int32_t count) {
  for (int32_t i = first; i < count; ++i) out[i] = from[places.columns[i]];
}

#ifdef KERNEL_VERSION
// One permutation puts a group in its places.
KERNEL_VERSION("avx2") void pick(uint32_t* out, const uint32_t* from, const Places& places, int32_t count) {
  using Group [[gnu::vector_size(kGroup * sizeof(uint32_t))]] = uint32_t;
  int32_t done = 0;
  for (; places.grouped && done + kGroup <= count; done += kGroup) {
    Group pixels, order;
    std::memcpy(&pixels, from + places.groups[done / kGroup], sizeof(Group));
    std::memcpy(&order, &places.inGroup[done], sizeof(Group));
    pixels = __builtin_shuffle(pixels, order);
    std::memcpy(out + done, &pixels, sizeof(Group));
  }
  // Takes what follows the last full group, or the whole row when it is not grouped: of 20 pixels,
  // groups give 0 to 15 and this gives 16 to 19.
  pickEach(out, from, places, done, count);
}
KERNEL_VERSION("default")
#endif
void pick(uint32_t* out, const uint32_t* from, const Places& places, int32_t count) {
  pickEach(out, from, places, 0, count);
}

}  // namespace

NearestColumns::NearestColumns(int32_t width, int64_t x, int64_t step, int32_t count) : count_(count) {
  // `count` must not exceed kMost, the fixed size of the array.
  for (int32_t i = 0; i < count; ++i, x += step) places_.columns[i] = static_cast<int32_t>(x >> 16);
  // Steps of at most one pixel keep eight results within eight columns, and a narrower source
  // could not fill a group's load.
  places_.grouped = width >= kGroup && std::abs(step) <= 1 << 16;
  for (int32_t first = 0; places_.grouped && first + kGroup <= count; first += kGroup) {
    // A negative step mirrors the row, so the lowest column may be the group's last. The start is
    // held back so that the load ends inside the row: at width 10, columns 6 to 9 are read from
    // start 2 and become places 4 to 7.
    const int32_t lowest = std::min(places_.columns[first], places_.columns[first + kGroup - 1]);
    const int32_t start = places_.groups[first / kGroup] = std::min(lowest, width - kGroup);
    for (int32_t i = first; i < first + kGroup; ++i) places_.inGroup[i] = places_.columns[i] - start;
  }
}

void NearestColumns::row(uint32_t* out, const uint32_t* from) const { pick(out, from, places_, count_); }

}  // namespace vn
