// "bg_panime": the view of a background moves as a motion text says; or all that the page shows is made one picture
// first, and that moves.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/effect_background.h"
#include "effects/layer/layer_effect.h"
#include "effects/layer/path_walk.h"

namespace vn {

class BgPanimeEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "bg_panime"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // The text; milliseconds from point to point unless the text says more; whether the background colour fills what the
  // picture leaves (65535: no, and none of the next three); whether the page's sprites become part of the picture, and
  // those over them too; whether it goes on for ever; whether the game draws while idle. 0; -1 without time the end is
  // shown already; 1 no page; 2 a bad text, or no background; 3, 5 no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Query(const Args& outs) override;  // x and y of the end. 0; 1, 2 the text leads nowhere

  // Shows the end of a text: the page, the text, and then as Query. 0; -1 no page; others: the text's.
  static int32_t ApplyNow(const Args& args);

 private:
  bool lost() const;
  void show(Point at);

  EffectBackground background_;
  PathWalk way_;
  std::unique_ptr<DibSurface> composed_;  // null: the background's own image moves
  Weak<DrawStage> hidden_;                // whose sprites are part of that picture
  bool fills_ = false, hidesSecond_ = false;
  Point origin_;  // where the composed picture stands still
};

}  // namespace vn
