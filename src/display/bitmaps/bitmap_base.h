// What all picture kinds share: size, colour key, clip rectangle, placement offset and the owner's word.
#pragma once

#include "display/bitmaps/engine_bitmap.h"

namespace vn {

class BitmapBase : public EngineBitmap {
 public:
  int32_t GetWidth() const override { return width_; }
  int32_t GetHeight() const override { return height_; }
  int32_t GetPitch() const override { return pitch_; }
  Rect GetFullRect() const override { return {0, 0, GetWidth(), GetHeight()}; }
  uint8_t* GetRowPointer(int32_t y) override;
  uint32_t GetColorKey() const override { return colorKey_; }
  int ClearColorKey() override;
  bool SetClipRect(const Rect* rect) override;
  Rect GetClipRect() const override { return clip_; }
  bool ClipToClip(Rect& rect) const override;
  int32_t GetOffsetX() const override { return offset_.x; }
  int32_t GetOffsetY() const override { return offset_.y; }
  void SetOffsetX(int32_t x) override { offset_.x = x; }
  void SetOffsetY(int32_t y) override { offset_.y = y; }
  void SetUserWord(uint32_t value) override { userWord_ = value; }
  uint32_t GetUserWord() const override { return userWord_; }

  // Writes a key as it stands, without looking for it in a palette.
  void SetRawColorKey(uint32_t key) { colorKey_ = key; }

 protected:
  int keySet(uint32_t key) {
    colorKey_ = key;
    return key == kNoColorKey ? 1 : 0;
  }

  int32_t width_ = 0, height_ = 0, pitch_ = 0;
  uint32_t colorKey_ = kNoColorKey;
  Rect clip_;
  Point offset_;
  uint32_t userWord_ = 0;
};

}  // namespace vn
