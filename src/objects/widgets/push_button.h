// A region over a picture that can be clicked: a rectangle of see-through colour, which tells what pointer and keys do
// to it. The factory owns it.
#pragma once

#include "objects/compositor/color_rect_sprite.h"
#include "objects/widgets/button_base.h"

namespace vn {

class PushButton : public ButtonBase {
 public:
  static constexpr uint32_t kAsBefore = 0xFFFFFFFF;
  struct Colors {  // 0xAARRGGBB, where the alpha is an opacity
    uint32_t idle = 0, hover = 0x400080FF, pressed = 0x40FF8000;
  };
  // May be repeated; colours can stay as they are. 0; 1: no list or no size, and nothing has changed.
  int Setup(const StagePlace& place, const Rect& bounds, const Colors& colors);
  int Resize(Size size);  // a side below 1 stays as it is. 0; 1: it is not set up

  UiKind GetType() const override { return UiKind::kPushButton; }
  DrawNode* GetSprite(int32_t) override { return &face_; }
  int32_t GetWidth() const override { return face_.Width(); }
  int32_t GetHeight() const override { return face_.Height(); }
  bool HitTest(int32_t x, int32_t y) override { return face_.GetDestRect().contains(Point{x, y}); }

 protected:
  DrawNode& node() override { return face_; }
  void showState() override;

 private:
  Colors colors_;
  ColorRectSprite face_;
};

}  // namespace vn
