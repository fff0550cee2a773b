/*
 * Changes a surface step by step: fades to black or white, and boxes or stripes of a picture or
 * colour. CreateByNumber sorts the words into an area, a source and an operation. Each Update
 * turns the elapsed time into a position and draws the difference from the last one, kept in done_
 * or box_. What boxes and stripes have drawn is not drawn again, so that adding or subtracting a
 * colour meets a pixel once.
 */
#include "effects/transitions/wipe_effect.h"

#include <algorithm>

#include "platform/threads.h"
#include "words/args.h"

namespace vn {

namespace {

// Each name is the first number of its family, and the range tests rely on this order: 2 to 7 are
// picture boxes, 8 to 13 colour boxes.
enum Kind : uint32_t {
  kToBlack = 0,
  kToWhite = 1,
  kPictureBox = 2,
  kColorBox = 8,
  kStripes = 14,
  kStaggered = 18,
  kKinds = 22
};
enum Operation : uint8_t { kLayOver = 0, kAdd = 1, kSubtract = 2, kBrightness = 3 };

// Only the low 16 bits of a size count, while a position keeps all 32 and may be negative.
Rect rectOf(uint32_t left, uint32_t top, uint32_t width, uint32_t height) {
  return Rect::at(static_cast<int32_t>(left), static_cast<int32_t>(top), width & 0xFFFF, height & 0xFFFF);
}

}  // namespace

WipeEffect::WipeEffect(uint32_t kind, uint32_t duration)
    : kind_(kind), duration_(std::max<uint32_t>(duration, 1)), start_(now()) {}

std::unique_ptr<WipeEffect> WipeEffect::CreateByNumber(uint32_t kind, uint32_t duration, DibSurface* target,
                                                       DibImage* picture, const Words& words) {
  const bool ofPicture = kind >= kStripes || (kind >= kPictureBox && kind < kColorBox);
  if (kind >= kKinds || !target || (ofPicture && !picture)) return nullptr;
  std::unique_ptr<WipeEffect> wipe(new WipeEffect(kind, duration));
  wipe->target_ = target;
  if (ofPicture) {
    wipe->picture_ = picture;
    wipe->area_ = words[3] == kLeftOut ? picture->GetClipRect() : rectOf(words[3], words[4], words[5], words[6]);
    const int32_t x = words[0] == kLeftOut ? 0 : static_cast<int32_t>(words[0]);
    // The way from the area to its place on the target: with the area's left at 10 and x at 100 it
    // is 90, so draw() puts column 10 at 100.
    wipe->toTarget_ = {clampTo32(int64_t{x} - wipe->area_.left),
                       clampTo32(int64_t{static_cast<int32_t>(words[1])} - wipe->area_.top)};
    wipe->byAlpha_ = (words[2] & 0xFF) != 0;
  } else {
    wipe->area_ = words[0] == kLeftOut ? target->GetClipRect() : rectOf(words[0], words[1], words[2], words[3]);
    const uint32_t operation = words[4] & 0xFFFF;
    wipe->operation_ = operation <= kBrightness ? static_cast<uint8_t>(operation) : uint8_t{kLayOver};
    // An operation from 4 to 255 is itself the value for laying over: 200 gives kLayOver with 200,
    // whereas 0 gives it with 128.
    wipe->value_ = static_cast<uint16_t>(operation == kBrightness                     ? words[5]
                                         : operation > kBrightness && operation < 256 ? operation
                                                                                      : 128);
    wipe->red_ = static_cast<uint8_t>(words[5]);
    wipe->green_ = static_cast<uint8_t>(words[6]);
    wipe->blue_ = static_cast<uint8_t>(words[7]);
  }
  const bool inwards = wipe->boxKind() >= 3;
  // The box before the first step: the whole area when it shrinks, nothing when it grows.
  wipe->box_ = inwards ? wipe->area_ : Rect();
  return wipe;
}

int32_t WipeEffect::Resume(uint32_t now) {
  const int32_t result = TimedTask::Resume(now);
  if (!paused()) start_ += static_cast<uint32_t>(result);
  return result;
}

bool WipeEffect::Update(uint32_t now) {
  if (target_.lost() || picture_.lost()) return true;
  // The unsigned difference stays right when the clock wraps past zero, and the cap lets a late
  // call still do the last step in full.
  const uint32_t elapsed = std::min(now - start_, duration_);
  if (kind_ <= kToWhite) {
    fade(elapsed);
  } else if (kind_ < kStripes) {
    resize(elapsed);
  } else {
    openStripes(elapsed);
  }
  return elapsed == duration_;
}

void WipeEffect::fade(uint32_t elapsed) {
  const auto level = static_cast<int32_t>(uint64_t{255} * elapsed / duration_);
  // Steps are differences of rounded-down totals, so they add up to exactly 255: half way the
  // level is 127, and the rest brings 128.
  const auto step = static_cast<uint8_t>(level - done_);
  if (step == 0) return;
  kind_ == kToBlack ? target_->SubColor(step, step, step, &area_) : target_->AddColor(step, step, step, &area_);
  done_ = level;
}

// A box grows from the centre, or what is left shrinks towards it; between the old box and the new one lies what
// changes now.
void WipeEffect::resize(uint32_t elapsed) {
  const uint32_t kind = boxKind();
  const bool inwards = kind >= 3, rows = kind % 3 != 1, columns = kind % 3 != 0;
  Rect box = area_;
  const auto narrow = [&](int32_t& begin, int32_t& end) {
    const int64_t half = (int64_t{end} - begin) / 2, way = half * elapsed / duration_;
    const auto left = static_cast<int32_t>(inwards ? way : half - way);
    end = inwards ? end - left : static_cast<int32_t>(begin + half + way);
    begin += left;
  };
  // Halving drops an odd pixel: a side of 101 would grow only to 100, or shrink only to 1, so the
  // end is set outright.
  if (elapsed == duration_) {
    if (inwards) box = {};
  } else {
    if (rows) narrow(box.top, box.bottom);
    if (columns) narrow(box.left, box.right);
  }
  const Rect &outer = inwards ? box_ : box, &inner = inwards ? box : box_;
  if (inner.empty()) {
    draw(outer);
  } else {
    // Four strips that do not overlap; box_ is replaced only after them, since outer or inner
    // refers to it.
    draw({outer.left, outer.top, outer.right, inner.top});
    draw({outer.left, inner.bottom, outer.right, outer.bottom});
    draw({outer.left, inner.top, inner.left, inner.bottom});
    draw({inner.right, inner.top, outer.right, inner.bottom});
  }
  box_ = box;
}

void WipeEffect::openStripes(uint32_t elapsed) {
  constexpr int32_t kWidth = 16;
  const uint32_t direction = (kind_ - kStripes) % 4;  // to the right, left, bottom, top
  const bool staggered = kind_ >= kStaggered, across = direction < 2, backwards = direction % 2;
  const auto extent = static_cast<int32_t>(across ? area_.width() : area_.height());
  // For 100 pixels there are 7 stripes; staggered, the last begins 6 steps late and needs 16 more,
  // hence 22 steps.
  const int32_t stripes = (extent + kWidth - 1) / kWidth, steps = staggered ? stripes + kWidth - 1 : kWidth;
  const auto step = static_cast<int32_t>(int64_t{steps} * elapsed / duration_);
  for (int32_t i = 0; i < stripes; ++i) {
    const auto opened = [&](int32_t step) {
      const int32_t lines = staggered ? std::clamp(step - i, 0, kWidth) : step;
      return std::min(i * kWidth + lines, extent);
    };
    const int32_t from = opened(done_), to = opened(step);
    if (across) {
      draw(backwards ? Rect{area_.right - to, area_.top, area_.right - from, area_.bottom}
                     : Rect{area_.left + from, area_.top, area_.left + to, area_.bottom});
    } else {
      draw(backwards ? Rect{area_.left, area_.bottom - to, area_.right, area_.bottom - from}
                     : Rect{area_.left, area_.top + from, area_.right, area_.top + to});
    }
  }
  done_ = step;
}

void WipeEffect::draw(const Rect& part) {
  if (part.empty()) return;
  if (DibImage* picture = picture_.get()) {
    // Parts of a picture wipe are in the picture's coordinates, those of a colour wipe already in
    // the target's.
    const int32_t x = clampTo32(int64_t{part.left} + toTarget_.x), y = clampTo32(int64_t{part.top} + toTarget_.y);
    byAlpha_ ? target_->AlphaBlt(picture, x, y, &part) : target_->Blt(picture, x, y, &part);
    return;
  }
  switch (operation_) {
    case kAdd:
      target_->AddColor(red_, green_, blue_, &part);
      break;
    case kSubtract:
      target_->SubColor(red_, green_, blue_, &part);
      break;
    case kBrightness:
      target_->Brightness(value_, &part);
      break;
    default:
      target_->FillColor(red_, green_, blue_, static_cast<uint8_t>(value_), &part);
  }
}

}  // namespace vn
