/*
 * Steps the owning scroll bar while the left button is held, and paints a triangular arrow. A
 * press takes the button from hover to pressed, and letting go takes it back; each step goes
 * through Activate to the owner.
 */
#include "objects/widgets/scroll_arrow_button.h"

#include "framework/mouse_input.h"
#include "objects/widgets/scroll_bar.h"
#include "platform/threads.h"

namespace vn {

bool ScrollArrowButton::OnPointerButtons(int32_t, int32_t, const MouseInput& mouse) {
  if (GetState() == ButtonState::kHover) {
    // Letting go leaves the old time in place, so it is dropped here; the test for the pressed
    // state below relies on it.
    repeat_.reset();
    if (!mouse.IsPressed(MouseInput::kLeft)) return false;
    SetState(ButtonState::kPressed);
    repeat_ = now() + ScrollBar::kFirstRepeat;
    Activate();
    return true;
  }
  if (GetState() != ButtonState::kPressed || !repeat_) return false;
  if (!mouse.IsDown(MouseInput::kLeft)) {
    SetState(ButtonState::kHover);
  } else if (hasCome(*repeat_, now())) {
    // Counted from now and not from the time that was due, so a late call makes one step instead
    // of catching up.
    repeat_ = now() + ScrollBar::kNextRepeat;
    Activate();
  }
  return true;
}

bool ScrollArrowButton::Activate() {
  owner_.ScrollLine(direction_ == kDown || direction_ == kRight);
  return SurfaceSprite::Activate();
}

void ScrollArrowButton::DrawFace(DibSurface& surface, const Rect& face, bool disabled) {
  if (disabled) drawArrow(surface, face.moved(1, 1), direction_, 0xFFFFFF);  // engraved
  drawArrow(surface, face, direction_, disabled ? 0x808080 : color_);
}

void drawArrow(DibSurface& surface, const Rect& place, ScrollArrowButton::Direction direction, uint32_t color) {
  const bool vertical = direction <= ScrollArrowButton::kDown;
  const bool backwards = direction == ScrollArrowButton::kUp || direction == ScrollArrowButton::kLeft;
  const int64_t along = vertical ? place.height() : place.width(), across = vertical ? place.width() : place.height();
  // In a place of 9 by 9, kDown gives three lines around column 4: one pixel in row 5, three in
  // row 4, five in row 3. kUp puts the single pixel in row 3.
  const int64_t lines = (along + 2) / 3, middle = (across - 1) / 2;
  for (int64_t line = 0; line < lines; line++) {
    const int64_t at = along / 3 + (backwards ? line : lines - 1 - line);
    const Rect strip = vertical ? Rect::at(place.left + middle - line, place.top + at, 2 * line + 1, 1)
                                : Rect::at(place.left + at, place.top + middle - line, 1, 2 * line + 1);
    const Rect seen = strip.intersected(place);
    if (!seen.empty()) surface.FillArgb(color, &seen);
  }
}

}  // namespace vn
