// Movies that the display draws by itself, where there is no stage.
#include "film/player/movie_player.h"

extern "C" {
uint32_t GetDllVersion() { return 0x20000; }
vn::MovieFactory GetDShowPrimCtrl;
}

int GetDShowPrimCtrl(std::unique_ptr<vn::MovieControl>* movie, vn::Platform& platform, const vn::MovieSource& source) {
  return vn::MoviePlayer::Open(movie, platform, source, true);
}
