// The look of the whole game: sheets of coloured paper, cut by hand, laid over each other, with light between them.
#pragma once

#include "canvas.h"

namespace vn::demo {

constexpr Color kNight{0.02f, 0.027f, 0.06f, 1};

struct Sheet {
  double shadow = 9, shadowStrength = 0.35;  // on what lies below
  Vec shadowAt{0, 4};
  double rough = 0.7;   // how far the scissors stray
  double fibre = 0.06;  // how much the paper's fibres show
  double rim = 0.10;    // the lit upper edge
  Color rimColor{1, 1, 1, 1};
  uint32_t seed = 1;
};

void lay(Canvas& canvas, const Shape& shape, const Paint& paint, const Sheet& sheet = {});
Paint fibres(const Paint& paint, double strength, uint32_t seed);

// Sheets that belong together: of one size, leaning the same way, and moved to `at`. Shapes and colours are given as if
// nothing of that were so; size and lean are seen from the pivot.
class Group {
 public:
  Group(Canvas& canvas, Vec pivot, double tilt = 0, double size = 1, Vec at = {})
      : canvas_(canvas), pivot_(pivot), at_(at), tilt_(tilt), size_(size) {}
  // All of it smaller, with `around` at rest.
  Group& shrink(double by, Vec around);

  void lay(const Shape& shape, const Paint& paint, const Sheet& sheet = {}) {
    demo::lay(canvas_, placed(shape), placed(paint), sheet);
  }
  void draw(const Shape& shape, const Paint& paint, double strength = 1, Blend blend = Blend::kOver) {
    canvas_.fill(placed(shape), placed(paint), strength, blend);
  }
  void soft(const Shape& shape, double blur, const Paint& paint, double strength, Blend blend = Blend::kOver) {
    canvas_.fill(Mask(placed(shape)).blurred(blur), placed(paint), strength, blend);
  }
  // A soft shadow inside the shape's edge, on the side away from `light`.
  void turnEdge(const Shape& shape, Vec light, double blur, Color shadow, double strength);

 private:
  Shape placed(const Shape& shape) const;
  Paint placed(const Paint& paint) const;

  Canvas& canvas_;
  Vec pivot_, at_;
  double tilt_, size_;
};

// Light in the air: brightest in the middle, gone at the radius.
void glow(Canvas& canvas, Vec at, double radiusX, double radiusY, Color color, double strength);

// Water, or a wet floor, mirrors a thing that stands on it.
struct Mirror {
  double base = 0;                     // the first row that mirrors
  double from = 0;                     // the row that it shows; 0: the same
  double stretch = 1;                  // rows of the thing for each row of the mirror
  double strength = 0.5, reach = 130;  // how far it is seen
  double sway = 0.1;                   // to the sides, more with each row
};
void mirror(Canvas& canvas, const Canvas& thing, const Mirror& mirror);

// Banks of cloud, the lower the flatter: the foot of the highest and of the lowest one.
struct Clouds {
  double top = 128, bottom = 338;
  std::vector<Stop> colors;  // from the highest to the lowest
  Color air;                 // what they fade into
  uint32_t seed = 8;
};
void paintClouds(Canvas& canvas, const Clouds& clouds);
void sunrise(Canvas& canvas, Vec sun, double strength = 1);

struct Rain {
  int drops = 900;
  double slant = 0.12, shortest = 18, longest = 60;
  Color color{0.75f, 0.85f, 0.95f, 1};
  double strength = 0.28;
  uint32_t seed = 5;
};
void rain(Canvas& canvas, const Rain& rain);
// Rain on nothing that looks the same when it has moved by `round`: so it can fall over a picture for ever.
Canvas fallingRain(int width, int height, const Rain& rain, Vec round);

// Short level strokes as on old prints of water, wider towards the bottom of the box.
struct Ripples {
  double left = 0, top = 0, right = 0, bottom = 0;
  int count = 100;
  double length = 40, thickness = 2;  // at the bottom
  uint32_t seed = 3;
};
void ripples(Canvas& canvas, const Ripples& ripples, const Paint& paint, double strength, Blend blend = Blend::kOver);

}  // namespace vn::demo
