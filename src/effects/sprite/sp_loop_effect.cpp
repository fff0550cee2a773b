/*
 * Scrolls a window over a picture that repeats, with one sprite for the part up to the picture's
 * end and one for the part from its beginning. Start loads a picture of its own and hands it to
 * Setup, which others can call with theirs. Update asks the clock for the time and place turns it
 * into source rectangles; place_ keeps the last offset, so the sprites are touched only when it
 * changes or was set to -1.
 */
#include "effects/sprite/sp_loop_effect.h"

#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

int SpLoopEffect::Setup(DrawStage& stage, DibSurface* picture, const Look& look) {
  if (!picture || !picture->GetPixels()) return 2;
  direction_ = look.direction;
  const Rect whole = picture->GetFullRect();
  const int32_t most = direction_.vertical() ? whole.bottom : whole.right;
  length_ = look.length < 1 ? most : look.length;
  // Two sprites can cross the join only once, so the window must not be longer than the picture.
  if (length_ > most) return 2;
  picture_ = picture;
  at_ = look.at;
  for (Sprite& sprite : sprites_) {
    sprite.SetImage(picture, nullptr, at_.x, at_.y);
    sprite.SetOpacity(look.opacity);
    stage.mainList.Insert(&sprite, look.priority, 0);
  }
  // The clock must be set first, because place reads its period.
  time_ = {look.period, look.rounds};
  place(0);
  return 0;
}

int SpLoopEffect::Start(StageCanvas* page, const Args& args) {
  DrawStage* stage = page ? page->GetStage() : nullptr;
  if (!stage) return 1;
  // Declared before the sprites, so it is destroyed after them.
  own_ = std::make_unique<DibSurface>();
  if (own_->LoadImage(services_.images, args.text(0), kPlainSurface) != 0) return 2;
  drawsWhileIdle_ = args.flag(9);
  return Setup(*stage, own_.get(),
               {.at = {args.number(1), args.number(2)},
                .length = args.number(3),
                .opacity = args.byte(4),
                .priority = args.word(5),
                .direction = {args.byte(6)},
                .period = args.word(7),
                .rounds = args.number(8)});
}

bool SpLoopEffect::Update(uint32_t now) {
  if (!sprites_[0].list() || !picture_) return true;
  const std::optional<uint32_t> time = time_.at(now);
  if (!time) {
    Finish();
    return true;
  }
  // The clock was asked even when nothing is seen, so the effect can also end while hidden.
  if (seen_) place(*time);
  return false;
}

void SpLoopEffect::place(uint32_t time) {
  const bool vertical = direction_.vertical();
  const Rect whole = picture_->GetFullRect();
  const int32_t most = vertical ? whole.bottom : whole.right;
  const int32_t from = direction_.offset(most, time, time_.period());
  if (std::exchange(place_, from) == from) return;
  // With a picture of 300, a window of 200 and offset 250, the first sprite shows 250 to 299 and
  // the second 0 to 149, placed 50 further on. At offset 100 the first fills the window and the
  // second is hidden.
  const int32_t first = std::min(length_, most - from), rest = length_ - first;
  const auto part = [&](int32_t begin, int32_t length) {
    return vertical ? Rect{0, begin, whole.right, begin + length} : Rect{begin, 0, begin + length, whole.bottom};
  };
  const Rect shown = part(from, first);
  sprites_[0].SetSourceRect(&shown);
  sprites_[0].SetPosition(at_.x, at_.y);
  sprites_[0].SetVisible(true);
  sprites_[1].SetVisible(rest > 0);
  if (rest == 0) return;
  const Rect behind = part(0, rest);
  sprites_[1].SetSourceRect(&behind);
  sprites_[1].SetPosition(clampTo32(int64_t{at_.x} + (vertical ? 0 : first)),
                          clampTo32(int64_t{at_.y} + (vertical ? first : 0)));
}

void SpLoopEffect::Finish() {
  // The sprites stay on their list, so Show can hide them this way and a later place brings them
  // back.
  for (Sprite& sprite : sprites_) sprite.SetVisible(false);
}

void SpLoopEffect::Show(bool seen) {
  if (std::exchange(seen_, seen) == seen) return;
  if (!seen) Finish();
  place_ = -1;
}

int32_t SpLoopEffect::Control(const Args& args) {
  enum Operation { kEnd, kShow, kMove, kSetOpacity };
  if (!sprites_[0].list()) return 1;
  switch (args.number(0)) {
    case kEnd:
      End();
      break;
    case kShow:
      Show(args.flag(1));
      break;
    case kMove:
      at_ = {args.number(1), args.number(2)};
      // The new place reaches the sprites only through place, which would otherwise skip an
      // unchanged offset.
      place_ = -1;
      break;
    case kSetOpacity:
      for (Sprite& sprite : sprites_) sprite.SetOpacity(args.byte(1));
      break;
    default:
      break;
  }
  return 0;
}

}  // namespace vn
