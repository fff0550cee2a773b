// "sp_gfade": a sprite is uncovered from one edge, with a soft border that runs over it.
#pragma once

#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"
#include "objects/compositor/sprite.h"

namespace vn {

class SpGfadeEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "sp_gfade"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The sprite, milliseconds, the edge where it begins (0 left, 1 right, 2 top, 3 bottom), pixels of the border, the
  // acceleration as text, with which the game also draws while idle. 0; -1 without time the sprite is shown already; 1
  // no such sprite; 3 no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;

 private:
  void show(int32_t way);
  uint32_t weight(int32_t way, int32_t place) const;

  Weak<Sprite> sprite_;
  Weak<DibSurface> image_;  // that the sprite shows again at the end
  uint8_t blendMethod_ = 0;
  DibSurface picture_;  // shows how much of it is uncovered
  EasedTime time_;
  uint8_t edge_ = 0;
  int32_t border_ = 0;
  int32_t way_ = 0;  // of the border's front, in the last frame
};

}  // namespace vn
