/*
 * Blends the visible backgrounds of two pages into a copy held by one of them, with a level that
 * rises and falls once per period. Start checks both pictures, may freeze one, and takes the copy;
 * Update draws until the time runs out, then returns it.
 */
#include "effects/layer/bg_cross_effect.h"

#include "display/images/library_operations.h"
#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

int BgCrossEffect::Start(StageCanvas* page, const Args& args) {
  enum Keep : uint8_t { kSecond = 1, kFirst = 2 };
  background_ = EffectBackground(page);
  if (!background_.image()) return refuse(1, kNoBackground);
  other_ = EffectBackground(page->GetNextCanvas());
  if (!other_.image()) return refuse(3, "the next page has no background picture");
  const DibSurface *first = background_.seen().picture, *second = other_.seen().picture;
  if (!first || !second) return 5;
  if (first->GetFullRect() != second->GetFullRect()) return refuse(4, "the pictures of both pages differ in size");
  // From here on "first" means the page that is drawn on, also for the choice of the picture to
  // keep.
  if (args.flag(3)) std::swap(background_, other_);
  const auto keep = [](EffectBackground& from, Kept& to) {
    const EffectBackground::Seen now = from.seen();
    to.picture = std::make_unique<DibSurface>();
    to.at = now.at;
    return to.picture->CreateLike(now.picture, kPlainSurface) == 0;
  };
  if (args.byte(2) == kSecond && !keep(other_, keptSecond_)) return 5;
  if (args.byte(2) == kFirst && !keep(background_, keptFirst_)) return 5;
  if (!background_.TakeCopy()) return 5;
  time_ = {args.word(0), args.number(1)};
  drawsWhileIdle_ = args.flag(4);
  draw(0);
  return 0;
}

bool BgCrossEffect::Update(uint32_t now) {
  if (!background_.copy()) return true;
  const std::optional<uint32_t> time = time_.at(now);
  if (!time) {
    Finish();
    return true;
  }
  draw(*time);
  return false;
}

void BgCrossEffect::draw(uint32_t time) {
  constexpr int32_t kMost = 255;
  // A triangle: with a period of 1000, time 250 gives 127, 500 gives 255 and 750 gives 382, folded
  // back to 128. The product needs 64 bits for long periods.
  auto level = static_cast<int32_t>(uint64_t{time} * 2 * kMost / time_.period());
  if (level > kMost) level = 2 * kMost - level;
  if (std::exchange(level_, level) == level) return;
  // A picture that was not kept is fetched anew for each level, so the fade follows a page that
  // changes its background. Sizes may then differ, and such a frame is left out.
  const auto [first, firstAt] = keptFirst_.picture ? keptFirst_.seen() : background_.seen();
  const auto [second, secondAt] = keptSecond_.picture ? keptSecond_.seen() : other_.seen();
  if (!first || !second || first->GetFullRect() != second->GetFullRect()) return;
  ImageCrossFade(*background_.copy(), first, second, static_cast<uint8_t>(level), AlphaMode::kColorOnly, {},
                 background_.screen(), firstAt, secondAt);
  background_.ShowCopy();
}

}  // namespace vn
