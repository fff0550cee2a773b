// What all operations have in common that draw from another picture into a surface: clipping, the kernels' view of both
// pictures, the way to the graphics-operations library. Only for the sources of DibSurface.
#pragma once

#include "display/images/blit_clip.h"
#include "display/images/dib_surface.h"
#include "display/images/graphics_library.h"

namespace vn {

// The rows of a source as a kernel may read them. Kernels cannot draw a part of a picture onto itself: where both
// overlap, the rows are a copy.
class SourceRows {
 public:
  SourceRows(const DibSurface& to, DibImage& from, const Rect& written, const Rect& read);
  PixelSource part(const Rect& part, bool mirrored = false, bool flipped = false,
                   const StretchSteps* steps = nullptr) const;

 private:
  PixelStore copy_;
  const uint8_t* first_;
  int32_t top_ = 0, pitch_;
  int bytes_;
};

// One clipped blit. Without a visible pixel it is false and must not be drawn.
class SurfaceBlit {
 public:
  // `reach`: how many pixels the kernel looks at left and right of each one.
  SurfaceBlit(DibSurface& surface, DibImage& source, const Placement& place, int32_t reach = 0);
  SurfaceBlit(const SurfaceBlit&) = delete;
  explicit operator bool() const { return parts_.has_value(); }

  const Rect& readPart() const { return parts_->from; }
  PixelArea to() const;
  PixelSource from() const;
  int done() {  // marks what was drawn
    surface_.MarkChanged(parts_->to);
    return 0;
  }

 private:
  DibSurface& surface_;
  Placement place_;
  std::optional<BlitParts> parts_;
  std::optional<SourceRows> rows_;
};

inline Size sizeOr(const Size* size, const DibSurface& surface) {
  return size ? *size : Size{surface.GetWidth(), surface.GetHeight()};
}

// 0; 1: no pixels here or there; 2: not both 32-bit.
int checkPair32(DibSurface& surface, DibImage* source);

// Draws by the active library, which must be there. 0, also when nothing is visible; 2: a failure.
int drawByLibrary(DibSurface& surface, DibImage& source, const Placement& place, BlendMethod method, uint8_t opacity);

}  // namespace vn
