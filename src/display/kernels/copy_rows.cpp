/*
 * Copies and fills pixels, or only some of their channels. A copy without a key and without a
 * change of format moves whole runs by memcpy; the others give the shared row loops a function
 * that makes the new pixel from the source and the old destination, which is how a channel can be
 * kept.
 */
#include "display/kernels/copy_rows.h"

#include <cstring>

#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

template <class Pixel>
void copyRows(const PixelArea& to, const PixelSource& from) {
  walkRows<Pixel, Pixel>(
      to, from, [](Pixel* d, const Pixel* s, int32_t count) { std::memcpy(d, s, size_t(count) * sizeof(Pixel)); });
}

}  // namespace

KERNEL void CopyRows32(PixelArea to, PixelSource from, uint32_t key) {
  if (key == kNoColorKey) return copyRows<uint32_t>(to, from);
  blendRows(to, from, key, [](uint32_t s, uint32_t) { return s; });
}

KERNEL void CopyRows8(PixelArea to, PixelSource from, uint32_t key) {
  // The whole word is compared, not its low byte: a key of 0x000000FF hides index 255, while
  // 0xFFFFFFFF hides nothing.
  if (key == kNoColorKey) return copyRows<uint8_t>(to, from);
  blendRows<uint8_t, uint8_t>(to, from, key, [](uint8_t s, uint8_t) { return s; });
}

KERNEL void CopyRows8To32(PixelArea to, PixelSource from, const uint32_t* palette, uint32_t key) {
  // The key is compared with the index, before the palette is looked up.
  blendRows<uint32_t, uint8_t>(to, from, key, [=](uint8_t s, uint32_t) { return palette[s]; });
}

KERNEL void CopyColors32(PixelArea to, PixelSource from, uint32_t key) {
  if (key == kNoColorKey) {
    blendRows(to, from, key, [](uint32_t s, uint32_t) { return s & ColorBits; });
  } else {
    const uint32_t hidden = key & ColorBits;
    // The loops would compare the key with the alpha included, so they get none and the test is
    // made here on the colour alone: key 0x00FF00FF also hides 0x80FF00FF. A hidden pixel keeps d
    // as it is.
    blendRows(to, from, kNoColorKey, [=](uint32_t s, uint32_t d) {
      const uint32_t color = s & ColorBits;
      return color == hidden ? d : color;
    });
  }
}

KERNEL void CopyRows32ToGrey(PixelArea to, PixelSource from) {
  blendRows<uint8_t, uint32_t>(to, from, kNoColorKey, [](uint32_t s, uint8_t) {
    // The three weights of greyOf add up to 256, so white stays 255.
    return greyOf(channelOf(s, 16), channelOf(s, 8), channelOf(s, 0));
  });
}

KERNEL void CopyRowsColorOnly(PixelArea to, PixelSource from, uint32_t key) {
  blendRows(to, from, key, [](uint32_t s, uint32_t d) { return keepAlpha(d, s); });
}

KERNEL void CopyRowsAlphaOnly(PixelArea to, PixelSource from) {
  // The arguments are swapped against CopyRowsColorOnly: the alpha comes from s, the colour from
  // d.
  blendRows(to, from, kNoColorKey, [](uint32_t s, uint32_t d) { return keepAlpha(s, d); });
}

KERNEL void CopyRows8ToAlpha(PixelArea to, PixelSource from) {
  blendRows<uint32_t, uint8_t>(to, from, kNoColorKey,
                               [](uint8_t s, uint32_t d) { return uint32_t{s} << 24 | (d & ColorBits); });
}

KERNEL void MergeRows8IntoAlpha(PixelArea to, PixelSource from) {
  blendRows<uint32_t, uint8_t>(to, from, kNoColorKey, [](uint8_t s, uint32_t d) {
    return CompositeAlpha(alphaOf(d), s) << 24 | (d & ColorBits);
  });
}

KERNEL void CopyRowsAlphaTo8(PixelArea to, PixelSource from) {
  blendRows<uint8_t, uint32_t>(to, from, kNoColorKey, [](uint32_t s, uint8_t) { return alphaOf(s); });
}

void FillRows32(PixelArea area, uint32_t value) { fillRows(area, value); }

void FillRows8(PixelArea area, uint8_t value) { fillRows(area, value); }

KERNEL void FillRowsKeepAlpha32(PixelArea area, uint32_t color) {
  changeRows(area, kNoColorKey, [=](uint32_t d) { return keepAlpha(d, color); });
}

}  // namespace vn
