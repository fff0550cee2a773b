/*
 * Makes the display's pixel memory, fills it, reads it back as 32-bit colours and clips transfers
 * between pictures. Depth and channel masks are fixed by Create and steer both packing and
 * unpacking. Writers go through area(), which gives the surface a new edition, while Read32 leaves
 * the edition alone.
 */
#include "display/screen/pixel_surface.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace vn {

bool PixelSurface::Create(int32_t width, int32_t height, const PixelFormatInfo& masks) {
  *this = {};
  if (width < 1 || height < 1 || masks.bits < 8 || masks.bits > 32 || masks.bits % 8) return false;
  const int64_t pitch = pitchFor(width, masks.bits);
  if (!store_.allocate(pitch, height)) return false;
  width_ = width;
  height_ = height;
  pitch_ = static_cast<int32_t>(pitch);
  masks_ = masks;
  format_ = ClassifyPixelFormat(masks);
  // The number comes from a counter shared by all surfaces, so pixels made anew at the same size
  // still count as changed for those who kept the old edition.
  touch();
  return true;
}

bool PixelSurface::Fill(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha, const Rect* rect) {
  const Rect part = rect ? rect->intersected(bounds()) : bounds();
  return !part.empty() && FillPackedRows(area(part), masks_.bits, packColor(masks_, red, green, blue, alpha));
}

void PixelSurface::Read32(const Rect& part, PixelArea to) {
  const int bytes = masks_.bits / 8;
  const PixelArea from = PixelArea::of(pixels(), pitch_, bytes, part);
  for (int32_t y = 0; y < from.height; ++y) {
    const uint8_t* pixel = from.pixels + y * from.pitch;
    auto* out = reinterpret_cast<uint32_t*>(to.pixels + y * to.pitch);
    for (int32_t x = 0; x < from.width; ++x, pixel += bytes) {
      uint32_t value = 0;
      // Depths below 32 bits fill only the low bytes, and the others stay 0. Copying bytes also
      // suits 24-bit pixels, which need not start at a multiple of 4.
      std::memcpy(&value, pixel, bytes);
      out[x] = maskedChannel(value, masks_.red) << 16 | maskedChannel(value, masks_.green) << 8 |
               maskedChannel(value, masks_.blue);
    }
  }
}

namespace {

// One direction: what lies outside the clip is cut from both, from the source in proportion.
bool clipSpan(int64_t at, int64_t size, int32_t low, int32_t high, int32_t& from, int32_t& fromEnd, int32_t& to,
              int32_t& toEnd) {
  const int64_t source = int64_t{fromEnd} - from;
  if (size <= 0 || source <= 0) return false;
  // For 10 source pixels drawn 100 wide at -30 into a clip from 0 to 50, 30 are cut before and 20
  // after. The source loses 3 and 2, which leaves 3 to 8 for the target's 0 to 50.
  const int64_t before = std::max<int64_t>(low - at, 0), after = std::max<int64_t>(at + size - high, 0);
  if (before + after >= size) return false;
  const auto share = [&](int64_t cut) {  // both factors lie below 2^32
    // Rounding down keeps source pixels that are cut only in part, so at least one is left
    // whenever some of the target is.
    return static_cast<int64_t>(static_cast<uint64_t>(cut) * static_cast<uint64_t>(source) / size);
  };
  from = static_cast<int32_t>(from + share(before));
  fromEnd = static_cast<int32_t>(fromEnd - share(after));
  to = static_cast<int32_t>(at + before);
  toEnd = static_cast<int32_t>(at + size - after);
  return from < fromEnd;
}

}  // namespace

std::optional<BlitRects> ClipBlitRect(int32_t x, int32_t y, const Rect& from, const Rect& clip, const Size* size) {
  BlitRects rects{from, {}};
  const int64_t width = size ? size->width : from.width(), height = size ? size->height : from.height();
  const bool visible =
      clipSpan(x, width, clip.left, clip.right, rects.from.left, rects.from.right, rects.to.left, rects.to.right) &&
      clipSpan(y, height, clip.top, clip.bottom, rects.from.top, rects.from.bottom, rects.to.top, rects.to.bottom);
  return visible ? std::optional(rects) : std::nullopt;
}

}  // namespace vn
