// Rows of stretched and turned pictures: the rows of the blend methods over sampled pixels.
#include <utility>

#include "display/kernels/row_loops.h"
#include "pixelops/pixel_rules.h"
#include "pixelops/rows.h"
#include "pixelops/sampling.h"

namespace vn {

namespace {

// The four pixels around each position. Collecting them first leaves a mixing loop that vectorises.
struct Neighbours {
  // sampleAround fills and mixes at most this many pixels at a time, so the arrays have a fixed
  // size and stay on the stack.
  static constexpr int32_t Room = 64;
  uint32_t topLeft[Room], topRight[Room], bottomLeft[Room], bottomRight[Room], xWeight[Room], yWeight[Room];

  void putPixels(int32_t i, const uint32_t* upper, const uint32_t* lower, int64_t left, int64_t right) {
    topLeft[i] = upper[left];
    topRight[i] = upper[right];
    bottomLeft[i] = lower[left];
    bottomRight[i] = lower[right];
  }
  void putWeights(int32_t i, uint32_t x, uint32_t y) {
    xWeight[i] = x;
    yWeight[i] = y;
  }
};

// Mixes across in the upper and in the lower pair first, then downwards between the two results.
// lerpPixel's weight belongs to its first argument, so xWeight counts for the right pixel and
// yWeight for the lower row: weights of 0 show the top left pixel.
KERNEL void mix(uint32_t* out, int32_t count, const Neighbours& around) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) {
    const uint32_t top = lerpPixel(around.topRight[i], around.topLeft[i], around.xWeight[i]);
    const uint32_t bottom = lerpPixel(around.bottomRight[i], around.bottomLeft[i], around.xWeight[i]);
    out[i] = lerpPixel(bottom, top, around.yWeight[i]);
  }
}

// Calls put(neighbours, i, position) for every pixel.
template <class Put>
void sampleAround(uint32_t* out, int32_t count, const Line& line, Put put) {
  Neighbours around;
  Line at = line;
  // A row of 150 pixels goes in batches of 64, 64 and 22. `at` is stepped on across the batches
  // and never starts over, so each batch continues where the last one stopped.
  for (int32_t first = 0; first < count; first += Neighbours::Room) {
    const int32_t length = std::min(Neighbours::Room, count - first);
    for (int32_t i = 0; i < length; ++i) {
      put(around, i, at);
      at.x += at.xStep;
      at.y += at.yStep;
    }
    mix(out + first, length, around);
  }
}

// The upper eight of the sixteen fraction bits: 0x18000, which is 1.5, gives 128. Negative
// positions work too, because the shift by 16 that finds the pixel rounds down: -0.25 is pixel -1
// with the fraction 192.
uint32_t fraction(int64_t position) { return static_cast<uint32_t>(position >> 8) & 255; }
// Stretches 0 to 255 onto 0 to 256 by adding 1 from 128 upwards: 127 stays 127, 128 becomes 129
// and 255 becomes 256.
uint32_t fullFraction(int64_t position) { return fraction(position) + (fraction(position) >> 7); }

// The pitch counts bytes, not pixels, so the step to another row has to be taken on a byte
// pointer.
const uint32_t* below(const uint32_t* pixel, int64_t bytes) {
  return reinterpret_cast<const uint32_t*>(reinterpret_cast<const uint8_t*>(pixel) + bytes);
}

}  // namespace

// The shift rounds down to the pixel that the position lies in: from 0 with a step of 0x8000 the
// row shows pixels 0, 0, 1, 1. Nothing is checked here, so the caller must keep every position
// inside the row.
void sampleRow(uint32_t* out, int32_t count, const uint32_t* from, int64_t x, int64_t step) {
  for (int32_t i = 0; i < count; ++i, x += step) out[i] = from[x >> 16];
}

void sampleBetweenRows(uint32_t* out, int32_t count, const uint32_t* upper, const uint32_t* lower, int32_t weight,
                       int64_t x, int64_t step) {
  // Only x moves, as the caller has already chosen both rows. The weight downwards is therefore
  // the same for the whole row, and both weights stay within 0 to 255.
  sampleAround(out, count, {x, 0, step, 0}, [=](Neighbours& around, int32_t i, const Line& at) {
    around.putPixels(i, upper, lower, at.x >> 16, (at.x >> 16) + 1);
    around.putWeights(i, fraction(at.x), weight);
  });
}

void sampleLine(uint32_t* out, int32_t count, const uint32_t* topLeft, int32_t pitch, const Line& line) {
  Line at = line;
  for (int32_t i = 0; i < count; ++i) {
    // The row offset is computed in 64 bits because at.y is, so a large picture doesn't overflow
    // it.
    out[i] = below(topLeft, (at.y >> 16) * pitch)[at.x >> 16];
    at.x += at.xStep;
    at.y += at.yStep;
  }
}

void sampleLineSmooth(uint32_t* out, int32_t count, const uint32_t* topLeft, int32_t pitch, const Line& line) {
  sampleAround(out, count, line, [=](Neighbours& around, int32_t i, const Line& at) {
    const uint32_t* upper = below(topLeft, (at.y >> 16) * pitch);
    // Reads the right and the lower neighbours even where their weight is 0. The line must
    // therefore stay one column and one row away from the right and bottom edges; sampleInside
    // checks this before it comes here.
    around.putPixels(i, upper, below(upper, pitch), at.x >> 16, (at.x >> 16) + 1);
    around.putWeights(i, fullFraction(at.x), fullFraction(at.y));
  });
}

void sampleInside(uint32_t* out, int32_t count, const PixelArea& picture, const Rect& limits, const Line& line) {
  const Rect whole{limits.left, limits.top, limits.right - 1, limits.bottom - 1};  // where all four lie inside
  const auto inside = [&](const Line& at) {
    return at.x >> 16 >= whole.left && at.x >> 16 < whole.right && at.y >> 16 >= whole.top && at.y >> 16 < whole.bottom;
  };
  // On a straight line x and y each run in one direction only, so if the first and the last
  // position lie inside, all between them do. With limits from 0 to 10 the last column that passes
  // is 8, whose right neighbour 9 still exists.
  if (inside(line) && inside(line.from(count - 1))) {
    sampleLineSmooth(out, count, pixelAt(picture, 0, 0), static_cast<int32_t>(picture.pitch), line);
    return;
  }
  // Columns and rows are clamped one by one, each neighbour for itself: left of a picture that
  // begins at 0, x = -1 takes column 0 for both neighbours, and the mixture is the edge pixel
  // whatever the weight. `limits` must not be empty, or the clamp's bounds would cross.
  const auto column = [&](int64_t x) { return std::clamp<int64_t>(x, limits.left, limits.right - 1); };
  const auto row = [&](int64_t y) {
    // Row pointers start at column 0 of the picture, not at limits.left, because column() gives
    // positions in the whole picture.
    return pixelAt(picture, 0, std::clamp<int64_t>(y, limits.top, limits.bottom - 1));
  };
  sampleAround(out, count, line, [&](Neighbours& around, int32_t i, const Line& at) {
    const int64_t x = at.x >> 16, y = at.y >> 16;
    around.putPixels(i, row(y), row(y + 1), column(x), column(x + 1));
    around.putWeights(i, fullFraction(at.x), fullFraction(at.y));
  });
}

// --- The rows in the table.

namespace {

// A row that blends the sampled pixels.
struct PlainRow {
  BlendMethod method;
  bool scaled = false, hold = false;

  // The 0 or 255 only selects the rule for scaled or full opacity; the real opacity reaches the
  // rule with each call. If there is no rule, blendSampled samples straight into the destination.
  row::Plain* rule() const { return blendOf(method, scaled ? 0 : 255, hold).rule; }
};

template <PlainRow plain>
void stretchRow(uint32_t* to, int32_t count, const uint32_t* from, int64_t x, int64_t step, int32_t opacity) {
  blendSampled(to, count, plain.rule(), opacity, [=](uint32_t* out, int32_t first, int32_t length) {
    // blendSampled asks for strips, so each one starts at its own position: the strip from pixel
    // 256 on begins at x + 256 * step.
    sampleRow(out, length, from, x + first * step, step);
  });
}

template <PlainRow plain>
void smoothStretchRow(uint32_t* to, int32_t count, const uint32_t* upper, const uint32_t* lower, int32_t weight,
                      int64_t x, int64_t step, int32_t opacity) {
  blendSampled(to, count, plain.rule(), opacity, [=](uint32_t* out, int32_t first, int32_t length) {
    sampleBetweenRows(out, length, upper, lower, weight, x + first * step, step);
  });
}

template <PlainRow plain>
void transformRow(uint32_t* to, int32_t count, const uint32_t* topLeft, int64_t x, int64_t y, int64_t xStep,
                  int64_t yStep, int32_t pitch, int32_t opacity) {
  const Line line{x, y, xStep, yStep};
  blendSampled(to, count, plain.rule(), opacity, [&](uint32_t* out, int32_t first, int32_t length) {
    sampleLine(out, length, topLeft, pitch, line.from(first));
  });
}

template <PlainRow plain>
void smoothTransformRow(uint32_t* to, int32_t count, const uint32_t* topLeft, int64_t x, int64_t y, int64_t xStep,
                        int64_t yStep, int32_t pitch, int32_t opacity) {
  const Line line{x, y, xStep, yStep};
  blendSampled(to, count, plain.rule(), opacity, [&](uint32_t* out, int32_t first, int32_t length) {
    sampleLineSmooth(out, length, topLeft, pitch, line.from(first));
  });
}

// Stretched and turned rows of the same plain rows stand in the same order.
template <PlainRow... plain>
void addNearest(RowOperations& rows, int stretched, int turned) {
  (rows.set(stretched++, stretchRow<plain>), ...);
  (rows.set(turned++, transformRow<plain>), ...);
}
// Fills a single slot in each group, for smooth rows that stand between runs of nearest ones.
template <PlainRow plain>
void addSmooth(RowOperations& rows, int stretched, int turned) {
  rows.set(stretched, smoothStretchRow<plain>);
  rows.set(turned, smoothTransformRow<plain>);
}

}  // namespace

// The order of the template arguments is the order of the slots: the first list has eight rows and
// fills 44 to 51 with stretched and 60 to 67 with turned ones. Inserting or moving an entry shifts
// all that follow it in its list.
void addSampledRows(RowOperations& rows) {
  using enum BlendMethod;
  constexpr bool kScaled = true, kHold = true;
  addNearest<PlainRow{kAlpha}, PlainRow{kAlpha, !kScaled, kHold}, PlainRow{kAlpha, kScaled},
             PlainRow{kAlpha, kScaled, kHold}, PlainRow{kAlphaOntoAlpha}, PlainRow{kAlphaOntoAddAlpha},
             PlainRow{kAlphaOntoAlpha, kScaled}, PlainRow{kAlphaOntoAddAlpha, kScaled}>(rows, 44, 60);
  addNearest<PlainRow{kAddAlpha}>(rows, 52, 68);
  addSmooth<PlainRow{kAddAlpha}>(rows, 53, 69);
  addNearest<PlainRow{kAddAlpha, !kScaled, kHold}, PlainRow{kAddAlpha, kScaled}>(rows, 54, 70);
  addSmooth<PlainRow{kAddAlpha, kScaled}>(rows, 56, 72);
  addNearest<PlainRow{kAddAlpha, kScaled, kHold}, PlainRow{kAddAlphaOntoAddAlpha},
             PlainRow{kAddAlphaOntoAddAlpha, kScaled}>(rows, 57, 73);
  addNearest<PlainRow{kCopyOntoAlpha}, PlainRow{kCopy, kScaled}>(rows, 81, 87);
  addSmooth<PlainRow{kCopy, kScaled}>(rows, 83, 89);
  addNearest<PlainRow{kCopy, kScaled, kHold}, PlainRow{kCopyOntoAlpha, kScaled}, PlainRow{kCopyOntoAddAlpha, kScaled}>(
      rows, 84, 90);
  addNearest<PlainRow{kCopy}>(rows, 137, 143);
  addSmooth<PlainRow{kCopy}>(rows, 138, 144);
  addNearest<PlainRow{kCopy, !kScaled, kHold}>(rows, 142, 145);
}

}  // namespace vn
