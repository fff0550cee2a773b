// "sp_panime": a sprite moves as a motion text says, once or again and again.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/layer_effect.h"
#include "effects/sprite/sprite_walk.h"

namespace vn {

class SpPanimeEffect : public LayerEffect {
 public:
  // `depths` are those that ApplyNow has set last.
  SpPanimeEffect(const EffectServices& services, std::shared_ptr<const SpriteDepths> depths);

  std::string_view GetName() const override { return "sp_panime"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The sprite, the text, milliseconds from point to point unless the text says more, whether it goes on for ever,
  // whether the game draws while idle. 0; -1 without time the end is shown already; 1 no such sprite; 2 a bad text.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override { walk_.ShowEnd(); }
  int32_t Control(const Args& args) override;  // 0: ends with the round. 0; others 1
  // Where the sprite ends: x, y, opacity (-1: it comes to no point, and keeps its place and look), depth (a
  // SplinePath::Depth), zoom and angle in turns as floats, the anchor, and as a float whether the way zooms or turns.
  // 0; 1 no way.
  int32_t Query(const Args& outs) override { return tellEnd(outs, walk_, {}); }

  // 0 and the two depths for the next motions; or another number, a sprite and a text whose end is shown, and then as
  // Query, without the last one. 0; 1 no such sprite; others: the text's.
  static int32_t ApplyNow(const Args& args, SpriteDepths& depths);
  static int32_t tellEnd(const Args& outs, const SpriteWalk& walk, Point moved);

 private:
  SpriteWalk walk_;
};

}  // namespace vn
