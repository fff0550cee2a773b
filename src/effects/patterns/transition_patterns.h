// The 87 numbered patterns by which a new picture comes over what is shown. Each call draws one frame of one pattern,
// for a progress of 0 (nothing) to 256 (the whole picture); in between a pattern may leave old parts uncovered, or lay
// pieces beside their place. Nothing is kept from frame to frame. Transitions, scripts and display objects call it.
#pragma once

#include <cstdint>
#include <optional>

#include "base/random.h"
#include "base/rect.h"

namespace vn {

class DibImage;
class DibSurface;
class PixelSurface;
class SurfaceImage;

inline constexpr int32_t kPatternCount = 87;

// How pieces are drawn onto a surface; others draw nothing.
enum PatternCopy : int32_t {
  kPatternCopy = 0,  // but for the picture's colour key
  kPatternByAlpha = 1
};

// The picture's corner lies at (x, y). 0; 1: something is missing; -1: there is no such pattern; others: the result of
// the operation that draws the picture as a whole.
int32_t DrawTransitionFrame(int32_t pattern, DibSurface* to, DibImage* from, int32_t progress, int32_t x, int32_t y,
                            int32_t copy);
// The same between surfaces of the display, of which only `clip` changes. Pattern 53, which blends, gives -1 there.
int32_t DrawTransitionFrame(int32_t pattern, PixelSurface* to, const Rect& clip, SurfaceImage* from, int32_t progress,
                            int32_t x, int32_t y);

// Some patterns choose by chance which blocks they show, and count on a target that keeps those of earlier frames. Who
// draws every frame anew holds one of these meanwhile: the blocks are then chosen in the same order each time, and
// nobody else's choice changes.
class SteadyBlocks {
 public:
  explicit SteadyBlocks(int32_t pattern);
  ~SteadyBlocks();
  SteadyBlocks(const SteadyBlocks&) = delete;

 private:
  std::optional<SubtractiveRandom> usual_;  // none: the pattern has no such blocks
};

}  // namespace vn
