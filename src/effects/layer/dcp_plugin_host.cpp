/*
 * Enters the built-in background, page and sprite effects in the registry, each with a creator and
 * in some cases a function that can be called without an effect. RegisterBuiltIns gets name and
 * kind from an instance that it makes and drops again. State that several effects or calls share
 * lives in shared pointers, which the creators and functions hold on to.
 */
#include "effects/layer/dcp_plugin_host.h"

#include "effects/layer/bg_anime_effect.h"
#include "effects/layer/bg_blur_effect.h"
#include "effects/layer/bg_cross_effect.h"
#include "effects/layer/bg_loop_effect.h"
#include "effects/layer/bg_panime_effect.h"
#include "effects/layer/bg_rot_effect.h"
#include "effects/layer/bg_wave_effect.h"
#include "effects/layer/bg_zoom_effect.h"
#include "effects/layer/noise_effect.h"
#include "effects/layer/quake_effect.h"
#include "effects/layer/staff_roll_effect.h"
#include "effects/layer/weather_effect.h"
#include "effects/sprite/sp_cfade_effect.h"
#include "effects/sprite/sp_change_effect.h"
#include "effects/sprite/sp_fade_effect.h"
#include "effects/sprite/sp_gfade_effect.h"
#include "effects/sprite/sp_loop_effect.h"
#include "effects/sprite/sp_movie_effect.h"
#include "effects/sprite/sp_panime_effect.h"
#include "effects/sprite/sp_parts_effect.h"

namespace vn {

namespace {

// Makes an effect that gets these.
template <class Effect, class... Given>
auto given(const EffectServices& services, Given... more) {
  // The services are held by reference and must outlive the creator; the other values are copied
  // into it, and again into each effect's constructor call.
  return [=, &services] { return std::make_unique<Effect>(services, more...); };
}

}  // namespace

void DcpPluginHost::RegisterBuiltIns(const EffectServices& services) {
  const auto add = [&](const Creator& creator, AssistFunc assist = {}) {
    // Every creator runs once here, so a constructor has to work before there are any arguments or
    // a page.
    const std::unique_ptr<LayerEffect> one = creator();
    Register(creator, std::string(one->GetName()), one->GetKind(), {.assist = std::move(assist)});
  };
  add(std::make_unique<BgZoomEffect>, BgZoomEffect::ApplyNow);
  add(std::make_unique<BgRotEffect>);
  add(given<BgBlurEffect>(services), BgBlurEffect::ApplyNow);
  add(std::make_unique<BgRastEffect>);
  add(std::make_unique<BgHazeEffect>);
  add(std::make_unique<BgLoopEffect>);
  add(std::make_unique<BgCrossEffect>);
  add(std::make_unique<BgPanimeEffect>, BgPanimeEffect::ApplyNow);
  // The function below writes this flag, and all animations made by the creator hold the same one,
  // so a change also reaches those that exist already.
  const auto skipsFrames = std::make_shared<bool>(false);  // of all animations
  add(given<BgAnimeEffect>(services, skipsFrames), [=](const Args& args) {
    *skipsFrames = args.flag(0);
    return 0;
  });

  add(given<QuakeEffect>(services));
  add(given<NoiseEffect>(services));
  for (const Weather* weather : {&kPaper, &kLight, &kSnow, &kRain}) {
    // The reference wrapper keeps given from copying the weather itself.
    add(given<WeatherEffect>(services, std::cref(*weather)));
  }
  add(given<StaffRollEffect>(services));

  // One set of depths serves both effects that are given it and the function that shows a motion's
  // end.
  const auto depths = std::make_shared<SpriteDepths>();  // that scenes set before they begin a motion
  add(given<SpPanimeEffect>(services, depths),
      [=](const Args& args) { return SpPanimeEffect::ApplyNow(args, *depths); });
  add(given<SpChangeEffect>(services, depths));
  add([] { return std::make_unique<SpFadeEffect>(); });
  add(std::make_unique<SpCfadeEffect>);
  add(std::make_unique<SpGfadeEffect>);
  add(given<SpLoopEffect>(services));
  add(given<SpMovieEffect>(services));
  add(given<SpPartsEffect>(services));
}

}  // namespace vn
