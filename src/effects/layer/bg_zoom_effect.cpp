/*
 * Moves the visible part of a background towards a part given by a centre and a zoom. zoomedPart
 * works out that target for Start and for ApplyNow, which shows it at once without an effect.
 * Update has two ways there: an upright background goes from rectangle to rectangle, while a
 * turned one goes from turn to turn. Both end in Finish, which shows the target rectangle.
 */
#include "effects/layer/bg_zoom_effect.h"

#include "base/number.h"
#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

namespace {

// The part of the background that a zoom shows, moved into the image where it would leave it; one that is smaller than
// the page has its colour beside it. 0; 1 no stage, or no such zoom; 2 no background.
int zoomedPart(const EffectBackground& background, Point centre, double zoom, Rect& part) {
  if (!background.stage() || !(zoom > 0)) return 1;
  const DibSurface* image = background.image();
  if (!image) return 2;
  const auto side = [&](int32_t centre, int32_t screen, int32_t whole, int32_t& first, int32_t& last) {
    // A screen of 800 at zoom 2 shows 400 pixels. Around centre 100 they would begin at -100, so
    // they are moved to 0 to 400. A zoom that asks for more than the whole gets the whole.
    const int32_t length = std::clamp(truncated(screen / zoom), 1, whole);
    first = std::clamp(clampTo32(int64_t{centre} - (length >> 1)), 0, whole - length);
    last = first + length;
  };
  const Size screen = background.screen();
  // The whole is at least as large as the screen, which keeps the upper limits of both clamps from
  // falling below the lower ones for a small image.
  side(centre.x, screen.width, std::max(image->GetWidth(), screen.width), part.left, part.right);
  side(centre.y, screen.height, std::max(image->GetHeight(), screen.height), part.top, part.bottom);
  return 0;
}

void tell(const Args& outs, int first, const Rect& part) {
  outs.out(first).set(part.left);
  outs.out(first + 1).set(part.top);
  outs.out(first + 2).set(static_cast<int32_t>(part.width()));
  outs.out(first + 3).set(static_cast<int32_t>(part.height()));
}

}  // namespace

int BgZoomEffect::Start(StageCanvas* page, const Args& args) {
  background_ = EffectBackground(page);
  const Point centre{args.number(0), args.number(1)};
  if (const int code = zoomedPart(background_, centre, realOr(args.text(2), 1), to_))
    return refuse(code, code == 2 ? kNoBackground : "its zoom is not above 0");
  if (background_.stage()->backgroundView().turned()) {
    constexpr int32_t kTurn = 512;
    fromTurn_ = background_.shownTurn();
    toTurn_ = background_.turnOf(to_);
    // Rounds to the nearest full turn: an angle of 200 goes back to 0, one of 300 goes on to 512.
    toTurn_.angle = (fromTurn_.angle + kTurn / 2) & -kTurn;  // upright again, the short way
  } else {
    from_ = background_.shownPart();
  }
  time_ = {args.word(4), realOr(args.text(3), 0)};
  drawsWhileIdle_ = true;
  if (time_.duration() != 0) return 0;
  Finish();
  return -1;
}

bool BgZoomEffect::Update(uint32_t now) {
  if (!background_.unchanged()) return true;
  if (time_.over(now)) {
    Finish();
    return true;
  }
  const double part = time_.part(now);
  // fromTurn_ is set only when the view was turned at Start, so it tells which pair of ends is in
  // use.
  if (fromTurn_.turned()) {
    background_.ShowOnTheWay(fromTurn_, toTurn_, part);
    return false;
  }
  const auto between = [&](int64_t from, int64_t to) {
    return truncated(static_cast<double>(from) + static_cast<double>(to - from) * part);
  };
  background_.ShowPart(Rect::at(between(from_.left, to_.left), between(from_.top, to_.top),
                                between(from_.width(), to_.width()), between(from_.height(), to_.height())));
  return false;
}

void BgZoomEffect::Finish() {
  if (background_.unchanged()) background_.ShowPart(to_);
}

int32_t BgZoomEffect::Query(const Args& outs) {
  tell(outs, 0, to_);
  return 0;
}

int32_t BgZoomEffect::ApplyNow(const Args& args) {
  EffectBackground background(args.object<StageCanvas>(0));
  if (!background.stage()) return -1;
  Rect part;
  const Point centre{args.number(1), args.number(2)};
  if (const int code = zoomedPart(background, centre, realOr(args.text(3), 1), part)) return code;
  // Words 0 to 3 are the page, the centre and the zoom, so the results begin at 4.
  tell(args, 4, part);
  background.ShowPart(part);
  return 0;
}

}  // namespace vn
