/*
 * Shows the pictures of a movie as a node among the sprites of a stage, blended and zoomed as they
 * are. Update takes the next picture when one is due and marks the node dirty. Both ways of
 * drawing go through draw(), which asks picture() for the movie's picture or for a copy in the
 * wanted size. That copy is made when it is first drawn and kept until a new picture or another
 * size makes it stale.
 */
#include "objects/compositor/film_canvas_movie.h"

#include "display/images/graphics_library.h"
#include "display/images/library_operations.h"
#include "objects/compositor/draw_list.h"

namespace vn {

FilmCanvasMovie::FilmCanvasMovie(FilmLibraries& libraries) : FilmMovie(libraries) {}
FilmCanvasMovie::~FilmCanvasMovie() = default;

// Whatever played before is closed first, even when the call then fails. The place is set whether
// the movie opens or not.
int FilmCanvasMovie::Open(std::string_view name, int32_t x, int32_t y) {
  Reset();
  if (!activeGraphicsLibrary()) return 2;
  const int code = open(FilmWay::kCanvas, name);
  x_ = x;
  y_ = y;
  UpdateDestRect();
  return code;
}

void FilmCanvasMovie::Reset() {
  close();
  sizes_.clear();
  display_ = {};
  x_ = y_ = 0;
  blendMethod_ = 0;
  opacity_ = 255;
  UpdateDestRect();
}

int FilmCanvasMovie::SetRect(const Rect& rect) {
  SetSizeAndPosition(clampTo32(rect.width()), clampTo32(rect.height()), rect.left, rect.top);
  return 0;
}

void FilmCanvasMovie::Update() {
  if (advance()) {
    // The zoomed copy still shows the last picture, so the next draw must make it anew.
    isStretched_ = false;
    SetDirty(true);
  }
  endWhen(control_ && control_->IsEndOfStream(loop));
}

// --- Where it stands.

int FilmCanvasMovie::SetBlendMethod(uint8_t method) {
  if (method > static_cast<uint8_t>(BlendMethod::kLayerExclusion)) return 1;
  if (method != blendMethod_) {
    blendMethod_ = method;
    SetDirty(true);
  }
  return 0;
}

bool FilmCanvasMovie::SetZoomSize(int32_t width, int32_t height) {
  Size size{width, height};
  // One side alone takes the other from the movie: 320 x 0 for a movie of 640 x 480 becomes 320 x
  // 480. Both 0 stay as they are and end the zoom.
  if (size != Size{}) size = {width > 0 ? width : Width(), height > 0 ? height : Height()};
  if (!control_ || size == display_) return false;
  display_ = size;
  isStretched_ = false;
  UpdateDestRect();
  return true;
}

Rect FilmCanvasMovie::ComputeDestRect() const {
  const Size size = display_ == Size{} ? GetVideoSize() : display_;
  return Rect::at(x_, y_, size.width, size.height);
}

bool FilmCanvasMovie::HitTest(int32_t x, int32_t y, bool) const { return control_ && destRect_.contains(Point{x, y}); }

// --- Drawing.

// Null: nothing to see yet.
EngineBitmap* FilmCanvasMovie::picture() {
  EngineBitmap* picture = control_ ? control_->GetPicture() : nullptr;
  if (!picture || display_ == Size{}) return picture;
  // A failed attempt leaves the flag false, so the next draw tries again.
  isStretched_ = isStretched_ || stretch(picture);
  return isStretched_ ? sizes_.back().get() : nullptr;
}

// Smooth sampling mixes four pixels. A picture that becomes less than half as large is halved first, or it would lose
// the others.
bool FilmCanvasMovie::stretch(EngineBitmap* picture) {
  for (size_t step = 0;; ++step) {
    const Size half{picture->GetWidth() / 2, picture->GetHeight() / 2};
    // One side is enough to end the halving. From 640 x 480 to 100 x 75 the steps are 320 x 240,
    // 160 x 120 and then, as 80 is below 100, the final size.
    const bool last = half.width <= display_.width || half.height <= display_.height;
    const Size& size = last ? display_ : half;
    if (step == sizes_.size()) sizes_.push_back(std::make_unique<DibSurface>());
    DibSurface& next = *sizes_[step];
    // The surfaces outlast a picture; one is created anew only when its step has another size.
    if (next.GetFullRect() != Rect{0, 0, size.width, size.height} &&
        next.Create(size.width, size.height, 32, kPlainSurface) != 0) {
      return false;
    }
    ImageStretchBlt(next, picture, BlendMethod::kCopy, kSampleBilinear, 255, false, &size, 0, 0, nullptr);
    picture = &next;
    if (!last) continue;
    // An earlier, smaller size may have needed more steps. They must go, as picture() takes the
    // last surface for the result.
    sizes_.resize(step + 1);
    return true;
  }
}

int FilmCanvasMovie::draw(DibSurface& target, const Rect& part) {
  EngineBitmap* from = picture();
  if (!from || part.empty()) return 0;
  const Rect source = part.moved(-int64_t{destRect_.left}, -int64_t{destRect_.top});
  return ImageBlendRect(target, from, static_cast<BlendMethod>(blendMethod_), opacity_, false, part.left, part.top,
                        &source);
}

int FilmCanvasMovie::Draw(DibSurface* target, Rect* drawn) {
  if (!IsVisible() || opacity_ == 0) return 0;
  if (!target || !control_) return 1;
  if (draw(*target, destRect_.intersected(target->GetClipRect())) != 0) return 3;
  ReportDrawn(*target, drawn);
  return 0;
}

void FilmCanvasMovie::DrawClipped(DibSurface& target, const Rect& clip) { draw(target, destRect_.intersected(clip)); }

}  // namespace vn
