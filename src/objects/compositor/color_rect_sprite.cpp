#include "objects/compositor/color_rect_sprite.h"

#include "display/images/dib_surface.h"
#include "display/kernels/blend_tables.h"
#include "objects/compositor/draw_list.h"

namespace vn {

int ColorRectSprite::Setup(int32_t width, int32_t height, uint32_t color, int32_t x, int32_t y) {
  size_ = {width, height};
  display_ = {};
  x_ = x;
  y_ = y;
  opacity_ = static_cast<uint8_t>(color >> 24);
  color_ = color & 0xFFFFFF;
  UpdateDestRect();
  return 0;
}

void ColorRectSprite::Reset() {
  blendMethod_ = kPaint;
  opacity_ = 255;
  size_ = display_ = {};
  UpdateDestRect();
}

bool ColorRectSprite::SetColor(uint32_t color) {
  color &= 0xFFFFFF;
  if (color == color_) return false;
  color_ = color;
  SetDirty(true);
  return true;
}

bool ColorRectSprite::SetColorArgb(uint32_t color) {
  const auto opacity = static_cast<uint8_t>(color >> 24);
  const bool changed = opacity != opacity_;
  SetOpacity(opacity);
  return SetColor(color) || changed;
}

bool ColorRectSprite::SetSize(int32_t width, int32_t height) {
  if (width < 0 || height < 0 || size_ == Size{width, height}) return false;
  size_ = {width, height};
  display_ = {};
  UpdateDestRect();
  return true;
}

bool ColorRectSprite::SetBounds(int32_t width, int32_t height, int32_t x, int32_t y) {
  const bool moved = SetPosition(x, y);
  return SetSize(width, height) || moved;
}

int ColorRectSprite::SetBlendMethod(uint8_t mode) {
  if (mode > kSubtract) return 1;
  if (mode != blendMethod_) {
    blendMethod_ = mode;
    SetDirty(true);
  }
  return 0;
}

bool ColorRectSprite::SetZoomSize(int32_t width, int32_t height) {
  if (display_ == Size{width, height}) return false;
  display_ = {width, height};
  UpdateDestRect();
  return true;
}

Rect ColorRectSprite::ComputeDestRect() const {
  return Rect::at(x_, y_, display_.width ? display_.width : size_.width,
                  display_.height ? display_.height : size_.height);
}

bool ColorRectSprite::HitTest(int32_t x, int32_t y, bool) const {
  return HasContent() && destRect_.contains(Point{x, y});
}

// 0; 1: not a surface of 32 bits; 2: the mode draws nothing.
int ColorRectSprite::fill(DibSurface& target, const Rect& rect) const {
  const auto red = static_cast<uint8_t>(color_ >> 16), green = static_cast<uint8_t>(color_ >> 8),
             blue = static_cast<uint8_t>(color_);
  const uint8_t* scaled = BlendProduct[opacity_];
  switch (blendMethod_) {
    case kPaint:
      return target.FillColor(red, green, blue, opacity_, &rect);
    case kAdd:
      return target.AddColor(scaled[red], scaled[green], scaled[blue], &rect);
    case kSubtract:
      return target.SubColor(scaled[red], scaled[green], scaled[blue], &rect);
    default:
      return 2;
  }
}

int ColorRectSprite::Draw(DibSurface* target, Rect* drawn) {
  if (!IsVisible() || opacity_ == 0 || !HasContent()) return 0;
  if (!target) return 1;
  if (const int code = fill(*target, destRect_)) return code == 2 ? 2 : 3;
  ReportDrawn(*target, drawn);
  return 0;
}

void ColorRectSprite::DrawClipped(DibSurface& target, const Rect& clip) {
  const Rect part = destRect_.intersected(clip);
  if (!part.empty()) fill(target, part);
}

}  // namespace vn
