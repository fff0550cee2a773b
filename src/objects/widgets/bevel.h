// The raised edge of painted buttons and thumbs, as if light fell from the upper left.
#pragma once

#include "display/images/dib_surface.h"

namespace vn {

struct Bevel {
  uint32_t light = 0, shade = 0, dark = 0;
  explicit Bevel(uint32_t face) {
    for (int shift = 0; shift < 24; shift += 8) {
      const uint32_t c = face >> shift & 255;
      light |= (c <= 85 ? 3 * c : c + (255 - c) * 2 / 3) << shift;
      shade |= c >> 1 << shift;
      dark |= c >> 2 << shift;
    }
  }
};

// One pixel to the left and above, two on the other sides.
inline void paintBevel(DibSurface& surface, const Rect& around, const Bevel& bevel) {
  const auto fill = [&](const Rect& rect, uint32_t color) {
    if (!rect.empty()) surface.FillArgb(color, &rect);
  };
  const auto& [left, top, right, bottom] = around;
  fill({left, top, right - 1, top + 1}, bevel.light);
  fill({left, top + 1, left + 1, bottom - 1}, bevel.light);
  fill({left, bottom - 1, right, bottom}, bevel.dark);
  fill({right - 1, top, right, bottom - 1}, bevel.dark);
  fill({left + 1, bottom - 2, right - 1, bottom - 1}, bevel.shade);
  fill({right - 2, top + 1, right - 1, bottom - 2}, bevel.shade);
}

}  // namespace vn
