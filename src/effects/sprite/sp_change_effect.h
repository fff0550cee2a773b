// "sp_change": a sprite takes the place of another one while it moves as a motion text says. It is there at once, or at
// the end of the old one's way, or the old picture fades into the new one on the way. Pictures keep their place by the
// offset that they carry: where they stand when they stand at home. Whoever begins the effect hands it the old sprite
// to keep.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/layer_effect.h"
#include "effects/sprite/picture_fade.h"
#include "effects/sprite/sp_panime_effect.h"
#include "effects/sprite/sprite_walk.h"

namespace vn {

class SpChangeEffect : public LayerEffect {
 public:
  SpChangeEffect(const EffectServices& services, std::shared_ptr<const SpriteDepths> depths);

  std::string_view GetName() const override { return "sp_change"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The new sprite, the old one, the text, a Mode, the priority of what fades, whether the picture grows or shrinks
  // from the old width to the new one, milliseconds from point to point, whether the game draws while idle. 0; 1 one of
  // the sprites is missing or on no stage; 2 the old one is stretched; 3 a bad text; 4 no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  bool Replaces() const override { return true; }
  bool Uses(const Watched* object) const override { return object && (object == old_.get() || object == new_.get()); }
  int32_t Query(const Args& outs) override;  // as SpPanimeEffect, of the new sprite

 private:
  enum Mode : uint8_t { kSwitchFirst = 0, kSwitchLast = 1, kFade = 2, kFadeBack = 3 };
  struct Pictures;
  void followOld(const Pictures& given);
  int compose(const Pictures& given, uint32_t priority);
  void alignStarts(const Pictures& given);
  void endAsNew(const Pictures& given, std::string_view motion);
  void alignEnds(const Pictures& given);
  void begin();
  void show(const PathWalk::Place& place, uint32_t elapsed);

  SpriteWalk walk_;  // of the sprite that is seen moving
  Weak<Sprite> old_, new_;
  struct Composite {
    DibSurface scaled;     // the narrower picture at the other one's width
    DibSurface copies[2];  // of pictures whose own alpha does not tell all
    PictureFade fade;
    Sprite sprite;  // shows it
  };
  std::unique_ptr<Composite> composite_;  // null: the pictures don't fade
  Mode mode_ = kSwitchFirst;
  bool zooms_ = false;
  double ratio_ = 1;  // of the widths, between which the zoom changes
  Point anchor_;      // of the new picture, about which it is turned at the end
  // By how much the sprite that moves stands beside its way at the beginning and at the end, and the new one then.
  Point lead_, drift_, end_;
  uint32_t start_ = 0;
  bool started_ = false;
};

}  // namespace vn
