// "sp_movie": a movie as a sprite on a page. It appears with its first picture and goes when it stops.
#pragma once

#include "effects/effect_services.h"
#include "effects/layer/layer_effect.h"
#include "objects/compositor/film_canvas_movie.h"

namespace vn {

class DrawStage;

class SpMovieEffect : public LayerEffect {
 public:
  explicit SpMovieEffect(const EffectServices& services) : movie_(services.movies) {}
  ~SpMovieEffect() override { Finish(); }

  std::string_view GetName() const override { return "sp_movie"; }
  uint8_t GetKind() const override { return kSpriteEffect; }
  // The movie's name; whether it fills the page; x, y; priority (of one that fills the page, 0 is before everything);
  // whether it repeats; whether the game draws while idle. 0; 1 no page or no name; 2 no stage; 3 it does not open.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Control(const Args& args) override;  // 0: it ends with this round. 0; 1 there is no such operation
  bool Uses(const Watched* object) const override;  // its page's stage

 private:
  void hideBackground(bool hidden);

  FilmCanvasMovie movie_;
  Weak<DrawStage> stage_;
  bool front_ = false, hidesBackground_ = false;
};

}  // namespace vn
