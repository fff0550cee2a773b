/*
 * Draws a part of an image at a place on the stage, plain, zoomed or turned. What describes this
 * is kept together in look_, so that a change that fails can be undone as a whole. A plain sprite
 * is drawn straight from its image; a zoomed or turned one is first rendered into the work
 * surface, by redraw() when something changes, or by pictureAt() during drawing when the whole
 * would be too large. work_->part tells which part of the transformed picture the surface holds,
 * and is empty while it holds nothing valid. Two sprites may share one work surface.
 */
#include "objects/compositor/sprite.h"

#include <cmath>

#include "base/trig.h"
#include "display/images/graphics_library.h"
#include "display/images/library_operations.h"
#include "display/images/quad.h"
#include "objects/compositor/draw_list.h"

namespace vn {

namespace {

bool usable(DibSurface* image) { return image && image->GetPixels(); }

// Many times what is seen at once: it would cost too much to have all of it ready.
bool isLarge(Size size) { return int64_t{size.width} * size.height > 8 << 20; }

// Around a turned picture lies a box in whose corners nothing must be drawn. What is copied is opaque as far as it
// reaches, whatever its alpha says.
struct TurnedBlend {
  BlendMethod method;
  bool opaque = false;
  uint32_t beside = 0;  // the picture; such pixels change nothing
};
// A copying method would also copy the empty corners of the box, so its alpha counterpart takes
// its place, and turn() makes the picture opaque beforehand. Multiplying with white, or taking the
// darker of white and a pixel, leaves the pixel as it was.
TurnedBlend turnedBlend(uint8_t method) {
  switch (const auto own = static_cast<BlendMethod>(method)) {
    case BlendMethod::kCopy:
      return {BlendMethod::kAlpha, true};
    case BlendMethod::kCopyOntoAlpha:
      return {BlendMethod::kAlphaOntoAlpha, true};
    case BlendMethod::kCopyOntoAddAlpha:
      return {BlendMethod::kAlphaOntoAddAlpha, true};
    case BlendMethod::kMultiply:
    case BlendMethod::kDarken:
      return {own, false, 0xFFFFFF};
    default:
      return {own};
  }
}

}  // namespace

// 1 and 2 leave the sprite as it was. 3, for a source that lies outside the image's clip, comes
// after the reset, and the sprite then has no image.
int Sprite::SetImage(DibSurface* image, const Rect* source, int32_t x, int32_t y) {
  if (!usable(image)) return 1;
  if (!activeGraphicsLibrary()) return 2;
  Reset();
  Rect part = source ? *source : image->GetClipRect();
  if (source && !image->ClipToClip(part)) return 3;
  look_.image = image;
  if (image->hasAlpha()) blendMethod_ = static_cast<uint8_t>(BlendMethod::kAlpha);
  x_ = x;
  y_ = y;
  takeSource(part);
  UpdateDestRect();
  return 0;
}

int Sprite::ReplaceImage(DibSurface* image) {
  if (!usable(image) || !look_.image) return 1;
  const bool otherDepth = image->GetBits() != look_.image->GetBits();
  look_.image = image;
  // A shared surface belongs to another sprite's picture as well and must not be rendered over.
  // Once it is let go, redraw() makes a new one if the sprite is zoomed or turned.
  if (otherDepth || sharedWork_) ReleaseWorkSurface();
  redraw();
  SetDirty(true);
  return 0;
}

void Sprite::Reset() {
  ReleaseWorkSurface();
  opacity_ = 255;
  blendMethod_ = 0;
  look_.image.reset();
  look_.sourceOffset = {};
  straighten();
  SetDirty(true);
}

// What shows a picture that has died shows nothing from now on.
void Sprite::SetDirty(bool dirty) {
  DrawNode::SetDirty(dirty);
  // Looked at only when the mark is cleared, so the sprite keeps its image entry until then.
  if (!dirty && look_.image.lost()) {
    look_.image.reset();
    ReleaseWorkSurface();
  }
}

// --- The part of the image that is shown.

void Sprite::takeSource(const Rect& source) {
  look_.source = source;
  look_.sourceOffset = {};
  look_.anchor = {Width() >> 1, Height() >> 1};
}

int Sprite::SetSourceRect(const Rect* source) {
  if (frozen()) return 1;
  if (source && *source == look_.source) return 0;
  Rect part = source ? *source : look_.image->GetClipRect();
  if (source && !look_.image->ClipToClip(part)) return 2;
  takeSource(part);
  if (rotated()) {
    // Another source size gives another box, so the corners must be computed again. A zoom has a
    // fixed size and needs only new pixels.
    rotate(look_.angle, look_.scale);
  } else if (zoomed() && !redraw()) {
    return 3;
  }
  UpdateDestRect();
  return 0;
}

int Sprite::SetSourceOffset(int32_t x, int32_t y) {
  if (frozen()) return 1;
  Point& offset = look_.sourceOffset;
  if (offset == Point{x, y}) return 0;
  // The offset counts from the source as it was set, not from the last offset: going from 10 to 15
  // moves the source by 5. Its size stays, and with it the place on the stage.
  look_.source = look_.source.moved(int64_t{x} - offset.x, int64_t{y} - offset.y);
  offset = {x, y};
  redraw();
  SetDirty(true);
  return 0;
}

// --- How it is blended.

int Sprite::SetBlendMethod(uint8_t method) {
  if (method > static_cast<uint8_t>(BlendMethod::kLayerExclusion)) return 1;
  if (method != blendMethod_) {
    blendMethod_ = method;
    // Only a turned picture has the method worked into its pixels, through the colour beside it
    // and its opacity; see turnedBlend().
    if (rotated()) redraw();
    SetDirty(true);
  }
  return 0;
}

bool Sprite::SetDrawMode(uint8_t mode) {
  // The lower four bits may be 0 to 3, the upper four 0 or 1: 0x13 is accepted, 0x04 and 0x20 are
  // not.
  if (mode == look_.drawMode || sharedWork_ || (mode & 0x0F) > 3 || (mode & 0xF0) > 0x10) return false;
  look_.drawMode = mode;
  redraw();
  SetDirty(true);
  return true;
}

// --- Zooming and turning.

void Sprite::straighten() {
  look_.zoom = look_.turned = {};
  look_.angle = 0;
  look_.scale = 1;
}

// With room made for what comes, the sprite is seen as it is until then.
void Sprite::standPlain() {
  // Must be asked before straighten(), which wipes out the answer.
  const bool changes = rotated() || zoomed();
  straighten();
  if (changes) UpdateDestRect();
}

// After a failure, which may have spoilt the work surface.
void Sprite::restore(Look before) {
  look_ = std::move(before);
  redraw();
  SetDirty(true);
}

// A zoom replaces a rotation, and rotate() in turn clears the zoom. A side of 0 or less takes the
// source's own, while 0 x 0 goes back to the plain picture. False also when the size is the same
// as before.
bool Sprite::SetZoomSize(int32_t width, int32_t height) {
  if (frozen() || look_.zoom == Size{width, height}) return false;
  Look before = look_;
  straighten();
  if (width != 0 || height != 0) {
    look_.zoom = {width > 0 ? width : Width(), height > 0 ? height : Height()};
    if (!redraw()) {
      restore(std::move(before));
      return false;
    }
  }
  UpdateDestRect();
  return true;
}

bool Sprite::SetRotation(int32_t angle, double scale) {
  if (frozen() || look_.image->GetBits() != 32) return false;
  if (angle == look_.angle && scale == look_.scale) return false;
  return rotate(angle, scale);
}

// Places in the picture must stay exact.
double Sprite::largestScale(int32_t angle) const {
  constexpr double kMostPixels = int64_t{1} << 40;
  const double s = std::abs(sinDouble(angle)), c = std::abs(cosDouble(angle));
  // The box around the turned picture at scale 1. Its area grows with the square of the scale,
  // hence the root below: at angle 0, a picture of 1024 x 1024 has 2^20 pixels, which leaves a
  // factor of 2^20 and a largest scale of 1024. The lower bound of 1 keeps an empty picture from
  // dividing by zero.
  const double box = (Width() * c + Height() * s) * (Width() * s + Height() * c);
  return std::sqrt(kMostPixels / std::max(box, 1.0));
}

bool Sprite::rotate(int32_t angle, double scale) {
  Look before = look_;
  look_.zoom = look_.turned = {};
  look_.angle = angle;
  look_.scale = scale;
  if (rotated()) {
    const double most = largestScale(angle);
    // Computed for a sprite at 0, 0, so the offset is relative to the sprite, and moving it needs
    // no new rendering. The clamp affects only the corners; look_.scale keeps what was asked for.
    // A scale that is infinite or not a number gives no quad and ends in restore().
    const auto quad = std::isfinite(scale) ? ComputeRotatedQuad(0, 0, angle, std::clamp(scale, -most, most),
                                                                {Width(), Height()}, look_.anchor)
                                           : std::nullopt;
    if (quad) {
      look_.turned = {quad->width, quad->height};
      look_.turnedOffset = {quad->left, quad->top};
      look_.corners = {quad->corners[0], quad->corners[1], quad->corners[2]};
    }
    if (!quad || !redraw()) {
      restore(std::move(before));
      return false;
    }
  }
  UpdateDestRect();
  return true;
}

bool Sprite::SetAnchor(int32_t mode, int32_t x, int32_t y) {
  if (frozen()) return false;
  const Point anchor = anchorPoint(mode, {Width(), Height()}, {x, y});
  if (anchor == look_.anchor) return false;
  look_.anchor = anchor;
  // Without a rotation the anchor changes nothing on show and is merely remembered for the next
  // one.
  if (rotated()) rotate(look_.angle, look_.scale);
  return true;
}

Rect Sprite::ComputeDestRect() const {
  if (rotated()) {
    // Added in 64 bits, as a place near the limit of 32 bits plus an offset could overflow.
    return Rect::at(int64_t{x_} + look_.turnedOffset.x, int64_t{y_} + look_.turnedOffset.y, look_.turned.width,
                    look_.turned.height);
  }
  const Size size = zoomed() ? look_.zoom : Size{Width(), Height()};
  return Rect::at(x_, y_, size.width, size.height);
}

// --- The surface of transformed pictures.

// 0; 2: it cannot be created; 3: it cannot be resized.
int Sprite::makeWork(Size size, int bits) {
  if (!work_) work_ = std::make_shared<Work>();
  // Emptied before the surface is touched: if creating or resizing it fails, nobody may take the
  // old pixels for the picture.
  work_->part = {};
  DibSurface& surface = work_->surface;
  if (surface.GetBits() == bits && surface.GetPixels()) return surface.Resize(size.width, size.height) ? 3 : 0;
  return surface.Create(size.width, size.height, bits, kPlainSurface) ? 2 : 0;
}

// Renders a zoomed or turned picture anew; false when that fails. Of a large one the part that is seen, when it is.
// Where the source was moved beside its image there is nothing to draw: what it showed before stays.
bool Sprite::redraw() {
  if (frozen() || (!rotated() && !zoomed())) return true;
  if (rotated() && look_.image->GetBits() != 32) return false;
  if (!look_.image->GetFullRect().contains(look_.source)) return false;
  if (!work_) work_ = std::make_shared<Work>();
  // A copy, because look_.source may later move beside the image. The tests above then return
  // early, and the surface, its source and its part still belong together.
  work_->source = look_.source;
  work_->part = {};
  const Size size = transformedSize();
  const Rect whole = Rect::at(0, 0, size.width, size.height);
  // A large or empty picture counts as done without being rendered. The empty part makes
  // pictureAt() render a large one as soon as it is drawn.
  return isLarge(size) || whole.empty() || render(whole);
}

// The part is given in pixels of the transformed picture, not of the image or the stage. The
// surface gets exactly its size.
bool Sprite::render(const Rect& part) {
  DibSurface& image = *look_.image;
  const Rect& source = work_->source;
  if (!image.GetFullRect().contains(source)) return false;
  if (makeWork({static_cast<int32_t>(part.width()), static_cast<int32_t>(part.height())}, image.GetBits()))
    return false;
  DibSurface& surface = work_->surface;
  surface.SetRawColorKey(image.GetColorKey());
  const uint8_t mode = look_.drawMode;
  const Size size = transformedSize();
  // Where the whole picture would begin on the surface: for a part that starts at 100, 50 this is
  // -100, -50, and what lies outside the surface is cut off.
  const Point at{-part.left, -part.top};
  bool done;
  if (rotated()) {
    done = turn(image, part);
  } else if (image.GetBits() == 32) {
    done = ImageStretchBlt(surface, &image, BlendMethod::kCopy, mode, 255, false, &size, at.x, at.y, &source) == 0;
  } else {
    surface.CopyPalette(image);
    if (mode & 0x0F) {
      done = surface.BltScaledSmooth(&image, &size, at.x, at.y, &source) == 0;
    } else {
      // Pixels of the key's colour go with the others: the work surface has the same key.
      const uint32_t key = image.GetColorKey();
      image.SetRawColorKey(kNoColorKey);
      done = surface.BltScaled(&image, &size, at.x, at.y, &source) == 0;
      image.SetRawColorKey(key);
    }
  }
  // Set last, so that a failed rendering leaves the part empty, as makeWork() made it.
  if (done) work_->part = part;
  return done;
}

bool Sprite::turn(DibSurface& image, const Rect& part) {
  DibSurface& surface = work_->surface;
  const Rect& source = work_->source;
  const Rect whole = surface.GetFullRect();
  Corners corners = look_.corners;
  // The corners were computed for the whole box, but the surface begins at the part.
  for (PointF* corner : {&corners.topLeft, &corners.topRight, &corners.bottomLeft}) {
    corner->x -= part.left;
    corner->y -= part.top;
  }
  const auto draw = [&](DibSurface& from, const Rect& read, uint32_t beside) {
    constexpr int kNothingDrawn = 3;
    const int code = ImageAffineBlt(surface, &from, corners, &read, BlendMethod::kCopy, look_.drawMode, 255, false,
                                    true, beside, &whole);
    // Nothing of a large picture reaches into a corner of the box around it.
    return code == 0 || (code == kNothingDrawn && isLarge(look_.turned) && surface.FillArgb(beside));
  };
  // Corners filled with the key's colour are skipped later, when the surface with the same key is
  // blended.
  if (image.GetColorKey() != kNoColorKey) return draw(image, source, image.GetColorKey());
  const TurnedBlend blend = turnedBlend(blendMethod_);
  if (!blend.opaque) return draw(image, source, blend.beside);
  // Sampling may reach beyond the source in this mode, so the opaque copy must then hold the whole
  // image.
  const Rect read = look_.drawMode & kSampleWholeSource ? image.GetFullRect() : source;
  DibSurface opaque;
  if (opaque.Create(static_cast<int32_t>(read.width()), static_cast<int32_t>(read.height()), 32, kPlainSurface)) {
    return false;
  }
  ImageBlendRect(opaque, &image, BlendMethod::kCopyOntoAlpha, 255, false, 0, 0, &read);
  // The copy begins at 0, 0, so the source must be moved with it: when only the source was copied,
  // it starts there too.
  return draw(opaque, source.moved(-int64_t{read.left}, -int64_t{read.top}), blend.beside);
}

// Makes room ahead of a zoom to this size and drops the present zoom or rotation. Nothing is
// reserved for a large size, whose surface is made for the visible part while drawing. 1: the
// sprite can't be changed now; 2 and 3 come from makeWork().
int Sprite::CreateWorkSurface(int32_t width, int32_t height) {
  if (frozen()) return 1;
  const Size size{width > 0 ? width : Width(), height > 0 ? height : Height()};
  const int code = isLarge(size) ? 0 : makeWork(size, look_.image->GetBits());
  if (code == 0) standPlain();
  return code;
}

int Sprite::ResetTransform(double scale) {
  if (frozen()) return 1;
  const auto quad = std::isfinite(scale) ? ComputeRotatedQuad(0, 0, 64, scale, {Width(), Height()}, {}) : std::nullopt;
  if (!quad) return 2;
  const Size size{quad->width, quad->height};
  // As 2 already means that no box could be computed, the codes 2 and 3 of makeWork() become 3 and
  // 4.
  if (const int code = isLarge(size) ? 0 : makeWork(size, look_.image->GetBits())) return code + 1;
  standPlain();
  return 0;
}

void Sprite::ReleaseWorkSurface() {
  work_.reset();
  sharedWork_ = false;
}

// --- Drawing.

Sprite::Picture Sprite::pictureAt(const Rect& part, const Rect& seen) {
  if (!look_.image) return {};
  const auto inPicture = [&](const Rect& place) {
    return place.moved(-int64_t{destRect_.left}, -int64_t{destRect_.top});
  };
  const Rect wanted = inPicture(part);
  if (!rotated() && !zoomed()) return {look_.image.get(), wanted.moved(look_.source.left, look_.source.top)};
  if (!work_) return {};
  // Only a large picture may be rendered here, and then all that is seen rather than just the
  // wanted part, so that further parts of the same frame find it ready.
  if (!work_->part.contains(wanted) && (!isLarge(transformedSize()) || !render(inPicture(seen)))) return {};
  return {&work_->surface, wanted.moved(-int64_t{work_->part.left}, -int64_t{work_->part.top})};
}

// 0; 2: the method doesn't go with a colour key; others: nothing was drawn.
int Sprite::blend(DibSurface& target, const Picture& from, Point at) const {
  DibSurface* source = from.surface;
  const auto method = static_cast<BlendMethod>(blendMethod_);
  // Pictures of 8 bits are copied as they are; neither method nor opacity counts for them.
  if (source->GetBits() == 8) return target.Blt(source, at.x, at.y, &from.rect) ? 3 : 0;
  if (source->GetColorKey() == kNoColorKey) {
    // Must match the way turn() prepared the pixels, or the corners of the box would be drawn.
    const BlendMethod shown = rotated() ? turnedBlend(blendMethod_).method : method;
    return ImageBlendRect(target, source, shown, opacity_, false, at.x, at.y, &from.rect) ? 3 : 0;
  }
  const bool whole = opacity_ == 255;
  int result;
  switch (method) {
    case BlendMethod::kCopy:
      result = whole ? target.Blt(source, at.x, at.y, &from.rect)
                     : target.OpacityBlt(source, opacity_, at.x, at.y, &from.rect);
      break;
    case BlendMethod::kAlpha:
      result = whole ? target.AlphaBlt(source, at.x, at.y, &from.rect)
                     : target.AlphaBltOpacity(0, source, opacity_, at.x, at.y, &from.rect);
      break;
    case BlendMethod::kAdd:
      result = whole ? target.HalfBlendBlt(1, source, at.x, at.y, &from.rect)
                     : target.AddBlt(source, opacity_, at.x, at.y, &from.rect);
      break;
    case BlendMethod::kSubtract:
      result = whole ? target.HalfBlendBlt(2, source, at.x, at.y, &from.rect)
                     : target.SubBlt(source, opacity_, at.x, at.y, &from.rect);
      break;
    default:
      // With a colour key only the four methods above can be drawn.
      return 2;
  }
  return result ? 3 : 0;
}

int Sprite::Draw(DibSurface* target, Rect* drawn) {
  if (!IsVisible() || opacity_ == 0) return 0;
  if (!target || !look_.image) return 1;
  const bool large = (rotated() || zoomed()) && isLarge(transformedSize());
  // A large picture is limited to the target, since this rectangle decides how much gets rendered.
  // A smaller one is passed whole and left to the blending to cut.
  const Rect seen = large ? destRect_.intersected(target->GetFullRect()) : destRect_;
  if (seen.empty()) {
    // Lying wholly beside the target is no failure; the draw is still reported.
    ReportDrawn(*target, drawn);
    return 0;
  }
  const Picture from = pictureAt(seen, seen);
  if (!from.surface) return 2;
  if (const int code = blend(*target, from, {seen.left, seen.top})) return code;
  ReportDrawn(*target, drawn);
  return 0;
}

void Sprite::DrawClipped(DibSurface& target, const Rect& clip) {
  const Rect part = destRect_.intersected(clip);
  if (part.empty()) return;
  // The second rectangle ignores the clip: a large picture is rendered for the whole target once,
  // not again for every clipped area.
  const Picture from = pictureAt(part, destRect_.intersected(target.GetFullRect()));
  if (from.surface) blend(target, from, {part.left, part.top});
}

// --- Questions about pixels, and changes of the image.

bool Sprite::HitTest(int32_t x, int32_t y, bool pixelTest) const {
  if (!usable(look_.image.get()) || !destRect_.contains(Point{x, y})) return false;
  if (!pixelTest) return true;
  const bool transformed = rotated() || zoomed();
  if (transformed && !work_) return false;
  const DibSurface& from = transformed ? work_->surface : *look_.image;
  Rect place = Rect::at(int64_t{x} - destRect_.left, int64_t{y} - destRect_.top, 1, 1);
  if (transformed && !work_->part.contains(place)) return isLarge(transformedSize());  // nobody has seen it yet
  place = transformed ? place.moved(-int64_t{work_->part.left}, -int64_t{work_->part.top})
                      : place.moved(look_.source.left, look_.source.top);
  if (!from.GetFullRect().contains(place)) return false;
  const uint32_t pixel = from.GetPixel(place.left, place.top), key = from.GetColorKey();
  // With a key, every other colour is a hit. Without one, a picture of 8 bits is hit everywhere,
  // and others where their alpha is not 0.
  if (key != kNoColorKey) return pixel != key;
  return from.GetBits() == 8 || pixel >> 24 != 0;
}

// Takes a changed area of the image and, when it returns true, has replaced it by the area of the
// stage to be drawn again. A transformed sprite reports all of itself, as one pixel may spread
// over several. With the source at 10 and the sprite at 100, a change at 15 comes out at 105.
bool Sprite::InvalidateImageRect(Rect& rect) {
  const Rect part = rect.intersected(look_.source);
  if (part.empty()) return false;
  if (rotated() || zoomed()) {
    rect = destRect_;
    redraw();
    SetDirty(true);
    return true;
  }
  if (!list()) return false;
  rect = part.moved(int64_t{destRect_.left} - look_.source.left, int64_t{destRect_.top} - look_.source.top);
  list()->Invalidate(rect);
  return true;
}

bool Sprite::SyncImageChanges(bool clear) {
  DibSurface* image = look_.image.get();
  DirtyRegion* changes = image ? image->region() : nullptr;
  if (!changes || !list()) return false;
  if (rotated() || zoomed()) {
    // One rendering covers all the changes, however many areas there are.
    redraw();
    SetDirty(true);
  } else {
    // Each area is taken as a copy, because the call overwrites it with a place on the stage.
    for (Rect rect : *changes) InvalidateImageRect(rect);
  }
  // Changes are kept by the image, not by the sprite. Where several sprites show one image, clear
  // only with the last of them, or the others find nothing to do.
  if (clear) {
    changes->Clear();
    image->clearChanged();
  }
  return true;
}

// --- Copies.

void Sprite::copyLook(const Sprite& other) {
  SetVisible(other.IsVisible());
  x_ = other.x_;
  y_ = other.y_;
  destRect_ = other.destRect_;
  blendMethod_ = other.blendMethod_;
  opacity_ = other.opacity_;
  look_ = other.look_;
}

int Sprite::CopyFrom(const Sprite* other) {
  if (!other || !other->look_.image) return 1;
  if (other == this) return 0;
  // The copy ends up in no list; the caller must add it to one again.
  if (list()) list()->Remove(this);
  ReleaseWorkSurface();
  copyLook(*other);
  id = other->id;
  if (other->work_) {
    // A zoom to the source's own size changes nothing, so the copy can do without a work surface
    // and draw from the image.
    if (look_.zoom == Size{Width(), Height()}) look_.zoom = {};
    if (rotated() || zoomed()) {
      work_ = std::make_shared<Work>();
      // Taken from the other's surface rather than its look, since the pixels copied below were
      // made from this source. If copying them fails, the part stays empty.
      work_->source = other->work_->source;
      if (work_->surface.CreateLike(&other->work_->surface, 2) == 0) work_->part = other->work_->part;
    }
  }
  SetDirty(false);
  return 0;
}

// Both sprites then hold the same work surface, and what is rendered into it shows in both. While
// it is shared, SetDrawMode() refuses, and ReplaceImage() lets go of it first. Unlike CopyFrom(),
// this leaves the sprite in its list and keeps its id.
int Sprite::CopyShared(const Sprite* other) {
  if (!other) return 1;
  if (other == this) return 0;
  copyLook(*other);
  work_ = other->work_;
  sharedWork_ = work_ != nullptr;
  SetDirty(true);
  return 0;
}

}  // namespace vn
