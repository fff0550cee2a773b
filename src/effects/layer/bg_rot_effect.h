// "bg_rot": a background turns and grows or shrinks about its middle.
#pragma once

#include "effects/layer/effect_background.h"
#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"

namespace vn {

class BgRotEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "bg_rot"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // The image's place, the angle (512 steps a turn), the scale as text (1), the acceleration as text (0), milliseconds.
  // 0; -1 without time the end is shown already; 1 no stage, or no such scale; 2 no background.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;

 private:
  EffectBackground background_;
  EasedTime time_;
  BackgroundView from_, to_;
};

}  // namespace vn
