// "bg_rast" and "bg_haze": a background wavers. The first shifts its rows along a sine that travels up the picture, the
// second shifts rows and columns as heated air does. Both swell, stay for a time or until they are told to end, and
// fade.
#pragma once

#include <vector>

#include "effects/layer/effect_background.h"
#include "effects/layer/layer_effect.h"

namespace vn {

class BgWaveEffect : public LayerEffect {
 public:
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // What the wave is like, in three words; then milliseconds of staying (0: until told to end), of swelling and of
  // fading, whether the background colour fills what the picture leaves (else the picture stands behind), whether the
  // game draws while idle. 0; 2 no background; 3 its view is in use; 4 no memory; 5 it has another depth; 6 no such
  // wave.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Control(const Args&) override;  // fades out. 0; 1 it does so already
  int32_t Query(const Args&) override { return phase_; }
  int32_t TakeOver(const LayerEffect& other) override;  // 0; 1 another kind of effect

 protected:
  virtual bool takeWave(const Args& args) = 0;  // the first three words
  virtual bool takeWave(const BgWaveEffect& other) = 0;
  virtual int32_t length() const = 0;  // of the wave
  // From where a row gets its pixels, when the wave has travelled to `place`.
  virtual Point sourceOf(int32_t place, int32_t row, double strength) const = 0;

  uint32_t period_ = 1;  // milliseconds in which the wave travels once through its length

 private:
  enum Phase : uint8_t { kSwelling = 0, kStaying = 1, kToldToEnd = 2, kFading = 3 };
  double strengthAt(uint32_t time);  // below 0: over
  bool draw();

  EffectBackground background_;
  uint32_t stay_ = 0, swell_ = 0, fade_ = 0;
  bool fills_ = false, started_ = false;
  Phase phase_ = kSwelling;
  uint32_t start_ = 0, fadeStart_ = 0;
  double fadeFrom_ = 1;   // the strength with which the fading began
  double strength_ = -1;  // of the last frame, as the next one
  int32_t place_ = -1;
};

class BgRastEffect : public BgWaveEffect {
 public:
  std::string_view GetName() const override { return "bg_rast"; }

 private:
  bool takeWave(const Args& args) override;  // pixels to either side, rows of a wave, milliseconds of its way
  bool takeWave(const BgWaveEffect& other) override;
  int32_t length() const override { return 512; }
  Point sourceOf(int32_t place, int32_t row, double strength) const override;

  int32_t size_ = 0, rows_ = 1;
};

class BgHazeEffect : public BgWaveEffect {
 public:
  std::string_view GetName() const override { return "bg_haze"; }

 private:
  // A text with the frequency, phase and pixels of each wave in parentheses; rows after which all begin anew,
  // milliseconds of their way.
  bool takeWave(const Args& args) override;
  bool takeWave(const BgWaveEffect& other) override;
  int32_t length() const override { return static_cast<int32_t>(shifts_.size()); }
  Point sourceOf(int32_t place, int32_t row, double strength) const override;

  std::vector<int32_t> shifts_;
};

}  // namespace vn
