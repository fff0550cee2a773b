// Turns PNG files and bitmaps into pictures of the engine's format.
#pragma once

#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/rect.h"

namespace vn::gamekit {

struct Picture {
  int32_t width = 0, height = 0;
  std::vector<uint32_t> pixels;  // 0xAARRGGBB, top row first
};

Picture readPicture(const std::string& path);

// The depth follows from the colours: grey pictures get 8 bits whose indices are the grey levels, so that they serve as
// masks and rule images; transparent ones 32 bits; others whatever is smaller. The offset is where the picture wants to
// be placed.
Bytes packPicture(const Picture& picture, Point offset = {});

}  // namespace vn::gamekit
