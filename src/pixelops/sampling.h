// How a row of destination pixels finds its source pixels when the picture is stretched or turned. Positions and steps
// are 16.16 in 64 bits, pixel centres at whole numbers for smooth sampling.
#pragma once

#include <algorithm>
#include <cstdint>

#include "pixelops/operations.h"

namespace vn {

// Along one row.
void sampleRow(uint32_t* out, int32_t count, const uint32_t* from, int64_t x, int64_t step);
// Smoothly between two rows; the lower one's weight is 0 to 255. Reads the right neighbour too.
void sampleBetweenRows(uint32_t* out, int32_t count, const uint32_t* upper, const uint32_t* lower, int32_t weight,
                       int64_t x, int64_t step);

// Along any straight line.
struct Line {
  int64_t x, y, xStep, yStep;

  Line from(int64_t first) const { return {x + first * xStep, y + first * yStep, xStep, yStep}; }
};
void sampleLine(uint32_t* out, int32_t count, const uint32_t* topLeft, int32_t pitch, const Line& line);
// The four pixels around each position, mixed. The fraction 255 / 256 counts as 1.
void sampleLineSmooth(uint32_t* out, int32_t count, const uint32_t* topLeft, int32_t pitch, const Line& line);
// The same where neighbours may lie outside `limits`: the nearest pixel inside stands for them.
void sampleInside(uint32_t* out, int32_t count, const PixelArea& picture, const Rect& limits, const Line& line);

// Draws a row whose pixels come from sample(out, first, count), strip by strip, so that every blend method takes every
// kind of source. Without a rule the samples are the result.
template <class Sample>
void blendSampled(uint32_t* to, int32_t count, row::Plain* rule, int32_t opacity, Sample sample) {
  constexpr int32_t Strip = 256;
  uint32_t pixels[Strip];
  for (int32_t first = 0; first < count; first += Strip) {
    const int32_t length = std::min(Strip, count - first);
    if (rule) {
      sample(pixels, first, length);
      rule(to + first, pixels, length, opacity);
    } else {
      sample(to + first, first, length);
    }
  }
}

}  // namespace vn
