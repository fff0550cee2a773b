/*
 * Exchanges two sprites over a span of time, in one of two ways that compose chooses at the start.
 * Where both pictures can be seen and overlap, a third sprite can show a PictureFade of them in
 * the place of both, and composite_ holds all it needs. Else composite_ stays null and show
 * changes the opacities of the two sprites. The first Update begins the exchange on the screen,
 * and Finish leaves the new sprite shown.
 */
#include "effects/sprite/sp_cfade_effect.h"

#include "effects/sprite/seen_pixels.h"
#include "objects/compositor/stage_canvas.h"
#include "words/args.h"

namespace vn {

namespace {

// As the picture stands, whatever its alpha says. What lies beside a turned one has none.
bool isCopied(const Sprite& sprite) {
  return sprite.GetBlendMethod() == static_cast<uint8_t>(BlendMethod::kCopy) && !sprite.rotated();
}
// Others change what lies behind them, which only the page can show.
bool composable(const Sprite& sprite) {
  const auto method = static_cast<BlendMethod>(sprite.GetBlendMethod());
  return method == BlendMethod::kAlpha || method == BlendMethod::kCopy || sprite.image()->GetBits() == 8;
}

}  // namespace

int SpCfadeEffect::Start(StageCanvas* page, const Args& args) {
  // Fetched as a node first, so that a node that is no sprite gives 2, while nothing at all is
  // accepted and the old sprite just fades out.
  DrawNode* node = args.object<DrawNode>(0);
  if (node && node->GetKind() != NodeKind::kSprite) return 2;
  new_ = static_cast<Sprite*>(node);
  old_ = args.object<Sprite>(1);
  fadesNew_ = new_ && new_->image();
  fadesOld_ = old_ && old_->image();
  if (old_) oldOpacity_ = old_->GetOpacity();
  // One that nobody could see comes in full.
  if (new_ && new_->GetOpacity() != 0) newOpacity_ = new_->GetOpacity();
  if (!fadesNew_ && !fadesOld_) return refuse(3, kNoSprite);
  if (fadesNew_ && fadesOld_) {
    if (const int code = compose(page, args.word(2))) return code;
  }
  duration_ = std::max(args.word(3), 1u);
  drawsWhileIdle_ = args.flag(4);
  if (new_) {
    // Hidden until the first Update. The opacity is already the final one, since the way with a
    // composite doesn't touch it again.
    new_->SetVisible(false);
    new_->SetOpacity(newOpacity_);
  }
  return 0;
}

// Decides how the two sprites change, and prepares it.
int SpCfadeEffect::compose(StageCanvas* page, uint32_t priority) {
  if (!new_->list() || !page) return refuse(4, kNoSprite);
  DibSurface* screen = page->GetSurface();
  if (!screen || !screen->GetPixels()) return 5;
  Rect from = old_->GetDestRect(), to = new_->GetDestRect();
  fadesOld_ = screen->ClipToClip(from);
  fadesNew_ = screen->ClipToClip(to);
  // 0 with composite_ still null: each then fades by itself, as far as it can be seen.
  if (!fadesOld_ || !fadesNew_ || from.intersected(to).empty()) return 0;
  if (screen->GetBits() != 32 || !composable(*old_) || !composable(*new_)) return 0;

  auto composite = std::make_unique<Composite>();
  const Rect both = from.united(to);
  const auto part = [&](Sprite& sprite, const Rect& seen, uint8_t opacity, DibSurface& copy) {
    const Sprite::Picture picture = sprite.PictureAt(seen);
    return PictureFade::Part{picture.surface ? withAlpha(*picture.surface, !isCopied(sprite), opacity, copy) : nullptr,
                             picture.rect,
                             {seen.left - both.left, seen.top - both.top}};
  };
  // The copies belong to the composite, as the fade holds its pictures only weakly.
  const PictureFade::Part oldPart = part(*old_, from, oldOpacity_, composite->copies[0]),
                          newPart = part(*new_, to, newOpacity_, composite->copies[1]);
  if (!oldPart.picture || !newPart.picture) return 5;
  const Size size{static_cast<int32_t>(both.width()), static_cast<int32_t>(both.height())};
  if (composite->fade.Begin(size, oldPart, newPart) != 0 ||
      composite->sprite.SetImage(&composite->fade.surface, nullptr, both.left, both.top) != 0) {
    return 5;
  }
  composite->sprite.SetVisible(false);
  new_->list()->Insert(&composite->sprite, priority, 0);
  composite_ = std::move(composite);
  return 0;
}

void SpCfadeEffect::show(uint8_t level) {
  if (composite_) {
    if (composite_->fade.Show(level)) composite_->sprite.SetDirty(true);
    return;
  }
  // With an opacity of 200 for both, level 51 gives 160 for the old one and 40 for the new one.
  if (old_ && fadesOld_) old_->SetOpacity(static_cast<uint8_t>(oldOpacity_ * (255 - level) / 255));
  if (new_ && fadesNew_) new_->SetOpacity(static_cast<uint8_t>(newOpacity_ * level / 255));
}

bool SpCfadeEffect::Update(uint32_t now) {
  // Only a new sprite that was there and is gone ends the effect; with none from the start the old
  // one still fades.
  if (new_.lost()) return true;
  if (!std::exchange(started_, true)) {
    start_ = now;
    // The fade has stood at level 0 since Begin, so the composite takes over with the look of the
    // old picture.
    if (composite_) {
      if (old_) old_->SetVisible(false);
      composite_->sprite.SetVisible(true);
    } else {
      // Before the new sprite is made visible, or it would flash up at its full opacity.
      show(0);
      if (new_) new_->SetVisible(true);
    }
  }
  // Unsigned, so the difference stays right when the clock runs over.
  const uint32_t elapsed = now - start_;
  if (elapsed >= duration_) {
    Finish();
    return true;
  }
  show(static_cast<uint8_t>(static_cast<double>(elapsed) / duration_ * 255));
  return false;
}

void SpCfadeEffect::Finish() {
  if (composite_) {
    composite_->sprite.SetVisible(false);
  } else {
    show(255);
  }
  if (old_ && fadesOld_) old_->SetVisible(false);
  if (new_) new_->SetVisible(true);
}

}  // namespace vn
