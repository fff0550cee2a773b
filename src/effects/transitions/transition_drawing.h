// What several transitions draw with.
#pragma once

#include "display/images/dib_surface.h"
#include "objects/compositor/screen_transition.h"

namespace vn {

// The places of a request's area in its pictures.
inline Rect areaAt(Point at, const TransitionDrawRequest& request) {
  return Rect::at(at.x, at.y, request.size.width, request.size.height);
}

// A part of a picture, its colour key like any other colour, with its corner at `at`, as far as both pictures reach.
void copyPart(DibSurface& to, Point at, DibSurface& from, const Rect& part, uint8_t opacity = 255);

// The area as one of the two pictures shows it.
inline void showOld(const TransitionDrawRequest& request) {
  copyPart(*request.dest, request.destAt, *request.src1, areaAt(request.src1At, request));
}
inline void showNew(const TransitionDrawRequest& request) {
  copyPart(*request.dest, request.destAt, *request.src2, areaAt(request.src2At, request));
}

}  // namespace vn
