// Changes one picture into another on a surface of its own, so that whatever lies behind them never shines through
// where they overlap. The effects that exchange sprites own one and show its surface.
#pragma once

#include "display/images/dib_surface.h"

namespace vn {

class PictureFade {
 public:
  struct Part {
    Weak<DibSurface> picture;  // of 32 bits, with alpha
    Rect rect;                 // of the picture
    Point at;                  // on the surface

    Rect place() const { return Rect::at(at.x, at.y, rect.width(), rect.height()); }
  };
  // Shows the first one. 0; others: as DibSurface::Create.
  int Begin(Size size, const Part& from, const Part& to);
  // 0 the first picture, 255 the second. False: nothing has changed.
  bool Show(uint8_t level);

  DibSurface surface;

 private:
  Part from_, to_;
  uint8_t level_ = 0;
};

}  // namespace vn
