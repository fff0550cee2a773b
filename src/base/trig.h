// Cosines for angles of 512 steps a turn, shared by everything that rotates. Any integer is an angle.
#pragma once

#include <cstdint>

namespace vn {

int32_t cosFixed(int32_t angle);  // 16.16, truncated toward zero, exactly symmetric
double cosDouble(int32_t angle);
inline int32_t sinFixed(int32_t angle) { return cosFixed(static_cast<int32_t>(static_cast<uint32_t>(angle) - 128u)); }
inline double sinDouble(int32_t angle) { return cosDouble(static_cast<int32_t>(static_cast<uint32_t>(angle) - 128u)); }

}  // namespace vn
