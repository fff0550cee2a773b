// Draws the pieces into which a pattern cuts the new picture. A frame may have hundreds of thousands, so both pictures
// are looked at once, and the common piece, a few pixels copied as they are, takes the shortest way.
#pragma once

#include <cstring>

#include "display/bitmaps/engine_bitmap.h"
#include "display/kernels/area.h"

namespace vn {

struct BlitParts;

class PatternPieces {
 public:
  struct Target {
    PixelArea whole;
    int bits;
    Rect clip;
  };
  struct Source {
    EngineBitmap& picture;
    const uint8_t* pixels;
    const uint32_t* palette = nullptr;  // to show 8 bits in a target of 32
    bool byAlpha = false;               // blended, else copied but for the colour key
  };
  // The picture's corner lies at (x, y) of the target.
  PatternPieces(const Target& to, const Source& from, int32_t x, int32_t y);

  // All places are counted from the picture's corner.
  const int32_t width, height;  // of the picture
  Rect target() const { return Rect{0, 0, to_.whole.width, to_.whole.height}.moved(-at_.x, -at_.y); }

  // A part of the picture with its own corner at (x, y). What lies outside of either picture is cut off.
  void draw(const Rect& part, int32_t x, int32_t y) {
    const int32_t dx = x - part.left, dy = y - part.top;
    const Rect visible = part.intersected(readable_).intersected(
        {writable_.left - dx, writable_.top - dy, writable_.right - dx, writable_.bottom - dy});
    if (visible.empty()) return;
    if (!plain_) return blend(visible, dx, dy);
    const uint8_t* from = from_.pixels + visible.top * pitch_ + ptrdiff_t{visible.left} * 4;
    uint8_t* to =
        to_.whole.pixels + (visible.top + dy + at_.y) * to_.whole.pitch + ptrdiff_t{visible.left + dx + at_.x} * 4;
    const int32_t columns = visible.right - visible.left;
    for (int32_t y = visible.top; y < visible.bottom; ++y, from += pitch_, to += to_.whole.pitch) {
      switch (columns) {  // sizes that the compiler knows cost no call
        case 1:
          std::memcpy(to, from, 4);
          break;
        case 2:
          std::memcpy(to, from, 8);
          break;
        case 4:
          std::memcpy(to, from, 16);
          break;
        default:
          std::memcpy(to, from, size_t(columns) * 4);
      }
    }
  }
  void drawInPlace(const Rect& part) { draw(part, part.left, part.top); }
  void stretch(const Rect& part, Size size, int32_t x, int32_t y);

  // Draws in bands of rows, each of which stays in the processor's cache: for pieces that are narrow and high.
  template <class Work>
  void inBands(Work work) {
    constexpr int32_t kRows = 32;
    const Rect all = writable_;
    for (; writable_.top < all.bottom; writable_.top += kRows) {
      writable_.bottom = std::min(writable_.top + kRows, all.bottom);
      work();
    }
    writable_ = all;
  }

 private:
  void blend(const Rect& visible, int32_t dx, int32_t dy);
  void stretchColumn(const BlitParts& parts);
  void drawRows(const PixelArea& to, const PixelSource& from) const;

  const Target to_;
  const Source from_;
  const Point at_;
  const ptrdiff_t pitch_;  // of the picture
  Rect readable_, writable_;
  const bool plain_;
};

}  // namespace vn
