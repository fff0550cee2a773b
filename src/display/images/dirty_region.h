// Which parts of a surface have changed since somebody last copied them out: rectangles that never overlap, ordered by
// top and then left. Owned by the surface; whoever copies the parts clears the region.
#pragma once

#include <span>
#include <vector>

#include "base/rect.h"

namespace vn {

class DirtyRegion {
 public:
  // An empty one is ignored. With more than kMostRects, what lies around all of them counts as changed: so many pieces
  // cost more than they save.
  static constexpr size_t kMostRects = 128;
  void AddRect(const Rect& rect);
  void Clear();
  // The same area in fewer rectangles; worth calling before they are copied out.
  void Coalesce();

  std::span<const Rect> rects() const { return rects_; }
  auto begin() const { return rects_.begin(); }
  auto end() const { return rects_.end(); }
  size_t count() const { return rects_.size(); }
  bool empty() const { return rects_.empty(); }
  const Rect& bounds() const { return bounds_; }

 private:
  void insert(const Rect& rect);

  std::vector<Rect> rects_, pieces_;  // the latter only inside AddRect, kept for its memory
  Rect bounds_;
};

}  // namespace vn
