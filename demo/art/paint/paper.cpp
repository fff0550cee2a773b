/*
 * Turns shapes and colour functions into painted layers on a Canvas: sheets with shadow, grain and
 * rim, then glows, reflections, clouds, rain and water strokes. The usual path is from Shape to
 * Mask to a fill, while a Paint is asked for the colour at a place; Group moves shape and paint
 * together before passing them on. The grain tile is built on first use and then shared by later
 * calls. New paint goes over what the canvas holds, so callers work from back to front.
 */
#include "paper.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "../noise.h"

namespace vn::demo {

Paint fibres(const Paint& paint, double strength, uint32_t seed) {
  // Made once: long soft fibres, and a fine tooth.
  constexpr int kSide = 512;
  static const std::vector<float> tile = [] {
    std::vector<float> values(size_t(kSide) * kSide);
    for (int y = 0; y < kSide; ++y) {
      for (int x = 0; x < kSide; ++x) {
        const double soft = clouds(x / 90.0, y / 40.0, 11, 3), fibre = noise(x / 14.0, y / 1.7, 21),
                     tooth = noise(x / 1.6, y / 1.6, 31);
        // The weights add up to 2, so taking off 1 centres the grain on zero if the three noises
        // average one half.
        values[size_t(y) * kSide + x] = static_cast<float>(soft * 0.9 + fibre * 0.5 + tooth * 0.6 - 1);
      }
    }
    return values;
  }();
  const uint32_t dx = scatter(seed, 1, 1), dy = scatter(seed, 2, 1);
  // Mirrored at its borders, so that no seam shows.
  const auto fold = [](uint32_t at) { return (at & kSide) ? kSide - 1 - (at & (kSide - 1)) : at & (kSide - 1); };
  return [=](Vec at) {
    const uint32_t x = fold(static_cast<uint32_t>(static_cast<int32_t>(at.x)) + dx),
                   y = fold(static_cast<uint32_t>(static_cast<int32_t>(at.y)) + dy);
    const Color color = paint(at);
    return color * (1 + strength * tile[size_t(y) * kSide + x]);
  };
}

void lay(Canvas& canvas, const Shape& shape, const Paint& paint, const Sheet& sheet) {
  // One mask serves shadow, sheet and rim, so all three follow the same cut. The shadow goes
  // first, or it would darken its own sheet.
  const Mask mask(sheet.rough > 0 ? shape.rough(sheet.rough, sheet.seed) : shape);
  if (sheet.shadow > 0) {
    const Mask shadow = mask.blurred(sheet.shadow);
    canvas.fill(shadow.moved(static_cast<int>(sheet.shadowAt.x), static_cast<int>(sheet.shadowAt.y)), kNight,
                sheet.shadowStrength);
  }
  canvas.fill(mask, sheet.fibre > 0 ? fibres(paint, sheet.fibre, sheet.seed) : paint);
  // The sheet without its copy one row lower leaves a thin line along the upper edges.
  if (sheet.rim > 0) canvas.fill(mask.without(mask.moved(0, 1)), sheet.rimColor, sheet.rim, Blend::kScreen);
}

Group& Group::shrink(double by, Vec around) {
  // placed() sends the pivot to pivot_ + at_; that point is drawn towards `around`, then the pivot
  // is taken off again. With pivot 0, at 100, around 50 and by 0.5, at becomes 75. `by` must not
  // be 0, since paints are divided by size_.
  at_ = around + (pivot_ + at_ - around) * by - pivot_;
  size_ *= by;
  return *this;
}

void Group::turnEdge(const Shape& shape, Vec light, double blur, Color shadow, double strength) {
  const Mask mask(placed(shape));
  // `light` and `blur` are canvas pixels that do not grow with the group. The blurred copy slides
  // towards the light, and the edge it uncovers gets the shadow.
  const Mask lit = mask.blurred(blur).moved(static_cast<int>(light.x), static_cast<int>(light.y));
  canvas_.fill(mask.without(lit), shadow, strength, Blend::kMultiply);
}

Shape Group::placed(const Shape& shape) const {
  return shape.scaled(size_, size_, pivot_).turned(tilt_, pivot_).moved(at_.x, at_.y);
}

Paint Group::placed(const Paint& paint) const {
  // Undoes the placing of shapes: takes off the move, turns by -tilt_ and divides by size_. Pivot
  // and move are captured as copies, so the paint does not depend on the group afterwards.
  const double angle = -tilt_ * std::numbers::pi / 180, c = std::cos(angle) / size_, s = std::sin(angle) / size_;
  return [=, pivot = pivot_, at = at_](Vec place) {
    const Vec from = place - at - pivot;
    return paint(pivot + Vec{from.x * c - from.y * s, from.x * s + from.y * c});
  };
}

void glow(Canvas& canvas, Vec at, double radiusX, double radiusY, Color color, double strength) {
  const int left = static_cast<int>(at.x - radiusX), top = static_cast<int>(at.y - radiusY);
  Mask light(left, top, static_cast<int>(2 * radiusX), static_cast<int>(2 * radiusY));
  for (int y = 0; y < light.height; ++y) {
    for (int x = 0; x < light.width; ++x) {
      const double far = std::hypot((left + x + 0.5 - at.x) / radiusX, (top + y + 0.5 - at.y) / radiusY);
      // Zero from the radius outwards, so the box's corners add nothing. Halfway out, 0.25 * 0.8
      // leaves 0.2.
      const double rest = std::max(0.0, 1 - far);
      light.cover[size_t(y) * light.width + x] = static_cast<float>(rest * rest * (0.6 + 0.4 * rest));
    }
  }
  canvas.fill(light, color, strength, Blend::kScreen);
}

void mirror(Canvas& canvas, const Canvas& thing, const Mirror& mirror) {
  Canvas image(canvas.width, canvas.height);
  const double start = mirror.from > 0 ? mirror.from : mirror.base;
  for (int y = static_cast<int>(mirror.base); y < canvas.height; ++y) {
    const double deep = y - mirror.base;
    // With base 496, from 412 and stretch 1.5, row 506 shows row 397. `thing` is indexed by the
    // canvas's width, so it must be equally wide and contain the starting row.
    const int from = static_cast<int>(start - deep * mirror.stretch);
    if (from < 0) break;
    const double strength = mirror.strength * std::exp(-deep / mirror.reach);
    for (int x = 0; x < canvas.width; ++x) {
      const double sway = (noise(x / 60.0, y / 7.0, 40) - 0.5) * 2 * (2 + deep * mirror.sway);
      const int column = std::clamp(x + static_cast<int>(sway), 0, canvas.width - 1);
      const auto part = static_cast<float>(std::min(1.0, 0.25 + 0.95 * clouds(x / 170.0, y / 26.0, 50, 3)) * strength);
      const Color pixel = thing.pixels[size_t(from) * canvas.width + column];
      image.pixels[size_t(y) * canvas.width + x] = {pixel.r * part, pixel.g * part, pixel.b * part, pixel.a * part};
    }
  }
  canvas.draw(image.blurred(2.5, 8));
}

void paintClouds(Canvas& canvas, const Clouds& clouds) {
  constexpr int kBanks = 11, kHumps = 9;
  Random random(clouds.seed);
  for (int bank = 0; bank < kBanks; ++bank) {
    const double part = bank / (kBanks - 1.0), y = mix(clouds.top, clouds.bottom, part), height = mix(84, 12, part);
    const double x = random(-260, 760), width = random(560, 1000);
    std::vector<Knot> knots{{x, y, true}};
    for (int i = 1; i < kHumps; ++i) {
      const double along = double(i) / kHumps;
      knots.push_back({x + width * (along + random(-0.03, 0.03)),
                       y - height * std::sin(along * std::numbers::pi) * random(0.45, 1)});
    }
    knots.push_back({x + width, y, true});
    // This last knot lies below the foot line and gives the bank a slightly sagging underside.
    knots.push_back({x + width * 0.55, y + height * 0.12});
    const Color color = between(clouds.colors, part);
    const Paint paint = downwards(y - height, y + 4, {{0, color}, {1, mix(color, clouds.air, 0.75)}});
    canvas.fill(Mask(smooth(knots)).blurred(1.6), fibres(paint, 0.06, 4u + bank), color.a);
  }
}

void sunrise(Canvas& canvas, Vec sun, double strength) {
  glow(canvas, sun, 790, 440, rgb(0xFFB070), 0.75 * strength);
  glow(canvas, sun, 235, 205, rgb(0xFFE2A8), 0.8 * strength);
  lay(canvas, ellipse(sun.x, sun.y, 35), rgb(0xFFF7DC), {.shadow = 0, .fibre = 0.02, .rim = 0});
}

// Drops of all sizes; `fill` puts a shape of the paint's colours somewhere.
template <class Fill>
static void forDrops(int width, int height, const Rain& rain, Fill fill) {
  Random random(rain.seed);
  for (int i = 0; i < rain.drops; ++i) {
    // Squaring favours small drops: near 0.5 gives 18 + 0.25 * 42 = 28.5 with the default lengths.
    const double near = random(0, 1), size = mix(rain.shortest, rain.longest, near * near);
    const double x = random(-50, width + 50), y = random(-60, height);
    const double thick = mix(0.6, 1.8, near * near);
    const Vec from{x, y}, to{x - size * rain.slant, y + size};
    const Shape drop = polygon({{from.x - thick * 0.2, from.y},
                                {from.x + thick * 0.2, from.y},
                                {to.x + thick / 2, to.y},
                                {to.x - thick / 2, to.y}});
    const Color color = rain.color;
    fill(drop, across(from, to, {{0, Color{color.r, color.g, color.b, 0}}, {1, color}}),
         rain.strength * mix(0.5, 1, near));
  }
}

void rain(Canvas& canvas, const Rain& rain) {
  forDrops(canvas.width, canvas.height, rain, [&](const Shape& drop, const Paint& paint, double strength) {
    canvas.fill(drop, paint, strength, Blend::kScreen);
  });
}

Canvas fallingRain(int width, int height, const Rain& rain, Vec round) {
  Canvas canvas(width, height);
  const auto rows = static_cast<int>(round.y);
  forDrops(width, rows, rain, [&](const Shape& drop, const Paint& paint, double strength) {
    // Starting at -1 brings a drop that runs out at the bottom in at the top: with 512 rows, one
    // from row 500 is also drawn from -12. round.y must be at least 1, or the loop would not end.
    for (int i = -1; i * rows < height; ++i) {
      const Vec by = round * i;
      canvas.fill(
          drop.moved(by.x, by.y), [&](Vec at) { return paint(at - by); }, strength);
    }
  });
  return canvas;
}

void ripples(Canvas& canvas, const Ripples& ripples, const Paint& paint, double strength, Blend blend) {
  Random random(ripples.seed);
  Shape all;
  for (int i = 0; i < ripples.count; ++i) {
    const double depth = random(0, 1), near = depth * depth;
    // Squaring crowds the strokes towards the top, where they are small: depth 0.5 lies a quarter
    // of the way down.
    const double y = mix(ripples.top, ripples.bottom, near), size = mix(0.15, 1, near);
    const double half = random(0.4, 1) * ripples.length * size / 2, x = random(ripples.left, ripples.right);
    const double thick = ripples.thickness * size, bend = random(-1, 1) * thick;
    all.add(stroke({{x - half, y, 0.2}, {x - half * 0.2, y + bend, thick}, {x + half, y, 0.2}}));
  }
  canvas.fill(all, paint, strength, blend);
}

}  // namespace vn::demo
