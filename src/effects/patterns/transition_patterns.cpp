/*
 * Maps pattern numbers to their drawing routines and draws single frames, with one
 * DrawTransitionFrame for DibSurface targets and one for PixelSurface targets. Both check their
 * arguments, leave the target alone at progress 0 and below, and treat fade, mosaic and inversion
 * apart, as these have no routine in the table. For the other patterns they wrap both pictures in
 * PatternPieces and call draw. A SteadyBlocks object made by the caller around such a call makes
 * the random dissolves repeatable.
 */
#include "effects/patterns/transition_patterns.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

#include "display/images/dib_surface.h"
#include "display/kernels/adjust_rows.h"
#include "display/kernels/filter_rows.h"
#include "display/screen/surface_image.h"
#include "effects/patterns/pattern_families.h"

namespace vn {

namespace {

using namespace patterns;

struct Pattern {
  void (*draw)(PatternPieces& pieces, int32_t progress, int32_t a, int32_t b) = nullptr;  // null: draws no pieces
  int32_t a = 0, b = 0;  // tell the family's members apart
};

constexpr int32_t kFullProgress = 256;
// These four numbers are the empty entries of kPatterns and must stay in step with them: draw()
// calls the routine without a test for null.
constexpr int32_t kBlendFade = 53, kMosaicCentred = 68, kMosaicTopLeft = 69, kInvertFlash = 70;

// The index is the pattern's number, so an entry put in between would renumber all that follow.
// Values left out are 0.
constexpr Pattern kPatterns[] = {
    /* 0 */ {MirrorFlip, kColumns},
    {MirrorFlip, kRows},
    {CosineBulge, kRows},
    {CosineBulge, kColumns},
    {RowJitter},
    /* 5 */ {BlockScatter},
    {BlockDissolve, kFromCentre},
    {BlockDissolve, kFromTop},
    {BlockDissolve, kFromBottom},
    {BlockDissolve, kFromLeft},
    /* 10 */ {BlockDissolve, kFromRight},
    {GrowingSquare, 4},
    {GrowingSquare, 0},
    {GrowingSquare, 1},
    {GrowingSquare, 2},
    /* 15 */ {GrowingSquare, 3},
    {CombWipe, kRows, 1},
    {CombWipe, kColumns, 1},
    {CombWipe, kRows, 2},
    {CombWipe, kColumns, 2},
    /* 20 */ {RadialDissolve},
    {TornEdgeWipe, kFromTop},
    {TornEdgeWipe, kFromBottom},
    {RowWave, 0, 1},
    {RowWave, 256, 1},
    /* 25 */ {RowWave, 0, 8},
    {RowWave, 256, 8},
    {GrowingDisc, kFromTop},
    {GrowingDisc, kFromBottom},
    {GrowingDisc, kFromLeft},
    /* 30 */ {GrowingDisc, kFromRight},
    {GrowingDisc, kFromCentre},
    {SquareGrid, 4},
    {SquareGrid, 8},
    {SquareGrid, 16},
    /* 35 */ {InterleavedLines, kFromLeft, 8},
    {InterleavedLines, kFromRight, 8},
    {InterleavedLines, kFromLeft, 16},
    {InterleavedLines, kFromRight, 16},
    {InterleavedLines, kFromTop, 8},
    /* 40 */ {InterleavedLines, kFromBottom, 8},
    {InterleavedLines, kFromTop, 16},
    {InterleavedLines, kFromBottom, 16},
    {SlantedSegments, 8},
    {SlantedSegments, 16},
    /* 45 */ {SpiralDither, 1, false},
    {SpiralDither, 1, true},
    {SpiralDither, 2, false},
    {SpiralDither, 2, true},
    {SpiralDither, 4, false},
    /* 50 */ {SpiralDither, 4, true},
    {SpiralDither, 8, false},
    {SpiralDither, 8, true},
    {},
    {RandomConverge},
    /* 55 */ {RadialConverge, 4},
    {RadialConverge, 2},
    {SwirlConverge},
    {WaveConverge},
    {StretchConverge},
    /* 60 */ {RotateBlocks, 2},
    {RotateBlocks, 4},
    {RotateBlocks, 8},
    {RotateConverge},
    {RisingCells, 8},
    /* 65 */ {RisingCells, 16},
    {JitterConverge, false},
    {JitterConverge, true},
    {},
    {},
    /* 70 */ {},
    {StaggeredStrips, kFromLeft, 16},
    {StaggeredStrips, kFromRight, 16},
    {StaggeredStrips, kFromLeft, 8},
    {StaggeredStrips, kFromRight, 8},
    /* 75 */ {StaggeredStrips, kFromTop, 16},
    {StaggeredStrips, kFromBottom, 16},
    {StaggeredStrips, kFromTop, 8},
    {StaggeredStrips, kFromBottom, 8},
    {SmearWipe, kFromRight},
    /* 80 */ {SmearWipe, kFromLeft},
    {SmearWipe, kFromBottom},
    {SmearWipe, kFromTop},
    {SweepingArms, true},
    {SweepingArms, false},
    /* 85 */ {SlideInHalves, kColumns},
    {SlideInHalves, kRows},
};
// Guards the count only, not the order of the entries.
static_assert(std::size(kPatterns) == kPatternCount);

// Callers must have sorted out the numbers without a routine: one DrawTransitionFrame returns
// early for them, the other tests the pointer.
void draw(int32_t pattern, PatternPieces& pieces, int32_t progress) {
  const Pattern& one = kPatterns[pattern];
  one.draw(pieces, progress, one.a, one.b);
}

// Blocks shrink as progress grows: 64 at progress 1, 32 at 128, and 1 from 252 on.
int32_t mosaicBlockAt(int32_t progress) { return ((255 - progress) >> 2) + 1; }

}  // namespace

// A number out of range changes nothing here; DrawTransitionFrame reports it.
SteadyBlocks::SteadyBlocks(int32_t pattern) {
  if (pattern < 0 || pattern >= kPatternCount) return;
  const auto draw = kPatterns[pattern].draw;
  // Only these two patterns need it. Starting from the same seed gives each block the same random
  // byte in every frame, and as its chance only rises with progress, a block once shown stays. The
  // former state is kept, so that other users of the generator go on where they were.
  if (draw == BlockDissolve || draw == RadialDissolve) usual_ = std::exchange(generator(), SubtractiveRandom(1));
}

// Must run after the frame is drawn, so the object has to outlive the call to DrawTransitionFrame.
SteadyBlocks::~SteadyBlocks() {
  if (usual_) generator() = *usual_;
}

int32_t DrawTransitionFrame(int32_t pattern, DibSurface* to, DibImage* from, int32_t progress, int32_t x, int32_t y,
                            int32_t copy) {
  if (!to || !from) return 1;
  // Tested before progress, so that a wrong number is reported even at progress 0.
  if (pattern < 0 || pattern >= kPatternCount) return -1;
  if (progress <= 0) return 0;
  const auto drawWhole = [&] {
    return copy == kPatternCopy ? to->Blt(from, x, y) : copy == kPatternByAlpha ? to->AlphaBlt(from, x, y) : 0;
  };
  const bool draws = copy == kPatternCopy || copy == kPatternByAlpha;
  // At the end the pattern no longer matters: the whole picture is drawn at once.
  if (progress >= kFullProgress && draws) return drawWhole();
  if (pattern == kBlendFade) {
    if (!draws) return -1;
    // Progress is 1 to 255 here, so the opacity runs from 0 to 254 and fits its byte.
    if (copy == kPatternByAlpha) return to->AlphaBltOpacity(0, from, static_cast<uint8_t>(progress - 1), x, y);
    constexpr uint32_t kEachColor = 0x010101;
    // The factor puts the same weight into all three bytes, and the two weights add up to 255:
    // progress 129 gives 0x7F7F7F and 0x808080.
    return to->WeightedBlt(from, (256 - progress) * kEachColor, (progress - 1) * kEachColor, x, y);
  }
  if (pattern == kInvertFlash || pattern == kMosaicCentred || pattern == kMosaicTopLeft) {
    // The effect works on what the target shows afterwards. If copy asks for no drawing, that is
    // what was there before.
    drawWhole();
    const Rect area = Rect::at(x, y, from->GetWidth(), from->GetHeight());
    if (pattern == kInvertFlash) return to->Invert(0, &area);
    return to->Mosaic(mosaicBlockAt(progress), pattern == kMosaicTopLeft, &area);
  }

  const int bits = to->GetBits(), fromBits = from->GetBits();
  // When copying, a target of 32 bits takes either depth, 8 bits going through the palette, but a
  // picture of 32 bits does not fit a target of 8. Blending needs 32 on both sides.
  const bool fits = copy == kPatternCopy ? bits == 32 || fromBits == 8 : bits == 32 && fromBits == 32;
  if (!draws || !fits || !to->GetPixels() || !from->GetPixels()) return 0;
  // Declared outside the condition because pieces reads from it to the end. Without a copy,
  // MirrorFlip would read lines in the second half that it had already overwritten in the first.
  DibSurface before;  // pieces of a picture on itself
  if (to == from && before.CreateLike(to, kPlainSurface) == 0) from = &before;
  PatternPieces pieces(
      {PixelArea::of(to->GetPixels(), to->GetPitch(), bits / 8, to->GetFullRect()), bits, to->GetClipRect()},
      {*from, from->GetPixels(), bits == 32 && fromBits == 8 ? from->paletteForReading().data() : nullptr,
       copy == kPatternByAlpha},
      x, y);
  draw(pattern, pieces, progress);
  // Pieces may land anywhere within the clip, so all of it counts as changed.
  to->MarkChanged(to->GetClipRect());
  return 0;
}

int32_t DrawTransitionFrame(int32_t pattern, PixelSurface* to, const Rect& clip, SurfaceImage* from, int32_t progress,
                            int32_t x, int32_t y) {
  PixelSurface* source = from ? from->GetSurface() : nullptr;
  if (!to || !to->pixels() || !source) return 1;
  if (pattern < 0 || pattern >= kPatternCount) return -1;
  if (progress <= 0) return 0;
  PixelSurface before;  // pieces of a picture on itself
  if (to == source && before.Create(to->width(), to->height(), to->masks())) {
    // Copied in one run, padding included, which relies on both surfaces having the same pitch.
    std::copy_n(to->pixels(), int64_t{to->pitch()} * to->height(), before.pixels());
    source = &before;
  }
  const Rect writable = clip.intersected(to->bounds()), area = Rect::at(x, y, from->GetWidth(), from->GetHeight());
  PatternPieces pieces({to->area(to->bounds()), 32, writable}, {*from, source->pixels()}, x, y);
  const bool whole = progress >= kFullProgress;
  // This overload has no fade: it returns -1 for the states between, but still draws the finished
  // picture.
  if (pattern == kBlendFade && !whole) return -1;
  if (whole) {
    // The source's clip rectangle lands with its own corner at (x, y), not at its place within the
    // picture.
    pieces.draw(from->GetClipRect(), 0, 0);
    return 0;
  }
  if (kPatterns[pattern].draw) {
    draw(pattern, pieces, progress);
    return 0;
  }
  // Only inversion and the two mosaics get this far. They change pixels in place, so the picture
  // has to be on the target first.
  pieces.drawInPlace(from->GetFullRect());
  const Rect visible = area.intersected(writable);
  // None of the picture lies within the clip, so there are no rows to hand to the effect.
  if (visible.empty()) return -1;
  if (pattern == kInvertFlash) {
    InvertRows32(to->area(visible), 0);
  } else {
    const int32_t block = mosaicBlockAt(progress);
    MosaicRows32(to->area(visible), {block, block}, pattern == kMosaicTopLeft);
  }
  return 0;
}

}  // namespace vn
