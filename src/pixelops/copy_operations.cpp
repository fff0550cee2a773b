// Copies and blends at the picture's own size: every sprite goes through here.
#include "display/kernels/copy_rows.h"
#include "pixelops/operations.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

// The kernels CopyRect uses between different bitmaps, in the order all, colour only, alpha only
// after the reserved 0. setCopyKernels can replace them, but only all together.
CopyKernelRecord copyKernels{0, [](PixelArea to, PixelSource from) { CopyRows32(to, from); },
                             [](PixelArea to, PixelSource from) { CopyRowsColorOnly(to, from); }, CopyRowsAlphaOnly};

// What is left of a copy to (x, y) inside both pictures.
struct Placed {
  // Both have the same size, and both are empty if nothing is left to copy.
  Rect from, to;
};
Placed place(const PixelArea& to, const PixelArea& from, int32_t x, int32_t y, const Rect* source) {
  const Rect all = boundsOf(from);
  // In 64 bits, because the difference of two 32-bit coordinates may not fit into 32.
  const int64_t dx = int64_t{x} - (source ? source->left : 0), dy = int64_t{y} - (source ? source->top : 0);
  Rect read = source ? source->intersected(all) : all;
  // The target's bounds are moved back into the source, so one intersection clips both sides. With
  // x = -10, a source from 0 to 100 and a target 640 wide, columns 10 to 100 are read and land on
  // 0 to 90.
  read = read.intersected(boundsOf(to).moved(-dx, -dy));
  if (read.empty()) return {};
  return {read, read.moved(dx, dy)};
}

// Moves a part of a picture onto another part of it, row by row from the end that is not overwritten too early.
void moveWithin(const PixelArea& target, const PixelArea& picture, const Placed& placed, Plane plane) {
  const int32_t rows = static_cast<int32_t>(placed.to.height()), width = static_cast<int32_t>(placed.to.width());
  // Moving ten rows down by 2 starts with row 9 onto 11. From the top, row 0 would overwrite row 2
  // before that was read.
  const bool fromBelow = placed.to.top > placed.from.top;
  const auto merge = plane == Plane::kAlpha ? copyAlphaRow : copyColorRow;
  for (int32_t i = 0; i < rows; ++i) {
    const int32_t y = fromBelow ? rows - 1 - i : i;
    uint32_t* const to = pixelAt(target, placed.to.left, placed.to.top + y);
    const uint32_t* const from = pixelAt(picture, placed.from.left, placed.from.top + y);
    if (plane == Plane::kAll) {
      // In a purely sideways move the two ranges overlap within one row, where the order of rows
      // does not help; memcpy would not do.
      std::memmove(to, from, width * sizeof(uint32_t));
    } else {
      merge(to, from, width, 255);
    }
  }
}

}  // namespace

Drawn<int> CopyRect(EngineBitmap& to, EngineBitmap& from, int32_t x, int32_t y, const Rect* source, Plane plane) {
  const PixelArea target = pixelsOf(to, 32), picture = pixelsOf(from, 32);
  if (!target.pixels || !picture.pixels) return {-2, {}};
  const Placed placed = place(target, picture, x, y, source);
  if (placed.to.empty()) return {-2, {}};
  CopyKernel* kernel = nullptr;
  // Chosen before anything is written, so an unknown plane returns 0 with an empty rectangle and
  // leaves the target alone.
  switch (plane) {
    case Plane::kColor:
      kernel = copyKernels.colorOnly;
      break;
    case Plane::kAlpha:
      kernel = copyKernels.alphaOnly;
      break;
    case Plane::kAll:
      kernel = copyKernels.all;
      break;
    default:
      return {0, {}};
  }
  // Equal first pixels mean a bitmap copied onto itself, which goes past the kernels to a loop
  // that minds the order of rows.
  if (target.pixels == picture.pixels) {
    moveWithin(target, picture, placed, plane);
  } else {
    kernel(PixelArea::of(target.pixels, target.pitch, 4, placed.to),
           PixelSource::of(picture.pixels, picture.pitch, 4, placed.from));
  }
  return {0, placed.to};
}

Drawn<int> BltRect(EngineBitmap& to, EngineBitmap& from, int32_t x, int32_t y, const Rect* source, BlendMethod method,
                   uint8_t opacity, bool hold) {
  // This case has no row in the blend table and must leave before blendOf is asked. Its failures
  // come back as -2, those below as -1.
  if (method == BlendMethod::kCopy && opacity == 255) {
    return CopyRect(to, from, x, y, source, hold ? Plane::kColor : Plane::kAll);
  }
  // Stands before the checks of bitmaps and position, so an invisible picture counts as success
  // even where it would miss the target.
  if (opacity == 0) return {0, {}};
  const PixelArea target = pixelsOf(to, 32), picture = pixelsOf(from, 32);
  if (!target.pixels || !picture.pixels) return {-1, {}};
  const Placed placed = place(target, picture, x, y, source);
  if (placed.to.empty()) return {-1, {}};
  const Blend blend = blendOf(method, opacity, hold);
  if (!blend.draws) return {0, {}};
  // Pixels that fall onto themselves need no copy.
  const SteadySource steady(picture, placed.from != placed.to && overlap(picture, placed.from, target, placed.to));
  for (int32_t i = 0; i < placed.to.height(); ++i) {
    blend.rule(pixelAt(target, placed.to.left, placed.to.top + i),
               pixelAt(*steady, placed.from.left, placed.from.top + i), static_cast<int32_t>(placed.to.width()),
               opacity);
  }
  return {0, placed.to};
}

// The first test keeps the index into the blend table in range. `rule` can be null although
// `draws` is true, namely for kCopy at opacity 255 without hold.
Blend blendOf(BlendMethod method, uint8_t opacity, bool hold) {
  if (method > BlendMethod::kLayerExclusion || method == BlendMethod::kNone) return {};
  const BlendRows& rows = blendRowsOf(method);
  if (opacity == 255) return {true, hold ? rows.fullHold : rows.full};
  return {true, hold ? rows.scaledHold : rows.scaled};
}

// Bit n of the mask stands for method n: 0 to 3, 11, 12, 14 and 15 pass. The comparison comes
// first because shifting by 32 or more is undefined.
bool stretches(BlendMethod method) {
  const int number = static_cast<int>(method);
  return number < 16 && (1u << number & 0b1101'1000'0000'1111);
}

// Takes the record whole or not at all: if a kernel is missing, it returns 1 and the earlier ones
// stay. CopyRect relies on this and calls them without a null check.
int setCopyKernels(const CopyKernelRecord& kernels) {
  if (kernels.reserved != 0 || !kernels.all || !kernels.colorOnly || !kernels.alphaOnly) return 1;
  copyKernels = kernels;
  return 0;
}

void addCopies(GraphicsLibrary& library) {
  library.CopyRect = CopyRect;
  library.BltRect = BltRect;
}

}  // namespace vn
