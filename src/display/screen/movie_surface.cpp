/*
 * Makes and empties the pixels of a movie picture under its lock, so that whoever holds the lock
 * never has them replaced while at work.
 */
#include "display/screen/movie_surface.h"

namespace vn {

int MovieSurface::Create(int32_t width, int32_t height) {
  Release();
  if (width < 1 || height < 1) return 1;
  const ScopedHold hold(lock_);
  if (!surface_.Create(width, height)) return 3;
  width_ = width;
  height_ = height;
  pitch_ = surface_.pitch();
  SetClipRect(nullptr);
  return 0;
}

void MovieSurface::Release() {
  const ScopedHold hold(lock_);
  surface_ = {};
  width_ = height_ = pitch_ = 0;
  clip_ = {};
}

}  // namespace vn
