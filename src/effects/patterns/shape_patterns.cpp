/*
 * Reveals the picture in place through a shape that grows with progress: a square, a disc or four
 * sweeping arms. Each function works out the shape's measures from progress alone, then hands it
 * to PatternPieces as rectangles, rows or columns. Shapes may reach beyond the picture, since
 * PatternPieces cuts off what lies outside.
 */
#include <cmath>

#include "base/trig.h"
#include "effects/patterns/pattern_families.h"

namespace vn::patterns {

void GrowingSquare(PatternPieces& pieces, int32_t progress, int32_t corner, int32_t) {
  const int32_t width = pieces.width, height = pieces.height;
  // Measured by the longer side, so that the square can cover both: 640 x 480 at progress 128
  // gives 320.
  const int32_t side = static_cast<int32_t>(int64_t{std::max(width, height)} * progress >> 8);
  const auto place = [&](int32_t extent, bool atEnd) {
    // Corners 0 to 3 are read as bits, the low one for right and the high one for bottom; 4 is the
    // centre. Once the square is larger than the extent, the centred one is held at 0.
    if (corner == 4) return std::max((extent >> 1) - (side >> 1), 0);
    return atEnd ? extent - side : 0;
  };
  const int32_t left = place(width, corner % 2), top = place(height, corner >= 2);
  pieces.drawInPlace({left, top, left + side, top + side});
}

namespace {

int32_t root(int64_t square) { return static_cast<int32_t>(std::sqrt(static_cast<double>(square))); }
// Doubled before the fraction is dropped, which keeps odd chords: 3 gives 3, where twice the whole
// root would give 2.
int32_t doubleRoot(int64_t square) { return static_cast<int32_t>(2 * std::sqrt(static_cast<double>(square))); }

}  // namespace

void GrowingDisc(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t) {
  const int64_t width = pieces.width, height = pieces.height;
  const int32_t middle = pieces.height >> 1, centre = pieces.width >> 1;
  const bool fromRow = edge == kFromTop || edge == kFromBottom;
  // The corners that lie furthest away are reached in the end.
  const int64_t whole = edge == kFromCentre ? width + height
                        : fromRow           ? doubleRoot(width * width / 4 + height * height)
                                            : doubleRoot(height * height / 4 + width * width);
  // For 640 x 480 from the top, whole is 1153; progress 128 gives a diameter of 576, a radius of
  // 288 and a square of 82944. The radius is rounded down, so no row below takes the root of a
  // negative number.
  const int64_t diameter = whole * progress >> 8, square = diameter * diameter / 4;
  const auto span = [&](int32_t left, int32_t row, int32_t length) {
    // Rows above the picture show its first one.
    const int32_t x = std::max(left, 0), y = std::max(row, 0);
    pieces.drawInPlace({x, y, x + length, y + 1});
  };
  const int32_t radius = static_cast<int32_t>(diameter >> 1);
  if (fromRow) {
    for (int32_t i = 0; i < radius; ++i) {
      const int32_t chord = doubleRoot(square - int64_t{i} * i);
      span(centre - (chord >> 1), edge == kFromTop ? i : pieces.height - i, chord);
    }
    return;
  }
  for (int32_t i = -radius; i < radius; ++i) {
    // By Pythagoras, half the chord at this row is the root of the rest: with radius 5 and i = 3,
    // rest is 16, half is 4 and the chord is 8.
    const int64_t rest = square - int64_t{i} * i;
    if (edge == kFromCentre) {
      const int32_t chord = doubleRoot(rest);
      span(centre - (chord >> 1), middle + i, chord);
    } else {
      const int32_t half = root(rest);
      span(edge == kFromLeft ? 0 : pieces.width - half, middle + i, half);
    }
  }
}

// Four arms sweep a quarter of a turn from the axes on. What an arm has passed is drawn up to the square around the
// picture; beyond half of the way, the rest of each quarter as one rectangle.
void SweepingArms(PatternPieces& pieces, int32_t progress, int32_t clockwise, int32_t) {
  const int32_t width = pieces.width, height = pieces.height, x = width >> 1, y = height >> 1;
  // Chosen so that halfway, at angle 64, near and far both come to about the larger half side plus
  // one: the arms then point at the corners of the square around the picture.
  const int32_t radius = static_cast<int32_t>((int64_t{std::max(x, y)} + 1) * 65536 / cosFixed(64));
  const int32_t angle = progress >> 1;
  const int32_t near = static_cast<int32_t>(int64_t{cosFixed(angle)} * radius >> 16);
  const int32_t far = static_cast<int32_t>(int64_t{sinFixed(angle)} * radius >> 16);
  // Where the arm's slanted edge crosses line i. While far is 0 the loops do not run, so nothing
  // is divided by zero.
  const auto arm = [&](int32_t i) { return static_cast<int32_t>(int64_t{i} * near / far); };
  for (int32_t i = 0; i < far; ++i) {
    const int32_t side = clockwise ? i : -i;
    pieces.drawInPlace({x + arm(i), y + side, x + near, y + side + 1});
    pieces.drawInPlace({x - near, y - side, x - arm(i), y - side + 1});
  }
  // These two arms consist of columns one pixel wide, so they are drawn band by band. The work
  // runs once per band and has to ask for the same pieces each time.
  pieces.inBands([&] {
    for (int32_t i = 0; i < far; ++i) {
      const int32_t side = clockwise ? i : -i;
      pieces.drawInPlace({x - side, y + arm(i), x - side + 1, y + near});
      pieces.drawInPlace({x + side, y - near, x + side + 1, y - arm(i)});
    }
  });
  // Until halfway the triangles are all there is. After that they end at near, short of the
  // picture's edge, and the rectangles fill the strip from there outwards, up to far on the swept
  // side.
  if (far <= near) return;
  const Rect rects[2][4] = {{{x + near, y - far, 2 * x, y + 1},
                             {0, y, x - near, y + far + 1},
                             {0, 0, x + 1, y - near},
                             {x, y + near, 2 * x + 1, 2 * y}},
                            {{x + near, y, 2 * x, y + far + 1},
                             {0, y - far, x - near, y + 1},
                             {0, y + near, x + 1, 2 * y},
                             {x, 0, 2 * x + 1, y - near}}};
  for (const Rect& rect : rects[clockwise]) pieces.drawInPlace(rect);
}

}  // namespace vn::patterns
