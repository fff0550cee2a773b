// "quake": shakes the background of one page or of both, for a time or until it is told to end.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/effect_background.h"
#include "effects/layer/layer_effect.h"
#include "effects/shake.h"

namespace vn {

class QuakeEffect : public LayerEffect {
 public:
  explicit QuakeEffect(const EffectServices& services) : services_(services) {}

  std::string_view GetName() const override { return "quake"; }
  uint8_t GetKind() const override { return kScreenEffect; }
  // The five words of a Shake; whether the background colour fills what the picture leaves, whether the shown and the
  // prepared page shake, whether the game draws while idle. 0; 1 a page or its stage is missing.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override { shake({}, false); }
  int32_t Control(const Args& args) override;  // 0: one without a duration ends, with its period. 0

 private:
  void shake(Point by, bool fill);

  const EffectServices& services_;
  std::vector<EffectBackground> backgrounds_;  // that shake
  Shake shake_;
  bool fills_ = false, endless_ = false, ending_ = false;
};

}  // namespace vn
