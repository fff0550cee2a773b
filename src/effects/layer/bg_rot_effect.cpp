/*
 * Eases a background from the view it has at Start to a target place, angle and scale. Update
 * shows the steps between, and Finish sets the target itself, so rounding on the way leaves no
 * trace.
 */
#include "effects/layer/bg_rot_effect.h"

#include "base/number.h"
#include "words/args.h"

namespace vn {

int BgRotEffect::Start(StageCanvas* page, const Args& args) {
  background_ = EffectBackground(page);
  to_.at = {args.number(0), args.number(1)};
  to_.angle = args.number(2);
  to_.scale = realOr(args.text(3), 1);
  if (!background_.stage() || !(to_.scale > 0)) return refuse(1, "its scale is not above 0");
  if (!background_.image()) return refuse(2, kNoBackground);
  from_ = background_.shownTurn();
  time_ = {args.word(5), realOr(args.text(4), 0)};
  drawsWhileIdle_ = true;
  if (time_.duration() != 0) return 0;
  Finish();
  return -1;
}

bool BgRotEffect::Update(uint32_t now) {
  // Once something else has changed the background, the motion ends and leaves that as it is.
  if (!background_.unchanged()) return true;
  if (time_.over(now)) {
    Finish();
    return true;
  }
  background_.ShowOnTheWay(from_, to_, time_.part(now));
  return false;
}

void BgRotEffect::Finish() {
  if (background_.unchanged()) background_.ShowTurned(to_);
}

}  // namespace vn
