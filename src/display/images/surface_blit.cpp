/*
 * Clips a draw from one picture into a surface and hands the kernels views of both. SurfaceBlit
 * works out the visible parts first and sets up SourceRows only if there are any; these point at
 * the source's own rows or, where a surface draws onto an overlapping part of itself, at a copy.
 * drawByLibrary is the other path, which marks the change itself.
 */
#include "display/images/surface_blit.h"

#include <cstring>

namespace vn {

SourceRows::SourceRows(const DibSurface& to, DibImage& from, const Rect& written, const Rect& read)
    : first_(from.pixels()), pitch_(from.GetPitch()), bytes_(from.GetBits() == 32 ? 4 : 1) {
  if (&to != &from || written.intersected(read).empty()) return;
  if (!copy_.allocate(pitch_, read.height())) return;
  // The copy starts at the first row read: if that is row 40, part() moves its rectangle up by 40
  // to find it in row 0.
  top_ = read.top;
  first_ = copy_.data();
  std::memcpy(copy_.data(), from.pixels() + int64_t{top_} * pitch_, static_cast<size_t>(copy_.size()));
}

PixelSource SourceRows::part(const Rect& part, bool mirrored, bool flipped, const StretchSteps* steps) const {
  return PixelSource::of(first_, pitch_, bytes_, part.moved(0, -top_), mirrored, flipped, steps);
}

SurfaceBlit::SurfaceBlit(DibSurface& surface, DibImage& source, const Placement& place, int32_t reach)
    : surface_(surface), place_(place), parts_(ClipBlit(place, source, surface.GetClipRect())) {
  if (!parts_) return;
  Rect read = parts_->from;
  // The widened columns serve the overlap test alone, as the copy takes whole rows and from() uses
  // the unwidened part. Reading 10 to 20 with reach 5 overlaps a write to the same rows that
  // starts at 22.
  read.left = clampTo32(int64_t{read.left} - reach);
  read.right = clampTo32(int64_t{read.right} + reach);
  rows_.emplace(surface, source, parts_->to, read);
}

PixelArea SurfaceBlit::to() const {
  return PixelArea::of(surface_.GetPixels(), surface_.GetPitch(), surface_.GetBits() / 8, parts_->to);
}

// Needs a blit that is true. The steps are handed out as a pointer into this object, so the view
// must not outlive it.
PixelSource SurfaceBlit::from() const {
  return rows_->part(parts_->from, place_.mirrored, place_.flipped, place_.size ? &parts_->steps : nullptr);
}

int checkPair32(DibSurface& surface, DibImage* source) {
  if (!surface.pixels() || !source || !source->pixels()) return 1;
  return surface.GetBits() == 32 && source->GetBits() == 32 ? 0 : 2;
}

int drawByLibrary(DibSurface& surface, DibImage& source, const Placement& place, BlendMethod method, uint8_t opacity) {
  const GraphicsLibrary& library = *activeGraphicsLibrary();
  Rect rect = place.rect ? *place.rect : source.GetClipRect();
  // The library may not read what it writes.
  DibSurface copy;
  DibImage* from = &source;
  if (&source == &surface && copy.CreateLike(&surface, kPlainSurface) == 0) from = &copy;

  Drawn<int> drawn{};
  if (place.size && *place.size != Size{static_cast<int32_t>(rect.width()), static_cast<int32_t>(rect.height())}) {
    drawn = library.StretchBltRect(surface, *from, &*place.size, place.x, place.y, &rect, method, kSampleNearest,
                                   opacity, false);
  } else {
    // Plain blits take no notice of clip rectangles, so only the visible part is handed over.
    const auto parts = ClipBlit({place.x, place.y, &rect}, source, surface.GetClipRect());
    if (!parts) return 0;
    rect = parts->from;
    drawn = library.BltRect(surface, *from, parts->to.left, parts->to.top, &rect, method, opacity, false);
  }
  if (drawn.result > 0) return 2;
  if (!drawn.changed.empty()) surface.MarkChanged(drawn.changed);
  return 0;
}

}  // namespace vn
