/*
 * Plays a movie into a surface of its own size, which the primitive shows: Open makes that
 * surface, and Update copies each new picture into it.
 */
#include "objects/compositor/film_layer_movie.h"

#include <mutex>

#include "display/bitmaps/engine_bitmap.h"
#include "display/kernels/copy_rows.h"

namespace vn {

int FilmLayerMovie::Open(std::string_view name, int32_t x, int32_t y) {
  close();
  surface_.Release();
  if (const int code = open(FilmWay::kLayer, name)) return code;
  const Size size = GetVideoSize();
  if (surface_.Create(size.width, size.height) == 0) return Init(&surface_, nullptr, x, y);
  // The movie is already open here, and without a surface it could not be shown.
  close();
  return 5;
}

int FilmLayerMovie::SetRect(const Rect& rect) {
  SetSizeAndPosition(clampTo32(rect.width()), clampTo32(rect.height()), rect.left, rect.top);
  return 0;
}

void FilmLayerMovie::Update() {
  if (advance()) {
    EngineBitmap& picture = *control_->GetPicture();
    // Held until the copy is complete, so that nobody who takes the same lock meets half a
    // picture.
    const std::lock_guard hold(*surface_.GetLock());
    PixelSurface& surface = *surface_.GetSurface();
    CopyColors32(surface.area(surface.bounds()),
                 PixelSource::of(picture.GetPixels(), picture.GetPitch(), 4, surface.bounds()));
  }
  endWhen(control_ && control_->IsEndOfStream(loop));
}

}  // namespace vn
