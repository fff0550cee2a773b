// Rows that copy, fill and change pixels without blending, and the sums of the box blur.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "display/kernels/row_loops.h"
#include "pixelops/pixel_rules.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// May overlap: the row is then walked from the end that is not overwritten too early.
template <uint32_t merge(uint32_t s, uint32_t d, uint32_t)>
inline void mergeRow(uint32_t* to, const uint32_t* from, int32_t count) {
  // Walking forwards is right unless `to` starts inside the source row. With to = from + 1, the
  // first write would replace from[1] before it is read, so that case runs from the end.
  if (to <= from || to >= from + count) {
#pragma GCC ivdep
    for (int32_t i = 0; i < count; ++i) to[i] = merge(from[i], to[i], 0);
  } else {
#pragma GCC ivdep
    for (int32_t i = count - 1; i >= 0; --i) to[i] = merge(from[i], to[i], 0);
  }
}

// Replaces the alpha of each pixel by its mask byte; the colour stays.
KERNEL void bindMaskRow(uint32_t* row, const uint8_t* mask, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = withAlpha(row[i], mask[i]);
}

constexpr uint32_t grayPixel(uint32_t pixel) {
  // The weights for blue, green and red add up to 256, so white stays 255 after the shift; pure
  // red gives 54 * 255 >> 8 = 53. The product below copies the gray into all three colour
  // channels.
  const uint32_t gray = (19 * (pixel & 255) + 183 * (pixel >> 8 & 255) + 54 * (pixel >> 16 & 255)) >> 8;
  return keepAlpha(pixel, gray * 0x010101);
}
template <class Pixel>
void swapRows(Pixel* row, Pixel* other, int32_t count) {
  std::swap_ranges(row, row + count, other);
}
template <class Pixel>
void reverseRow(Pixel* row, int32_t count) {
  std::reverse(row, row + count);
}

// --- A row doubled in width: between two pixels comes their mean, the last one repeats.

constexpr uint32_t mean(uint32_t a, uint32_t b) { return (a & b) + (((a ^ b) >> 1) & 0x7F7F7F7F); }
// `count` is the width of the result. For 6 pixels, i = 3 is the mean of from[1] and from[2], and
// i = 5 repeats from[2], since from[3] would lie beyond the row.
uint32_t doubled(const uint32_t* from, int32_t i, int32_t count) {
  return i % 2 == 0 || i + 1 == count ? from[i / 2] : mean(from[i / 2], from[i / 2 + 1]);
}
// Needs separate rows: in place, to[1] would be written before i = 2 reads from[1].
void doubleRow(uint32_t* to, int32_t count, const uint32_t* from) {
  for (int32_t i = 0; i < count; ++i) to[i] = doubled(from, i, count);
}
// From the right, so that a row can be doubled where it lies.
void doubleRowBackward(uint32_t* to, int32_t count, const uint32_t* from) {
  for (int32_t i = count - 1; i >= 0; --i) to[i] = doubled(from, i, count);
}
// Each channel's mean is rounded down, so 3 and 4 make 3.
KERNEL void averageRow(uint32_t* to, int32_t count, const uint32_t* first, const uint32_t* second) {
#pragma GCC ivdep
  for (int32_t i = 0; i < count; ++i) to[i] = mean(first[i], second[i]);
}

// --- Gamma.

void dropGamma(GammaTables&) {}

// Tables 0, 1 and 2 are for blue, green and red, the order in which makeGamma fills them. Alpha
// passes unchanged.
uint32_t mapped(uint32_t pixel, const GammaTables& tables) {
  return (pixel & AlphaBits) | tables[2][pixel >> 16 & 255] << 16 | tables[1][pixel >> 8 & 255] << 8 |
         tables[0][pixel & 255];
}
// --- Box blur. A column has four sums, one for each channel; `weighted` counts colours by their alpha.

template <bool weighted>
KERNEL void sumColumns(uint32_t* sums, const uint32_t* added, const uint32_t* subtracted, int32_t count) {
  constexpr int32_t Strip = 64;
  // The sign is unsigned, so -1 wraps around and the product subtracts modulo 2^32. The sums come
  // out right as long as a row is subtracted only after it was added, with the same weighting.
  const auto walk = [=](const uint32_t* row, uint32_t sign) {
    for (int32_t first = 0; first < count; first += Strip) {
      const int32_t length = std::min(Strip, count - first);
      uint32_t pixels[Strip];
      for (int32_t i = 0; i < length; ++i) pixels[i] = weighted ? toAddAlpha(row[first + i]) : row[first + i];
      const uint8_t* channels = reinterpret_cast<const uint8_t*>(pixels);
      for (int32_t i = 0; i < 4 * length; ++i) sums[4 * first + i] += sign * channels[i];
    }
  };
  // Either row may be null, so a caller can add without subtracting or the other way round.
  if (added) walk(added, 1);
  if (subtracted) walk(subtracted, -1);
}

// Slides the box along a row. `running` must hold the four sums of the box for the first pixel,
// and `pixels` is the number of pixels in the box. On return `running` holds the sums for the
// pixel after the last, so a row can be done in pieces.
template <bool weighted>
KERNEL void averageColumns(uint32_t* to, uint32_t* running, const uint32_t* added, const uint32_t* subtracted,
                           uint32_t pixels, int32_t count) {
  constexpr int32_t Strip = 64;
  // Adding a half keeps the products away from whole numbers, so that they round down as the exact quotients would.
  const double half = pixels / 2 + 0.5, inverse = 1.0 / pixels;
  uint32_t sums[4 * Strip], now[4];
  std::copy_n(running, 4, now);
  for (int32_t first = 0; first < count; first += Strip) {
    const int32_t length = std::min(Strip, count - first);
    for (int32_t i = 0; i < 4 * length; i += 4) {
      // The sums are stored before the box moves on, so added[i] and subtracted[i] take effect
      // from pixel i + 1.
      for (int c = 0; c < 4; ++c) sums[i + c] = now[c];
      for (int c = 0; c < 4; ++c) now[c] += added[4 * first + i + c] - subtracted[4 * first + i + c];
    }
    for (int32_t i = 0; i < 4 * length; ++i) {
      // Means are rounded to the nearest. In a box of 9 pixels, a sum of 13 gives 17.5 / 9, so 1,
      // and 14 gives 18.5 / 9, so 2.
      sums[i] = static_cast<uint32_t>(static_cast<int32_t>((sums[i] + half) * inverse));
    }
    // The bytes go back in the order in which sumColumns read them. Weighted sums hold colours
    // multiplied by alpha, which is divided out again here.
    for (int32_t i = 0; i < length; ++i) {
      const uint32_t pixel = sums[4 * i] | sums[4 * i + 1] << 8 | sums[4 * i + 2] << 16 | sums[4 * i + 3] << 24;
      to[first + i] = weighted ? toStraightAlpha(pixel) : pixel;
    }
  }
  std::copy_n(now, 4, running);
}

}  // namespace

KERNEL void copyAlphaRow(uint32_t* to, const uint32_t* from, int32_t count, int32_t) {
  mergeRow<copyAlpha>(to, from, count);
}
KERNEL void copyColorRow(uint32_t* to, const uint32_t* from, int32_t count, int32_t) {
  mergeRow<copyColor>(to, from, count);
}

KERNEL void alphaFromKeyRow(uint32_t* row, int32_t count, uint32_t key) {
  for (int32_t i = 0; i < count; ++i) {
    // The key is compared with the colour alone, so its own alpha byte must be 0 or no pixel
    // matches. Matching pixels become transparent and the others opaque.
    const uint32_t color = row[i] & ColorBits;
    row[i] = color == key ? color : color | AlphaBits;
  }
}

void fillRow(uint32_t* row, int32_t count, uint32_t value) { std::fill_n(row, count, value); }
KERNEL void fillColorRow(uint32_t* row, int32_t count, uint32_t color) {
  for (int32_t i = 0; i < count; ++i) row[i] = keepAlpha(row[i], color);
}
KERNEL void fillAlphaRow(uint32_t* row, int32_t count, uint32_t alpha) {
  for (int32_t i = 0; i < count; ++i) row[i] = withAlpha(row[i], alpha);
}

KERNEL void grayRow(uint32_t* row, int32_t count) {
  for (int32_t i = 0; i < count; ++i) row[i] = grayPixel(row[i]);
}

void makeGamma(GammaTables& tables, const GammaData& data) {
  // This order must match the table numbers that mapped uses.
  const GammaChannel* const channels[] = {&data.blue, &data.green, &data.red};
  for (int c = 0; c < 3; ++c) {
    const auto& [gamma, floor, ceiling] = *channels[c];
    for (int i = 0; i < 256; ++i) {
      // The added half rounds to the nearest. With gamma 2, floor 0 and ceiling 255, entry 64
      // becomes 127.75 + 0.5, stored as 128. A floor above the ceiling gives a falling curve.
      const double value = floor + (static_cast<double>(ceiling) - floor) * std::pow(i / 255.0, 1.0 / gamma) + 0.5;
      tables[c][i] = value > 0 ? static_cast<uint8_t>(std::min(value, 255.0)) : 0;  // 0 for what is no number, too
    }
  }
}
void gammaRow(uint32_t* row, int32_t count, const GammaTables& tables) {
  for (int32_t i = 0; i < count; ++i) {
    // Pixels with alpha 0 keep their hidden colour, which the tables would otherwise change.
    if (alphaOf(row[i]) != 0) row[i] = mapped(row[i], tables);
  }
}
void gammaAddAlphaRow(uint32_t* row, int32_t count, const GammaTables& tables) {
  for (int32_t i = 0; i < count; ++i) {
    // The curves apply to colours as they are, so the alpha is divided out first and multiplied in
    // again afterwards. At alpha 128 a stored 64 is looked up as 127.
    if (row[i] != 0) row[i] = toAddAlpha(mapped(toStraightAlpha(row[i]), tables));
  }
}

// Both functions must be asked with the same `weighted`: the averaging for weighted sums divides
// by alpha, which would spoil plain ones.
row::ColumnSums* columnSums(bool weighted) { return weighted ? sumColumns<true> : sumColumns<false>; }
row::BoxAverage* boxAverage(bool weighted) { return weighted ? averageColumns<true> : averageColumns<false>; }

// Callers outside find rows by these numbers, so a slot must keep its number and the signature of
// its function. The gap from 142 to 145 belongs to addSampledRows.
void addPlaneRows(RowOperations& rows) {
  rows.set(139, doubleRow);
  rows.set(140, doubleRowBackward);
  rows.set(141, averageRow);
  rows.set(146, alphaFromKeyRow);
  rows.set(147, copyAlphaRow);
  rows.set(148, copyColorRow);
  rows.set(149, bindMaskRow);
  rows.set(150, fillRow);
  rows.set(151, fillRow);
  rows.set(152, fillColorRow);
  rows.set(153, fillAlphaRow);
  // One kind of sums serves boxes of any size.
  for (int slot : {154, 156}) rows.set(slot, columnSums(false));
  for (int slot : {155, 157}) rows.set(slot, columnSums(true));
  for (int slot : {158, 160}) rows.set(slot, boxAverage(false));
  for (int slot : {159, 161}) rows.set(slot, boxAverage(true));
  rows.set(162, swapRows<uint8_t>);
  rows.set(163, swapRows<uint32_t>);
  rows.set(164, reverseRow<uint8_t>);
  rows.set(165, reverseRow<uint32_t>);
  rows.set(166, grayRow);
  rows.set(167, makeGamma);
  // There is nothing to release, since makeGamma only writes into tables that its caller provides.
  rows.set(168, dropGamma);
  rows.set(169, gammaRow);
  rows.set(170, gammaAddAlphaRow);
}

}  // namespace vn
