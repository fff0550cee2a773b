/*
 * Gives effects one way to read, change and restore the background of a stage. Views come as a
 * rectangle of the image or as a turn with place, angle and scale, and turnOf leads from the first
 * to the second. Effects that draw pixels call TakeCopy, then draw into the copy, and end with
 * ReturnCopy, which brings back the view from before. Much here uses stage() unchecked, so the
 * caller makes sure first that there is one.
 */
#include "effects/layer/effect_background.h"

#include "base/number.h"
#include "objects/compositor/stage_canvas.h"

namespace vn {

EffectBackground::EffectBackground(StageCanvas* page)
    : place_(page && page->GetStage() ? &page->GetStage()->backgroundPlace() : nullptr), first_(image()) {}

// An image is reported only when the stage has a target too, so code that got one may use target()
// without asking.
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
  return view.turned() ? view : turnOf(shownPart());
}

BackgroundView EffectBackground::turnOf(const Rect& part) const {
  const Point anchor = stage()->backgroundAnchor();
  const double scale = part.width() > 0 ? static_cast<double>(screen().width) / static_cast<double>(part.width()) : 1;
  // For a screen of 800, a part from 100 with width 400 has scale 2; with the anchor at 400 the
  // place is 400 * 1 - 100 * 2 = 200. At scale 1 it is just -100, the offset reversed.
  const auto place = [&](int32_t middle, int32_t first) { return truncated(middle * (scale - 1) - first * scale); };
  BackgroundView turn;
  turn.at = {place(anchor.x, part.left), place(anchor.y, part.top)};
  turn.scale = scale;
  return turn;
}

void EffectBackground::ShowPart(const Rect& part) {
  // The part holds the whole position, so an offset left over would shift it again.
  stage()->setBackgroundOffset({});
  stage()->PrepareBackground(0, 0, screen().width, screen().height, &part);
}

void EffectBackground::ShowTurned(const BackgroundView& turn) {
  stage()->setBackgroundOffset({});
  stage()->SetBackgroundZoom(turn.at.x, turn.at.y, turn.angle, turn.scale);
}

void EffectBackground::ShowOnTheWay(const BackgroundView& from, const BackgroundView& to, double part) {
  const auto between = [&](double a, double b) { return a + (b - a) * part; };
  BackgroundView turn;
  turn.at = {truncated(between(from.at.x, to.at.x)), truncated(between(from.at.y, to.at.y))};
  turn.angle = truncated(between(from.angle, to.angle));
  turn.scale = between(from.scale, to.scale);
  ShowTurned(turn);
}

void EffectBackground::ShowInstead(DibSurface& image) {
  // View, offset and anchor are read before the new image goes in and are set again after it.
  const BackgroundView view = stage()->backgroundView();
  const Point offset = stage()->backgroundOffset(), anchor = stage()->backgroundAnchor();
  stage()->SetBackgroundImage(&image, offset.x, offset.y, true);
  stage()->SetBackgroundAnchor(anchor);
  stage()->ShowBackgroundView(view);
}

void EffectBackground::RefreshView(std::span<const Rect> parts) {
  const BackgroundView view = stage()->backgroundView();
  if (view != BackgroundView()) {
    stage()->ShowBackgroundView(view);
  } else if (!stage()->backgroundCopy()) {
    // With a plain view and no copy, only the changed parts need painting. A copy is left alone,
    // as its pixels do not come from the image by themselves.
    for (const Rect& part : parts) stage()->InvalidateBackground(part);
  }
}

EffectBackground::Seen EffectBackground::seen() {
  DibSurface* own = image();
  if (!own) return {};
  const Point offset = stage()->backgroundOffset();
  const Rect page = stage()->target()->GetFullRect();
  // An offset of 300 with a page of 800 fits an image 1100 wide, which is then used directly. In a
  // narrower one the page would reach past the edge, so a page-sized picture is painted and read
  // from 0, 0.
  if (own->GetFullRect().contains(page.moved(offset.x, offset.y))) return {own, offset};
  if (!whole_) whole_ = std::make_unique<DibSurface>();
  const int bits = stage()->target()->GetBits();
  if ((whole_->GetFullRect() != page || whole_->GetBits() != bits) &&
      whole_->Create(page.right, page.bottom, bits, kPlainSurface) != 0) {
    return {};
  }
  stage()->PaintPicture(*whole_, page, *own, offset, false);
  return {whole_.get(), {}};
}

// --- The copy.

bool EffectBackground::TakeCopy() {
  // Kept before the copy is made, for ReturnCopy to show again.
  before_ = stage()->backgroundView();
  taken_ = stage()->CreateBackgroundCopy(false) == 0;
  return taken_;
}

DibSurface* EffectBackground::copy() const {
  const DrawStage* own = stage();
  // The copy counts as this effect's own only while the view is plain; any other view means that
  // something else is shown.
  return taken_ && own && own->backgroundView() == BackgroundView() ? own->backgroundCopy() : nullptr;
}

void EffectBackground::Draw(DibSurface& picture, Point at, const Rect& part) {
  const uint32_t key = picture.GetColorKey();
  // Without the key, pixels of the key colour are copied like the rest. The picture gets its key
  // back afterwards, as others may draw with it.
  picture.SetRawColorKey(kNoColorKey);
  copy()->Blt(&picture, at.x, at.y, &part);
  picture.SetRawColorKey(key);
}

void EffectBackground::DrawMoved(DibSurface& picture, Point from) {
  const uint32_t key = picture.GetColorKey();
  picture.SetRawColorKey(kNoColorKey);
  stage()->PaintPicture(*copy(), copy()->GetFullRect(), picture, from, true);
  picture.SetRawColorKey(key);
  ShowCopy();
}

void EffectBackground::DrawSeen() {
  if (const Seen now = seen(); now.picture) DrawMoved(*now.picture, now.at);
}

void EffectBackground::ReturnCopy() {
  // Asked before taken_ is cleared, because copy() depends on it. When the copy is no longer this
  // effect's, the stage keeps what it shows.
  const bool own = copy();
  taken_ = false;
  if (!own) return;
  stage()->ShowBackgroundView(before_);
  stage()->InvalidateAll();
}

}  // namespace vn
