#include "display/images/dirty_region.h"

#include <algorithm>
#include <tuple>

namespace vn {

namespace {

bool overlap(const Rect& a, const Rect& b) { return !a.intersected(b).empty(); }
bool sameRows(const Rect& a, const Rect& b) { return a.top == b.top && a.bottom == b.bottom; }
bool comesBefore(const Rect& a, const Rect& b) { return std::tie(a.top, a.left) < std::tie(b.top, b.left); }

}  // namespace

// Keeps the order, and widens a neighbour that has the same rows instead of adding to the list.
void DirtyRegion::insert(const Rect& rect) {
  if (rect.empty()) return;
  const auto next = std::lower_bound(rects_.begin(), rects_.end(), rect, comesBefore);
  const bool joinsNext = next != rects_.end() && sameRows(*next, rect) && next->left == rect.right;
  const bool joinsPrevious = next != rects_.begin() && sameRows(next[-1], rect) && next[-1].right == rect.left;
  if (joinsPrevious) {
    next[-1].right = joinsNext ? next->right : rect.right;
    if (joinsNext) rects_.erase(next);
  } else if (joinsNext) {
    next->left = rect.left;
  } else {
    rects_.insert(next, rect);
  }
}

void DirtyRegion::AddRect(const Rect& rect) {
  if (rect.empty()) return;
  const bool apart = !overlap(bounds_, rect);
  bounds_ = bounds_.united(rect);
  if (!apart) {
    // What the new rectangle covers is cut out of the old ones.
    pieces_.clear();
    auto kept = rects_.begin();
    for (auto old = rects_.begin(); old != rects_.end(); ++old) {
      if (old->contains(rect)) return;  // and so overlaps no other: nothing was cut
      if (!overlap(*old, rect)) {
        *kept++ = *old;
        continue;
      }
      const int32_t top = std::max(old->top, rect.top), bottom = std::min(old->bottom, rect.bottom);
      pieces_.push_back({old->left, old->top, old->right, rect.top});
      pieces_.push_back({old->left, top, rect.left, bottom});
      pieces_.push_back({rect.right, top, old->right, bottom});
      pieces_.push_back({old->left, rect.bottom, old->right, old->bottom});
    }
    rects_.erase(kept, rects_.end());
    for (const Rect& piece : pieces_) insert(piece);
  }
  insert(rect);
  if (rects_.size() > kMostRects) rects_ = {bounds_};
}

void DirtyRegion::Clear() {
  rects_.clear();
  bounds_ = {};
}

void DirtyRegion::Coalesce() {
  // Two rectangles side by side become one over the rows that they share; what is left of them above and below goes on
  // alone. Every step takes away a piece of border between two rectangles, so it ends.
  for (size_t i = 0; i + 1 < rects_.size();) {
    const Rect a = rects_[i];
    size_t j = i + 1;
    while (j < rects_.size() && rects_[j].top < a.bottom && rects_[j].left != a.right && rects_[j].right != a.left) ++j;
    if (j == rects_.size() || rects_[j].top >= a.bottom) {
      ++i;
      continue;
    }
    const Rect b = rects_[j];
    const int32_t bottom = std::min(a.bottom, b.bottom);
    const Rect& taller = a.bottom > b.bottom ? a : b;
    rects_.erase(rects_.begin() + j);
    rects_.erase(rects_.begin() + i);
    insert({a.left, a.top, a.right, b.top});
    insert({std::min(a.left, b.left), b.top, std::max(a.right, b.right), bottom});
    insert({taller.left, bottom, taller.right, taller.bottom});
  }
  // Rectangles of the same width that stand on each other become one.
  for (size_t i = 0; i + 1 < rects_.size(); ++i) {
    for (size_t j = i + 1; j < rects_.size() && rects_[j].top <= rects_[i].bottom;) {
      Rect& above = rects_[i];
      const Rect& below = rects_[j];
      if (below.top == above.bottom && below.left == above.left && below.right == above.right) {
        above.bottom = below.bottom;
        rects_.erase(rects_.begin() + j);
      } else {
        ++j;
      }
    }
  }
}

}  // namespace vn
