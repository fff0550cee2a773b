// Packs pictures into the engine's format, as small as its codes allow.
#pragma once

#include <cstdint>
#include <span>

#include "base/bytes.h"

namespace vn::gamekit {

// Each answers a whole stream with its end mark. The codes are listed in display/images/ymg.cpp.
Bytes packBytes(std::span<const uint8_t> bytes);
Bytes packColors(std::span<const uint32_t> pixels, size_t width);  // the alpha is left out

}  // namespace vn::gamekit
