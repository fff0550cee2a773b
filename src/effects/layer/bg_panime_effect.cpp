/*
 * Moves the view of a background along a path, using either the stage's own image or a picture
 * composed once from the page and its sprites. Start parses the path, prepares that picture and
 * the copy where they are asked for, and shows the first key. Update then takes a place from the
 * walk and hands it to show, which shifts the stage's offset or, with filling, paints into the
 * copy. Finish gives back what Start hid or took before it puts the view at the last point.
 */
#include "effects/layer/bg_panime_effect.h"

#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

namespace {

void scrollTo(DrawStage& stage, Point at) {
  if (stage.backgroundOffset() == at) return;
  stage.setBackgroundOffset(at);
  stage.InvalidateAll();
}

}  // namespace

int BgPanimeEffect::Start(StageCanvas* page, const Args& args) {
  constexpr uint8_t kAllNodes = 0;
  background_ = EffectBackground(page);
  if (!background_.stage()) return 1;
  DrawStage& stage = *background_.stage();
  const uint32_t duration = args.word(1);
  way_.path.defaultDuration = duration;
  if (way_.path.Parse(args.text(0), nullptr, &stage) != 0) return 2;
  way_.Begin(duration);
  // Nothing is composed, hidden or copied yet, so Finish has only the view to move.
  if (duration == 0) {
    Finish();
    return -1;
  }
  if (!args.isNone(2)) {
    if (args.flag(3)) {
      const bool second = args.flag(4);
      const Size screen = background_.screen();
      composed_ = std::make_unique<DibSurface>();
      if (composed_->Create(screen.width, screen.height, stage.target()->GetBits(), kPlainSurface) != 0 ||
          stage.ComposeInto(composed_.get(), kAllNodes, 0, second) != 0) {
        return 3;
      }
      origin_ = stage.backgroundOffset();
      hidesSecond_ = second;
    }
    fills_ = args.flag(2);
  }
  if (stage.backgroundCopy()) {  // an image that was zoomed moves as it is
    stage.ReleaseBackgroundCopy();
    stage.InvalidateAll();
  }
  if (fills_ && !background_.TakeCopy()) return 5;
  if (composed_) {
    // The sprites are in the composed picture already and would otherwise be drawn a second time
    // over it.
    hidden_ = &stage;
    stage.hideMain = true;
    stage.hideSecond = stage.hideSecond || hidesSecond_;
    if (!fills_) stage.SetBackgroundImage(composed_.get(), 0, 0, true);
  }
  way_.loops = !args.isNone(2) && args.flag(5);
  drawsWhileIdle_ = args.flag(6);
  show({way_.path.keys()[0].x, way_.path.keys()[0].y});
  return 0;
}

void BgPanimeEffect::show(Point at) {
  // The composed picture was taken with the view at origin_, so a point counts from there: with
  // origin_.x 100, a key at x 130 moves the picture by 30.
  if (composed_) at = {clampTo32(int64_t{at.x} - origin_.x), clampTo32(int64_t{at.y} - origin_.y)};
  if (!fills_) {
    scrollTo(*background_.stage(), at);
  } else if (DibSurface* picture = composed_ ? composed_.get() : background_.image()) {
    background_.DrawMoved(*picture, at);
  }
}

// Something else is shown by now.
bool BgPanimeEffect::lost() const {
  if (composed_ && hidden_ != background_.stage()) return true;
  if (fills_) return !background_.copy();
  return composed_ ? background_.image() != composed_.get() : !background_.unchanged();
}

bool BgPanimeEffect::Update(uint32_t now) {
  // A lost background gives no place and so ends the same way as a path that has run out.
  const std::optional<PathWalk::Place> place = lost() ? std::nullopt : way_.Advance(now, [](const PathKey&) {});
  if (place) {
    show(way_.At(*place));
  } else {
    Finish();
  }
  return !place;
}

void BgPanimeEffect::Finish() {
  if (hidden_) {
    hidden_->hideMain = false;
    if (hidesSecond_) hidden_->hideSecond = false;
    hidden_->InvalidateAll();
  }
  hidden_.reset();
  DrawStage* stage = background_.stage();
  if (!stage) return;
  if (fills_) background_.ReturnCopy();
  // The stage must let go of the composed picture before the reset below frees it.
  if (composed_ && background_.image() == composed_.get()) background_.ShowFirst(origin_);
  composed_.reset();
  const PathKey* end = way_.path.lastPoint();
  if (end && background_.unchanged()) scrollTo(*stage, {end->x, end->y});
}

int32_t BgPanimeEffect::Query(const Args& outs) {
  if (way_.path.keys().empty()) return 1;
  const PathKey* end = way_.path.lastPoint();
  if (!end) return 2;
  outs.out(0).set(end->x);
  outs.out(1).set(end->y);
  return 0;
}

int32_t BgPanimeEffect::ApplyNow(const Args& args) {
  auto* page = args.object<StageCanvas>(0);
  DrawStage* stage = page ? page->GetStage() : nullptr;
  if (!stage) return -1;
  SplinePath::EndState end;
  // A bad text returns its code before the stage or the outputs are touched.
  if (const int code = SplinePath::ComputeEndState(args.text(1), nullptr, stage, end)) return code;
  stage->ReleaseBackgroundCopy();
  scrollTo(*stage, end.at);
  stage->InvalidateAll();
  args.out(2).set(end.at.x);
  args.out(3).set(end.at.y);
  return 0;
}

}  // namespace vn
