// A quadrilateral of one 32-bit picture drawn onto one of another, nearest pixel: turned, sheared and free forms.
#pragma once

#include <array>

#include "display/kernels/area.h"

namespace vn {

using Quad = std::array<Point, 4>;  // top left, top right, bottom left, bottom right

struct QuadMapping {
  Quad to, from;
  Rect clip;        // of the destination; what lies outside the picture is clipped too
  Rect sourceClip;  // inside the source; positions outside it draw nothing
  // Along a row of n pixels the source advances by width / n for each, not by width / (n - 1).
  bool perPixel = false;
};

// `picture` is the whole destination, `source` the source's pixel (0, 0) and pitch.
void MapQuad32(PixelArea picture, PixelSource source, const QuadMapping& mapping, uint32_t key = kNoColorKey);
void MapQuadAlpha32(PixelArea picture, PixelSource source, const QuadMapping& mapping, uint8_t opacity);

}  // namespace vn
