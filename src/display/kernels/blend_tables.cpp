/*
 * Computes the table of rounded products at compile time; adding 127 rounds to the nearest.
 */
#include "display/kernels/blend_tables.h"

namespace vn {

constexpr BlendTable BlendProduct = [] {
  BlendTable table{};
  for (int a = 0; a < 256; ++a) {
    for (int b = 0; b < 256; ++b) table.values[a][b] = static_cast<uint8_t>((a * b + 127) / 255);
  }
  return table;
}();

}  // namespace vn
