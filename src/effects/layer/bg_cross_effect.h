// "bg_cross": a background fades into that of the other page and back, again and again.
#pragma once

#include "effects/layer/effect_background.h"
#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"

namespace vn {

class BgCrossEffect : public LayerEffect {
 public:
  std::string_view GetName() const override { return "bg_cross"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // Milliseconds there and back, how often (0: until told to end), which picture is kept as it is now, also when its
  // page gets another one (1 the second, 2 the first), whether it is drawn on the other page, whether the game draws
  // while idle. 0; 1 no background; 3 none on the other page; 4 they differ in size; 5 no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override { background_.ReturnCopy(); }
  int32_t Control(const Args&) override {  // ends when the first picture is whole again. 0
    time_.End();
    return 0;
  }

 private:
  void draw(uint32_t time);

  EffectBackground background_, other_;
  struct Kept {
    std::unique_ptr<DibSurface> picture;
    Point at;
    EffectBackground::Seen seen() const { return {picture.get(), at}; }
  };
  Kept keptFirst_, keptSecond_;  // at most one of them
  LoopTime time_;
  int32_t level_ = -1;  // of the last frame
};

}  // namespace vn
