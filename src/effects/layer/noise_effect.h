// "noise": the snow of an untuned television over both pages, new ten times a second, until it is removed.
#pragma once

#include "display/images/dib_surface.h"
#include "effects/effect_services.h"
#include "effects/layer/layer_effect.h"
#include "effects/layer/two_pages.h"
#include "objects/compositor/sprite.h"

namespace vn {

class NoiseEffect : public LayerEffect {
 public:
  explicit NoiseEffect(const EffectServices& services) : services_(services) {}

  std::string_view GetName() const override { return "noise"; }
  uint8_t GetKind() const override { return kScreenEffect; }
  // Opacity, priority, whether it is seen on the shown and on the prepared page. 0; 2, 3, 4 as LayerEffect::Start.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Control(const Args& args) override;  // whether it is seen on the page shown now, and on the other. 0

 private:
  void show();
  void draw();

  const EffectServices& services_;
  DibSurface noise_, picture_;
  TwoPages pages_;
  Sprite sprites_[2];
};

}  // namespace vn
