/*
 * Turns knots, dabs and corners into closed outlines made of short straight lines. Curves pass
 * through cubic Béziers whose handles come from the neighbouring points, so one piece flows into
 * the next unless a corner is asked for. Moving, scaling, turning and roughening then work on
 * plain points and give back a new shape, leaving the old one as it was. An outline does not
 * repeat its first point at the end; whoever walks along it has to close it.
 */
#include "shapes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "../noise.h"

namespace vn::demo {

namespace {

constexpr int kSteps = 16;  // lines of one curve

Vec bezier(Vec a, Vec b, Vec c, Vec d, double t) {
  const double s = 1 - t;
  return a * (s * s * s) + b * (3 * s * s * t) + c * (3 * s * t * t) + d * (t * t * t);
}

// The handles of a curve reach a third of the way to the next point, along the line between a point's neighbours.
Vec handle(Vec before, Vec at, Vec after, Vec towards) {
  // The direction is that of the line between the neighbours, the length a third of the way to
  // `towards`: 60 pixels to go give a handle of 20. If the neighbours coincide there is no
  // direction, and the handle stays on the point.
  const Vec along = after - before;
  const double far = length(along);
  if (far < 1e-9) return at;
  const double reach = length(towards - at) / 3 / far;
  return at + along * reach;
}

}  // namespace

double length(Vec a) { return std::hypot(a.x, a.y); }
double mix(double a, double b, double part) { return a + (b - a) * part; }
Vec mix(Vec a, Vec b, double part) { return a + (b - a) * part; }

Shape& Shape::add(const Shape& other) {
  outlines.insert(outlines.end(), other.outlines.begin(), other.outlines.end());
  return *this;
}

template <class Move>
static Shape changed(const Shape& shape, Move move) {
  Shape result = shape;
  for (auto& outline : result.outlines)
    for (Vec& point : outline) point = move(point);
  return result;
}

Shape Shape::moved(double x, double y) const {
  return changed(*this, [&](Vec point) { return point + Vec{x, y}; });
}

Shape Shape::scaled(double x, double y, Vec around) const {
  return changed(*this, [&](Vec point) {
    return Vec{around.x + (point.x - around.x) * x, around.y + (point.y - around.y) * y};
  });
}

Shape Shape::turned(double degrees, Vec around) const {
  const double angle = degrees * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
  return changed(*this, [&](Vec point) {
    // As y grows downwards, a positive angle turns clockwise: (1, 0) turned by 90 degrees becomes
    // (0, 1), which is below.
    const Vec from = point - around;
    return around + Vec{from.x * c - from.y * s, from.x * s + from.y * c};
  });
}

Shape Shape::rough(double by, uint32_t seed) const {
  constexpr double kPiece = 5, kWave = 17;
  Shape result;
  for (const auto& outline : outlines) {
    auto& cut = result.outlines.emplace_back();
    for (size_t i = 0; i < outline.size(); ++i) {
      const Vec from = outline[i], to = outline[(i + 1) % outline.size()];
      // An edge of 23 pixels is cut into 4 pieces, one below 10 stays whole. The minimum of 1
      // keeps the corner even where two points coincide.
      const int pieces = std::max(1, static_cast<int>(length(to - from) / kPiece));
      for (int piece = 0; piece < pieces; ++piece) {
        const Vec at = mix(from, to, double(piece) / pieces);
        // The shift depends on place and seed alone, so points that coincide move together. The
        // second seed keeps x and y from wandering alike.
        cut.push_back(
            at + Vec{noise(at.x / kWave, at.y / kWave, seed) - 0.5, noise(at.x / kWave, at.y / kWave, seed + 1) - 0.5} *
                     (2 * by));
      }
    }
  }
  return result;
}

Shape smooth(std::span<const Knot> knots) {
  const size_t count = knots.size();
  // Indexes wrap around, as the outline is closed; adding `count` before taking 1 off keeps the
  // unsigned index from going below zero.
  const auto at = [&](size_t i) { return Vec{knots[i % count].x, knots[i % count].y}; };
  std::vector<Vec> line;
  for (size_t i = 0; i < count; ++i) {
    const Vec before = at(i + count - 1), from = at(i), to = at(i + 1), after = at(i + 2);
    const Vec leave = knots[i].corner ? mix(from, to, 1.0 / 3) : handle(before, from, to, to);
    const Vec arrive = knots[(i + 1) % count].corner ? mix(to, from, 1.0 / 3) : handle(after, to, from, from);
    // The end point is left out because the next curve starts with it; ten knots give 160 points.
    for (int step = 0; step < kSteps; ++step) line.push_back(bezier(from, leave, arrive, to, double(step) / kSteps));
  }
  return {{line}};
}

Shape polygon(std::initializer_list<Vec> corners) { return {{corners}}; }

Shape ellipse(double x, double y, double radiusX, double radiusY) {
  constexpr int kCorners = 72;
  if (radiusY == 0) radiusY = radiusX;
  std::vector<Vec> line;
  for (int i = 0; i < kCorners; ++i) {
    const double angle = 2 * std::numbers::pi * i / kCorners;
    line.push_back({x + radiusX * std::cos(angle), y + radiusY * std::sin(angle)});
  }
  return {{line}};
}

Shape box(double x, double y, double width, double height, double radius) {
  if (radius <= 0) return polygon({{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}});
  std::vector<Vec> line;
  // In the order of the angles below: lower right, lower left, upper left, upper right. A radius
  // above half the shorter side would make the centres change places.
  const Vec centers[] = {{x + width - radius, y + height - radius},
                         {x + radius, y + height - radius},
                         {x + radius, y + radius},
                         {x + width - radius, y + radius}};
  for (int corner = 0; corner < 4; ++corner) {
    for (int step = 0; step <= 8; ++step) {
      const double angle = (corner + step / 8.0) * std::numbers::pi / 2;
      line.push_back(centers[corner] + Vec{std::cos(angle), std::sin(angle)} * radius);
    }
  }
  return {{line}};
}

// Needs at least two dabs, as the caps read both ends of the middle line.
Shape stroke(std::span<const Dab> dabs) {
  const size_t count = dabs.size();
  const auto at = [&](size_t i) { return Vec{dabs[i].x, dabs[i].y}; };
  std::vector<Vec> middle;
  std::vector<double> widths;
  for (size_t i = 0; i + 1 < count; ++i) {
    const Vec from = at(i), to = at(i + 1);
    const Vec leave = i ? handle(at(i - 1), from, to, to) : mix(from, to, 1.0 / 3);
    const Vec arrive = i + 2 < count ? handle(at(i + 2), to, from, from) : mix(to, from, 1.0 / 3);
    // Only the last piece includes its end point: three dabs give 16 + 17 = 33 points.
    for (int step = 0; step < kSteps + (i + 2 == count); ++step) {
      const double part = double(step) / kSteps;
      middle.push_back(bezier(from, leave, arrive, to, part));
      // The width eases in and out, so it has no kink at a dab: a quarter of the way along, 0.156
      // of the change is done.
      widths.push_back(mix(dabs[i].width, dabs[i + 1].width, part * part * (3 - 2 * part)));
    }
  }
  std::vector<Vec> left, right;
  for (size_t i = 0; i < middle.size(); ++i) {
    const Vec along = middle[std::min(i + 1, middle.size() - 1)] - middle[i ? i - 1 : 0];
    const double far = std::max(length(along), 1e-9);
    const Vec side = Vec{-along.y, along.x} * (widths[i] / 2 / far);
    left.push_back(middle[i] + side);
    right.push_back(middle[i] - side);
  }
  const auto cap = [&](std::vector<Vec>& line, Vec from, Vec center) {
    const Vec arm = from - center;
    // Half a turn in steps of 15 degrees; steps 0 and 12 are already on the two sides.
    for (int step = 1; step < 12; ++step) {
      const double angle = -std::numbers::pi * step / 12, c = std::cos(angle), s = std::sin(angle);
      line.push_back(center + Vec{arm.x * c - arm.y * s, arm.x * s + arm.y * c});
    }
  };
  std::vector<Vec> line = left;
  cap(line, left.back(), middle.back());
  line.insert(line.end(), right.rbegin(), right.rend());
  cap(line, right.front(), middle.front());
  return {{line}};
}

}  // namespace vn::demo
