// The values from one colour to another, one for each row or column: gradient fills and the gradient of a font.
#pragma once

#include <cstdint>
#include <vector>

namespace vn {

class GlyphGradientTable {
 public:
  // Levels 0 to 255 for 8 bits, colours 0xRRGGBB for 32 bits. 0; 1: a size below 2; 3: another depth. After a failure
  // the table is empty.
  int Build(int32_t size, uint32_t first, uint32_t last, int depth);
  void Free() { *this = {}; }

  const std::vector<uint32_t>& entries() const { return entries_; }
  int32_t size() const { return static_cast<int32_t>(entries_.size()); }

 private:
  std::vector<uint32_t> entries_;
};

}  // namespace vn
