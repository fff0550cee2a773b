// "sp_cfade": one sprite takes the place of another. Where both overlap, the old picture changes straight into the new
// one; else one fades out, which leaves it with an opacity of 0, while the other fades in up to its own. Whoever begins
// the effect hands it the old sprite to keep.
#pragma once

#include "effects/layer/layer_effect.h"
#include "effects/sprite/picture_fade.h"
#include "objects/compositor/sprite.h"

namespace vn {

class SpCfadeEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "sp_cfade"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The new sprite, the old one, the priority at which both are drawn meanwhile, milliseconds, whether the game draws
  // while idle. 0; 2 the new one is no sprite; 3 neither has a picture; 4 the new one stands on no stage, or no page; 5
  // no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  bool Replaces() const override { return true; }
  bool Uses(const Watched* object) const override { return object && (object == old_.get() || object == new_.get()); }

 private:
  int compose(StageCanvas* page, uint32_t priority);
  void show(uint8_t level);

  Weak<Sprite> old_, new_;
  bool fadesOld_ = false, fadesNew_ = false;     // they have a picture, and it can be seen
  uint8_t oldOpacity_ = 255, newOpacity_ = 255;  // from which the old one fades, and to which the new one does
  struct Composite {
    DibSurface copies[2];  // of pictures whose own alpha does not tell all
    PictureFade fade;
    Sprite sprite;  // shows it
  };
  std::unique_ptr<Composite> composite_;  // null: both fade by themselves
  uint32_t duration_ = 1, start_ = 0;
  bool started_ = false;
};

}  // namespace vn
