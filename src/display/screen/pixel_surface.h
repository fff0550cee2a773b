// A surface of the display: plain memory at a fixed address, with a pixel format of its own. It is never lost, and
// anything may read and write it at any time. Owned by the picture or canvas that shows through it.
#pragma once

#include <atomic>
#include <optional>

#include "display/bitmaps/pixel_store.h"
#include "display/kernels/pixel_format.h"
#include "platform/threads.h"

namespace vn {

// What the display shows, and every surface has that is made without a format.
inline constexpr PixelFormatInfo kDisplayFormat{32, 0xFF0000, 0xFF00, 0xFF, 0};

class PixelSurface {
 public:
  // False, and empty, for a side below 1, a depth other than 8, 16, 24 and 32 bits, or without memory.
  bool Create(int32_t width, int32_t height, const PixelFormatInfo& masks = kDisplayFormat);

  int32_t width() const { return width_; }
  int32_t height() const { return height_; }
  int32_t pitch() const { return pitch_; }
  uint8_t* pixels() { return store_.data(); }
  PixelFormat format() const { return format_; }
  const PixelFormatInfo& masks() const { return masks_; }
  Rect bounds() const { return {0, 0, width_, height_}; }
  // To be written; `part` lies inside the bounds.
  PixelArea area(const Rect& part) {
    touch();
    return PixelArea::of(pixels(), pitch_, masks_.bits / 8, part);
  }
  // Another number after every change; whoever keeps the pixels' address tells of them by touch().
  uint32_t edition() const { return edition_; }
  void touch() { edition_ = ++editions_; }

  // Without a rectangle: everything. Of an 8-bit surface the red value is the index. False: there is nothing to fill.
  bool Fill(uint8_t red, uint8_t green, uint8_t blue, uint8_t alpha = 0, const Rect* rect = nullptr);
  // The pixels of `part`, which lies inside the bounds, as 0x00RRGGBB.
  void Read32(const Rect& part, PixelArea to);

 private:
  PixelStore store_;
  PixelFormatInfo masks_;
  PixelFormat format_ = FormatUnknown;
  int32_t width_ = 0, height_ = 0, pitch_ = 0;
  uint32_t edition_ = 0;
  inline static std::atomic<uint32_t> editions_ = 0;  // of all surfaces, so that none has one twice
};

// A picture (EngineBitmap) whose pixels lie in such a surface implements this too.
class PixelSurfaceHolder {
 public:
  virtual ~PixelSurfaceHolder() = default;
  virtual PixelSurface* GetSurface() = 0;      // null: none yet
  virtual Lock* GetLock() { return nullptr; }  // to be held while another thread may write there
};

// Clips a transfer between pictures. With a size the source is stretched to it and cut in proportion.
struct BlitRects {
  Rect from, to;
};
std::optional<BlitRects> ClipBlitRect(int32_t x, int32_t y, const Rect& from, const Rect& clip,
                                      const Size* size = nullptr);

}  // namespace vn
