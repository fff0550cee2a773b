// Copies, stretches and blends from one surface to another.
#include "display/images/surface_blit.h"
#include "display/kernels/bilinear_rows.h"
#include "display/kernels/blend_rows.h"
#include "display/kernels/copy_rows.h"

namespace vn {

namespace {

// Each mode sets at least one of the two flags: kMirror only mirrored, kFlip only flipped, and
// every other value both. Calls that pass through here therefore never meet the library branches
// of copy() and blendByAlpha(), which want both flags off.
Placement turned(uint8_t mode, Placement place) {
  place.mirrored = mode != kFlip;
  place.flipped = mode != kMirror;
  return place;
}

// Returns 1 when either side has no pixels, 2 when the source is not 8-bit but the surface is, and
// 0 when there is nothing to draw. The key comes from the caller, so BltScaledSmooth can switch it
// off.
int copy(DibSurface& surface, DibImage* source, const Placement& place, uint32_t key) {
  if (!surface.pixels() || !source || !source->pixels()) return 1;
  const bool from32 = source->GetBits() == 32;
  // drawByLibrary() is given no colour key and no turning, so both must be absent. A copy without
  // a size stays with the row kernels too.
  if (place.size && !place.flipped && !place.mirrored && key == kNoColorKey && from32 && surface.GetBits() == 32 &&
      activeGraphicsLibrary()) {
    return drawByLibrary(surface, *source, place, BlendMethod::kCopy, 255);
  }
  SurfaceBlit blit(surface, *source, place);
  if (!blit) return 0;
  if (surface.GetBits() == 8) {
    // Indices are copied without a look at either palette. The depths are compared only once there
    // is something to draw, so an unfit pair that is wholly outside yields 0 and not 2.
    if (source->GetBits() != 8) return 2;
    CopyRows8(blit.to(), blit.from(), key);
  } else if (from32) {
    CopyRows32(blit.to(), blit.from(), key);
  } else {
    CopyRows8To32(blit.to(), blit.from(), source->paletteForReading().data(), key);
  }
  return blit.done();
}

// Uses the source's own colour key. A null source gets kNoColorKey merely to reach the other
// overload, which answers it with 1.
int copy(DibSurface& surface, DibImage* source, const Placement& place) {
  return copy(surface, source, place, source ? source->GetColorKey() : kNoColorKey);
}

// Unlike copy(), this may use the library without a size as well, and the source's colour key is
// not consulted on either way.
int blendByAlpha(DibSurface& surface, DibImage* source, const Placement& place) {
  if (const int code = checkPair32(surface, source)) return code;
  if (!place.flipped && !place.mirrored && activeGraphicsLibrary()) {
    return drawByLibrary(surface, *source, place, BlendMethod::kAlpha, 255);
  }
  SurfaceBlit blit(surface, *source, place);
  if (!blit) return 0;
  AlphaBlendRows(blit.to(), blit.from());
  return blit.done();
}

// One side must be 8-bit and the other 32-bit, and the surface's depth decides the direction. An
// 8-bit source on a 32-bit surface runs CopyRows8ToAlpha, while 32-bit on 32-bit returns 2. The
// depths are compared before the blit is set up, so an unfit pair is reported even if nothing
// would be visible.
int copyAlphaChannel(DibSurface& surface, DibImage* source, const Placement& place) {
  if (!surface.pixels() || !source || !source->pixels()) return 1;
  const bool intoAlpha = surface.GetBits() == 32;
  if (source->GetBits() != (intoAlpha ? 8 : 32)) return 2;
  SurfaceBlit blit(surface, *source, place);
  if (!blit) return 0;
  (intoAlpha ? CopyRows8ToAlpha : CopyRowsAlphaTo8)(blit.to(), blit.from());
  return blit.done();
}

// The 32-bit operations that only differ in their kernel.
template <class Kernel>
int draw32(DibSurface& surface, DibImage* source, const Placement& place, Kernel kernel) {
  // Has to come first, because the following lines dereference the source.
  if (const int code = checkPair32(surface, source)) return code;
  SurfaceBlit blit(surface, *source, place);
  if (!blit) return 0;
  kernel(blit.to(), blit.from(), source->GetColorKey());
  return blit.done();
}

int copyColor(DibSurface& surface, DibImage* source, const Placement& place) {
  return draw32(surface, source, place, CopyRowsColorOnly);
}

// The lambda drops the key that draw32() hands over, so the source's colour key has no influence
// on which alpha values are copied.
int copyAlpha(DibSurface& surface, DibImage* source, const Placement& place) {
  return draw32(surface, source, place, [](PixelArea to, PixelSource from, uint32_t) { CopyRowsAlphaOnly(to, from); });
}

// The pair is checked before the opacity, so an unfit source gives its error code even at opacity
// 0. The two callers never turn the picture, which is why the library branch does not ask for the
// flags as copy() does.
int blendByOpacity(DibSurface& surface, DibImage* source, uint8_t opacity, const Placement& place) {
  if (const int code = checkPair32(surface, source)) return code;
  if (opacity == 0) return 0;
  // A source with a colour key needs the kernel, as the library call has no parameter for the key.
  if (source->GetColorKey() == kNoColorKey && activeGraphicsLibrary()) {
    return drawByLibrary(surface, *source, place, BlendMethod::kCopy, opacity);
  }
  return draw32(surface, source, place,
                [&](PixelArea to, PixelSource from, uint32_t key) { OpacityBlendRows32(to, from, opacity, key); });
}

int blendByWeights(DibSurface& surface, DibImage* source, uint32_t toWeights, uint32_t fromWeights,
                   const Placement& place) {
  if (const int code = checkPair32(surface, source)) return code;
  // Zero source weights end the call with the surface untouched; toWeights are then not applied
  // either.
  if (fromWeights == 0) return 0;
  return draw32(surface, source, place, [&](PixelArea to, PixelSource from, uint32_t key) {
    WeightedBlendRows32(to, from, toWeights, fromWeights, key);
  });
}

// The mode is tested for every call of the kernel, not for every pixel. A mode above 2 runs no
// kernel, but the blit is still finished by done() and its code returned.
int blendHalf(DibSurface& surface, DibImage* source, uint8_t mode, const Placement& place) {
  return draw32(surface, source, place, [&](PixelArea to, PixelSource from, uint32_t key) {
    if (mode == 0) HalfBlendRows32(to, from, key);
    if (mode == 1) SatAddRows32(to, from, key);
    if (mode == 2) SatSubRows32(to, from, key);
  });
}

}  // namespace

// The empty fourth value leaves the size unset, so copy() always serves this call with its row
// kernels.
int DibSurface::Blt(DibImage* source, int32_t x, int32_t y, const Rect* rect, bool flip) {
  return copy(*this, source, {x, y, rect, {}, false, flip});
}

int DibSurface::BltScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect, bool flip) {
  return copy(*this, source, {x, y, rect, sizeOr(size, *this), false, flip});
}

int DibSurface::BltMirror(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect) {
  // On an 8-bit surface a mode beyond the known ones means mirroring alone. On other surfaces it
  // reaches turned() as it is and turns the picture both ways.
  if (mode > kMirrorAndFlip && GetBits() == 8) mode = kMirror;
  return copy(*this, source, turned(mode, {x, y, rect}));
}

int DibSurface::BltScaledMirror(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                                const Rect* rect) {
  return copy(*this, source, turned(mode, {x, y, rect, sizeOr(size, *this)}));
}

// Stretches with interpolation where that is useful and otherwise hands over to copy(). The
// source's colour key is ignored throughout: both handovers pass kNoColorKey and the bilinear
// kernels receive no key.
int DibSurface::BltScaledSmooth(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect) {
  if (!pixels() || !source || !source->pixels()) return 1;
  Rect from = rect ? *rect : source->GetFullRect();
  const Size target = sizeOr(size, *this);
  // A rectangle may run backwards, with right below left, so only its extent counts for the choice
  // of method.
  const int64_t width = std::abs(from.width()), height = std::abs(from.height());
  if (target.width == width && target.height == height) return copy(*this, source, {x, y, &from}, kNoColorKey);
  // Interpolation needs a neighbour, which a source one pixel wide or high lacks, and it would
  // skip pixels when shrinking strongly. At a source width of 100 a target width of 50 goes to
  // copy(), while 51 is still interpolated.
  if (width <= 1 || height <= 1 || target.width <= width / 2 || target.height <= height / 2) {
    return copy(*this, source, {x, y, rect, target}, kNoColorKey);
  }
  // The last column and row are only read as neighbours.
  Rect readable = source->GetClipRect();
  // Columns 0 to 10 become 0 to 9, so the last start column is 8 and its neighbour 9 still exists.
  // The subtraction is done in 64 bits because right or bottom may already be the lowest 32-bit
  // value.
  for (Rect* part : {&from, &readable}) {
    *part = {part->left, part->top, clampTo32(int64_t{part->right} - 1), clampTo32(int64_t{part->bottom} - 1)};
  }
  Rect to = Rect::at(x, y, target.width, target.height);
  SmoothSteps steps;
  // The lines below use `to`, `from` and `steps` as this call leaves them, so no area may be
  // computed before it.
  if (!ClipStretch(to, from, readable, GetClipRect(), steps)) return 0;
  // Adds back the column and row taken off above, since the kernels read them as neighbours.
  const SourceRows rows(*this, *source, to, {from.left, from.top, from.right + 1, from.bottom + 1});
  const PixelArea area = this->area(to);
  if (GetBits() == 8) {
    if (source->GetBits() != 8) return 2;
    StretchBilinear8(area, rows.part(from), steps);
  } else if (source->GetBits() == 32) {
    BilinearRows32(area, rows.part(from), steps);
  } else {
    BilinearRows8To32(area, rows.part(from), source->paletteForReading().data(), steps);
  }
  // No SurfaceBlit takes part here and so there is no done(); the target box is marked directly.
  MarkChanged(to);
  return 0;
}

int DibSurface::AlphaBlt(DibImage* source, int32_t x, int32_t y, const Rect* rect, bool flip) {
  return blendByAlpha(*this, source, {x, y, rect, {}, false, flip});
}

int DibSurface::AlphaBltScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect, bool flip) {
  return blendByAlpha(*this, source, {x, y, rect, sizeOr(size, *this), false, flip});
}

int DibSurface::AlphaBltMirror(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect) {
  return blendByAlpha(*this, source, turned(mode, {x, y, rect}));
}

int DibSurface::AlphaBltScaledMirror(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                                     const Rect* rect) {
  return blendByAlpha(*this, source, turned(mode, {x, y, rect, sizeOr(size, *this)}));
}

int DibSurface::BltAlphaChannel(DibImage* source, int32_t x, int32_t y, const Rect* rect, bool flip) {
  return copyAlphaChannel(*this, source, {x, y, rect, {}, false, flip});
}

int DibSurface::BltAlphaChannelScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect,
                                      bool flip) {
  return copyAlphaChannel(*this, source, {x, y, rect, sizeOr(size, *this), false, flip});
}

int DibSurface::BltAlphaChannelMirror(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect) {
  return copyAlphaChannel(*this, source, turned(mode, {x, y, rect}));
}

int DibSurface::BltAlphaChannelScaledMirror(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                                            const Rect* rect) {
  return copyAlphaChannel(*this, source, turned(mode, {x, y, rect, sizeOr(size, *this)}));
}

int DibSurface::BltColorOnly(DibImage* source, int32_t x, int32_t y, const Rect* rect) {
  return copyColor(*this, source, {x, y, rect});
}

int DibSurface::BltColorOnlyScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect) {
  return copyColor(*this, source, {x, y, rect, sizeOr(size, *this)});
}

int DibSurface::BltAlphaOnly(DibImage* source, int32_t x, int32_t y, const Rect* rect) {
  return copyAlpha(*this, source, {x, y, rect});
}

int DibSurface::BltAlphaOnlyScaled(DibImage* source, const Size* size, int32_t x, int32_t y, const Rect* rect) {
  return copyAlpha(*this, source, {x, y, rect, sizeOr(size, *this)});
}

int DibSurface::OpacityBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect) {
  return blendByOpacity(*this, source, opacity, {x, y, rect});
}

int DibSurface::OpacityBltScaled(DibImage* source, uint8_t opacity, const Size* size, int32_t x, int32_t y,
                                 const Rect* rect) {
  return blendByOpacity(*this, source, opacity, {x, y, rect, sizeOr(size, *this)});
}

int DibSurface::WeightedBlt(DibImage* source, uint32_t targetWeights, uint32_t sourceWeights, int32_t x, int32_t y,
                            const Rect* rect) {
  return blendByWeights(*this, source, targetWeights, sourceWeights, {x, y, rect});
}

int DibSurface::WeightedBltScaled(DibImage* source, uint32_t targetWeights, uint32_t sourceWeights, const Size* size,
                                  int32_t x, int32_t y, const Rect* rect) {
  return blendByWeights(*this, source, targetWeights, sourceWeights, {x, y, rect, sizeOr(size, *this)});
}

int DibSurface::HalfBlendBlt(uint8_t mode, DibImage* source, int32_t x, int32_t y, const Rect* rect) {
  return blendHalf(*this, source, mode, {x, y, rect});
}

int DibSurface::HalfBlendBltScaled(uint8_t mode, DibImage* source, const Size* size, int32_t x, int32_t y,
                                   const Rect* rect) {
  return blendHalf(*this, source, mode, {x, y, rect, sizeOr(size, *this)});
}

// Opacity 255 is handed to Blt(), which honours the source's colour key, whereas FadeRows32 is not
// given one. The pair check stands first because Blt() would also accept 8-bit pictures.
int DibSurface::FadeBlt(DibImage* source, uint8_t opacity, int32_t x, int32_t y, const Rect* rect) {
  if (const int code = checkPair32(*this, source)) return code;
  if (opacity == 0) return 0;
  if (opacity == 255) return Blt(source, x, y, rect);
  return draw32(*this, source, {x, y, rect},
                [&](PixelArea to, PixelSource from, uint32_t) { FadeRows32(to, from, opacity); });
}

}  // namespace vn
