// The arrow at an end of a scroll bar: steps it when it is pressed, and again and again while it is held. Without a
// picture it paints itself. The scroll bar owns it.
#pragma once

#include "objects/widgets/surface_sprite.h"

namespace vn {

class ScrollBar;

class ScrollArrowButton : public SurfaceSprite {
 public:
  enum Direction : uint8_t { kUp, kDown, kLeft, kRight };

  ScrollArrowButton(YgpPluginHost& pictures, ScrollBar& owner, Direction direction, uint32_t color)
      : SurfaceSprite(pictures), owner_(owner), direction_(direction), color_(color) {}

  bool OnPointerButtons(int32_t x, int32_t y, const MouseInput& mouse) override;
  bool Activate() override;

 protected:
  void DrawFace(DibSurface& surface, const Rect& face, bool disabled) override;

 private:
  ScrollBar& owner_;
  const Direction direction_;
  const uint32_t color_;            // of the painted arrow
  std::optional<uint32_t> repeat_;  // when the next step comes, while the mouse holds it
};

// Fills the triangle line by line, from its point on.
void drawArrow(DibSurface& surface, const Rect& place, ScrollArrowButton::Direction direction, uint32_t color);

}  // namespace vn
