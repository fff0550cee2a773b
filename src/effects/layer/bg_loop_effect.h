// "bg_loop": a background scrolls in one direction and joins itself where it ends.
#pragma once

#include "effects/layer/effect_background.h"
#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"

namespace vn {

class BgLoopEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "bg_loop"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // The direction in which the picture moves (0 left, 1 right, 2 up, 3 down), milliseconds of a round, how many rounds
  // (0: until told to end), whether the game draws while idle. One that is smaller than the page moves with what lies
  // beside it. 0; 1 no background; 2 no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override { background_.ReturnCopy(); }
  int32_t Control(const Args& args) override;  // 0: ends with the round. 0

 private:
  void draw(uint32_t time);
  EffectBackground::Seen ring();

  EffectBackground background_;
  ScrollDirection direction_;
  LoopTime time_;
  int32_t place_ = -1;  // of the last frame
};

}  // namespace vn
