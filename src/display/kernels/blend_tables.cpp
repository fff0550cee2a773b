#include "display/kernels/blend_tables.h"

namespace vn {

namespace {

template <class Entry>
consteval BlendTable tabulate(Entry entry) {
  BlendTable table{};
  for (int row = 0; row < 256; ++row) {
    for (int column = 0; column < 256; ++column) table.values[row][column] = static_cast<uint8_t>(entry(row, column));
  }
  return table;
}

}  // namespace

constexpr BlendTable BlendProduct = tabulate([](int a, int b) { return (a * b + 127) / 255; });
constexpr BlendTable CompositeFactor =
    tabulate([](int d, int s) { return d == 0 ? 255 : std::min(255, 255 * 255 * s / (255 * s + 255 * d - s * d)); });
constexpr BlendTable CompositeAlpha = tabulate([](int d, int s) { return 255 - (255 - d) * (255 - s) / 255; });

}  // namespace vn
