// A movie in the window, above the game's picture. It ends when its sound has ended, too.
#pragma once

#include "platform/window.h"
#include "sound/movies/film_movie.h"

namespace vn {

class FilmDeckMovie : public FilmMovie, private MovingPicture {
 public:
  FilmDeckMovie(FilmLibraries& libraries, Window& window) : FilmMovie(libraries), window_(window) {}
  ~FilmDeckMovie() override { Close(); }

  int Open(std::string_view name);  // as FilmLibraries::Open; in its own size, at the corner, and not seen yet
  void Close();

  int Play() override;    // shows it from its first picture on
  int Resume() override;  // the same
  int Stop() override;    // hides it; at its end the last picture stays
  int StepFrames(int32_t count) override { return control_ ? control_->StepFrames(count) : kNone; }
  int SetRect(const Rect& rect) override;  // in pixels of the game's picture, which may be shown larger
  void Update() override;

 private:
  void show(bool visible);
  bool isDue() const override { return control_->IsPictureDue(); }
  View take() override;

  Window& window_;
  Rect rect_;
  bool visible_ = false;
  bool hasAppeared_ = false;  // with its first picture, so that no old one is seen before
};

}  // namespace vn
