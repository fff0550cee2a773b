// "bg_zoom": the part of a background that fills the page grows or shrinks, like the view of a camera.
#pragma once

#include "effects/layer/effect_background.h"
#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"

namespace vn {

class BgZoomEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "bg_zoom"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // The centre in the image, the zoom as text (1), the acceleration as text (0), milliseconds. 0; -1 without time the
  // end is shown already; 1 no stage, or no such zoom; 2 no background.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Query(const Args& outs) override;  // the part that is shown at the end: x, y, width, height. 0

  // Shows the end of a zoom: the page, then as Start without acceleration and time, then as Query. -1: no page.
  static int32_t ApplyNow(const Args& args);

 private:
  EffectBackground background_;
  EasedTime time_;
  Rect from_, to_;
  BackgroundView fromTurn_, toTurn_;  // of an image that was turned
};

}  // namespace vn
