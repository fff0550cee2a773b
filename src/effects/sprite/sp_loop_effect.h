// "sp_loop": a picture scrolls behind a window and joins itself where it ends. Two sprites show it, the second one what
// stands behind the join.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"
#include "objects/compositor/sprite.h"

namespace vn {

class DrawStage;

class SpLoopEffect : public LayerEffect {
 public:
  explicit SpLoopEffect(const EffectServices& services) : services_(services) {}

  struct Look {
    Point at;
    int32_t length = 0;  // of the window in the direction of the way; below 1: as the picture
    uint8_t opacity = 255;
    uint32_t priority = 0;
    ScrollDirection direction;
    uint32_t period = 2000;
    int32_t rounds = 0;  // 0: until told to end
  };
  // The picture belongs to the caller. 0; 2 the window is longer than the picture, or there is none.
  int Setup(DrawStage& stage, DibSurface* picture, const Look& look);
  void Show(bool seen);
  void End() { time_.End(); }  // with the round

  std::string_view GetName() const override { return "sp_loop"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // A picture's name, then as in Look: x, y, length, opacity, priority, direction, milliseconds, rounds; whether the
  // game draws while idle. 0; 1 no page; 2 the picture cannot be read, or is too short.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  // 0 ends with the round; 1 and a flag: whether it is seen; 2 and the place of the window; 3 and the opacity. 0; 1 it
  // has no stage.
  int32_t Control(const Args& args) override;

 private:
  void place(uint32_t time);

  const EffectServices& services_;
  std::unique_ptr<DibSurface> own_;
  Weak<DibSurface> picture_;
  Sprite sprites_[2];
  Point at_;
  int32_t length_ = 0;
  ScrollDirection direction_;
  LoopTime time_;
  int32_t place_ = -1;  // of the last frame; below 0: it must be drawn anew
  bool seen_ = true;
};

}  // namespace vn
