// The rectangle operations behind the table, and how they reach a bitmap's pixels.
#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <new>

#include "display/images/pixelops.h"

namespace vn {

// All pixels of a bitmap; none when it has another depth.
inline PixelArea pixelsOf(EngineBitmap& bitmap, int bits) {
  if (bitmap.GetBits() != bits || !bitmap.GetPixels()) return {};
  return {bitmap.GetPixels(), bitmap.GetPitch(), bitmap.GetWidth(), bitmap.GetHeight()};
}
inline Rect boundsOf(const PixelArea& picture) { return {0, 0, picture.width, picture.height}; }

template <class Pixel = uint32_t>
Pixel* pixelAt(const PixelArea& picture, int64_t x, int64_t y) {
  return reinterpret_cast<Pixel*>(picture.pixels + y * picture.pitch) + x;
}

// What of `area` (null: everything) the clip rectangle leaves; possibly empty.
inline Rect clippedArea(const EngineBitmap& bitmap, const Rect* area) {
  const Rect clip = bitmap.GetClipRect().intersected(bitmap.GetFullRect());
  return area ? clip.intersected(*area) : clip;
}

// How a blend method puts pixels down. Methods that draw nothing have no rule, and neither has the whole copy.
struct Blend {
  bool draws = false;
  row::Plain* rule = nullptr;
};
Blend blendOf(BlendMethod method, uint8_t opacity, bool hold);
// Stretched and affine drawing know eight of the methods, and sample smoothly for two of them.
bool stretches(BlendMethod method);
inline bool samplesSmoothly(BlendMethod method, uint32_t mode, bool hold) {
  return (mode & 15) != kSampleNearest && !hold && (method == BlendMethod::kCopy || method == BlendMethod::kAddAlpha);
}

inline bool overlap(const PixelArea& source, const Rect& read, const PixelArea& to, const Rect& written) {
  return source.pixels == to.pixels && !read.intersected(written).empty();
}

// A source that stays as it is while it is drawn onto itself.
class SteadySource {
 public:
  SteadySource(const PixelArea& source, bool overwritten) : picture_(source) {
    if (!overwritten) return;
    const size_t size = (source.height - 1) * source.pitch + source.width * sizeof(uint32_t);
    copy_.reset(new (std::nothrow) uint8_t[size]);
    if (!copy_) return;  // drawn all the same, with what has just been written showing
    std::memcpy(copy_.get(), source.pixels, size);
    picture_.pixels = copy_.get();
  }
  const PixelArea& operator*() const { return picture_; }
  const PixelArea* operator->() const { return &picture_; }

 private:
  PixelArea picture_;
  std::unique_ptr<uint8_t[]> copy_;
};

Drawn<int> CopyRect(EngineBitmap& to, EngineBitmap& from, int32_t x, int32_t y, const Rect* source, Plane plane);
Drawn<int> BltRect(EngineBitmap& to, EngineBitmap& from, int32_t x, int32_t y, const Rect* source, BlendMethod method,
                   uint8_t opacity, bool hold);

int setCopyKernels(const CopyKernelRecord& kernels);

void addFills(GraphicsLibrary& library);        // 2 to 7
void addCopies(GraphicsLibrary& library);       // 8, 9
void addStretches(GraphicsLibrary& library);    // 10
void addAffine(GraphicsLibrary& library);       // 11, 12
void addBlur(GraphicsLibrary& library);         // 13
void addChanges(GraphicsLibrary& library);      // 14 to 24
void addTransitions(GraphicsLibrary& library);  // 25, 26

}  // namespace vn
