/*
 * Shows a film in the window: show() hands over this object and its rectangle, and the window then
 * gets its pictures through take(). While the film is shown take() advances it; while it is hidden
 * Update() does.
 */
#include "sound/movies/film_deck_movie.h"

#include "display/bitmaps/engine_bitmap.h"

namespace vn {

int FilmDeckMovie::Open(std::string_view name) {
  Close();
  const int code = open(FilmWay::kDeck, name);
  const Size size = GetVideoSize();
  rect_ = {0, 0, size.width, size.height};
  return code;
}

void FilmDeckMovie::Close() {
  // The window must let go of this object before the film is closed.
  show(false);
  close();
}

void FilmDeckMovie::show(bool visible) {
  // Hiding a film that is not shown leaves the window alone.
  if (visible || visible_) window_.setMovie(visible ? this : nullptr, rect_);
  visible_ = visible;
  if (!visible) hasAppeared_ = false;
}

int FilmDeckMovie::Play() {
  if (!control_) return kNone;
  show(true);
  return FilmMovie::Play();
}

int FilmDeckMovie::Resume() {
  const int code = FilmMovie::Resume();
  if (code == 0) show(true);
  return code;
}

int FilmDeckMovie::Stop() {
  if (!control_) return kNone;
  show(false);
  return FilmMovie::Stop();
}

int FilmDeckMovie::SetRect(const Rect& rect) {
  if (!control_) return kNone;
  rect_ = rect;
  if (visible_) show(true);
  return 0;
}

void FilmDeckMovie::Update() {
  if (control_ && !visible_) control_->Advance();  // which the window does otherwise
  endWhen(control_ && control_->IsCompleted(loop));
}

MovingPicture::View FilmDeckMovie::take() {
  const bool changed = control_->Advance();
  hasAppeared_ = hasAppeared_ || changed;
  // Hiding resets hasAppeared_, so a film shown again gives an empty view until Advance() reports
  // a new picture.
  if (!hasAppeared_) return {};
  EngineBitmap* picture = control_->GetPicture();
  return {reinterpret_cast<const uint32_t*>(picture->GetPixels()),
          picture->GetPitch(),
          {picture->GetWidth(), picture->GetHeight()},
          changed};
}

}  // namespace vn
