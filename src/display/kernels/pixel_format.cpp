/*
 * Translates between 32-bit pixels and the layouts that surfaces use. A surface's channel masks
 * are first classified into one format value, and the writers then switch on that value once per
 * call and run a loop made for it, returning false for a format they don't take. Colours for plain
 * fills go another way: they are packed directly from the masks and written by depth. The last
 * function is separate and shrinks enlarged text coverage within its own buffer.
 */
#include "display/kernels/pixel_format.h"

#include <algorithm>
#include <bit>

#include "display/kernels/copy_rows.h"
#include "display/kernels/pixel_math.h"
#include "display/kernels/row_loops.h"

namespace vn {

namespace {

// Three bytes without padding, so a Rgb24 pointer steps by exactly one 24-bit pixel. Blue comes
// first in memory.
struct Rgb24 {
  uint8_t blue, green, red;
};

constexpr Rgb24 toRgb888(uint32_t p) {
  return {static_cast<uint8_t>(p), static_cast<uint8_t>(p >> 8), static_cast<uint8_t>(p >> 16)};
}
// Each channel keeps its top five bits, moved straight to their place: 0xFF8040 becomes 0x7C00 |
// 0x0200 | 0x0008 = 0x7E08.
constexpr uint16_t toRgb555(uint32_t p) { return (p >> 9 & 0x7C00) | (p >> 6 & 0x03E0) | (p >> 3 & 0x001F); }
constexpr uint16_t toRgb565(uint32_t p) { return (p >> 8 & 0xF800) | (p >> 5 & 0x07E0) | (p >> 3 & 0x001F); }
// Only the top alpha bit survives: 128 and above set it, 127 and below clear it.
constexpr uint16_t toArgb1555(uint32_t p) { return toRgb555(p) | (p >> 16 & 0x8000); }
// The top four bits of each channel: 0x80FF4020 becomes 0x8F42.
constexpr uint16_t toArgb4444(uint32_t p) {
  return (p >> 16 & 0xF000) | (p >> 12 & 0x0F00) | (p >> 8 & 0x00F0) | (p >> 4 & 0x000F);
}

// Writes argb(source pixel) in the format.
template <class From, class Argb>
inline bool writeRows(PixelFormat format, const PixelArea& to, const PixelSource& from, Argb argb) {
  // Expects a single format, not a set of them; a set lands in the default and leaves the
  // destination untouched.
  switch (format) {
    case FormatRgb555:
      blendRows<uint16_t, From>(to, from, kNoColorKey, [=](From s, uint16_t) { return toRgb555(argb(s)); });
      return true;
    case FormatRgb565:
      blendRows<uint16_t, From>(to, from, kNoColorKey, [=](From s, uint16_t) { return toRgb565(argb(s)); });
      return true;
    case FormatRgb888:
      blendRows<Rgb24, From>(to, from, kNoColorKey, [=](From s, Rgb24) { return toRgb888(argb(s)); });
      return true;
    case FormatXrgb8888:
      blendRows<uint32_t, From>(to, from, kNoColorKey, [=](From s, uint32_t) { return argb(s) & ColorBits; });
      return true;
    case FormatArgb1555:
      blendRows<uint16_t, From>(to, from, kNoColorKey, [=](From s, uint16_t) { return toArgb1555(argb(s)); });
      return true;
    case FormatArgb4444:
      blendRows<uint16_t, From>(to, from, kNoColorKey, [=](From s, uint16_t) { return toArgb4444(argb(s)); });
      return true;
    case FormatArgb8888:
      blendRows<uint32_t, From>(to, from, kNoColorKey, [=](From s, uint32_t) { return argb(s); });
      return true;
    default:
      return false;
  }
}

}  // namespace

PixelFormat ClassifyPixelFormat(const PixelFormatInfo& info) {
  struct Known {
    PixelFormat format;
    PixelFormatInfo info;
  };
  // No two entries agree in depth and all masks, so their order doesn't matter.
  static constexpr Known known[] = {
      {FormatRgb555, {16, 0x7C00, 0x03E0, 0x001F, 0}},
      {FormatRgb565, {16, 0xF800, 0x07E0, 0x001F, 0}},
      {FormatArgb1555, {16, 0x7C00, 0x03E0, 0x001F, 0x8000}},
      {FormatArgb4444, {16, 0x0F00, 0x00F0, 0x000F, 0xF000}},
      {FormatRgb888, {24, 0xFF0000, 0xFF00, 0xFF, 0}},
      {FormatXrgb8888, {32, 0xFF0000, 0xFF00, 0xFF, 0}},
      {FormatArgb8888, {32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000}},
  };
  if (info.bits == 8) return FormatPalette8;
  // A 16-bit surface with 5-5-5 masks and a stray alpha mask of 1 is thus still FormatRgb555. At
  // 32 bits the alpha mask stays as given, and one other than 0 or 0xFF000000 ends in FormatOther.
  uint32_t alpha = info.alpha;
  // Only the alpha masks of the known formats count there.
  if (info.bits == 24 || (info.bits == 16 && alpha != 0x8000 && alpha != 0xF000)) alpha = 0;
  for (const Known& k : known) {
    if (k.info.bits == info.bits && k.info.red == info.red && k.info.green == info.green && k.info.blue == info.blue &&
        k.info.alpha == alpha) {
      return k.format;
    }
  }
  return FormatOther;
}

uint32_t packColor(const PixelFormatInfo& info, uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha) {
  if (info.bits == 8) return red;
  auto channel = [&](uint32_t mask, uint32_t value) {
    // An empty mask has 32 trailing zeros, and a shift by 32 would be undefined.
    if (!mask) return 0u;
    // 16-bit channels are narrower than a byte and lose their low bits first: green 0x80 under
    // 0x07E0 becomes 0x20, then 0x0400. At other depths the byte is moved uncut, which fits masks
    // of eight bits.
    if (info.bits == 16) value >>= 8 - std::min(std::popcount(mask), 8);
    return value << std::countr_zero(mask);
  };
  return channel(info.red, red) | channel(info.green, green) | channel(info.blue, blue) | channel(info.alpha, alpha);
}

bool FillPackedRows(PixelArea area, uint8_t bits, uint32_t packed) {
  switch (bits) {
    case 8:
      fillRows(area, static_cast<uint8_t>(packed));
      return true;
    case 16:
      fillRows(area, static_cast<uint16_t>(packed));
      return true;
    case 24:
      fillRows(area, toRgb888(packed));
      return true;
    case 32:
      fillRows(area, packed);
      return true;
    default:
      return false;
  }
}

KERNEL bool WritePixels8ToSurface(PixelFormat format, PixelArea to, PixelSource from, const uint32_t* palette) {
  // Palette entries carry no alpha of their own, so their pixels are made opaque for the formats
  // that store it.
  return writeRows<uint8_t>(format, to, from, [=](uint8_t s) { return palette[s] | AlphaBits; });
}

KERNEL bool WritePixels32ToSurface(PixelFormat format, PixelArea to, PixelSource from) {
  return writeRows<uint32_t>(format, to, from, [](uint32_t s) { return s; });
}

bool ConvertRows32ToFormat(PixelFormat format, PixelArea to, PixelSource from) {
  // The set test comes first, so an opaque format is refused before anything is written.
  return (format & (FormatArgb1555 | FormatArgb4444 | FormatArgb8888)) && WritePixels32ToSurface(format, to, from);
}

KERNEL bool CopyAlphaPlane(PixelFormat format, PixelArea to, PixelSource from) {
  switch (format) {
    case FormatArgb1555:
      blendRows<uint16_t, uint8_t>(to, from, kNoColorKey,
                                   [](uint32_t a, uint32_t d) { return (d & 0x7FFF) | (a << 8 & 0x8000); });
      return true;
    case FormatArgb4444:
      blendRows<uint16_t, uint8_t>(to, from, kNoColorKey,
                                   [](uint32_t a, uint32_t d) { return (d & 0x0FFF) | (a << 8 & 0xF000); });
      return true;
    case FormatArgb8888:
      CopyRows8ToAlpha(to, from);
      return true;
    default:
      return false;
  }
}

// The pitch is that of the enlarged picture, which must hold four times the width and height of
// `area`. Working in place relies on going down and to the right: the result for (x, y) is written
// after its block was summed, and later blocks begin beyond it.
void DownsampleCoverage4x4(PixelArea area) {
  for (int32_t y = 0; y < area.height; ++y) {
    const uint8_t* block = area.pixels + 4 * y * area.pitch;
    uint8_t* to = area.pixels + y * area.pitch;
    for (int32_t x = 0; x < area.width; ++x, block += 4) {
      uint32_t sum = 0;
      for (int row = 0; row < 4; ++row) {
        for (int i = 0; i < 4; ++i) sum += block[row * area.pitch + i];
      }
      sum = std::min(sum, 255u);
      // Bits 3 to 5 are copied into the low three, so that 248 reaches 255 while 0 stays 0; a sum
      // of 40 becomes 45. The OR can't leave 8 bits after the limit above.
      to[x] = static_cast<uint8_t>(sum | (sum >> 3 & 7));
    }
  }
}

}  // namespace vn
