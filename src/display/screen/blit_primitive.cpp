/*
 * Works out which part of a picture a primitive shows, where it lies on the display, which points
 * hit it and how it is copied. The setters keep source part, offset, place and size apart and call
 * touch(); part() joins and clips the source side afresh on each use, so a picture that is gone
 * gives an empty part. For pictures in surfaces, a new colour key or a new edition of the surface
 * makes addNews report the place.
 */
#include "display/screen/blit_primitive.h"

#include <mutex>
#include <utility>

#include "display/kernels/copy_rows.h"

namespace vn {

namespace {

Rect inside(const EngineBitmap& picture, Rect part) { return picture.ClipToClip(part) ? part : Rect{}; }

}  // namespace

int BlitPrimitive::Init(EngineBitmap* image, const Rect* rect, int32_t x, int32_t y) {
  if (const int code = SetImage(image)) return code;
  // An offset or size that was set before stays in force, as showPart sets only the part and the
  // place.
  showPart(*image, rect, x, y);
  return 0;
}

void BlitPrimitive::showPart(const EngineBitmap& picture, const Rect* rect, int32_t x, int32_t y) {
  source_ = rect ? inside(picture, *rect) : picture.GetFullRect();
  at_ = {x, y};
  touch();
}

void BlitPrimitive::addNews(uint32_t frame, std::vector<Rect>& places) {
  const uint32_t key = shown()->GetColorKey();
  if (std::exchange(key_, key) != key) RegistryMember::addNews(frame, places);
}

bool BlitPrimitive::SetSourceRect(int32_t x, int32_t y, const Rect* rect) {
  if (!shown()) return false;
  // The offset is kept beside the part instead of being added to it, so offsets do not pile up:
  // with a part that starts at column 0, an x of 64 and then of 96 shows column 96 onwards, not
  // 160.
  offset_ = {x, y};
  if (rect) source_ = inside(*shown(), *rect);
  touch();
  return true;
}

bool BlitPrimitive::SetPosition(int32_t x, int32_t y) {
  at_ = {x, y};
  touch();
  return true;
}

bool BlitPrimitive::SetSize(int32_t width, int32_t height) {
  size_ = {width, height};
  touch();
  return true;
}

Rect BlitPrimitive::part() const {
  const EngineBitmap* const picture = shown();
  return picture ? inside(*picture, source_.moved(offset_.x, offset_.y)) : Rect{};
}

Size BlitPrimitive::sizeOf(const Rect& part) const {
  return {size_.width ? size_.width : static_cast<int32_t>(part.width()),
          size_.height ? size_.height : static_cast<int32_t>(part.height())};
}

bool BlitPrimitive::GetBounds(Rect& bounds) const {
  const Rect from = part();
  if (from.empty()) return false;
  const auto [width, height] = sizeOf(from);
  bounds = Rect::at(at_.x, at_.y, width, height);
  return true;
}

Rect BlitPrimitive::placeOf(const Rect& inPicture) const {
  const Rect from = part();
  // Unstretched, pixels map one to one: column 70 of a part that starts at 64 and stands at x = 10
  // lands at 16.
  if (size_ == Size{}) return inPicture.intersected(from).moved(int64_t{at_.x} - from.left, int64_t{at_.y} - from.top);
  Rect bounds;
  return GetBounds(bounds) ? bounds : Rect{};
}

bool BlitPrimitive::HitTest(int32_t x, int32_t y, bool pixelTest) const {
  Rect bounds;
  if (!GetBounds(bounds) || !bounds.contains(Point{x, y})) return false;
  const EngineBitmap* const picture = shown();  // null: it is drawn in another way
  const uint32_t key = picture ? picture->GetColorKey() : kNoColorKey;
  if (!pixelTest || key == kNoColorKey) return true;
  const Rect from = part();
  // Scales the point back into the part: 14 pixels into bounds 30 wide, over a part 10 wide, give
  // 14 * 10 / 30 = column 4 of it. The bounds contain the point, so neither divisor is 0.
  const auto column = static_cast<int32_t>(from.left + (int64_t{x} - bounds.left) * from.width() / bounds.width());
  const auto row = static_cast<int32_t>(from.top + (int64_t{y} - bounds.top) * from.height() / bounds.height());
  // A class without its own colorAt answers kNoColorKey, which differs from the key here, so all
  // of its bounds are hit.
  return colorAt(column, row) != key;
}

void BlitPrimitive::blit(PixelSurface& target, const Rect& area, const uint8_t* pixels, int32_t pitch) const {
  // Callers make sure that shown() is not null. Without a set size no steps are handed on, and the
  // rows are copied unstretched.
  const Rect from = part();
  Placement place{.x = at_.x, .y = at_.y, .rect = &from, .even = true};
  if (size_ != Size{}) place.size = sizeOf(from);
  const auto parts = ClipBlit(place, *shown(), area);
  if (!parts) return;
  CopyColors32(target.area(parts->to),
               PixelSource::of(pixels, pitch, 4, parts->from, false, false, place.size ? &parts->steps : nullptr),
               shown()->GetColorKey());
}

// --- Surfaces of the display.

namespace {

PixelSurface* surfaceOf(EngineBitmap* image) {
  auto* const holder = dynamic_cast<PixelSurfaceHolder*>(image);
  return holder ? holder->GetSurface() : nullptr;
}

}  // namespace

int SurfaceBlitPrimitive::showImage(EngineBitmap* image) {
  if (!surfaceOf(image)) return 1;
  image_ = image;
  touch();
  return 0;
}

uint32_t SurfaceBlitPrimitive::colorAt(int32_t x, int32_t y) const {
  uint32_t color = kNoColorKey;
  if (PixelSurface* const surface = surfaceOf(shown()))
    surface->Read32(Rect::at(x, y, 1, 1), {reinterpret_cast<uint8_t*>(&color), 4, 1, 1});
  return color;
}

bool SurfaceBlitPrimitive::hasChanged(EngineBitmap* image) {
  PixelSurface* const surface = surfaceOf(image);
  const uint32_t edition = surface ? surface->edition() : 0;
  // A missing surface counts as edition 0, so losing or gaining one is a change as well. The
  // answer uses the change up: a second call says false.
  return std::exchange(edition_, edition) != edition;
}

void SurfaceBlitPrimitive::addNews(uint32_t frame, std::vector<Rect>& places) {
  BlitPrimitive::addNews(frame, places);
  if (hasChanged(shown())) RegistryMember::addNews(frame, places);
}

int SurfaceBlitPrimitive::Draw(PixelSurface& target, const Rect& area) {
  if (!IsVisible()) return 0;
  auto* const holder = dynamic_cast<PixelSurfaceHolder*>(shown());
  if (!holder) return 1;
  std::unique_lock<Lock> hold;
  // The lock comes before GetSurface, since a holder such as MovieSurface empties its surface
  // under it, and is held until the pixels are copied.
  if (Lock* const lock = holder->GetLock()) hold = std::unique_lock(*lock);
  PixelSurface* const surface = holder->GetSurface();
  if (!surface) return 1;
  blit(target, area, surface->pixels(), surface->pitch());
  return 0;
}

}  // namespace vn
