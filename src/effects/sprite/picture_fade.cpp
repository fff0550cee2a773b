/*
 * Keeps one surface on which the first picture turns into the second. Begin draws the first and so
 * stands at level 0. Each Show with a new level draws afresh from both pictures, which must
 * therefore live on, as only weak pointers to them are kept.
 */
#include "effects/sprite/picture_fade.h"

#include <algorithm>

namespace vn {

int PictureFade::Begin(Size size, const Part& from, const Part& to) {
  if (const int code = surface.Create(size.width, size.height, 32, kPlainSurface)) return code;
  surface.setHasAlpha(true);
  from_ = from;
  to_ = to;
  level_ = 0;
  surface.Blt(from.picture.get(), from.at.x, from.at.y, &from.rect);
  return 0;
}

bool PictureFade::Show(uint8_t level) {
  if (level == level_ || !from_.picture || !to_.picture) return false;
  level_ = level;
  const Rect first = from_.place(), second = to_.place();
  surface.FillArgb(0, &second);
  surface.Blt(from_.picture.get(), first.left, first.top, &from_.rect);
  // What the second picture doesn't cover of the first only fades away.
  const int32_t top = std::clamp(second.top, first.top, first.bottom);
  const int32_t bottom = std::clamp(second.bottom, top, first.bottom);
  // With the first from 0 to 100 both ways and the second from 40 to 140, top is 40 and bottom
  // 100: the strip above is 100 by 40, the left one 40 by 60, and the others are empty.
  const Rect uncovered[] = {{first.left, first.top, first.right, top},
                            {first.left, top, std::min(second.left, first.right), bottom},
                            {std::max(second.right, first.left), top, first.right, bottom},
                            {first.left, bottom, first.right, first.bottom}};
  for (const Rect& part : uncovered) {
    if (!part.empty()) surface.BrightnessValues(255 - level, &part);
  }
  surface.FadeBlt(to_.picture.get(), level, second.left, second.top, &to_.rect);
  return true;
}

}  // namespace vn
