// Where a picture lands when it is drawn, and which part of it is then visible. A clipped picture never shifts: what is
// seen is what the whole picture would show there, also when it is mirrored, flipped or stretched.
#pragma once

#include <optional>

#include "base/rect.h"
#include "display/kernels/stretch_steps.h"

namespace vn {

class EngineBitmap;

// How a caller places a picture.
struct Placement {
  int32_t x = 0, y = 0;        // where the corner of the source rectangle lands
  const Rect* rect = nullptr;  // of the source; none: its clip rectangle
  std::optional<Size> size;    // to stretch to
  bool mirrored = false, flipped = false;
  bool even = false;  // every pixel is stretched alike; else the first ones of a surface are larger
};

// What is left to draw. Without a size both parts are equally large; with one the steps say how to walk.
struct BlitParts {
  Rect from, to;
  StretchSteps steps;
};

// Nothing when no pixel is visible. A part of the source rectangle that lies outside the source's clip rectangle is cut
// off.
std::optional<BlitParts> ClipBlit(const Placement& place, const EngineBitmap& source, const Rect& clip);
// For pictures that are no bitmaps: the source is `from`.
std::optional<BlitParts> ClipBlit(int32_t x, int32_t y, const Rect& from, const Rect& clip);

// For bilinear stretches. Right and bottom of `from` and `sourceClip` are the last column and row that may be read as a
// neighbour. False when no pixel is visible; else `to` and `from` are cut.
bool ClipStretch(Rect& to, Rect& from, const Rect& sourceClip, const Rect& clip, SmoothSteps& steps);

}  // namespace vn
