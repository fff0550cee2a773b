/*
 * Paints the pieces that several pictures share: umbrellas, folded or open, paper tags and the
 * plank wall. Umbrellas are drawn in coordinates of their own, and a Group tilts, scales and
 * places them. Everything is laid from back to front, so the order of the calls decides what
 * covers what.
 */
#include "station.h"

#include <algorithm>
#include <cmath>

#include "../noise.h"
#include "letters.h"

namespace vn::demo {

// Cloth and handle of each umbrella, counted from zero: the seventh is kLent[6]. paintOpen repeats
// its red, so the two have to be changed together.
const Lent kLent[10] = {{rgb(0x2E4A5E), rgb(0x4A3024)}, {rgb(0x5A6A3C), rgb(0x9A6A3C)}, {rgb(0x6E4A5A), rgb(0x9A6A3C)},
                        {rgb(0x24282E), rgb(0x4A3024)}, {rgb(0xA87A34), rgb(0x9A6A3C)}, {rgb(0x3E5E58), rgb(0x9A6A3C)},
                        {rgb(0xD8382C), rgb(0xA8703C)}, {rgb(0x4A4E78), rgb(0x9A6A3C)}, {rgb(0x7A4A30), rgb(0x9A6A3C)},
                        {rgb(0x8A8E90), rgb(0x4A3024)}};

// `at` is where the umbrella's own (0, 0) lands, just under the bend of the hook. The tip is 238
// units below: at size 0.98 that is 233 pixels, at 2.3 it is 547. The roll covers the lower end of
// the handle, and the strap goes over the folds.
void paintFolded(Canvas& canvas, Vec at, double size, const Lent& umbrella, double tilt) {
  const auto [cloth, handle] = umbrella;
  Group parts(canvas, {0, 0}, tilt, size, at);
  parts.lay(stroke({{-13, 16, 5}, {-12, 3, 5.5}, {-3, -4, 5.5}, {5, 3, 5.5}, {6, 20, 5.5}, {6, 56, 5}}), handle,
            {.shadow = 4, .rough = 0, .rim = 0.35});
  const Shape roll = smooth({{2, 50, true},
                             {10, 50, true},
                             {17, 66},
                             {20, 96},
                             {16, 150},
                             {9, 222, true},
                             {3, 222, true},
                             {-4, 150},
                             {-8, 96},
                             {-5, 66}});
  parts.lay(
      roll,
      across({-8, 0}, {20, 0}, {{0, mix(cloth, rgb(0xFFE0B0), 0.22)}, {0.5, cloth}, {1, mix(cloth, kNight, 0.45)}}),
      {.shadow = 6, .shadowAt = {3, 4}, .rough = 0.3, .rim = 0.25});
  for (const double x : {1.0, 8.0})
    parts.draw(stroke({{x + 2, 60, 0.6}, {x, 110, 1.6}, {x + 4, 210, 0.6}}), kNight, 0.35);
  parts.lay(box(-8, 118, 28, 8, 3), mix(cloth, kNight, 0.3), {.shadow = 2, .rough = 0.2});
  parts.draw(stroke({{6, 220, 4}, {6, 238, 2}}), rgb(0x2A2420));
}

void paintOpen(Group& umbrella, Color light) {
  const Color red = rgb(0xD8382C), deep = rgb(0x7E1E20);
  // Five of the eight panels, from the outer ones to the middle one. `round`: how far they reach at their widest.
  const double rim[] = {-92, -68, -25, 25, 68, 92}, low[] = {-203, -190, -183, -183, -190, -203};
  // From the outside inwards, so that the middle panel lies on top of its neighbours.
  for (const int panel : {0, 4, 1, 3, 2}) {
    const double l = rim[panel], r = rim[panel + 1], ly = low[panel], ry = low[panel + 1];
    // Runs along a quarter of an ellipse from the top (`up` 0) to the rim (`up` 1). For the rim
    // point (92, -203), 0.3 gives about (42, -268). Neighbouring panels use the same rib, so their
    // edges meet.
    const auto rib = [](double x, double y, double up) {
      return Knot{x * std::sin(up * 1.5708), mix(y, -276, std::cos(up * 1.5708))};
    };
    const Shape cloth = smooth({{0, -276, true},
                                rib(r, ry, 0.3),
                                rib(r, ry, 0.62),
                                {r, ry, true},
                                {(l + r) / 2, (ly + ry) / 2 - 8},
                                {l, ly, true},
                                rib(l, ly, 0.62),
                                rib(l, ly, 0.3)});
    // Panels darken towards the right: 0 and 1 stay at 0, then 0.18, 0.4 and 0.62.
    const double turned = std::clamp((panel - 1.2) / 4.5, 0.0, 0.7);
    umbrella.lay(cloth,
                 downwards(-276, -184,
                           {{0, mix(mix(red, light, 0.4), deep, turned)}, {1, mix(mix(red, deep, 0.3), deep, turned)}}),
                 {.shadow = 3, .shadowStrength = 0.3, .rough = 0.2, .rim = 0.35});
  }
  umbrella.draw(stroke({{0, -275, 4.5}, {0, -292, 2.5}}), rgb(0x3A2A24));
}

void paintTag(Canvas& canvas, Vec at, double width, double height, std::u32string_view letters, double size,
              double thickness) {
  lay(canvas, box(at.x, at.y, width, height, 2),
      across(at, {at.x + width, at.y + height}, {{0, rgb(0xE8C890)}, {1, rgb(0xB88C54)}}),
      {.shadow = 4, .rough = 0.4, .fibre = 0.16, .rim = 0.3});
  // The letters stand in one column, centred both ways: three of size 62 on a tag 226 high leave
  // 20 pixels above and below.
  canvas.fill(
      write(letters, {at.x + (width - size) / 2, at.y + (height - size * static_cast<double>(letters.size())) / 2},
            size, thickness, true),
      rgb(0x2A1A14), 0.9);
}

void paintWall(Canvas& canvas, bool floor) {
  canvas.fillAll(fibres(downwards(0, 720, {{0, rgb(0x3E2A22)}, {0.5, rgb(0x6A4A34)}, {1, rgb(0x4A3226)}}), 0.1, 8));
  Random random(12);
  for (uint32_t plank = 0; plank < 18; ++plank) {
    // Planks are 73 wide but 74 apart, so the darker ground shows through as a gap of one pixel.
    // Eighteen of them reach from -20 to 1311.
    const double x = plank * 74.0 - 20;
    lay(canvas, box(x, -10, 73, 740),
        downwards(0, 720,
                  {{0, mix(rgb(0x4A3226), rgb(0x2E1E1A), random(0, 0.6))},
                   {0.45, mix(rgb(0x80583C), rgb(0x6A4830), random(0, 1))},
                   {1, rgb(0x583C2C)}}),
        {.shadow = 2,
         .shadowStrength = 0.4,
         .shadowAt = {1, 0},
         .rough = 0.5,
         .fibre = 0.12,
         .rim = 0,
         .seed = 20 + plank});
  }
  if (!floor) return;
  lay(canvas, box(-10, 566, 1300, 170), downwards(566, 720, {{0, rgb(0x4A3A34)}, {1, rgb(0x2A2022)}}),
      {.shadow = 8, .shadowAt = {0, -4}});
  // Painted last, this strip hides the seam at 566 where the floor meets the wall.
  lay(canvas, box(-10, 548, 1300, 22), rgb(0x3A2820), {.shadow = 5, .rim = 0.2});
}

}  // namespace vn::demo
