/*
 * Draws pieces of a source picture into a target, each moved or stretched from its own place. The
 * constructor works out the limits and the offset once; blend and stretch then turn a piece into
 * target and source areas, and drawRows picks the kernel by pixel format. A stretched column one
 * pixel wide takes a shorter way of its own.
 */
#include "effects/patterns/pattern_pieces.h"

#include "display/images/blit_clip.h"
#include "display/kernels/blend_rows.h"
#include "display/kernels/copy_rows.h"

namespace vn {

namespace {

// Where sums with the places of pieces cannot overflow, and still nothing is seen.
int32_t within(int32_t place) { return std::clamp(place, -(1 << 28), 1 << 28); }

}  // namespace

// writable_ is the target's clip in the picture's coordinates: with the picture at 100, 50, a clip
// from 0, 0 to 640, 480 becomes -100, -50 to 540, 430.
PatternPieces::PatternPieces(const Target& to, const Source& from, int32_t x, int32_t y)
    : width(from.picture.GetWidth()),
      height(from.picture.GetHeight()),
      to_(to),
      from_(from),
      at_{within(x), within(y)},
      pitch_(from.picture.GetPitch()),
      readable_(from.picture.GetClipRect()),
      writable_(to.clip.moved(-at_.x, -at_.y)),
      plain_(to.bits == 32 && from.picture.GetBits() == 32 && !from.byAlpha &&
             from.picture.GetColorKey() == kNoColorKey) {}

void PatternPieces::drawRows(const PixelArea& to, const PixelSource& from) const {
  const uint32_t key = from_.picture.GetColorKey();
  if (to_.bits == 8) {
    CopyRows8(to, from, key);
  } else if (from_.palette) {
    CopyRows8To32(to, from, from_.palette, key);
  } else if (from_.byAlpha) {
    AlphaBlendRows32(to, from, 255);
  } else {
    CopyRows32(to, from, key);
  }
}

// Nothing is clipped here, so `visible` must already lie within the picture and, once moved,
// within the target's clip.
void PatternPieces::blend(const Rect& visible, int32_t dx, int32_t dy) {
  drawRows(PixelArea::of(to_.whole.pixels, to_.whole.pitch, to_.bits / 8, visible.moved(dx + at_.x, dy + at_.y)),
           PixelSource::of(from_.pixels, pitch_, from_.picture.GetBits() / 8, visible));
}

// What the kernels do, without their preparations for whole rows.
void PatternPieces::stretchColumn(const BlitParts& parts) {
  const uint8_t* from = from_.pixels + parts.from.top * pitch_ + ptrdiff_t{parts.from.left} * 4;
  uint8_t* to = to_.whole.pixels + parts.to.top * to_.whole.pitch + ptrdiff_t{parts.to.left} * 4;
  const StretchAxis& axis = parts.steps.y;
  int32_t error = axis.error;
  for (int32_t y = parts.to.top; y < parts.to.bottom; ++y, to += to_.whole.pitch) {
    std::memcpy(to, from, 4);
    // Steps through the source without division: with step 1, remainder 1, divisor 2 and error -2,
    // the rows taken are 0, 1, 3, 4.
    error += axis.remainder;
    const bool further = error >= 0;
    error -= further ? axis.divisor : 0;
    from += (axis.step + further) * pitch_;
  }
}

void PatternPieces::stretch(const Rect& part, Size size, int32_t x, int32_t y) {
  if (size.width <= 0 || size.height <= 0) return;
  const auto parts = ClipBlit({x + at_.x, y + at_.y, &part, size}, from_.picture, writable_.moved(at_.x, at_.y));
  if (!parts) return;
  // Only for plain_, because the column is copied as four bytes a pixel, without colour key,
  // palette or alpha.
  if (plain_ && parts->to.width() == 1) return stretchColumn(*parts);
  drawRows(
      PixelArea::of(to_.whole.pixels, to_.whole.pitch, to_.bits / 8, parts->to),
      PixelSource::of(from_.pixels, pitch_, from_.picture.GetBits() / 8, parts->from, false, false, &parts->steps));
}

}  // namespace vn
