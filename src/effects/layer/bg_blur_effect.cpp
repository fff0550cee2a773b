/*
 * Moves a look (centre, scale, angle) along points and draws a picture with it onto the page's
 * background copy, or onto the background image itself, without wiping what was drawn before.
 * Start reads the points and the picture, prepares the target and draws the first look. Update
 * turns the time into a look through lookAt and passes it to draw, which picks a way to blend it.
 * At the end Finish returns the copy and may leave the last look to the stage as a view, worked
 * out by viewOf, which Query and ApplyNow use too.
 */
#include "effects/layer/bg_blur_effect.h"

#include <cmath>

#include "base/number.h"
#include "base/param_reader.h"
#include "base/trig.h"
#include "display/images/library_operations.h"
#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

namespace {

constexpr double kStepsPerTurn = 512;
// The sign is turned round, and what is less than a step is dropped: 0.25 turns give -128.
int32_t stepsOf(double turns) { return truncated(-turns * kStepsPerTurn); }

}  // namespace

// --- The way.

bool BgBlurEffect::takePoints(std::string_view text, bool curved) {
  ParamReader reader(text);
  // The list ends at the first x that cannot be read. The scale starts at 1 again for each point,
  // while y lives as long as the loop.
  for (int32_t x = 0, y = 0; reader.ReadInt(x) == 0;) {
    double scale = 1;
    reader.ReadInt(y);
    reader.ReadDouble(scale);
    points_.push_back({static_cast<double>(x), static_cast<double>(y), scale, 0});
  }
  // With fewer than three points the way stays straight, even if a curve was asked for.
  curved_ = curved && points_.size() >= 3;
  if (curved_) {
    std::vector<double> x, y;
    for (const Look& point : points_) {
      x.push_back(point.x);
      y.push_back(point.y);
    }
    curveX_ = Spline(std::move(x));
    curveY_ = Spline(std::move(y));
  }
  return points_.size() >= 2;
}

BgBlurEffect::Look BgBlurEffect::lookAt(double part) const {
  // The last point has no successor, so it is answered here; below, segment + 1 is then a valid
  // index.
  if (part >= 1) return points_.back();
  // With three points and part 0.75, way is 1.5: segment 1, rest 0.5, halfway from the second
  // point to the third. Places are cut to whole pixels and angles to whole steps, but the scale
  // keeps its fraction.
  const double way = static_cast<double>(points_.size() - 1) * part;
  const auto segment = static_cast<size_t>(way);
  const double rest = way - static_cast<double>(segment);
  const Look &from = points_[segment], &to = points_[segment + 1];
  const auto between = [&](double a, double b) { return a + (b - a) * rest; };
  return {std::trunc(curved_ ? curveX_.at(segment, rest) : between(from.x, to.x)),
          std::trunc(curved_ ? curveY_.at(segment, rest) : between(from.y, to.y)), between(from.scale, to.scale),
          truncated(between(from.angle, to.angle))};
}

// --- The picture.

int BgBlurEffect::takePicture(const Args& args, int first) {
  const bool mirrorX = args.flag(first + 1), mirrorY = args.flag(first + 2);
  direct_ = args.flag(first + 3);
  named_ = args.hasText(first);
  if (named_) {
    own_ = std::make_unique<DibSurface>();
    if (own_->LoadImage(services_.images, args.text(first), kPlainSurface) != 0) return 4;
  } else {
    if (!background_.image()) return 5;
    // Mirroring must not change the page's own image, and a background that is drawn on cannot be
    // its own source: both need a copy. Without alpha, drawPicture copies its pixels instead of
    // blending them by alpha.
    if (mirrorX || mirrorY || direct_) {
      own_ = std::make_unique<DibSurface>();
      if (own_->CreateLike(background_.image(), kPlainSurface) != 0) return 6;
      own_->setHasAlpha(false);
    }
  }
  if (own_) {
    // The stage can only keep a view of its own image, not of this picture. Start must therefore
    // read handsOver_ before it calls takePicture, or this would be overwritten.
    handsOver_ = false;
    if (mirrorX) ImageFlipHorizontal(*own_, nullptr);
    if (mirrorY) ImageFlipVertical(*own_, nullptr);
  }
  return 0;
}

int BgBlurEffect::Start(StageCanvas* page, const Args& args) {
  background_ = EffectBackground(page);
  if (!background_.stage() || !background_.stage()->target()) return 2;
  // Index of the milliseconds, from which the later arguments are counted: 7 after a centre with
  // two scales and angles, 2 after a text of points and its curve flag.
  int next = 7;
  if (args.hasText(0)) {
    if (!takePoints(args.text(0), args.flag(1))) return refuse(3, "points look like (640,360,1)(300,300,2)");
    next = 2;
  } else {
    const auto look = [&](int i) {
      return Look{static_cast<double>(args.number(1)), static_cast<double>(args.number(2)), realOr(args.text(i), 1),
                  stepsOf(realOr(args.text(i + 1), 0))};
    };
    points_ = {look(3), look(5)};
    // Only this form has angles. If both are 0, or points were given, drawPicture stretches the
    // picture and needs no matrix.
    turns_ = points_[0].angle != 0 || points_[1].angle != 0;
  }
  time_ = {args.word(next), realOr(args.text(next + 2), 0)};
  opacity_ = args.byte(next + 1);
  smooth_ = args.byte(next + 7);
  delay_ = args.word(next + 8);
  handsOver_ = args.flag(next + 9);
  drawsWhileIdle_ = true;
  if (const int code = takePicture(args, next + 3)) return code;

  DibSurface* image = background_.image();
  if (direct_) {
    if (!image) return 7;
    background_.stage()->ReleaseBackgroundCopy();
  } else {
    if (!background_.TakeCopy()) return 8;
    const Look& first = points_.front();
    // Only a named picture gets here without a background, as takePicture refuses the other case
    // with 5.
    if (!image) {
      background_.copy()->FillArgb(background_.stage()->backgroundColor());
    } else if (!named_ && (first.scale != 1 || first.angle != 0)) {
      draw(first, *image, 255);  // the trail begins with the whole picture
      // The next draw has the same look, perhaps with a mirrored picture, and would be skipped as
      // a repetition.
      last_.reset();
    } else {
      background_.DrawSeen();
    }
  }
  draw(lookAt(0), own_ ? *own_ : *image, opacity_);
  return 0;
}

void BgBlurEffect::draw(const Look& look, DibSurface& picture, uint8_t opacity) {
  if (last_ == look) return;
  last_ = look;
  // A background that leaves a part of the page uncovered is drawn with its colour there, so that nothing of the frames
  // before stays for good. Other pictures move over the background.
  DibSurface& to = *target();
  if (named_ || covers(look, picture, to.GetFullRect())) {
    drawPicture(to, look, picture, opacity);
  } else if (opacity == 255) {
    to.FillArgb(background_.stage()->backgroundColor());
    drawPicture(to, look, picture, 255);
  } else {
    // Filling the target itself would wipe the trail. Colour and picture are joined in frame_
    // first, then the whole is laid over the target with the frame's opacity.
    const Rect whole = to.GetFullRect();
    if (frame_.GetFullRect() != whole && frame_.Create(whole.right, whole.bottom, 32, kPlainSurface) != 0) return;
    frame_.FillArgb(background_.stage()->backgroundColor());
    drawPicture(frame_, look, picture, 255);
    ImageBlendRect(to, &frame_, BlendMethod::kCopy, opacity, false, 0, 0, &whole);
  }
  background_.stage()->InvalidateAll();
}

// A page that is turned back into the picture must lie in it.
bool BgBlurEffect::covers(const Look& look, const DibSurface& picture, const Rect& page) {
  // The inverse of the matrix in drawPicture: it takes a corner of the page back to a point of the
  // picture. At scale 2 about (640,360), the corner (0,0) comes from (320,180), inside a picture
  // of 1280x720; at scale 0.5 it comes from (-640,-360), outside. Four corners are enough, since
  // the page stays a parallelogram and the picture is a rectangle.
  const double s = sinDouble(look.angle) / look.scale, c = cosDouble(look.angle) / look.scale;
  const auto seen = [&](double x, double y) {
    const double dx = x - look.x, dy = y - look.y;
    const double u = look.x + dx * c - dy * s, v = look.y + dx * s + dy * c;
    return u >= 0 && v >= 0 && u <= picture.GetWidth() && v <= picture.GetHeight();
  };
  return look.scale > 0 && seen(page.left, page.top) && seen(page.right, page.top) && seen(page.left, page.bottom) &&
         seen(page.right, page.bottom);
}

void BgBlurEffect::drawPicture(DibSurface& to, const Look& look, DibSurface& picture, uint8_t opacity) const {
  const BlendMethod method = picture.hasAlpha() ? BlendMethod::kAlpha : BlendMethod::kCopy;
  const double scale = look.scale;
  if (turns_) {
    const double s = sinDouble(look.angle), c = cosDouble(look.angle);
    // The last two values move the result so that the point (look.x, look.y) stays where it is
    // while all else turns and grows about it.
    const AffineMatrix matrix{c * scale,
                              -s * scale,
                              s * scale,
                              c * scale,
                              look.x - (look.x * c + look.y * s) * scale,
                              look.y + (look.x * s - look.y * c) * scale};
    ImageAffineBltMatrix(to, &picture, matrix, nullptr, method, smooth_, opacity, false, false, 0, nullptr);
  } else {
    const Size size{truncated(picture.GetWidth() * scale + 0.5), truncated(picture.GetHeight() * scale + 0.5)};
    const Rect whole = picture.GetFullRect();
    // The centre stays in place here as well: at scale 2 and x 640 the left edge lands at -640.
    ImageStretchBlt(to, &picture, method, smooth_, opacity, false, &size, truncated(look.x - (look.x * scale + 0.5)),
                    truncated(look.y - (look.y * scale + 0.5)), &whole);
  }
}

bool BgBlurEffect::Update(uint32_t now) {
  constexpr uint32_t kFirstFrame = 16;  // of a trail, which stays so long
  DibSurface* picture = own_ ? own_.get() : background_.image();
  if (!target() || !picture) return true;
  const bool over = time_.over(now);
  // The first frame of a trail stands for 16 ms before anything is laid over it.
  if (!over && opacity_ < 255 && time_.passed(now) < kFirstFrame) return false;
  if (!over || !handsOver_) {
    // As many steps as have passed since the last frame: the trail looks the same at any frame rate.
    const uint32_t passed = time_.passed(now);
    // Opacity is meant per 16 ms. With 51 of 255 (a fifth) and 32 ms passed, steps is 2 and 1 -
    // 0.8 * 0.8 = 0.36 gives 92, as much as two frames of 51 would cover together.
    const double steps = static_cast<double>(passed - std::exchange(lastTime_, passed)) / kFirstFrame;
    draw(lookAt(time_.part(now)), *picture,
         static_cast<uint8_t>(std::lround(255 * (1 - std::pow(1 - opacity_ / 255.0, steps)))));
  }
  if (over) Finish();
  return over;
}

void BgBlurEffect::Finish() {
  if (direct_ || !background_.copy()) return;
  background_.ReturnCopy();
  BackgroundView view;
  // The view is set after the copy has been returned. Without a valid view the stage is left as
  // ReturnCopy leaves it.
  if (handsOver_ && viewOf(background_, points_.back(), view) == 0) show(background_, view);
}

// --- The view that stays.

int BgBlurEffect::viewOf(const EffectBackground& background, const Look& look, BackgroundView& view) {
  // Written as a negation so that NaN is refused too, before the divisions below.
  if (!(look.scale > 0)) return 1;
  const DibSurface* image = background.image();
  if (!image) return 2;
  const Size screen = background.screen();
  const auto whole = [](double value) { return truncated(std::floor(value + 0.5)); };
  // The part of the image that fills the screen at this scale: for scale 2 about (640,360) on
  // 1280x720, it is 640x360 at (320,180). If it is turned, empty or reaches outside the image, the
  // view is given by place, angle and scale instead.
  const Rect part = Rect::at(whole(look.x - look.x / look.scale), whole(look.y - look.y / look.scale),
                             whole(screen.width / look.scale), whole(screen.height / look.scale));
  if (look.angle == 0 && !part.empty() && image->GetFullRect().contains(part)) {
    view.size = screen;
    view.source = part;
    return 0;
  }
  const Point anchor = background.stage()->backgroundAnchor();
  // The same shift as in drawPicture, but measured from the stage's anchor, as view.at is.
  const double x = look.x - anchor.x, y = look.y - anchor.y;
  const double s = sinDouble(look.angle), c = cosDouble(look.angle);
  view.at = {whole(x - (x * c + y * s) * look.scale), whole(y + (x * s - y * c) * look.scale)};
  view.angle = look.angle;
  view.scale = look.scale;
  return 0;
}

void BgBlurEffect::tell(const Args& outs, int first, const BackgroundView& view) {
  const bool part = view.stretched();
  outs.out(first).set(part ? view.source.left : view.at.x);
  outs.out(first + 1).set(part ? view.source.top : view.at.y);
  outs.out(first + 2).set(part ? static_cast<int32_t>(view.source.width()) : view.angle);
  // A part is not empty, so a 0 here marks the turned form.
  outs.out(first + 3).set(part ? static_cast<int32_t>(view.source.height()) : 0);
}

void BgBlurEffect::show(EffectBackground& background, const BackgroundView& view) {
  if (view.stretched()) {
    background.ShowPart(view.source);
  } else {
    background.ShowTurned(view);
  }
}

int32_t BgBlurEffect::Query(const Args& outs) {
  BackgroundView view;
  // handsOver_ is set only after Start has filled points_, so back() has a point to give.
  if (!handsOver_) return 1;
  if (const int code = viewOf(background_, points_.back(), view)) return code;
  tell(outs, 0, view);
  return 0;
}

int32_t BgBlurEffect::ApplyNow(const Args& args) {
  EffectBackground background(args.object<StageCanvas>(0));
  if (!background.stage()) return -1;
  // Each double takes two arguments, hence 3 and 5, with the results from 7 on. Without a view
  // nothing is told or shown.
  const Look look{static_cast<double>(args.number(1)), static_cast<double>(args.number(2)), args.real(3),
                  stepsOf(args.real(5))};
  BackgroundView view;
  if (const int code = viewOf(background, look, view)) return code;
  tell(args, 7, view);
  show(background, view);
  return 0;
}

}  // namespace vn
