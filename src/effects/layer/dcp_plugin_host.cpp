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
  return [=, &services] { return std::make_unique<Effect>(services, more...); };
}

}  // namespace

void DcpPluginHost::RegisterBuiltIns(const EffectServices& services) {
  const auto add = [&](std::string_view name, EffectKind kind, Creator creator, AssistFunc assist = {}) {
    Register(std::move(creator), std::string(name), kind, {.assist = std::move(assist)});
  };
  add("bg_zoom", kBackgroundEffect, std::make_unique<BgZoomEffect>, BgZoomEffect::ApplyNow);
  add("bg_rot", kBackgroundEffect, std::make_unique<BgRotEffect>);
  add("bg_blur", kBackgroundEffect, given<BgBlurEffect>(services), BgBlurEffect::ApplyNow);
  add("bg_rast", kBackgroundEffect, std::make_unique<BgRastEffect>);
  add("bg_haze", kBackgroundEffect, std::make_unique<BgHazeEffect>);
  add("bg_loop", kBackgroundEffect, std::make_unique<BgLoopEffect>);
  add("bg_cross", kBackgroundEffect, std::make_unique<BgCrossEffect>);
  add("bg_panime", kBackgroundEffect, std::make_unique<BgPanimeEffect>, BgPanimeEffect::ApplyNow);
  const auto skipsFrames = std::make_shared<bool>(false);  // of all animations
  add("bg_anime", kBackgroundEffect, given<BgAnimeEffect>(services, skipsFrames), [=](const Args& args) {
    *skipsFrames = args.flag(0);
    return 0;
  });

  add("quake", kScreenEffect, given<QuakeEffect>(services));
  add("noise", kScreenEffect, given<NoiseEffect>(services));
  for (const Weather* weather : {&kPaper, &kLight, &kSnow, &kRain}) {
    add(weather->name, kScreenEffect, given<WeatherEffect>(services, std::cref(*weather)));
  }
  add("staff", kStaffEffect, given<StaffRollEffect>(services));

  const auto depths = std::make_shared<SpriteDepths>();  // that scenes set before they begin a motion
  add("sp_panime", kSpriteEffect, given<SpPanimeEffect>(services, depths),
      [=](const Args& args) { return SpPanimeEffect::ApplyNow(args, *depths); });
  add("sp_change", kSpriteEffect, given<SpChangeEffect>(services, depths));
  add("sp_fade", kSpriteEffect, [] { return std::make_unique<SpFadeEffect>(); });
  add("sp_cfade", kSpriteEffect, std::make_unique<SpCfadeEffect>);
  add("sp_gfade", kSpriteEffect, std::make_unique<SpGfadeEffect>);
  add("sp_loop", kSpriteEffect, given<SpLoopEffect>(services));
  add("sp_movie", kSpriteEffect, given<SpMovieEffect>(services));
  add("sp_parts", kSpriteEffect, given<SpPartsEffect>(services));
}

}  // namespace vn
