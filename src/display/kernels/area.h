// How pixels reach the kernels: plain memory, already clipped. A 32-bit pixel is the word 0xAARRGGBB, an 8-bit one a
// palette index, a grey level or a coverage. Kernels know no engine types and check no bounds; source and destination
// must not overlap, except where a pixel is drawn onto itself. An empty area draws nothing.
#pragma once

#include <cstddef>
#include <cstdint>

#include "base/rect.h"
#include "display/kernels/stretch_steps.h"

namespace vn {

// For some operations the old machines had two results, one a level beside the other. This picks the one of the faster
// instruction set. An application setting clears it at start-up, before anything is drawn.
inline bool fastRules = true;

// The colour key of a picture without one. Keys are compared with the whole pixel, alpha included; with an 8-bit source
// their low byte counts.
inline constexpr uint32_t kNoColorKey = 0xFFFFFFFF;

// Pixels that a kernel writes.
struct PixelArea {
  uint8_t* pixels = nullptr;  // the top left one
  ptrdiff_t pitch = 0;        // bytes from one row to the next
  int32_t width = 0, height = 0;

  static PixelArea of(uint8_t* picture, ptrdiff_t pitch, int bytesPerPixel, const Rect& part) {
    return {picture + part.top * pitch + ptrdiff_t{part.left} * bytesPerPixel, pitch,
            static_cast<int32_t>(part.width()), static_cast<int32_t>(part.height())};
  }
};

// Pixels that a kernel reads, as many as the destination needs.
struct PixelSource {
  const uint8_t* pixels = nullptr;      // the first one read: in a mirrored source the right end of a row
  ptrdiff_t pitch = 0;                  // bytes from one row read to the next; negative when reading upwards
  const StretchSteps* steps = nullptr;  // none: one source pixel for each destination pixel
  bool mirrored = false;                // rows are read from right to left

  // The clipped part of a picture; flipped, it is read from its last row up.
  static PixelSource of(const uint8_t* picture, ptrdiff_t pitch, int bytesPerPixel, const Rect& part,
                        bool mirrored = false, bool flipped = false, const StretchSteps* steps = nullptr) {
    ptrdiff_t x = mirrored ? part.right - 1 : part.left;
    ptrdiff_t y = flipped ? part.bottom - 1 : part.top;
    return {picture + y * pitch + x * bytesPerPixel, flipped ? -pitch : pitch, steps, mirrored};
  }
};

}  // namespace vn
