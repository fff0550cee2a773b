// Movies above the game's picture. What has only sound plays as well.
#include "film/player/movie_player.h"

extern "C" {
uint32_t GetDllVersion() { return 0x10000; }
vn::MovieFactory GetMovieObject;
}

int GetMovieObject(std::unique_ptr<vn::MovieControl>* movie, vn::Platform& platform, const vn::MovieSource& source) {
  return vn::MoviePlayer::Open(movie, platform, source, false);
}
