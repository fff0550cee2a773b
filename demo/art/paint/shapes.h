// Outlines of everything that is painted. All curves are cut into short lines at once, so that a shape can be bent,
// roughened and moved like paper.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <vector>

namespace vn::demo {

struct Vec {
  double x = 0, y = 0;
  friend Vec operator+(Vec a, Vec b) { return {a.x + b.x, a.y + b.y}; }
  friend Vec operator-(Vec a, Vec b) { return {a.x - b.x, a.y - b.y}; }
  friend Vec operator*(Vec a, double f) { return {a.x * f, a.y * f}; }
};
double length(Vec a);
double mix(double a, double b, double part);
Vec mix(Vec a, Vec b, double part);

// A point on an outline; the curve bends smoothly through it, or has a corner there.
struct Knot {
  double x = 0, y = 0;
  bool corner = false;
};
constexpr bool kCorner = true;

// A point on a stroke, with the stroke's width there.
struct Dab {
  double x = 0, y = 0, width = 1;
};

struct Shape {
  std::vector<std::vector<Vec>> outlines;  // closed; what lies in any of them belongs to the shape

  Shape& add(const Shape& other);
  Shape moved(double x, double y) const;
  Shape scaled(double x, double y, Vec around = {}) const;
  Shape turned(double degrees, Vec around = {}) const;  // clockwise
  // Cut by hand: the edges wander by up to `by` pixels.
  Shape rough(double by, uint32_t seed = 1) const;
};

Shape smooth(std::span<const Knot> knots);
inline Shape smooth(std::initializer_list<Knot> knots) { return smooth(std::span(knots.begin(), knots.size())); }
Shape polygon(std::initializer_list<Vec> corners);
Shape box(double x, double y, double width, double height, double radius = 0);
Shape ellipse(double x, double y, double radiusX, double radiusY = 0);  // 0: a circle
// One stroke of a brush through the dabs, with round ends.
Shape stroke(std::span<const Dab> dabs);
inline Shape stroke(std::initializer_list<Dab> dabs) { return stroke(std::span(dabs.begin(), dabs.size())); }

}  // namespace vn::demo
