// Pictures of a rehearsal as files.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/rect.h"

namespace vn {

// `pixels` are 0xXXRRGGBB. A name that ends in ".bmp" gives a 24-bit bitmap, any other a PNG.
bool savePicture(const std::string& path, Size size, const std::vector<uint32_t>& pixels);

}  // namespace vn
