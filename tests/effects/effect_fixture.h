// A game folder with all that effects and transitions reach, for as long as a test lasts.
#pragma once

#include "base/random.h"
#include "display/images/ygp_plugin_host.h"
#include "effects/effect_services.h"
#include "framework/settings.h"
#include "objects/text/font_system.h"
#include "resources/game_folder.h"
#include "sound/movies/film_libraries.h"
#include "sound/sound_channel_manager.h"
#include "sound/sound_system.h"

namespace vn {

struct EffectFixture : GameFolder {
  EffectFixture() { images.RegisterBuiltIns(); }

  YgpPluginHost images{files};
  FontSystem fonts{platform->fonts()};
  SoundSystem sound{platform->mixer(), files};
  SoundChannelManager channels{sound};
  SubtractiveRandom random{1};
  AppConfig config;
  FilmLibraries movies{*platform, files, sound, config};
  const EffectServices services{files, images, fonts, channels, movies, random};
};

}  // namespace vn
