// Movies among the sprites of a stage.
#include "film/player/movie_player.h"

extern "C" {
uint32_t GetDllVersion() { return 0x10000; }
vn::MovieFactory GetDShowGdiSpriteCtrl;
}

int GetDShowGdiSpriteCtrl(std::unique_ptr<vn::MovieControl>* movie, vn::Platform& platform,
                          const vn::MovieSource& source) {
  return vn::MoviePlayer::Open(movie, platform, source, true);
}
