// Arrays that scripts keep for themselves, beside their code or on the stack, say how long they are: behind this mark
// stand their bytes, and then the array. So a text that is written there ends with it, as with the game's variables,
// which are known by a table. gamekit writes the mark; arrays of other tools have none, and no limit that is known.
#pragma once

#include <cstdint>

namespace vn {

inline constexpr uint32_t kArrayMark = 0xA88A1EE7, kArrayMarkWords = 2;

}  // namespace vn
