// Sprites are drawn by the graphics-operations library: linked directly, and active while one of these lives.
#pragma once

#include <memory>

#include "display/images/graphics_library.h"

namespace vn {

class ActiveGraphics {
 public:
  ActiveGraphics() : library_(GetLibrary()) { SetActiveGraphicsLibrary(library_.get()); }
  ~ActiveGraphics() { SetActiveGraphicsLibrary(nullptr); }

 private:
  std::unique_ptr<GraphicsLibrary> library_;
};

}  // namespace vn
