// The interface of every picture: what the graphics-operations library and all drawing code see. A 32-bit pixel is
// 0xAARRGGBB, an 8-bit pixel an index into a palette; rows run top-down.
#pragma once

#include <cstdint>

#include "base/rect.h"
#include "base/weak.h"
#include "display/kernels/area.h"

namespace vn {

// The numbers are what scripts see and choose by.
enum class BitmapKind : uint8_t {
  kSurfaceImage = 0,  // pixels of a display surface
  kTextImage = 1,     // text drawn into a display surface
  kYmgImage = 2,
  kRestorableTextImage = 3,
  kDib = 4,  // DibImage and DibSurface
  kMemoryBitmap = 5,
  kMovieFrame = 6,
  kCanvasImage = 7,
  kCanvasObject = 8,
  kSceneOverlayCanvas = 9,
  kScenePlainCanvas = 10
};

class EngineBitmap : public Watched {
 public:
  virtual BitmapKind GetKind() const = 0;
  virtual int32_t GetWidth() const = 0;
  virtual int32_t GetHeight() const = 0;
  virtual int32_t GetPitch() const = 0;  // bytes from row to row
  virtual int32_t GetBits() const = 0;   // 8 or 32
  virtual Rect GetFullRect() const = 0;
  virtual uint8_t* GetPixels() = 0;                                 // null when there are none that can be addressed
  virtual uint8_t* GetRowPointer(int32_t y) = 0;                    // null outside
  virtual int SetColorKeyRGB(uint8_t r, uint8_t g, uint8_t b) = 0;  // 1 when the key is none afterwards, else 0
  virtual int SetColorKeyAt(int32_t x, int32_t y) = 0;
  virtual uint32_t GetColorKey() const = 0;  // 0x00RRGGBB or a palette index; kNoColorKey for none
  virtual int ClearColorKey() = 0;
  virtual bool SetClipRect(const Rect* rect) = 0;  // null: everything; an empty one is refused
  virtual Rect GetClipRect() const = 0;            // always inside the picture
  virtual bool ClipToClip(Rect& rect) const = 0;   // false when nothing is left
  // The placement offset that the picture's file carries, and a word for the owner; the picture never uses them.
  virtual int32_t GetOffsetX() const = 0;
  virtual int32_t GetOffsetY() const = 0;
  virtual void SetOffsetX(int32_t x) = 0;
  virtual void SetOffsetY(int32_t y) = 0;
  virtual void SetUserWord(uint32_t value) = 0;
  virtual uint32_t GetUserWord() const = 0;
};

}  // namespace vn
