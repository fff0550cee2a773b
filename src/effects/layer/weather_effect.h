// "paper", "light", "snow" and "rain": particles that cross both pages, in steps of 80 milliseconds. Told to end, the
// effect lets those that are on their way leave the screen.
#pragma once

#include <memory>
#include <vector>

#include "display/images/dib_surface.h"
#include "effects/effect_services.h"
#include "effects/layer/layer_effect.h"
#include "effects/layer/two_pages.h"

namespace vn {

// What makes one weather differ from another. Sizes and speeds are in pixels a step.
struct Weather {
  std::string_view name;
  const char* pictures;  // their names, with a place for the number; null: streaks of one colour
  int kinds;             // of particles: the later ones are nearer, larger and faster
  int frames;            // of a particle's picture, side by side
  bool rises, flickers;
  double launchChance;  // of a particle that waits, in every step
  double drift;         // how much the wind may change in a step; 0: there is none
  double mostSpeed, mostWind;
};
extern const Weather kPaper, kLight, kSnow, kRain;

class WeatherEffect : public LayerEffect {
 public:
  WeatherEffect(const EffectServices& services, const Weather& weather);
  ~WeatherEffect() override;

  std::string_view GetName() const override { return weather_.name; }
  uint8_t GetKind() const override { return kScreenEffect; }
  // Count, priority of the first kind, distance to that of the last kind, whether all begin at once at random heights,
  // a factor of the speed as text, whether they are seen on the shown and on the prepared page. 0; 1 no page or no
  // particles; 2, 3, 4 as LayerEffect::Start.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  // 0: ends when all have left. Others: whether they are seen on the page shown now, and on the other. 0.
  int32_t Control(const Args& args) override;

 private:
  struct Particle;
  double fraction();
  int32_t choose(int32_t count);
  void create(Particle& particle, int kind, uint32_t priority);
  void launch(Particle& particle, bool scatter);
  void enter(Particle& particle);
  void move(Particle& particle);
  void place(Particle& particle);
  void showFrame(Particle& particle);
  void show(Particle& particle);

  const Weather& weather_;
  const EffectServices& services_;
  TwoPages pages_;
  std::vector<std::unique_ptr<DibSurface>> pictures_;
  std::vector<Particle> particles_;
  double speed_ = 1;
  bool ending_ = false;
};

}  // namespace vn
