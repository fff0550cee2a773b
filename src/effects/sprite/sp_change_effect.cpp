/*
 * Moves one sprite along a path while the old picture gives way to the new one. The sprite that
 * moves, walk_.sprite, is the new one, the old one, or a third one that shows a PictureFade of
 * both. Start picks it, reads the path for it and works out the corrections: lead_ counts in full
 * at the start and fades away, drift_ grows towards the end, and end_ is where the new sprite
 * stands from the moving one. Update shows a frame from these, and Finish puts the new sprite at
 * the end of the path.
 */
#include "effects/sprite/sp_change_effect.h"

#include <algorithm>

#include "base/number.h"
#include "display/images/library_operations.h"
#include "effects/sprite/seen_pixels.h"
#include "objects/compositor/draw_stage.h"
#include "words/args.h"

namespace vn {

namespace {

Point operator+(Point a, Point b) { return {clampTo32(int64_t{a.x} + b.x), clampTo32(int64_t{a.y} + b.y)}; }
Point operator-(Point a, Point b) { return {clampTo32(int64_t{a.x} - b.x), clampTo32(int64_t{a.y} - b.y)}; }

Point homeOf(const DibSurface& image) { return {image.GetOffsetX(), image.GetOffsetY()}; }

// Where the corner of a picture's box lies when the picture stands at home, but zoomed and turned about a point of it.
Point cornerAt(const DibSurface& image, int32_t angle, double scale, Point anchor) {
  const Point home = homeOf(image);
  const auto quad = ComputeRotatedQuad(home.x, home.y, angle, scale, {image.GetWidth(), image.GetHeight()}, anchor);
  return quad ? Point{quad->left, quad->top} : home;
}

}  // namespace

struct SpChangeEffect::Pictures {
  Sprite &oldSprite, &newSprite;
  DibSurface &oldImage, &newImage;
  Size screen;

  // The point about which the old picture is zoomed and turned, or else the middle of the screen's lower edge, as it
  // lies on another picture that stands at home with it.
  Point anchorOn(const DibSurface& image) const {
    const Point at =
        oldSprite.rotated() ? homeOf(oldImage) + oldSprite.anchor() : Point{screen.width / 2, screen.height};
    // On a screen of 800 by 600, a picture with its home at 300,100 has the point 400,600 at
    // 100,500.
    return at - homeOf(image);
  }
};

SpChangeEffect::SpChangeEffect(const EffectServices& services, std::shared_ptr<const SpriteDepths> depths) {
  walk_.way.random = &services.random;
  walk_.depths = *depths;
}

int SpChangeEffect::Start(StageCanvas*, const Args& args) {
  new_ = args.object<Sprite>(0);
  old_ = args.object<Sprite>(1);
  const DrawStage* stage = new_ && new_->list() ? new_->list()->stage() : nullptr;
  if (!stage || !stage->target() || !new_->image() || !old_ || !old_->image()) return refuse(1, kNoSprite);
  mode_ = static_cast<Mode>(std::min<uint8_t>(args.byte(3), kFade));
  if (mode_ != kSwitchLast && old_->zoomed()) return 2;
  const Pictures given{
      *old_, *new_, *old_->image(), *new_->image(), {stage->target()->GetWidth(), stage->target()->GetHeight()}};
  zooms_ = args.flag(5);
  if (mode_ == kSwitchFirst) {
    walk_.sprite = new_.get();
    // The new picture begins as wide as the old one: 200 against 400 gives 0.5.
    if (zooms_) ratio_ = static_cast<double>(given.oldImage.GetWidth()) / given.newImage.GetWidth();
    followOld(given);
  } else if (mode_ == kSwitchLast) {
    walk_.sprite = old_.get();
    if (zooms_) ratio_ = static_cast<double>(given.newImage.GetWidth()) / given.oldImage.GetWidth();
    end_ = homeOf(given.newImage) - homeOf(given.oldImage);
  } else if (const int code = compose(given, args.word(4))) {
    return code;
  }
  SplinePath& path = walk_.way.path;
  path.defaultDuration = args.word(6);
  // Parse is given the sprite that moves, so this comes after the steps above have chosen it and
  // put it in place.
  if (path.Parse(args.text(2), walk_.sprite.get(), nullptr) != 0) return 3;
  // The same point on the new picture, which lies end_ from the moving one: with an end_ of 30,
  // 100 there is 70 here.
  anchor_ = path.endAnchor - end_;
  alignStarts(given);
  // Must come before alignEnds: this sets drift_ and anchor_ anew, while alignEnds reads anchor_
  // and adds to drift_.
  if (walk_.sprite != new_.get()) endAsNew(given, args.text(2));
  alignEnds(given);
  if (zooms_) walk_.sprite->SetAnchor(path.startAnchor);
  walk_.Prepare();
  walk_.way.Begin(args.word(6));
  drawsWhileIdle_ = args.flag(7);
  new_->SetVisible(false);
  return 0;
}

// The sprite that moves takes the old one's place and look.
void SpChangeEffect::followOld(const Pictures& given) {
  Sprite& own = *walk_.sprite;
  const Sprite& old = given.oldSprite;
  const Point oldPlace{old.GetX(), old.GetY()}, oldHome = homeOf(given.oldImage);
  // Moved from home as far as the old one is: an old one at 120 with its home at 100, and an own
  // home of 50, give 70.
  const Point at = oldPlace + homeOf(*own.image()) - oldHome;
  own.SetPosition(at.x, at.y);
  if (old.rotated()) {
    walk_.sprite->SetAnchor(given.anchorOn(*own.image()));
    own.SetRotation(old.angle(), old.scale());
  }
}

// Where its size must still come near, it is led from where the picture on it that must cover the old one does so.
void SpChangeEffect::alignStarts(const Pictures& given) {
  // In the last two modes the motion begins at the old picture's size, and ratio_ counts only
  // towards the end.
  if (!zooms_ || mode_ == kSwitchLast || mode_ == kFadeBack) return;
  const DibSurface& cover = mode_ == kSwitchFirst            ? given.newImage
                            : composite_->scaled.GetPixels() ? composite_->scaled
                                                             : given.oldImage;
  const SplinePath& path = walk_.way.path;
  Point anchor = path.startAnchor;  // unless the motion begins with another one
  // An anchor named between the first point and the next one holds from the start of the motion.
  for (size_t i = 1; i < path.keys().size() && path.keys()[i].kind != PathKey::kPoint; ++i) {
    const PathKey& key = path.keys()[i];
    if (key.kind == PathKey::kAnchor && key.isUsed) anchor = {key.x, key.y};
  }
  const Sprite& old = given.oldSprite;
  const Point home = homeOf(given.oldImage);
  const Point corner = old.rotated()
                           ? home + Point{old.GetDestRect().left, old.GetDestRect().top} - Point{old.GetX(), old.GetY()}
                           : home;
  // A new picture 400 wide, with its home at 200 and halved about its left edge, starts at 200;
  // with the old one at 300 the lead is 100.
  lead_ = corner -
          cornerAt(cover, old.angle(), old.scale() * ratio_, anchor + homeOf(*walk_.sprite->image()) - homeOf(cover));
}

// One picture for both, on which the old one fades into the new one.
int SpChangeEffect::compose(const Pictures& given, uint32_t priority) {
  constexpr int64_t kMostPixels = 64 << 20;
  auto made = std::make_unique<Composite>();
  // The motion begins with the stronger one's opacity, to which an old picture that was weaker rises as it fades.
  const int opacity = std::max<int>(given.oldSprite.GetOpacity(), given.newSprite.GetOpacity());
  // Old 100 and new 200: the sprite gets 200 and the old picture 127 of 255. When both are 0,
  // nothing is divided.
  const int strength = opacity == 0 ? 0 : given.oldSprite.GetOpacity() * 255 / opacity;
  DibSurface* first =
      withAlpha(given.oldImage, given.oldImage.hasAlpha(), static_cast<uint8_t>(strength), made->copies[0]);
  DibSurface* second = withAlpha(given.newImage, given.newImage.hasAlpha(), 255, made->copies[1]);
  if (!first || !second) return 4;
  if (zooms_) {
    // The narrower picture is the one that is enlarged, so the surface keeps the pixels of the
    // wider one. When the new one is narrower, the two are swapped and the fade runs from 255 down
    // to 0.
    const bool shrinks = second->GetWidth() < first->GetWidth();
    if (shrinks) {
      mode_ = kFadeBack;
      std::swap(first, second);
    }
    const double growth = static_cast<double>(second->GetWidth()) / first->GetWidth();
    const Size size{second->GetWidth(), std::max(truncated(first->GetHeight() * growth), 1)};
    if (int64_t{size.width} * size.height > kMostPixels ||
        made->scaled.Create(size.width, size.height, 32, kPlainSurface) != 0) {
      return 4;
    }
    constexpr uint32_t kSmooth = 1;
    ImageStretchBlt(made->scaled, first, BlendMethod::kCopy, kSmooth, 255, false, &size, 0, 0, nullptr);
    made->scaled.setHasAlpha(true);
    const int32_t middle = given.screen.width / 2;
    // Enlarged about the middle of the screen: with 800 for the screen, the picture at 300 and a
    // growth of 2, this is 400 - 200 = 200.
    made->scaled.SetOffsetX(middle - truncated((middle - first->GetOffsetX()) * growth));
    made->scaled.SetOffsetY(second->GetOffsetY());
    // Drawn at this scale, the enlarged picture has its own width again.
    ratio_ = 1 / growth;
    first = &made->scaled;
  }
  const auto place = [](const DibSurface& image) {
    return Rect::at(image.GetOffsetX(), image.GetOffsetY(), image.GetWidth(), image.GetHeight());
  };
  const Rect both = place(*first).united(place(*second));
  if (both.width() * both.height() > kMostPixels) return 4;
  const Point corner{both.left, both.top};
  const auto part = [&](DibSurface& image) {
    return PictureFade::Part{&image, image.GetFullRect(), homeOf(image) - corner};
  };
  const Size size{static_cast<int32_t>(both.width()), static_cast<int32_t>(both.height())};
  if (made->fade.Begin(size, part(*first), part(*second)) != 0) return 4;
  // The surface needs a home like any picture, since followOld and the alignments below read it
  // from the sprite's image.
  made->fade.surface.SetOffsetX(corner.x);
  made->fade.surface.SetOffsetY(corner.y);
  made->sprite.SetImage(&made->fade.surface, nullptr, 0, 0);
  made->sprite.SetDrawMode(1);
  made->sprite.SetOpacity(static_cast<uint8_t>(opacity));
  made->sprite.SetVisible(false);
  // The first picture is the new one here, and the motion must begin with the old one.
  if (mode_ == kFadeBack) made->fade.Show(255);
  new_->list()->Insert(&made->sprite, priority, 0);
  composite_ = std::move(made);
  walk_.sprite = &composite_->sprite;
  end_ = homeOf(given.newImage) - corner;
  zooms_ = zooms_ || given.oldSprite.rotated();
  followOld(given);
  return 0;
}

// Where a motion names an edge or the middle of the picture, the new one ends there, whoever moves until then.
void SpChangeEffect::endAsNew(const Pictures& given, std::string_view motion) {
  const PathKey* end = walk_.way.path.lastPoint();
  if (!end) return;
  const Sprite& old = given.oldSprite;
  const Point at = Point{old.GetX(), old.GetY()} + homeOf(given.newImage) - homeOf(given.oldImage);
  new_->SetPosition(at.x, at.y);
  if (old.rotated()) {
    const Point anchor = given.anchorOn(given.newImage);
    new_->SetAnchor(anchor);
    new_->SetRotation(old.angle(), old.scale());
  }
  SplinePath own;
  // The same motion is read once more for the new sprite, now that it stands as if it had taken
  // the old one's place, to compare the two ends.
  if (own.Parse(motion, new_.get(), nullptr) != 0) return;
  const Point ownEnd = Point{own.lastPoint()->x, own.lastPoint()->y} - Point{end->x, end->y};
  // If the moving sprite ends at 600 and the new one at 400, ownEnd is -200. With an end_ of -100
  // until now, the moving one drifts by the other -100 on its way.
  drift_ = ownEnd - end_;
  end_ = ownEnd;
  anchor_ = own.endAnchor;
}

// What is zoomed or turned at the end of the way must then stand where the new picture will.
void SpChangeEffect::alignEnds(const Pictures& given) {
  const SplinePath& path = walk_.way.path;
  const PathKey* end = path.lastPoint();
  const double zoom = end ? end->zoom : 1;
  const int32_t angle = end ? stepsOfTurns(end->angle) : 0;
  // Whole turns are multiples of 512 steps and count as not turned.
  if (mode_ == kFade) zooms_ = zooms_ || zoom != 1 || (angle & 511) != 0;
  if (!zooms_ || mode_ == kSwitchFirst) return;
  // The picture that the new one follows, and the point on it about which it is turned.
  const DibSurface& last = mode_ == kFade ? given.newImage : mode_ == kFadeBack ? composite_->scaled : given.oldImage;
  const Point anchor = path.endAnchor + homeOf(*walk_.sprite->image()) - homeOf(last);
  // In a plain fade the size has reached that of the new picture by then; the other modes end at
  // ratio_.
  const double ratio = mode_ == kFade ? 1 : ratio_;
  drift_ = drift_ + cornerAt(given.newImage, angle, zoom, anchor_) - cornerAt(last, angle, ratio * zoom, anchor);
}

void SpChangeEffect::begin() {
  // When the old sprite itself moves, it just stays visible, and the new one waits for Finish.
  if (mode_ != kSwitchLast && old_) old_->SetVisible(false);
  if (mode_ != kSwitchLast) walk_.sprite->SetVisible(true);
}

bool SpChangeEffect::Update(uint32_t now) {
  // A sprite may be gone in the meantime; Finish then tidies up with what is left.
  if (!new_ || !walk_.sprite) {
    Finish();
    return true;
  }
  if (!std::exchange(started_, true)) {
    start_ = now;
    begin();
  }
  const std::optional<PathWalk::Place> place = walk_.Advance(now);
  if (place) {
    show(*place, now - start_);
  } else {
    Finish();
  }
  return !place;
}

void SpChangeEffect::show(const PathWalk::Place& place, uint32_t elapsed) {
  const uint64_t total = walk_.way.path.totalTime;
  // A path that takes no time gives 1 at once, with no division by 0.
  const double part = elapsed < total ? static_cast<double>(elapsed) / static_cast<double>(total) : 1;
  bool redrawn = false;
  if (composite_) {
    const auto level = static_cast<uint8_t>(part * 255);
    redrawn = composite_->fade.Show(mode_ == kFadeBack ? 255 - level : level);
  }
  Sprite& own = *walk_.sprite;
  walk_.Show(place, {lead_.x * (1 - part) + drift_.x * part, lead_.y * (1 - part) + drift_.y * part});
  bool turned = false;
  if (zooms_) {
    const auto& [from, to, way] = place;
    const auto between = [](double a, double b, double at) { return a + (b - a) * at; };
    const bool towardsNew = mode_ == kSwitchLast || mode_ == kFadeBack;
    // The change of size, which is multiplied by the path's own zoom below. A ratio_ of 0.5 gives
    // 0.75 halfway in both directions.
    const double zoom = towardsNew ? between(1, ratio_, part) : between(ratio_, 1, part);
    turned = own.SetRotation(stepsOfTurns(between(from.angle, to.angle, way)), between(from.zoom, to.zoom, way) * zoom);
  }
  // The fade has changed the pixels of the surface without the sprite taking part, so it is told
  // here, unless SetRotation has reported a change.
  if (redrawn && !turned) {
    Rect whole = composite_->fade.surface.GetFullRect();
    own.InvalidateImageRect(whole);
  }
}

void SpChangeEffect::Finish() {
  if (composite_) composite_->sprite.SetVisible(false);
  if (old_) old_->SetVisible(false);
  if (!new_) return;
  new_->SetVisible(true);
  // From here on walk_ leads the new sprite, so transforms and the anchor must be made to fit it
  // before ShowEnd.
  walk_.sprite = new_.get();
  const PathKey* end = walk_.way.path.lastPoint();
  walk_.transforms = walk_.transforms || zooms_ || (end && (end->zoom != 1 || end->angle != 0));
  walk_.way.path.endAnchor = anchor_;
  walk_.ShowEnd(end_);
}

int32_t SpChangeEffect::Query(const Args& outs) {
  const int32_t code = SpPanimeEffect::tellEnd(outs, walk_, end_);
  if (code == 0) {
    // Measured on the new picture, whereas the path's own end anchor belongs to the sprite that
    // moves until Finish replaces it.
    outs.out(6).set(anchor_.x);
    outs.out(7).set(anchor_.y);
  }
  return code;
}

}  // namespace vn
