#include "objects/compositor/film_canvas_movie.h"

#include "display/images/graphics_library.h"
#include "display/images/library_operations.h"
#include "objects/compositor/draw_list.h"

namespace vn {

FilmCanvasMovie::FilmCanvasMovie(FilmLibraries& libraries) : FilmMovie(libraries) {}
FilmCanvasMovie::~FilmCanvasMovie() = default;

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
  stretched_.reset();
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
    isStretched_ = false;
    SetDirty(true);
  }
  endWhen(control_ && control_->IsEndOfStream());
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
  if (!stretched_) stretched_ = std::make_unique<DibSurface>();
  if (stretched_->GetFullRect() != Rect{0, 0, display_.width, display_.height}) {
    if (stretched_->Create(display_.width, display_.height, 32, kPlainSurface) != 0) return nullptr;
    isStretched_ = false;
  }
  if (!std::exchange(isStretched_, true)) {
    const bool smaller = display_.width < Width() || display_.height < Height();
    const uint32_t mode = smaller ? kSampleLinearFilter : kSampleBilinear;
    ImageStretchBlt(*stretched_, picture, BlendMethod::kCopy, mode, 255, false, &display_, 0, 0, nullptr);
  }
  return stretched_.get();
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
