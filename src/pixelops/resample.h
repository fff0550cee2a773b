// Enlarges or reduces a picture with a filter that looks at every source pixel: slow and fine.
#pragma once

#include "display/kernels/area.h"

namespace vn {

enum class Filter : uint8_t { kLinear = 1, kQuadratic = 2 };

// Both rectangles lie inside their pictures and are not empty. False without memory; nothing is drawn then.
bool ResampleRect(const PixelArea& to, const Rect& target, const PixelArea& from, const Rect& source, Filter filter);

}  // namespace vn
