/*
 * Uncovers a sprite by showing a transparent copy in its place and raising the copy's alpha behind
 * a moving front. Start swaps the copy in and remembers the image and blend method; Update turns
 * time into the way of the front, and show repaints what that changes. Finish swaps the image
 * back. Update and Finish leave the sprite alone once it shows anything but the copy.
 */
#include "effects/sprite/sp_gfade_effect.h"

#include <algorithm>

#include "base/number.h"
#include "effects/sprite/seen_pixels.h"
#include "objects/compositor/draw_stage.h"
#include "words/args.h"

namespace vn {

namespace {

constexpr bool fromSide(uint8_t edge) { return edge < 2; }
// The odd edges, right and bottom, count their distances from the end of the source rectangle.
constexpr bool fromFarEdge(uint8_t edge) { return edge % 2 == 1; }

}  // namespace

int SpGfadeEffect::Start(StageCanvas*, const Args& args) {
  auto* sprite = args.object<Sprite>(0);
  if (!sprite || !sprite->image()) return refuse(1, kNoSprite);
  sprite->SetVisible(true);
  time_ = {args.word(1), realOr(args.text(4), 0)};
  const DrawStage* stage = sprite->list() ? sprite->list()->stage() : nullptr;
  const bool fades = !stage || !stage->target() || stage->target()->GetBits() == 32;
  // Left before the image is replaced, so the sprite simply stands there whole.
  if (time_.duration() == 0 || !fades) return -1;
  edge_ = std::min<uint8_t>(args.byte(2), 3);
  border_ = args.word(3) & 0xFFFF;
  drawsWhileIdle_ = args.hasText(4);
  const DibSurface& image = *sprite->image();
  if (picture_.Create(image.GetWidth(), image.GetHeight(), 32, kPlainSurface) != 0) return 3;
  picture_.SetOffsetX(image.GetOffsetX());
  picture_.SetOffsetY(image.GetOffsetY());
  picture_.setHasAlpha(true);
  picture_.FillArgb(0, &sprite->sourceRect());
  sprite_ = sprite;
  image_ = sprite->image();
  blendMethod_ = sprite->GetBlendMethod();
  sprite->ReplaceImage(&picture_);
  // The uncovering lies in the copy's alpha alone, so the sprite must blend by alpha until Finish
  // restores its method.
  if (image_->GetBits() == 8 || blendMethod_ == static_cast<uint8_t>(BlendMethod::kCopy)) {
    sprite->SetBlendMethod(static_cast<uint8_t>(BlendMethod::kAlpha));
  }
  return 0;
}

bool SpGfadeEffect::Update(uint32_t now) {
  if (!image_ || !sprite_ || sprite_->image() != &picture_) return true;  // it shows something else by now
  if (time_.over(now)) {
    Finish();
    return true;
  }
  const Rect& source = sprite_->sourceRect();
  // The front runs on past the far end by the border's width, or the last rows would stay half
  // seen: length 200 and border 50 make a way of 250.
  const int64_t length = fromSide(edge_) ? source.width() : source.height();
  show(truncated(static_cast<double>(length + border_) * time_.part(now)));
  return false;
}

// How much is seen of the row or column at a distance from the edge.
uint32_t SpGfadeEffect::weight(int32_t way, int32_t place) const {
  // With way 30 and border 20, place 29 gives 0, place 19 gives 10 * 256 / 20 = 128, and place 9
  // gives 255. A border of 0 never reaches the division.
  const int32_t behind = way - 1 - place;
  if (behind < 0) return 0;
  return behind >= border_ ? 255 : static_cast<uint32_t>(int64_t{behind} * 256 / border_);
}

void SpGfadeEffect::show(int32_t way) {
  if (way == way_) return;
  const Rect& source = sprite_->sourceRect();
  const bool side = fromSide(edge_), far = fromFarEdge(edge_);
  const auto length = static_cast<int32_t>(side ? source.width() : source.height());
  // Only what lies between the old and new fronts, and the border behind the older one, can have
  // changed. From way 40 to 50 with border 20 that is 20 to 49; below 20 it was whole already.
  const int32_t first = std::clamp(std::min(way, way_) - border_, 0, length);
  const int32_t last = std::clamp(std::max(way, way_), 0, length);
  way_ = way;
  Rect changed = source;
  (side ? changed.left : changed.top) += far ? length - last : first;
  (side ? changed.right : changed.bottom) -= far ? first : length - last;
  // The sprite may show a part that lies beside its image, which scripts may also make anew.
  changed = changed.intersected(picture_.GetFullRect()).intersected(image_->GetFullRect());
  if (changed.empty()) return;
  const SeenPixels pixels(*image_, image_->hasAlpha());
  for (int32_t y = changed.top; y < changed.bottom; ++y) {
    const auto from = pixels.row(y);
    auto* to = reinterpret_cast<uint32_t*>(picture_.GetRowPointer(y));
    for (int32_t x = changed.left; x < changed.right; ++x) {
      const int32_t place = side ? x - source.left : y - source.top;
      const uint32_t seen = weight(way, far ? length - 1 - place : place);
      const uint32_t pixel = from(x);
      // Colour stays as it is and only alpha is scaled: alpha 200 at weight 128 becomes 100.
      to[x] = (pixel & 0xFFFFFF) | ((pixel >> 24) * seen + 127) / 255 << 24;
    }
  }
  sprite_->InvalidateImageRect(changed);
}

void SpGfadeEffect::Finish() {
  if (!sprite_ || !image_ || sprite_->image() != &picture_) return;
  sprite_->ReplaceImage(image_.get());
  sprite_->SetBlendMethod(blendMethod_);
}

}  // namespace vn
