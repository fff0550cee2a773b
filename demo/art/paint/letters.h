// The few letters that stand in pictures, written stroke by stroke.
#pragma once

#include <string_view>

#include "shapes.h"

namespace vn::demo {

// `at`: the upper left corner of the first letter's square. `thickness`: of a full stroke.
Shape write(std::u32string_view text, Vec at, double size, double thickness, bool vertical = false);

}  // namespace vn::demo
