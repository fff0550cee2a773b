/*
 * Keeps place, size and corner opacities of primitives that draw nothing, and answers for bounds
 * and hits from them. The setters report no change, since there is nothing to draw again.
 */
#include "display/screen/vertex_primitive.h"

#include <algorithm>

namespace vn {

bool VertexPrimitive::SetAlpha(size_t corner, int32_t alpha) {
  if (corner >= alphas_.size()) return false;
  alphas_[corner] = static_cast<uint8_t>(std::clamp(alpha, 0, 255));
  return true;
}

bool VertexPrimitive::SetPosition(int32_t x, int32_t y) {
  at_ = {x, y};
  return true;
}

bool VertexPrimitive::SetSize(int32_t width, int32_t height) {
  shownSize_ = {width, height};
  return true;
}

bool VertexPrimitive::GetBounds(Rect& bounds) const {
  if (kind_ != kColorQuad) return false;
  // Each side falls back alone: a size of 50, 0 over a quad of 20 by 10 gives 50 by 10.
  bounds = Rect::at(at_.x, at_.y, shownSize_.width ? shownSize_.width : size_.width,
                    shownSize_.height ? shownSize_.height : size_.height);
  return true;
}

bool VertexPrimitive::HitTest(int32_t x, int32_t y, bool) const {
  Rect bounds;
  return GetBounds(bounds) && bounds.contains(Point{x, y});
}

}  // namespace vn
