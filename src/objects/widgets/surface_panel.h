// A picture on the screen that is painted piece by piece: the base of controls that draw themselves.
#pragma once

#include "objects/compositor/sprite.h"
#include "objects/widgets/drawn_object.h"

namespace vn {

class SurfacePanel : public DrawnObject {
 public:
  UiKind GetType() const override { return UiKind::kSurfacePanel; }
  int32_t GetWidth() const override { return sprite_.Width(); }
  int32_t GetHeight() const override { return sprite_.Height(); }
  Sprite* GetSprite(int32_t) override { return &sprite_; }
  DibSurface* GetPicture(int32_t) override { return &picture_; }
  bool HitTest(int32_t x, int32_t y) override { return sprite_.HitTest(x, y, true); }
  void OnFocusGained(UiObject* previous, bool forward) override;

 protected:
  DrawNode& node() override { return sprite_; }

  DibSurface picture_;
  Sprite sprite_;
};

}  // namespace vn
