/*
 * Holds what the ways to show a movie share: being listed for updates, opening and closing, volume
 * and the end. A derived class opens through open, and its Update can use advance to take a
 * picture and endWhen to loop or stop.
 */
#include "sound/movies/film_movie.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "framework/settings.h"

namespace vn {

FilmMovie::FilmMovie(FilmLibraries& libraries) : libraries_(libraries) { libraries_.movies_.push_back(this); }

FilmMovie::~FilmMovie() { std::erase(libraries_.movies_, this); }

int FilmMovie::open(FilmWay way, std::string_view name) {
  close();
  const int code = libraries_.Open(way, name, control_);
  // Remembered so that GetState reports a stopped movie and whoever waits for its end can go on.
  leftOut_ = code == FilmLibraries::kNoMoviesHere;
  if (code == 0) SetVolume(static_cast<int32_t>(libraries_.config_.movieVolume));
  return code;
}

void FilmMovie::close() {
  leftOut_ = false;
  control_.reset();
  drawsWhileIdle_.reset();
  loop = appears_ = false;
}

std::optional<MovieState> FilmMovie::GetState() const {
  if (control_) return control_->GetState();
  return leftOut_ ? std::optional(MovieState::kStopped) : std::nullopt;
}

int FilmMovie::Play() {
  appears_ = true;
  return control_ ? control_->Play() : kNone;
}

int FilmMovie::Resume() {
  appears_ = true;
  return control_ ? control_->Resume() : kNone;
}

int FilmMovie::Stop() { return control_ ? control_->Stop() : kNone; }

int FilmMovie::SetVolume(int32_t volume) {
  constexpr int32_t kFull = 256, kSilence = -10000;
  constexpr double kDeepest = 17.2;
  if (!control_) return kNone;
  if (volume <= 0) return control_->SetVolume(kSilence);
  // A cubic curve: 256 gives 0, 128 gives a depth of 8.6 and so -636, and 1 gives about -5029.
  const double depth = kDeepest - std::min(volume, kFull) * (kDeepest / kFull);
  return control_->SetVolume(static_cast<int32_t>(-std::pow(depth, 3)));
}

bool FilmMovie::advance() {
  if (!control_ || !control_->Advance()) return false;
  // Cleared as it is read, so one start shows the movie once.
  if (std::exchange(appears_, false)) SetShown(true);
  return true;
}

void FilmMovie::endWhen(bool over) {
  const bool plays = control_ && control_->GetState() == MovieState::kPlaying;
  if (plays && over) loop ? control_->Play() : control_->Stop();
  if (!plays)
    drawsWhileIdle_.reset();
  else if (!drawsWhileIdle_)
    drawsWhileIdle_.emplace();
}

}  // namespace vn
