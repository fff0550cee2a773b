// "bg_blur": a background, or another picture, is zoomed, turned or moved along points, and every frame is drawn over
// the last one: what moves leaves a trail.
#pragma once

#include <vector>

#include "base/spline.h"
#include "effects/effect_services.h"
#include "effects/layer/effect_background.h"
#include "effects/layer/effect_time.h"
#include "effects/layer/layer_effect.h"

namespace vn {

class BgBlurEffect : public LayerEffect {
 public:
  explicit BgBlurEffect(const EffectServices& services) : services_(services) {}

  std::string_view GetName() const override { return "bg_blur"; }
  uint8_t GetKind() const override { return kBackgroundEffect; }
  // Either 0, the centre, and as texts the first scale and angle (in turns) and the last ones; or points as text, each
  // of x, y and scale in parentheses, and whether they make a curve. Then milliseconds, the opacity of a frame, the
  // acceleration as text, a picture's name (none: the background), whether it is mirrored from left to right and from
  // top to bottom, whether the background itself is drawn on, how pictures are read (as a sprite's draw mode), the
  // delay in milliseconds, whether the stage keeps the last view. 0; 2 no stage; 3 too few points; 4 the picture cannot
  // be read; 5, 7 no background; 6, 8 no memory.
  int Start(StageCanvas* page, const Args& args) override;
  bool Update(uint32_t now) override;
  void Finish() override;
  int32_t Query(const Args& outs) override;  // the last view, as ApplyNow tells it. 0; others: there is none

  // Shows the last view: the page, the centre, scale and angle (in turns) as doubles. Four numbers tell of it: the part
  // of the image with its size, or, turned, its place, the angle (512 steps a turn) and 0. 0; -1 no page; 1, 2 no view.
  static int32_t ApplyNow(const Args& args);

 private:
  struct Look {
    double x = 0, y = 0, scale = 1;  // scaled and turned about this point
    int32_t angle = 0;               // 512 steps a turn
    bool operator==(const Look&) const = default;
  };
  // How a stage shows such a look by itself. 0; 1 no such scale; 2 no background.
  static int viewOf(const EffectBackground& background, const Look& look, BackgroundView& view);
  static void tell(const Args& outs, int first, const BackgroundView& view);
  static void show(EffectBackground& background, const BackgroundView& view);

  bool takePoints(std::string_view text, bool curved);
  int takePicture(const Args& args, int first);
  Look lookAt(double part) const;
  DibSurface* target() const { return direct_ ? background_.image() : background_.copy(); }
  void draw(const Look& look, DibSurface& picture, uint8_t opacity);
  static bool covers(const Look& look, const DibSurface& picture, const Rect& page);
  void drawPicture(DibSurface& to, const Look& look, DibSurface& picture, uint8_t opacity) const;

  const EffectServices& services_;
  EffectBackground background_;
  std::unique_ptr<DibSurface> own_;  // null: the background's image is drawn
  bool named_ = false;               // another picture than the background
  DibSurface frame_;                 // one that does not cover the page, before it becomes part of the trail
  std::vector<Look> points_;         // two or more
  Spline curveX_, curveY_;
  bool curved_ = false, turns_ = false;
  EasedTime time_;
  uint8_t opacity_ = 255, smooth_ = 0;
  bool direct_ = false, handsOver_ = false;
  std::optional<Look> last_;  // that was drawn
  uint32_t lastTime_ = 0;     // when
};

}  // namespace vn
