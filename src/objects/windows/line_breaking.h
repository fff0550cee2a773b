// Where lines of Japanese text may end: closing brackets, small kana and marks stay with the character before them,
// opening brackets with the one behind.
#pragma once

#include <cstdint>

namespace vn {

// False when a line must not end between two neighbouring characters (codes as in base/text.h).
bool mayBreakBetween(uint16_t before, uint16_t after);

}  // namespace vn
