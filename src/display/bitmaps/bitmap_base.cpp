/*
 * Gives pictures their row addressing and their clip rectangle, which SetClipRect trims to the
 * picture and ClipToClip applies to a caller's rectangle.
 */
#include "display/bitmaps/bitmap_base.h"

#include <algorithm>

namespace vn {

uint8_t* BitmapBase::GetRowPointer(int32_t y) {
  uint8_t* pixels = GetPixels();
  // The product is formed in 64 bits, as row times pitch may exceed 32.
  return pixels && y >= 0 && y < GetHeight() ? pixels + int64_t{y} * GetPitch() : nullptr;
}

int BitmapBase::ClearColorKey() {
  colorKey_ = kNoColorKey;
  return 0;
}

bool BitmapBase::SetClipRect(const Rect* rect) {
  // A refused rectangle leaves the previous clip in force.
  if (rect && rect->empty()) return false;
  clip_ = rect ? rect->intersected(GetFullRect()) : GetFullRect();
  return true;
}

// A rectangle that lies beside the clip rectangle keeps its top and bottom.
bool BitmapBase::ClipToClip(Rect& rect) const {
  const Rect clip = GetClipRect();
  rect.left = std::max(rect.left, clip.left);
  rect.right = std::min(rect.right, clip.right);
  if (rect.left >= rect.right) return false;
  rect.top = std::max(rect.top, clip.top);
  rect.bottom = std::min(rect.bottom, clip.bottom);
  return rect.top < rect.bottom;
}

}  // namespace vn
