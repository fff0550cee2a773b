// A movie on a display that has no screen image: one of its primitives, behind all of a higher priority. It appears,
// and ends, as one among sprites does.
#pragma once

#include "display/screen/blit_primitive.h"
#include "display/screen/movie_surface.h"
#include "sound/movies/film_movie.h"

namespace vn {

class FilmLayerMovie : public SurfaceBlitPrimitive, public FilmMovie {
 public:
  explicit FilmLayerMovie(FilmLibraries& libraries) : FilmMovie(libraries) {}

  int Open(std::string_view name, int32_t x, int32_t y);  // as FilmLibraries::Open; 5: no memory

  void SetShown(bool shown) override { SetVisible(shown); }
  int SetRect(const Rect& rect) override;
  void Update() override;

  uint8_t GetKind() const override { return 3; }

 private:
  MovieSurface surface_;  // the picture on show
};

}  // namespace vn
