/*
 * Recolours the pixels of an area in place and works out lighter or darker shades of a single
 * colour. The 32-bit functions each pass a formula for one pixel to `changeRows`, together with
 * the key whose pixels stay as they are; the 8-bit one walks its rows itself. The two shade
 * functions touch no area: they build a colour channel by channel and leave its top byte 0.
 */
#include "display/kernels/adjust_rows.h"

#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

KERNEL void DarkenRows32(PixelArea area, uint8_t level) {
  changeRows(area, kNoColorKey, [=](uint32_t d) { return keepAlpha(d, blendProductPixel(level, d)); });
}

KERNEL void FillColorRows32(PixelArea area, uint32_t color, uint8_t opacity, uint32_t key) {
  // The colour's share is the same for every pixel, so it is worked out once; the weights of
  // colour and pixel add up to 255.
  const uint32_t paint = blendProductPixel(opacity, color & ColorBits);
  changeRows(area, key, [=](uint32_t d) { return keepAlpha(d, blendProductPixel(255 - opacity, d) + paint); });
}

KERNEL void AddColorRows32(PixelArea area, uint32_t color, uint32_t key) {
  changeRows(area, key, [=](uint32_t d) { return addColor(color & ColorBits, d); });
}

KERNEL void SubColorRows32(PixelArea area, uint32_t color, uint32_t key) {
  changeRows(area, key, [=](uint32_t d) { return subtractColor(color & ColorBits, d); });
}

KERNEL void GreyRows32(PixelArea area, uint32_t key) {
  changeRows(area, key, [](uint32_t d) {
    // The multiplication repeats the grey value in all three channels: 0x5A becomes 0x5A5A5A.
    return (d & AlphaBits) | greyOf(channelOf(d, 16), channelOf(d, 8), channelOf(d, 0)) * 0x010101;
  });
}

KERNEL void ColorBalanceRows32(PixelArea area, const ColorBalance& balance, uint32_t key) {
  const ColorBalance b = balance;
  auto balanced = [](uint32_t value, int32_t gain, int32_t offset) {
    // Clamped only after the offset, so a channel may pass 255 on the way: 200 with gain 192 gives
    // 300, and offset -60 brings it to 240.
    return static_cast<uint32_t>(ClampByte((static_cast<int32_t>(value) * gain >> 7) + offset));
  };
  changeRows(area, key, [=](uint32_t d) {
    return (d & AlphaBits) | balanced(channelOf(d, 16), b.redGain, b.redOffset) << 16 |
           balanced(channelOf(d, 8), b.greenGain, b.greenOffset) << 8 |
           balanced(channelOf(d, 0), b.blueGain, b.blueOffset);
  });
}

// A second call with the same mode undoes the first, except that a pixel which has turned into the
// key is then skipped.
KERNEL void InvertRows32(PixelArea area, uint8_t mode, uint32_t key) {
  const uint32_t inverted = mode == 0 ? ColorBits : mode == 1 ? ~0u : AlphaBits;
  changeRows(area, key, [=](uint32_t d) { return d ^ inverted; });
}

void MapRows8(PixelArea area, const uint8_t* table) {
  for (int32_t y = 0; y < area.height; ++y) {
    uint8_t* row = area.pixels + y * area.pitch;
    for (int32_t x = 0; x < area.width; ++x) row[x] = table[row[x]];
  }
}

void MapAlphaRows32(PixelArea area, const uint8_t* table) {
  changeRows(area, kNoColorKey, [=](uint32_t d) { return uint32_t{table[alphaOf(d)]} << 24 | (d & ColorBits); });
}

uint32_t ScaleColorBrightness(uint32_t color, int32_t count) {
  // Eight halvings already make any channel 0. The negation is done in 64 bits because the lowest
  // int32_t has no positive counterpart.
  const int halvings = static_cast<int>(std::min<int64_t>(-int64_t{count}, 8));
  // The limit keeps the shifts valid and the products below within 32 bits.
  const int n = std::min(count, 20);
  return joinChannels([=](int shift) -> uint32_t {
    uint32_t c = channelOf(color, shift);
    if (shift == 24) return 0;
    if (count <= 0) return c >> halvings;
    if (c <= 255u >> n) return c << n;
    uint32_t factor = (1u << n) - 1;
    // Blue is shifted before it is multiplied and so loses more to rounding: with n = 2, a channel
    // of 100 becomes 214 in blue and 216 in red or green.
    return shift == 0 ? c + ((255 - c) >> n) * factor : c + ((255 - c) * factor >> n);
  });
}

uint32_t ScaleColorByFactor(uint32_t color, int32_t factor) {
  const int64_t f = factor;
  return joinChannels([=](int shift) -> uint32_t {
    int64_t c = channelOf(color, shift);
    // Has to come before the divisions, as it keeps out a factor of 0.
    if (shift == 24 || (f >= -1 && f <= 1)) return 0;
    // With factor 3, a channel up to 85 is tripled, 60 to 180; above that it moves two thirds of
    // the way to 255, 100 to 203.
    return static_cast<uint32_t>(f < 0 ? c / -f : c <= 255 / f ? c * f : c + (255 - c) * (f - 1) / f);
  });
}

}  // namespace vn
