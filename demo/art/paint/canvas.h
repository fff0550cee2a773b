// The picture being painted: colours with alpha in floats, and the few ways to put light and colour on it.
#pragma once

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <vector>

#include "gamekit/picture.h"
#include "shapes.h"

namespace vn::demo {

struct Color {
  float r = 0, g = 0, b = 0, a = 1;
  friend Color operator*(Color c, double f) {
    const auto g = static_cast<float>(f);
    return {c.r * g, c.g * g, c.b * g, c.a};
  }
};
Color rgb(uint32_t hex, double alpha = 1);
Color mix(Color a, Color b, double part);

// What colour a place gets: one for all, or a function of the place.
class Paint {
 public:
  Paint(Color color) : color_(color) {}
  template <class At>
  requires std::is_invocable_r_v<Color, At, Vec> Paint(At at) : at_(at) {}
  Color operator()(Vec place) const { return at_ ? at_(place) : color_; }

 private:
  Color color_;
  std::function<Color(Vec)> at_;
};

struct Stop {
  double at;
  Color color;
};
Color between(const std::vector<Stop>& stops, double at);
Paint across(Vec from, Vec to, std::vector<Stop> stops);           // 0 at `from`, 1 at `to`
Paint around(Vec center, double radius, std::vector<Stop> stops);  // 0 in the middle, 1 at the rim
inline Paint downwards(double top, double bottom, std::vector<Stop> stops) {
  return across({0, top}, {0, bottom}, std::move(stops));
}

// How much of each pixel something covers, from 0 to 1, in a box of the plane.
class Mask {
 public:
  Mask() = default;
  Mask(int x, int y, int width, int height) : x(x), y(y), width(width), height(height), cover(size_t(width) * height) {}
  explicit Mask(const Shape& shape, int margin = 0);  // with room for blurring around it

  float at(int px, int py) const {
    const int cx = px - x, cy = py - y;
    return cx < 0 || cy < 0 || cx >= width || cy >= height ? 0 : cover[size_t(cy) * width + cx];
  }
  Mask blurred(double radius) const;  // with the room that it takes
  Mask moved(int dx, int dy) const;
  Mask without(const Mask& other) const;
  Mask within(const Mask& other) const;

  int x = 0, y = 0, width = 0, height = 0;
  std::vector<float> cover;
};

enum class Blend { kOver, kMultiply, kScreen, kAdd };

class Canvas {
 public:
  Canvas(int width, int height) : width(width), height(height), pixels(size_t(width) * height, Color{0, 0, 0, 0}) {}

  // All but kOver change only what is there already.
  void fill(const Mask& mask, const Paint& paint, double strength = 1, Blend blend = Blend::kOver);
  void fill(const Shape& shape, const Paint& paint, double strength = 1, Blend blend = Blend::kOver) {
    fill(Mask(shape), paint, strength, blend);
  }
  void fillAll(const Paint& paint, double strength = 1, Blend blend = Blend::kOver);
  void draw(const Canvas& other);  // of the same size
  Canvas blurred(double radiusX, double radiusY) const;
  Canvas cutOut(int x, int y, int width, int height) const;
  // Only what the other one, of the same size, covers is left.
  Canvas within(const Canvas& other) const;

  gamekit::Picture picture() const;  // with a little noise against steps in soft gradients

  int width, height;
  std::vector<Color> pixels;  // multiplied by alpha
};

}  // namespace vn::demo
