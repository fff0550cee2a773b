// What the shared library `pixelops` offers: pixel work on any EngineBitmap, through one table of functions. The
// engine finds the library beside the program and draws with its own slower routines when it is missing. This header
// holds no code of the library, so that both sides can include it.
#pragma once

#include <array>
#include <cstdint>

#include "base/rect.h"
#include "display/bitmaps/engine_bitmap.h"
#include "display/kernels/area.h"

namespace vn {

// What an operation answers, and which part of the destination it changed (empty when nothing changed).
template <class Result>
struct Drawn {
  Result result;
  Rect changed;
};

// How a source pixel goes onto a destination pixel. The numbers are what scripts pass; others draw nothing.
// "Onto alpha" means a destination with straight alpha of its own, "onto add-alpha" one whose colour is already
// multiplied by its alpha.
enum class BlendMethod : uint8_t {
  kCopy = 0,
  kCopyOntoAlpha = 1,
  kAlpha = 2,
  kAlphaOntoAlpha = 3,
  kAdd = 4,  // 4 to 10 take no notice of the source's alpha
  kSubtract = 5,
  kMultiply = 6,
  kColorDodge = 7,
  kDarken = 8,
  kLighten = 9,
  kScreen = 10,
  kAddAlpha = 11,
  kAddAlphaOntoAddAlpha = 12,
  kNone = 13,
  kAlphaOntoAddAlpha = 14,
  kCopyOntoAddAlpha = 15,
  kLayerNormal = 16,  // the layer modes are weighted by the source's alpha
  kLayerAdd = 17,
  kLayerSubtract = 18,
  kLayerMultiply = 19,
  kLayerScreen = 20,
  kLayerOverlay = 21,
  kLayerHardLight = 22,
  kLayerSoftLight = 23,
  kLayerColorDodge = 24,
  kLayerColorDodge2 = 25,
  kLayerColorBurn = 26,
  kLayerLighten = 27,
  kLayerDarken = 28,
  kLayerDifference = 29,
  kLayerDifference2 = 30,
  kLayerExclusion = 31
};

// How stretched and affine drawing reads the source: the low four bits of a `mode`, where any other value is bilinear.
constexpr uint32_t kSampleNearest = 0;
constexpr uint32_t kSampleBilinear = 1;
constexpr uint32_t kSampleLinearFilter = 2;     // stretched opaque copies only, else bilinear
constexpr uint32_t kSampleQuadraticFilter = 3;  // the same
constexpr uint32_t kSampleWholeSource = 0x10;   // affine: neighbours may lie outside the source rectangle

struct PointF {
  double x = 0, y = 0;
};
// Where the source rectangle's outer corners land; destination pixel centres lie at whole numbers.
struct Corners {
  PointF topLeft, topRight, bottomLeft;
};
// A source point (u, v), measured from the source rectangle's first pixel centre, lands at
// (a u + c v + tx, b u + d v + ty).
struct AffineMatrix {
  double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
};

struct GammaChannel {
  float gamma = 1;
  int32_t floor = 0, ceiling = 255;
  bool operator==(const GammaChannel&) const = default;
};
struct GammaData {
  GammaChannel red, green, blue;
  bool operator==(const GammaData&) const = default;
};
using GammaTables = std::array<std::array<uint8_t, 256>, 3>;  // blue, green, red, as in memory

enum class AlphaMode : uint8_t { kColorOnly = 0, kStraight = 1, kAdditive = 2 };

// What CopyRect copies.
enum class Plane : uint8_t { kColor = 1, kAlpha = 2, kAll = 3 };

// The row operations: one row of 32-bit pixels (0xAARRGGBB) each. Positions and steps are 16.16 in 64 bits. Rows that
// need no opacity take no notice of it. A source may lie under the destination pixel by pixel, but not beside itself;
// only the copies of one plane (147, 148) sort that out.
namespace row {
using Plain = void(uint32_t* to, const uint32_t* from, int32_t count, int32_t opacity);
using Stretch = void(uint32_t* to, int32_t count, const uint32_t* from, int64_t x, int64_t step, int32_t opacity);
using SmoothStretch = void(uint32_t* to, int32_t count, const uint32_t* upper, const uint32_t* lower, int32_t weight,
                           int64_t x, int64_t step, int32_t opacity);
using Transform = void(uint32_t* to, int32_t count, const uint32_t* topLeft, int64_t x, int64_t y, int64_t xStep,
                       int64_t yStep, int32_t pitch, int32_t opacity);
using Fade = void(uint32_t* to, const uint32_t* first, const uint32_t* second, int32_t count, int32_t opacity);
using RuleTable = void(uint32_t* table, int32_t phase, int32_t vagueness);
using Rule = void(uint32_t* to, const uint32_t* first, const uint32_t* second, const uint8_t* rule,
                  const uint32_t* table, int32_t count, int32_t phase, int32_t phaseMinusVagueness);
using Matte = void(uint32_t* row, uint32_t color, int32_t count);
using Fill = void(uint32_t* row, int32_t count, uint32_t value);
using Color = void(uint32_t* row, int32_t count, uint32_t color, int32_t opacity);
using InPlace = void(uint32_t* row, int32_t count);
template <class Pixel>  // uint8_t or uint32_t
using Swap = void(Pixel* row, Pixel* other, int32_t count);
template <class Pixel>
using Reverse = void(Pixel* row, int32_t count);
using Double = void(uint32_t* to, int32_t count, const uint32_t* from);
using Average = void(uint32_t* to, int32_t count, const uint32_t* first, const uint32_t* second);
using BindMask = void(uint32_t* row, const uint8_t* mask, int32_t count);
using ColumnSums = void(uint32_t* sums, const uint32_t* added, const uint32_t* subtracted, int32_t count);
using BoxAverage = void(uint32_t* to, uint32_t* runningSums, const uint32_t* addedColumns,
                        const uint32_t* subtractedColumns, uint32_t pixelsInWindow, int32_t count);
using MakeGamma = void(GammaTables& tables, const GammaData& data);
using DropGamma = void(GammaTables& tables);
using Gamma = void(uint32_t* row, int32_t count, const GammaTables& tables);
}  // namespace row

class RowOperations {
 public:
  // Each slot has one of the types above.
  template <class Row>
  Row* get(int slot) const {
    return reinterpret_cast<Row*>(slots_[slot - 27]);
  }
  template <class Row>
  void set(int slot, Row* operation) {
    slots_[slot - 27] = reinterpret_cast<void (*)()>(operation);
  }

 private:
  std::array<void (*)(), 208> slots_{};
};

// The table. Its 234 slots are numbered from 1, and the numbers are fixed. Bitmaps may be of any size and depth, null
// pixels included, and rectangles, positions and corners anything: what does not fit is clipped or refused.
// A null rectangle means the clip rectangle, or the whole bitmap where an operation takes no notice of the clip.
struct GraphicsLibrary {
  virtual ~GraphicsLibrary() = default;

  const void* unused = nullptr;  // 1: every call answers its own changed rectangle

  // Fills, inside the clip rectangle. False when nothing is left of the area.
  Drawn<bool> (*FillRect)(EngineBitmap& bitmap, uint32_t value, const Rect* area);  // 2
  Drawn<bool> (*FillRect8)(EngineBitmap& bitmap, uint8_t value, const Rect* area);
  Drawn<bool> (*FillColorRect)(EngineBitmap& bitmap, uint32_t color, uint8_t opacity, const Rect* area);
  Drawn<bool> (*FillColorOnAlphaRect)(EngineBitmap& bitmap, uint32_t color, uint8_t opacity, const Rect* area,
                                      bool additive);
  Drawn<bool> (*LowerAlphaRect)(EngineBitmap& bitmap, uint8_t level, const Rect* area);
  Drawn<bool> (*FillMaskRect)(EngineBitmap& bitmap, uint8_t alpha, const Rect* area);

  // 8: copies to (x, y), over the whole bitmap. 0, or -2 when nothing is left.
  Drawn<int> (*CopyRect)(EngineBitmap& to, EngineBitmap& from, int32_t x, int32_t y, const Rect* source, Plane plane);
  // 9: blends to (x, y), over the whole bitmap; `hold` keeps the destination's alpha. 0, or below 0 when nothing is
  // left.
  Drawn<int> (*BltRect)(EngineBitmap& to, EngineBitmap& from, int32_t x, int32_t y, const Rect* source,
                        BlendMethod method, uint8_t opacity, bool hold);
  // 10: the same onto a rectangle of another size (null: the destination's), inside the clip rectangle. A negative
  // size mirrors, and so does a source rectangle with its sides exchanged. Methods 0 to 3, 11, 12, 14 and 15.
  // 0; -1 nothing to draw; 2 the source rectangle leaves the source; 3 no memory.
  Drawn<int> (*StretchBltRect)(EngineBitmap& to, EngineBitmap& from, const Size* size, int32_t x, int32_t y,
                               const Rect* source, BlendMethod method, uint32_t mode, uint8_t opacity, bool hold);
  // 11, 12: the same onto a parallelogram, inside `clip` (null: the whole bitmap). With `clear`, what the picture does
  // not cover of it gets the clear colour. 0; -1 nothing to draw; -2 no row was drawn; 3 the source rectangle is empty
  // or leaves the source; 4 the picture lies outside.
  Drawn<int> (*AffineBltRect)(EngineBitmap& to, EngineBitmap& from, const Corners& corners, const Rect* source,
                              BlendMethod method, uint32_t mode, uint8_t opacity, bool hold, bool clear,
                              uint32_t clearColor, const Rect* clip);
  Drawn<int> (*AffineBltMatrixRect)(EngineBitmap& to, EngineBitmap& from, const AffineMatrix& matrix,
                                    const Rect* source, BlendMethod method, uint32_t mode, uint8_t opacity, bool hold,
                                    bool clear, uint32_t clearColor, const Rect* clip);

  // 13: the mean of the box that reaches `xExtent` columns and `yExtent` rows to each side, cut by the bitmap.
  Drawn<bool> (*BoxBlurRect)(EngineBitmap& bitmap, int32_t xExtent, int32_t yExtent, const Rect* area,
                             bool alphaWeighted);

  // 14 to 17: take no notice of the clip rectangle. False when the area leaves the bitmap.
  Drawn<bool> (*FlipVertical)(EngineBitmap& bitmap, const Rect* area);
  Drawn<bool> (*FlipVertical8)(EngineBitmap& bitmap, const Rect* area);
  Drawn<bool> (*FlipHorizontal)(EngineBitmap& bitmap, const Rect* area);
  Drawn<bool> (*FlipHorizontal8)(EngineBitmap& bitmap, const Rect* area);

  Drawn<bool> (*GrayScaleRect)(EngineBitmap& bitmap, const Rect* area);  // 18
  Drawn<bool> (*AdjustGammaRect)(EngineBitmap& bitmap, const GammaData& gamma, const Rect* area);
  Drawn<bool> (*AdjustGammaAddAlphaRect)(EngineBitmap& bitmap, const GammaData& gamma, const Rect* area);

  // 21 to 24: the whole bitmap.
  Drawn<bool> (*ConvertAlphaToAddAlpha)(EngineBitmap& bitmap);
  Drawn<bool> (*ConvertAddAlphaToAlpha)(EngineBitmap& bitmap);
  Drawn<bool> (*MatteOverColor)(EngineBitmap& bitmap, uint32_t color);
  Drawn<bool> (*MakeAlphaFromKey)(EngineBitmap& bitmap, uint32_t key);

  // 25, 26: mix two pictures into a third, by one opacity or by an 8-bit rule picture whose dark parts show the second
  // picture first. A width or height of 0 or less means the destination's. 0, or below 0 when nothing is left.
  Drawn<int> (*CrossFadeRect)(EngineBitmap& to, EngineBitmap& first, EngineBitmap& second, uint8_t opacity,
                              AlphaMode mode, Point at, Size size, Point firstAt, Point secondAt);
  Drawn<int> (*RuleTransitionRect)(EngineBitmap& to, EngineBitmap& first, EngineBitmap& second, EngineBitmap& rule,
                                   uint8_t phase, int32_t vagueness, AlphaMode mode, Point at, Size size, Point firstAt,
                                   Point secondAt, Point ruleAt);

  RowOperations rows;  // 27 to 234
};

// Each of red, green and blue becomes first + ((second - first) * opacity >> 8), alpha 0. A row::Fade.
constexpr int kBlendTwoRowsConst = 93;

// The engine's own copy routines, lent to CopyRect.
using CopyKernel = void(PixelArea to, PixelSource from);
struct CopyKernelRecord {
  uint32_t reserved = 0;  // must be 0
  CopyKernel* all = nullptr;
  CopyKernel* colorOnly = nullptr;  // keeps the destination's alpha
  CopyKernel* alphaOnly = nullptr;  // keeps the destination's colour
};

}  // namespace vn

// The exports, under their plain names. Kernels come before the table that shall use them; 0 when they were taken.
// GetLibrary answers a new table, which the caller deletes, or null without memory.
extern "C" {
[[gnu::visibility("default")]] int pixelopsConfig(vn::CopyKernelRecord kernels);
[[gnu::visibility("default")]] int pixelopsConfig2(const vn::CopyKernelRecord* kernels);
[[gnu::visibility("default")]] vn::GraphicsLibrary* GetLibrary();
}
