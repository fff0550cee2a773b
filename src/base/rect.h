// Points, sizes and rectangles in pixels. Right and bottom are exclusive. Coordinates may come straight from scripts,
// so every sum that could leave 32 bits is made in 64.
#pragma once

#include <algorithm>
#include <cstdint>

namespace vn {

struct Point {
  int32_t x = 0, y = 0;
  bool operator==(const Point&) const = default;
};

struct Size {
  int32_t width = 0, height = 0;
  bool operator==(const Size&) const = default;
};

inline int32_t clampTo32(int64_t value) {
  return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}
inline Point moved(Point a, Point b) { return {clampTo32(int64_t{a.x} + b.x), clampTo32(int64_t{a.y} + b.y)}; }

struct Rect {
  int32_t left = 0, top = 0, right = 0, bottom = 0;

  static Rect at(int64_t x, int64_t y, int64_t width, int64_t height) {
    return {clampTo32(x), clampTo32(y), clampTo32(x + width), clampTo32(y + height)};
  }
  int64_t width() const { return int64_t{right} - left; }
  int64_t height() const { return int64_t{bottom} - top; }
  bool empty() const { return left >= right || top >= bottom; }
  bool contains(Point p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
  bool contains(const Rect& r) const {
    return r.left >= left && r.top >= top && r.right <= right && r.bottom <= bottom;
  }
  Rect moved(int64_t dx, int64_t dy) const {
    return {clampTo32(left + dx), clampTo32(top + dy), clampTo32(right + dx), clampTo32(bottom + dy)};
  }
  // What both cover; possibly empty, then not normalised.
  Rect intersected(const Rect& r) const {
    return {std::max(left, r.left), std::max(top, r.top), std::min(right, r.right), std::min(bottom, r.bottom)};
  }
  // The smallest rectangle around both; an empty one does not count.
  Rect united(const Rect& r) const {
    if (empty()) return r;
    if (r.empty()) return *this;
    return {std::min(left, r.left), std::min(top, r.top), std::max(right, r.right), std::max(bottom, r.bottom)};
  }
  bool operator==(const Rect&) const = default;
};

}  // namespace vn
