// Paints pictures from shapes, gradients and texts, with soft edges: what a game needs to look like something before
// anybody has drawn for it.
//
//   Painter painter({200, 40});
//   painter.fill(box(2, 2, 198, 38, 8), fade(0x102030D0, 0x081018D0, 2, 38));
//   packPicture(painter.picture());
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "gamekit/picture.h"

namespace vn::gamekit {

struct Ink {
  float red = 0, green = 0, blue = 0, alpha = 1;  // 0 to 1
  Ink() = default;
  Ink(uint32_t rgba);  // 0xRRGGBBAA
};

// How far a place lies outside of a shape, in pixels; below 0 inside.
using Shape = std::function<float(float x, float y)>;
Shape box(float left, float top, float right, float bottom, float radius);
Shape disc(float x, float y, float radius);
Shape line(float x1, float y1, float x2, float y2, float width);  // with round ends
Shape polygon(std::vector<std::pair<float, float>> corners);
Shape outline(Shape shape, float width);  // along its edge
Shape both(Shape a, Shape b);             // what lies in one of them
Shape without(Shape a, Shape b);

// The colour of a place.
using Shade = std::function<Ink(float x, float y)>;
Shade plain(Ink ink);
Shade fade(Ink top, Ink bottom, float from, float to);        // downwards
Shade fadeAcross(Ink left, Ink right, float from, float to);  // to the right

class Painter {
 public:
  explicit Painter(Size size)
      : area(Rect::at(0, 0, size.width, size.height)), size_(size), pixels_(size_t(size.width) * size.height, Ink(0)) {}

  Rect area;  // nothing beside it is painted; never larger than the picture

  // Over what is there; the edge is `softness` pixels wide.
  void fill(const Shape& shape, const Shade& shade, float softness = 1);
  // In UTF-8, in the middle of (x, y); `size` is the height of its letters.
  void write(const std::string& text, float x, float y, int32_t size, Ink ink);
  static float widthOf(const std::string& text, int32_t size);

  Picture picture() const;

 private:
  void blend(int32_t x, int32_t y, const Ink& ink, float coverage);

  Size size_;
  std::vector<Ink> pixels_;  // colours times their alpha
};

}  // namespace vn::gamekit
