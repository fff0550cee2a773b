/*
 * Reads bitmaps of six depths into 32-bit or 8-bit areas. The public functions choose what a read
 * pixel becomes and what stands in for missing ones; convertDib rejects unsupported headers before
 * anything is written and picks the loop for the depth, so that no pixel has to branch on it. That
 * loop works out for each row how many pixels the data really hold, converts those and fills up
 * the rest.
 */
#include "display/kernels/dib_rows.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "display/kernels/pixel_math.h"

namespace vn {

namespace {

bool supported(const DibHeader& header) {
  switch (header.bitCount) {
    case 4:
    case 8:
      // Run-length packed rows have no fixed size, and convertRows finds a row by multiplying with
      // rowSize.
      return header.compression == 0;
    case 1:
    case 16:
    case 24:
    case 32:
      return true;
    default:
      return false;
  }
}

// Pixel x of a row: a palette index, or 0xAARRGGBB with the alpha of 32-bit bitmaps only.
template <int Bits>
uint32_t readPixel(const uint8_t* row, int64_t x) {
  if constexpr (Bits < 8) {
    constexpr int PerByte = 8 / Bits;  // the highest bits are the left pixel
    // At 4 bits the byte 0xA7 gives 10 for an even x (shift 4) and 7 for an odd one (shift 0).
    return row[x / PerByte] >> (8 - Bits - x % PerByte * Bits) & ((1 << Bits) - 1);
  } else if constexpr (Bits == 8) {
    return row[x];
  } else if constexpr (Bits == 16) {
    uint32_t p = row[2 * x] | uint32_t{row[2 * x + 1]} << 8;
    // Five bits per channel move to the top of their bytes and the low three stay 0, so the
    // brightest level, 31, becomes 248. The highest bit of p is ignored.
    return (p & 0x7C00) << 9 | (p & 0x03E0) << 6 | (p & 0x001F) << 3;
  } else if constexpr (Bits == 24) {
    return row[3 * x] | uint32_t{row[3 * x + 1]} << 8 | uint32_t{row[3 * x + 2]} << 16;
  } else {
    uint32_t p;
    // The row may start at any address, so the word is copied, not read through a pointer.
    std::memcpy(&p, row + 4 * x, 4);
    return p;
  }
}

// Every destination pixel becomes convert(read pixel, Bits), or `missing` where the bitmap's data have none.
template <int Bits, class To, class Convert>
void convertRows(const PixelArea& to, const DibView& dib, Point from, To missing, Convert convert) {
  // Widened first, because the lowest 32-bit height has no positive counterpart in 32 bits.
  const int64_t height = std::abs(int64_t{dib.header.height});
  for (int32_t y = 0; y < to.height; ++y) {
    To* d = reinterpret_cast<To*>(to.pixels + y * to.pitch);
    const int64_t line = int64_t{from.y} + y, row = dib.header.height > 0 ? height - 1 - line : line;
    int64_t count = 0;
    const uint8_t* s = nullptr;
    // A row outside the bitmap, or one that starts behind the data, keeps a count of 0 and is
    // filled with `missing`; so is any row when from.x is negative.
    if (from.x >= 0 && row >= 0 && row < height && uint64_t(row) * dib.rowSize < dib.bits.size()) {
      auto rest = dib.bits.subspan(static_cast<size_t>(row) * dib.rowSize);
      s = rest.data();
      // Data that end within a row still give their whole pixels: 10 bytes left at 24 bits are 80
      // / 24 = 3, less from.x.
      count = std::clamp<int64_t>(static_cast<int64_t>(rest.size()) * 8 / Bits - from.x, 0, to.width);
    }
    for (int64_t x = 0; x < count; ++x) d[x] = convert(readPixel<Bits>(s, from.x + x), Bits);
    std::fill(d + count, d + std::max(to.width, 0), missing);
  }
}

template <class To, class Convert>
bool convertDib(const PixelArea& to, const DibView& dib, Point from, To missing, Convert convert) {
  if (!supported(dib.header)) return false;
  switch (dib.header.bitCount) {
    case 1:
      convertRows<1>(to, dib, from, missing, convert);
      break;
    case 4:
      convertRows<4>(to, dib, from, missing, convert);
      break;
    case 8:
      convertRows<8>(to, dib, from, missing, convert);
      break;
    case 16:
      convertRows<16>(to, dib, from, missing, convert);
      break;
    case 24:
      convertRows<24>(to, dib, from, missing, convert);
      break;
    case 32:
      convertRows<32>(to, dib, from, missing, convert);
      break;
  }
  return true;
}

// `alpha` is what pixels without an alpha of their own get, besides the palette entry's fourth byte.
bool convertTo32(const PixelArea& to, const DibView& dib, Point from, uint32_t alpha) {
  // All 256 entries exist whatever the palette's size, so any 8-bit index can be looked up.
  std::array<uint32_t, 256> colors{};
  std::copy_n(dib.palette.begin(), std::min(dib.palette.size(), colors.size()), colors.begin());
  for (uint32_t& color : colors) color |= alpha;
  return convertDib(to, dib, from, alpha, [&](uint32_t pixel, int bits) {
    if (bits <= 8) return colors[pixel];
    return bits == 32 ? pixel & (alpha | ColorBits) : pixel | alpha;
  });
}

}  // namespace

bool ConvertDibTo32(PixelArea to, const DibView& dib, Point from) { return convertTo32(to, dib, from, 0); }

bool ConvertDibRectTo32(PixelArea to, const DibView& dib, Point from) { return convertTo32(to, dib, from, AlphaBits); }

bool ConvertDibTo8(PixelArea to, const DibView& dib, Point from) {
  return convertDib(to, dib, from, uint8_t{0}, [](uint32_t pixel, int bits) -> uint8_t {
    return bits <= 8 ? pixel : greyOf(channelOf(pixel, 16), channelOf(pixel, 8), channelOf(pixel, 0));
  });
}

}  // namespace vn
