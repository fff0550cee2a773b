/*
 * Plays a movie in a sprite on the page's stage until it stops or is taken off its list. While a
 * movie meant for the front covers the whole target, Update switches the stage's background off.
 * Finish undoes both, and the destructor calls it as well.
 */
#include "effects/sprite/sp_movie_effect.h"

#include <utility>

#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

int SpMovieEffect::Start(StageCanvas* page, const Args& args) {
  const std::string_view name = args.text(0);
  if (!page || name.empty()) return 1;
  stage_ = page->GetStage();
  if (!stage_) return 2;
  if (movie_.Open(name, args.number(2), args.number(3)) != 0) return 3;
  front_ = args.flag(1);
  movie_.loop = args.flag(5);
  movie_.SetVisible(false);
  stage_->mainList.Insert(&movie_, args.word(4), 0);
  drawsWhileIdle_ = args.flag(6);
  return movie_.Play() == 0 ? 0 : 3;
}

bool SpMovieEffect::Update(uint32_t) {
  if (!movie_.list() || movie_.GetState() == MovieState::kStopped) {
    Finish();
    return true;
  }
  const DibSurface* target = stage_ ? stage_->target() : nullptr;
  // Asked anew at each update, so the background returns when the movie is hidden or no longer
  // covers the target.
  hideBackground(front_ && target && movie_.IsVisible() && movie_.GetDestRect().contains(target->GetFullRect()));
  return false;
}

// Nobody sees what is painted below.
void SpMovieEffect::hideBackground(bool hidden) {
  if (std::exchange(hidesBackground_, hidden) == hidden || !stage_) return;
  stage_->noBackground = hidden;
  // What lay under the movie was not kept up, so all must be painted again.
  if (!hidden) stage_->InvalidateAll();
}

void SpMovieEffect::Finish() {
  hideBackground(false);
  if (movie_.list()) movie_.list()->Remove(&movie_);
  movie_.Reset();
}

bool SpMovieEffect::Uses(const Watched* object) const { return object && object == stage_.get(); }

int32_t SpMovieEffect::Control(const Args& args) {
  if (args.number(0) != 0) return 1;
  // The round goes on; Update ends the effect once the movie has stopped.
  movie_.loop = false;
  return 0;
}

}  // namespace vn
