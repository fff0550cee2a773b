#include "objects/widgets/push_button.h"

namespace vn {

int PushButton::Setup(const StagePlace& place, const Rect& bounds, const Colors& colors) {
  if (!place.list || bounds.empty()) return 1;
  setDrawList(place.list);
  const auto take = [](uint32_t& color, uint32_t wanted) {
    if (wanted != kAsBefore) color = wanted;
  };
  take(colors_.idle, colors.idle);
  take(colors_.hover, colors.hover);
  take(colors_.pressed, colors.pressed);
  face_.Setup(clampTo32(bounds.width()), clampTo32(bounds.height()), colors_.idle, bounds.left, bounds.top);
  showState();
  return SetPriority(place.priority, place.tag, true);
}

int PushButton::Resize(Size size) {
  if (!drawList()) return 1;
  face_.SetSize(size.width < 1 ? GetWidth() : size.width, size.height < 1 ? GetHeight() : size.height);
  return 0;
}

void PushButton::showState() {
  const ButtonState state = GetState();
  face_.SetColorArgb(state == ButtonState::kHover     ? colors_.hover
                     : state == ButtonState::kPressed ? colors_.pressed
                                                      : colors_.idle);
}

}  // namespace vn
