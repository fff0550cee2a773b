// Pictures drawn through quadrilaterals, and turned and scaled pictures.
#include <algorithm>

#include "base/trig.h"
#include "display/images/surface_blit.h"

namespace vn {

namespace {

// The box around the corners; the last column and row are not drawn.
Rect boxOf(const Quad& quad) {
  // With a braced list std::minmax returns values and not references, so the bindings outlive the
  // list.
  const auto [left, right] = std::minmax({quad[0].x, quad[1].x, quad[2].x, quad[3].x});
  const auto [top, bottom] = std::minmax({quad[0].y, quad[1].y, quad[2].y, quad[3].y});
  return {left, top, right, bottom};
}

// `kernel` gets the whole surface and the whole source. The box is marked even when a crossed quadrilateral left it as
// it was.
template <class Kernel>
int mapQuad(DibSurface& surface, DibImage* source, const QuadMapping& mapping, const Rect* clip, Kernel kernel) {
  if (const int code = checkPair32(surface, source)) return code;
  // ClipToClip() narrows the box to the visible part. The caller's `clip` is not applied to it, so
  // the box marked at the end can be larger than what was drawn.
  Rect box = boxOf(mapping.to);
  if (!surface.ClipToClip(box)) return 0;
  QuadMapping clipped = mapping;
  // The caller's rectangle can only narrow the surface's own clip rectangle, never widen it.
  clipped.clip = clip ? surface.GetClipRect().intersected(*clip) : surface.GetClipRect();
  clipped.sourceClip = source->GetClipRect();
  if (!clipped.clip.empty() && !clipped.sourceClip.empty()) {
    const SourceRows rows(surface, *source, box, source->GetFullRect());
    // The corners are given in coordinates of the whole surface, so the area must start at its
    // origin; the limits travel in `clipped`. The 4 is the size of a 32-bit pixel in bytes.
    const PixelArea picture = PixelArea::of(surface.GetPixels(), surface.GetPitch(), 4, surface.GetFullRect());
    kernel(picture, rows.part(source->GetFullRect()), clipped);
  }
  surface.MarkChanged(box);
  return 0;
}

// The picture's corners after scaling and turning about the anchor.
class Rotation {
 public:
  // `scale` has 16 fractional bits: a width of 100 at 98304, which is 1.5, becomes 150. The angle
  // is negated as an unsigned number because the lowest 32-bit value has no positive counterpart.
  Rotation(const Rect& picture, uint8_t anchor, Point at, int32_t angle, int32_t scale)
      : x_(at.x), y_(at.y), angle_(static_cast<int32_t>(0u - static_cast<uint32_t>(angle))) {
    width_ = clampTo32(int64_t{clampTo32(picture.width())} * scale >> 16);
    height_ = clampTo32(int64_t{clampTo32(picture.height())} * scale >> 16);
    // 0 is the top left corner, 1 top right, 2 bottom left, 3 bottom right and 4 the centre;
    // larger values act like 0. The anchor only chooses the point that stays fixed. `at` remains
    // the place of the unturned top left corner.
    const bool center = anchor == 4, right = anchor == 1 || anchor == 3, bottom = anchor == 2 || anchor == 3;
    turnX_ = center ? width_ >> 1 : right ? width_ : 0;
    turnY_ = center ? height_ >> 1 : bottom ? height_ : 0;
  }

  // In the order top left, top right, bottom left, bottom right. Take 100 by 50 pixels at (0, 0)
  // about the centre, so the fixed point is (50, 25). With cosine 0 and sine 65536 the top left
  // corner has dx -50 and dy -25, and lands on (75, -25).
  Quad corners() const {
    const int64_t c = cosFixed(angle_), s = sinFixed(angle_);
    const auto corner = [&](int64_t x, int64_t y) {
      const int64_t dx = x - turnX_, dy = y - turnY_;
      return Point{clampTo32(x_ + turnX_ + ((dx * c - dy * s) >> 16)),
                   clampTo32(y_ + turnY_ + ((dx * s + dy * c) >> 16))};
    };
    return {corner(0, 0), corner(width_, 0), corner(0, height_), corner(width_, height_)};
  }

  // Pixels lie around whole numbers.
  Corners exactCorners() const {
    // Three corners are enough, since turning and scaling keep the shape a parallelogram.
    // Fractions are kept here, while corners() rounds down to whole pixels.
    const double c = cosDouble(angle_), s = sinDouble(angle_);
    const auto corner = [&](int64_t x, int64_t y) {
      const double dx = static_cast<double>(x - turnX_), dy = static_cast<double>(y - turnY_);
      return PointF{static_cast<double>(x_ + turnX_) - 0.5 + dx * c - dy * s,
                    static_cast<double>(y_ + turnY_) - 0.5 + dx * s + dy * c};
    };
    return {corner(0, 0), corner(width_, 0), corner(0, height_)};
  }

 private:
  // 64 bits leave room for the products with 16 fractional bits and for sums beyond the 32-bit
  // range.
  int64_t x_, y_, width_, height_, turnX_, turnY_;
  int32_t angle_;
};

int rotateByLibrary(DibSurface& surface, DibImage& source, const Rotation& rotation, const Rect* rect,
                    BlendMethod method, uint8_t opacity, const Rect* clip) {
  const Rect visible = clip ? surface.GetClipRect().intersected(*clip) : surface.GetClipRect();
  if (visible.empty()) return 0;
  DibSurface copy;
  DibImage* from = &source;
  // A surface drawn onto itself is read through a second one, as it would otherwise overwrite
  // pixels still to be read. If that cannot be created, the source is used directly.
  if (&source == &surface && copy.CreateLike(&surface, kPlainSurface) == 0) from = &copy;
  const Drawn<int> drawn = activeGraphicsLibrary()->AffineBltRect(surface, *from, rotation.exactCorners(), rect, method,
                                                                  kSampleNearest, opacity, false, false, 0, &visible);
  if (drawn.result == 3) return 2;  // a bad source rectangle; all other codes mean that nothing is visible
  if (!drawn.changed.empty()) surface.MarkChanged(drawn.changed);
  return 0;
}

}  // namespace

// The test is needed here already, because the source's clip rectangle may be read before
// mapQuad() checks the pair.
int DibSurface::BltToQuad(DibImage* source, const Quad& to, const Rect* rect, const Rect* clip) {
  if (!source) return 1;
  return BltQuad(source, to, cornersOf(rect ? *rect : source->GetClipRect()), clip, false);
}

// Fills an upright rectangle of the surface from a quadrilateral in the source. A null source is
// caught by mapQuad(), as nothing before it touches the source.
int DibSurface::BltFromQuad(DibImage* source, const Quad& from, const Rect* rect, const Rect* clip) {
  return BltQuad(source, cornersOf(rect ? *rect : GetClipRect()), from, clip, true);
}

int DibSurface::BltQuad(DibImage* source, const Quad& to, const Quad& from, const Rect* clip, bool perPixel) {
  return mapQuad(*this, source, {to, from, {}, {}, perPixel}, clip,
                 [&](PixelArea picture, PixelSource pixels, const QuadMapping& mapping) {
                   MapQuad32(picture, pixels, mapping, source->GetColorKey());
                 });
}

int DibSurface::AlphaBltQuad(DibImage* source, const Quad& to, const Quad& from, uint8_t opacity, const Rect* clip,
                             bool perPixel) {
  return mapQuad(*this, source, {to, from, {}, {}, perPixel}, clip,
                 [&](PixelArea picture, PixelSource pixels, const QuadMapping& mapping) {
                   MapQuadAlpha32(picture, pixels, mapping, opacity);
                 });
}

// Only a source without a colour key can go to the library, which is not given one. Otherwise the
// rounded corners are filled by BltToQuad().
int DibSurface::BltRotated(DibImage* source, uint8_t anchor, int32_t x, int32_t y, int32_t angle, int32_t scale,
                           const Rect* rect, const Rect* clip) {
  if (const int code = checkPair32(*this, source)) return code;
  const Rotation rotation(rect ? *rect : source->GetFullRect(), anchor, {x, y}, angle, scale);
  if (source->GetColorKey() == kNoColorKey && activeGraphicsLibrary()) {
    return rotateByLibrary(*this, *source, rotation, rect, BlendMethod::kCopy, 255, clip);
  }
  return BltToQuad(source, rotation.corners(), rect, clip);
}

// Turns by the same Rotation as BltRotated(), but blends by alpha and opacity. The colour key is
// not consulted, so the library is used whenever there is one.
int DibSurface::BltRotatedInverse(DibImage* source, uint8_t anchor, int32_t x, int32_t y, int32_t angle, int32_t scale,
                                  uint8_t opacity, const Rect* rect, const Rect* clip) {
  if (const int code = checkPair32(*this, source)) return code;
  const Rotation rotation(rect ? *rect : source->GetFullRect(), anchor, {x, y}, angle, scale);
  if (activeGraphicsLibrary()) {
    return rotateByLibrary(*this, *source, rotation, rect, BlendMethod::kAlpha, opacity, clip);
  }
  return AlphaBltQuad(source, rotation.corners(), cornersOf(rect ? *rect : source->GetClipRect()), opacity, clip,
                      false);
}

}  // namespace vn
