/*
 * Moves the backgrounds of one or two pages by the offset a Shake gives at each update. Start
 * chooses the pages, and Finish moves them back to zero.
 */
#include "effects/layer/quake_effect.h"

#include "objects/compositor/stage_canvas.h"

namespace vn {

int QuakeEffect::Start(StageCanvas* page, const Args& args) {
  StageCanvas* next = page ? page->GetNextCanvas() : nullptr;
  if (!page || !page->GetStage()) return refuse(1, kNoBackground);
  if (args.flag(7) && (!next || !next->GetStage())) return refuse(1, kNoNextPage);
  shake_ = Shake(args);
  endless_ = !args.flag(3);
  fills_ = args.flag(5);
  if (args.flag(6)) backgrounds_.emplace_back(page);
  if (args.flag(7)) backgrounds_.emplace_back(next);
  drawsWhileIdle_ = args.flag(8);
  return 0;
}

bool QuakeEffect::Update(uint32_t now) {
  const bool lost = std::any_of(backgrounds_.begin(), backgrounds_.end(),
                                [](const EffectBackground& background) { return !background.stage(); });
  // One lost stage ends the quake for both pages. After Control, an endless quake still completes
  // its period.
  if (lost || !shake_.update(now, services_.random) || (ending_ && shake_.betweenPeriods())) {
    Finish();
    return true;
  }
  const Point offset = shake_.offset();
  // Negated in 64 bits, since the smallest 32-bit number has no positive counterpart.
  shake({clampTo32(-int64_t{offset.x}), clampTo32(-int64_t{offset.y})}, fills_);
  return false;
}

void QuakeEffect::shake(Point by, bool fill) {
  for (const EffectBackground& background : backgrounds_) {
    // Finish also comes here when a stage has gone.
    if (background.stage()) background.stage()->ShakeBackground(by, fill);
  }
}

int32_t QuakeEffect::Control(const Args& args) {
  // A quake with a duration is not endless, so this leaves it running.
  if (!args.flag(0)) ending_ = endless_;
  return 0;
}

}  // namespace vn
