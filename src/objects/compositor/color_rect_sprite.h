// A rectangle of one colour on a stage: painted at its opacity, added or subtracted. Panels, shades and flashes.
#pragma once

#include "objects/compositor/draw_node.h"

namespace vn {

class ColorRectSprite : public DrawNode {
 public:
  // How the colour goes onto the picture; kNothing draws nothing.
  enum Mode : uint8_t { kPaint = 0, kNothing = 1, kAdd = 2, kSubtract = 3 };

  // `color` is 0xAARRGGBB, where the alpha is the opacity. 0.
  int Setup(int32_t width, int32_t height, uint32_t color, int32_t x, int32_t y);
  void Reset();
  uint32_t color() const { return color_; }  // without the opacity

  // These are false when nothing has changed.
  bool SetColor(uint32_t color);  // keeps the opacity
  bool SetColorArgb(uint32_t color);
  bool SetSize(int32_t width, int32_t height);  // also when negative
  bool SetBounds(int32_t width, int32_t height, int32_t x, int32_t y);

  NodeKind GetKind() const override { return NodeKind::kColorRect; }
  int32_t Width() const override { return size_.width; }
  int32_t Height() const override { return size_.height; }
  int SetBlendMethod(uint8_t mode) override;                 // a Mode
  bool SetZoomSize(int32_t width, int32_t height) override;  // a side of 0: the rectangle's own
  bool HitTest(int32_t x, int32_t y, bool pixelTest) const override;
  int Draw(DibSurface* target, Rect* drawn) override;  // 2: the mode draws nothing; 3: not a surface of 32 bits
  void DrawClipped(DibSurface& target, const Rect& clip) override;

 protected:
  bool HasContent() const override { return size_.width != 0; }
  Rect ComputeDestRect() const override;

 private:
  int fill(DibSurface& target, const Rect& rect) const;

  uint32_t color_ = 0;
  Size size_, display_;
};

}  // namespace vn
