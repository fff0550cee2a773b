/*
 * Scrolls a background endlessly in one direction by drawing it into the page's copy at a moving
 * place and filling the gap with its beginning. Start takes the copy and sets the time before the
 * first draw, which needs both. Update goes on until the time ends or a picture is missing.
 */
#include "effects/layer/bg_loop_effect.h"

#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

int BgLoopEffect::Start(StageCanvas* page, const Args& args) {
  background_ = EffectBackground(page);
  if (!background_.image()) return refuse(1, kNoBackground);
  direction_ = {args.byte(0)};
  if (!background_.TakeCopy()) return 2;
  time_ = {args.word(1), args.number(2)};
  drawsWhileIdle_ = args.flag(3);
  draw(0);
  return 0;
}

bool BgLoopEffect::Update(uint32_t now) {
  if (!background_.copy() || !background_.image()) return true;
  const std::optional<uint32_t> time = time_.at(now);
  if (!time) {
    Finish();
    return true;
  }
  draw(*time);
  return false;
}

// The picture that joins itself: the whole image, however much longer than the page it is.
EffectBackground::Seen BgLoopEffect::ring() {
  DibSurface& image = *background_.image();
  const Point at = background_.stage()->backgroundOffset();
  const Rect page = background_.stage()->target()->GetFullRect();
  // Only the shift across the direction counts, since the place along it comes from the time. If
  // the page does not fit into the image there, what the page shows now is used as the ring.
  const Rect window = direction_.vertical() ? page.moved(at.x, 0) : page.moved(0, at.y);
  return image.GetFullRect().contains(window) ? EffectBackground::Seen{&image, at} : background_.seen();
}

void BgLoopEffect::draw(uint32_t time) {
  const auto [picture, at] = ring();
  if (!picture) return;
  DibSurface& image = *picture;
  const bool vertical = direction_.vertical();
  const int32_t length = vertical ? image.GetHeight() : image.GetWidth();
  const int32_t place = direction_.offset(length, time, time_.period());
  // Nothing is drawn again until the place has moved by a whole pixel.
  if (std::exchange(place_, place) == place) return;
  // What runs over the picture's end goes on at its beginning.
  const Point from = vertical ? Point{at.x, place} : Point{place, at.y};
  const Rect window = Rect::at(from.x, from.y, background_.screen().width, background_.screen().height);
  background_.Draw(image, {}, window);
  // With a picture and a page 1280 wide and place 300, rest is 980: columns 0 to 300 are drawn
  // again at x 980.
  const int32_t rest = length - place;
  if (vertical && rest < background_.screen().height) {
    background_.Draw(image, {0, rest}, {window.left, 0, window.right, background_.screen().height - rest});
  } else if (!vertical && rest < background_.screen().width) {
    background_.Draw(image, {rest, 0}, {0, window.top, background_.screen().width - rest, window.bottom});
  }
  background_.ShowCopy();
}

int32_t BgLoopEffect::Control(const Args& args) {
  // A set flag leaves the loop as it is; otherwise Update finishes once time_ reports the end.
  if (!args.flag(0)) time_.End();
  return 0;
}

}  // namespace vn
