// What effects and transitions reach beside the page that they work on. Game owns the one record; the makers of effects
// get it when they are registered.
#pragma once

namespace vn {

class FileSystem;
class FilmLibraries;
class SoundChannelManager;
class SubtractiveRandom;
class YgpPluginHost;
struct FontSystem;

struct EffectServices {
  FileSystem& files;
  YgpPluginHost& images;
  FontSystem& fonts;
  SoundChannelManager& sounds;
  FilmLibraries& movies;
  SubtractiveRandom& random;  // that scripts seed
};

}  // namespace vn
