// The menu that pops up at the pointer in a text scene and offers all that the bar does, and the end of the game. Its
// layout and background are the game's. ButtonBar opens it.
#pragma once

#include <array>
#include <cstdint>

#include "display/images/dib_surface.h"
#include "effects/sprite/sp_fade_effect.h"
#include "objects/compositor/sprite.h"
#include "objects/widgets/surface_object_base.h"

namespace vn {

class NvsScene;

class SystemMenu {
 public:
  explicit SystemMenu(NvsScene& scene) : scene_(scene) {}

  // What the player has chosen: an action of the bar, kQuit, or one of these.
  enum Result : int32_t { kUnwinds = -2, kNothing = -1, kQuit = 100 };
  int32_t Run();

 private:
  static constexpr int kItems = 12;

  bool create();
  Point place(bool& moved) const;
  void enableItems();
  int fade(bool in);  // 0; -1 unwind
  int32_t choose(bool keyCame);

  NvsScene& scene_;
  std::array<Weak<SurfaceObjectBase>, kItems> items_;
  DibSurface picture_;
  Sprite base_;
  Weak<SpFadeEffect> fade_;
};

}  // namespace vn
