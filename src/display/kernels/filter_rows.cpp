/*
 * Smooths, coarsens and blurs pictures. Smoothing works in place and therefore keeps copies of the
 * rows it has overwritten; the mosaic also works in place, building the first row of a block row
 * and copying it down. The blur reads a separate source and slides a window along each row, adding
 * the pixel that enters and taking off the one that leaves. Small functions passed to the shared
 * loops decide how sums or means become pixels.
 */
#include "display/kernels/filter_rows.h"

#include <array>
#include <memory>
#include <new>

#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

// Smooths in place. `mix(shift, sum)` makes a pixel of the sum of some others divided by 1 << shift; `sum(bits)` adds
// them up, taking only these bits of each.
template <class Pixel, class Mix>
inline int smoothArea(const PixelArea& area, Mix mix) {
  // The result is 0 when done, 1 for an area that is too small and 2 when memory is short; in the
  // last two cases nothing is written.
  if (area.width < 4 || area.height < 4) return 1;
  std::unique_ptr<Pixel[]> rows(new (std::nothrow) Pixel[size_t(area.width) * 2]);
  if (!rows) return 2;
  // Row y is overwritten while row y + 1 still needs it, hence the copies. The row below needs
  // none, as it is still untouched. `above` holds nothing yet at y = 0 and must not be read there.
  Pixel *above = rows.get(), *self = above + area.width;  // as they were before
  for (int32_t y = 0; y < area.height; ++y) {
    Pixel* row = reinterpret_cast<Pixel*>(area.pixels + y * area.pitch);
    const Pixel* below = reinterpret_cast<const Pixel*>(area.pixels + (y + 1) * area.pitch);
    std::copy_n(row, area.width, self);
    // At the border the mean of the neighbours that are there; the pixel itself fills up to four.
    auto smoothBorder = [&](int32_t x) {
      std::array<Pixel, 4> parts;
      // A corner has two neighbours, so the pixel counts twice; on an edge there are three and it
      // counts once. The divisor can thus stay 4.
      parts.fill(self[x]);
      int count = 0;
      if (y > 0) parts[count++] = above[x];
      if (y < area.height - 1) parts[count++] = below[x];
      if (x > 0) parts[count++] = self[x - 1];
      if (x < area.width - 1) parts[count++] = self[x + 1];
      row[x] = mix(2, [=](uint32_t bits) {
        return (parts[0] & bits) + (parts[1] & bits) + (parts[2] & bits) + (parts[3] & bits);
      });
    };
    smoothBorder(0);
    if (y == 0 || y == area.height - 1) {
      for (int32_t x = 1; x < area.width - 1; ++x) smoothBorder(x);
    } else {
#pragma GCC ivdep
      for (int32_t x = 1; x < area.width - 1; ++x) {
        // The weights are 1 above and below and 2 for the three in the row, 8 in all: a row of 80
        // between two of 0 becomes 480 >> 3 = 60.
        row[x] = mix(3, [=](uint32_t bits) {
          return (above[x] & bits) + (below[x] & bits) +
                 2 * ((self[x - 1] & bits) + (self[x] & bits) + (self[x + 1] & bits));
        });
      }
    }
    smoothBorder(area.width - 1);
    // This row's copy becomes the next one's `above`, and the older buffer is free for reuse.
    std::swap(above, self);
  }
  return 0;
}

// The size of the first block column or row.
int32_t firstBlock(int32_t extent, int32_t blockSize, bool atStart, bool atEnd) {
  // An extent of 10 in blocks of 4 is cut into 4, 4, 2 from the start, 2, 4, 4 towards the end and
  // 3, 4, 3 when centred.
  int32_t first = atStart              ? blockSize
                  : atEnd              ? extent % blockSize
                  : blockSize < extent ? ((extent - blockSize) >> 1) % blockSize
                                       : 0;
  // A remainder of 0 means a whole block; a size of 0 would also waste the first step of the
  // mosaic's loops.
  return first ? first : blockSize;
}

template <class Pixel>
void mosaic(const PixelArea& area, Size block, uint8_t anchor) {
  if (area.width < 3 || area.height < 3 || block.width < 2 || block.height < 2) return;
  // Anchors 1 to 4 are the corners top left, top right, bottom left and bottom right; any other
  // value centres the blocks.
  const bool centred = anchor < 1 || anchor > 4;
  const int32_t firstWidth = firstBlock(area.width, block.width, anchor == 1 || anchor == 3, !centred);
  const int32_t firstHeight = firstBlock(area.height, block.height, anchor == 1 || anchor == 2, !centred);
  for (int32_t y = 0, height = firstHeight; y < area.height; y += height, height = block.height) {
    height = std::min(height, area.height - y);
    Pixel* row = reinterpret_cast<Pixel*>(area.pixels + y * area.pitch);
    for (int32_t x = 0, width = firstWidth; x < area.width; x += width, width = block.width) {
      width = std::min(width, area.width - x);
      // A block takes the colour of its top left pixel, not a mean.
      std::fill_n(row + x, width, row[x]);
    }
    for (int32_t i = 1; i < height; ++i) {
      std::copy_n(row, area.width, reinterpret_cast<Pixel*>(area.pixels + (y + i) * area.pitch));
    }
  }
}

// `count` pixels of a row from x on; outside of first and last the outermost one repeats.
void copyClamped(uint32_t* to, const uint32_t* row, int32_t x, int32_t count, int32_t first, int32_t last) {
  const int32_t before = std::clamp(first - x, 0, count), after = std::clamp(x + count - 1 - last, 0, count);
  std::fill_n(to, before, row[first]);
  // Skipped when the whole run lies outside, where the fills already cover it.
  if (before + after < count) std::copy_n(row + x + before, count - before - after, to + before);
  std::fill_n(to + count - after, after, row[last]);
}

// Every pixel d becomes rule(b, d), b being the mean of the source pixels around. Running sums of two channels in one
// word make the costs independent of the radius.
template <class Rule>
inline void blurRows(const PixelArea& to, const PixelSource& from, const BlurSpan& span, Rule rule) {
  constexpr int32_t Run = 256;
  uint32_t entering[Run], leaving[Run], redBlues[Run], alphaGreens[Run];
  // With a radius of at most 127 the window has at most 255 pixels, so a channel's sum stays
  // within 255 * 255 = 65025. It fits into 16 bits, and two channels can share a word without a
  // carry between them.
  const int32_t radius = std::clamp(span.radius, 0, 127);
  const uint32_t share = 65536 / static_cast<uint32_t>(2 * radius + 1);
  auto mean = [=](uint32_t sum) { return (sum * share + 32768) >> 16; };
  for (int32_t y = 0; y < to.height && to.width > 0; ++y) {
    uint32_t* d = reinterpret_cast<uint32_t*>(to.pixels + y * to.pitch);
    const uint32_t* s = reinterpret_cast<const uint32_t*>(from.pixels + y * from.pitch);
    uint32_t redBlue = 0, alphaGreen = 0;  // of the pixels from x - radius to x + radius - 1
    // One pixel short of a full window: the loop below adds pixel x + radius, stores the sum and
    // only then takes off x - radius. The sums run on from one run of 256 to the next.
    for (int32_t x = -radius; x < radius; ++x) {
      uint32_t pixel = s[std::clamp(x, -span.left, span.right)];
      redBlue += pixel & RedBlueBits;
      alphaGreen += pixel >> 8 & RedBlueBits;
    }
    for (int32_t x = 0, count; x < to.width; x += count) {
      count = std::min(Run, to.width - x);
      copyClamped(entering, s, x + radius, count, -span.left, span.right);
      copyClamped(leaving, s, x - radius, count, -span.left, span.right);
      for (int32_t i = 0; i < count; ++i) {
        redBlues[i] = redBlue += entering[i] & RedBlueBits;
        alphaGreens[i] = alphaGreen += entering[i] >> 8 & RedBlueBits;
        redBlue -= leaving[i] & RedBlueBits;
        alphaGreen -= leaving[i] >> 8 & RedBlueBits;
      }
      for (int32_t i = 0; i < count; ++i) {
        uint32_t blurred = mean(redBlues[i] & 0xFFFF) | mean(alphaGreens[i] & 0xFFFF) << 8 |
                           mean(redBlues[i] >> 16) << 16 | mean(alphaGreens[i] >> 16) << 24;
        d[x + i] = rule(blurred, d[x + i]);
      }
    }
  }
}

}  // namespace

KERNEL int SmoothRows32(PixelArea area, uint8_t mode) {
  if (mode > 1) {
    return smoothArea<uint32_t>(area, [](int shift, auto sum) {
      return (sum(RedBlueBits) >> shift & RedBlueBits) | (sum(GreenBits) >> shift & GreenBits);
    });
  }
  // With the low three bits of each channel cleared, eight pixels add up in one word without
  // running into the next channel. White comes out as 248, and mode 1 adds 7 to bring it back to
  // 255.
  const uint32_t brighter = mode * 0x00070707;
  return smoothArea<uint32_t>(area, [=](int shift, auto sum) { return (sum(0x00F8F8F8) >> shift) + brighter; });
}

KERNEL int Smooth3x3_8(PixelArea area) {
  return smoothArea<uint8_t>(area, [](int shift, auto sum) { return sum(255) >> shift; });
}

void MosaicRows32(PixelArea area, Size block, uint8_t anchor) { mosaic<uint32_t>(area, block, anchor); }

void Mosaic8(PixelArea area, Size block, uint8_t anchor) { mosaic<uint8_t>(area, block, anchor); }

KERNEL void BoxBlurRow32(PixelArea to, PixelSource from, BlurSpan span) {
  blurRows(to, from, span, [](uint32_t b, uint32_t) { return b; });
}

KERNEL void BoxBlurBlendRow32(PixelArea to, PixelSource from, BlurSpan span, uint8_t opacity) {
  blurRows(to, from, span, [=](uint32_t b, uint32_t d) { return lerpColor(b, d, AlphaScale(opacity)); });
}

KERNEL void BoxBlurAlphaRow32(PixelArea to, PixelSource from, BlurSpan span, uint8_t opacity) {
  // The weight comes from the blurred alpha, not the source pixel's own, so the effect fades out
  // softly around a shape.
  blurRows(to, from, span,
           [=](uint32_t b, uint32_t d) { return lerpColor(b, d, AlphaScale(blendProduct(opacity, alphaOf(b)))); });
}

}  // namespace vn
