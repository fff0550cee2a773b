#include "effects/layer/effect_background.h"

#include "base/number.h"
#include "objects/compositor/stage_canvas.h"

namespace vn {

EffectBackground::EffectBackground(StageCanvas* page)
    : place_(page && page->GetStage() ? &page->GetStage()->backgroundPlace() : nullptr), first_(image()) {}

DibSurface* EffectBackground::image() const {
  const DrawStage* own = stage();
  return own && own->target() ? own->backgroundImage() : nullptr;
}

// --- Views.

Rect EffectBackground::shownPart() const {
  const BackgroundView& view = stage()->backgroundView();
  if (view.stretched()) return view.source;
  const Point at = stage()->backgroundOffset();
  return Rect::at(at.x, at.y, screen().width, screen().height);
}

BackgroundView EffectBackground::shownTurn() const {
  const BackgroundView& view = stage()->backgroundView();
  if (view.turned()) return view;
  const Rect part = shownPart();
  const Point anchor = stage()->backgroundAnchor();
  const double scale = part.width() > 0 ? static_cast<double>(screen().width) / static_cast<double>(part.width()) : 1;
  const auto place = [&](int32_t middle, int32_t first) { return truncated(middle * (scale - 1) - first * scale); };
  BackgroundView turn;
  turn.at = {place(anchor.x, part.left), place(anchor.y, part.top)};
  turn.scale = scale;
  return turn;
}

void EffectBackground::ShowPart(const Rect& part) {
  stage()->setBackgroundOffset({});
  stage()->PrepareBackground(0, 0, screen().width, screen().height, &part);
}

void EffectBackground::ShowTurned(Point at, int32_t angle, double scale) {
  stage()->setBackgroundOffset({});
  stage()->SetBackgroundZoom(at.x, at.y, angle, scale);
}

void EffectBackground::ShowInstead(DibSurface& image) {
  const BackgroundView view = stage()->backgroundView();
  const Point offset = stage()->backgroundOffset();
  stage()->SetBackgroundImage(&image, offset.x, offset.y, true);
  show(view);
}

void EffectBackground::RefreshView() {
  const BackgroundView view = stage()->backgroundView();
  if (view == BackgroundView()) return;
  stage()->ReleaseBackgroundCopy();
  show(view);
}

void EffectBackground::show(const BackgroundView& view) {
  if (view.stretched()) {
    stage()->PrepareBackground(view.at.x, view.at.y, view.size.width, view.size.height, &view.source);
  } else if (view.turned()) {
    stage()->SetBackgroundZoom(view.at.x, view.at.y, view.angle, view.scale);
  }
}

// --- The copy.

bool EffectBackground::TakeCopy() {
  before_ = stage()->backgroundView();
  taken_ = stage()->CreateBackgroundCopy(false) == 0;
  return taken_;
}

DibSurface* EffectBackground::copy() const {
  const DrawStage* own = stage();
  return taken_ && own && own->backgroundView() == BackgroundView() ? own->backgroundCopy() : nullptr;
}

void EffectBackground::Draw(DibSurface& picture, Point at, const Rect& part) {
  const uint32_t key = picture.GetColorKey();
  picture.SetRawColorKey(kNoColorKey);
  copy()->Blt(&picture, at.x, at.y, &part);
  picture.SetRawColorKey(key);
}

void EffectBackground::DrawMoved(DibSurface& picture, Point from) {
  DibSurface& to = *copy();
  const Rect whole = to.GetFullRect();
  Rect place = picture.GetFullRect().moved(-int64_t{from.x}, -int64_t{from.y}).intersected(whole);
  if (place.empty()) {
    place = {};
  } else {
    Draw(picture, {place.left, place.top}, place.moved(from.x, from.y));
  }
  const uint32_t color = stage()->backgroundColor();
  for (const Rect& rest :
       {Rect{0, 0, whole.right, place.top}, Rect{0, place.bottom, whole.right, whole.bottom},
        Rect{0, place.top, place.left, place.bottom}, Rect{place.right, place.top, whole.right, place.bottom}}) {
    if (rest.empty()) continue;
    if (to.GetBits() == 32) {
      to.FillArgb(color, &rest);
    } else {
      to.Fill(static_cast<uint8_t>(color >> 16), 0, 0, &rest);
    }
  }
  ShowCopy();
}

void EffectBackground::ReturnCopy() {
  const bool own = copy();
  taken_ = false;
  if (!own) return;
  stage()->ReleaseBackgroundCopy();
  show(before_);
  stage()->InvalidateAll();
}

}  // namespace vn
