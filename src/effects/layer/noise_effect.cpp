/*
 * Fills one picture as large as the page with stored noise and shows it through two sprites, one
 * for each page. Start loads the noise and prepares the sprites; Update then fills the picture
 * anew from a random place, until the pages are lost. Control changes which sprites are visible
 * and leaves the picture as it is.
 */
#include "effects/layer/noise_effect.h"

#include "base/random.h"
#include "words/args.h"

namespace vn {

int NoiseEffect::Start(StageCanvas* page, const Args& args) {
  constexpr uint32_t kPeriod = 100;
  if (!page) return 1;
  if (!pages_.Take(page, args.flag(2), args.flag(3))) return refuse(2, kNoNextPage);
  if (noise_.LoadImage(services_.images, "SYS\\NOISE.YMG", kPlainSurface) != 0) return 3;
  const Size size = pages_.size();
  if (picture_.Create(size.width, size.height, 32, kPlainSurface) != 0) return 4;
  for (int i = 0; i < 2; ++i) {
    sprites_[i].SetImage(&picture_, nullptr, 0, 0);
    sprites_[i].SetOpacity(args.byte(0));
    pages_.Insert(sprites_[i], i, args.word(1));
  }
  // Before draw(), which marks visible sprites alone as dirty.
  show();
  draw();
  delay_ = interval_ = kPeriod;
  return 0;
}

void NoiseEffect::show() {
  for (int i = 0; i < 2; ++i) sprites_[i].SetVisible(pages_.seen(i));
}

// The picture is the stored noise from a random place on, without regard to its rows.
void NoiseEffect::draw() {
  const int32_t width = noise_.GetWidth(), wanted = picture_.GetWidth();
  // The index of a pixel in the whole noise; unsigned, so that a negative random number gives one
  // too. In noise 100 wide, 250 is x 50 in row 2.
  const auto place = static_cast<uint32_t>(services_.random.next()) %
                     (static_cast<uint32_t>(width) * static_cast<uint32_t>(noise_.GetHeight()));
  auto x = static_cast<int32_t>(place % static_cast<uint32_t>(width));
  auto y = static_cast<int32_t>(place / static_cast<uint32_t>(width));
  for (int32_t row = 0; row < picture_.GetHeight(); ++row) {
    auto* to = reinterpret_cast<uint32_t*>(picture_.GetRowPointer(row));
    // A row is put together from pieces: 640 pixels from x 200 of noise 256 wide take 56, 256, 256
    // and 72. The next row goes on at x 72.
    for (int32_t left = wanted; left > 0;) {
      const int32_t count = std::min(left, width - x);
      std::copy_n(reinterpret_cast<const uint32_t*>(noise_.GetRowPointer(y)) + x, count, to);
      to += count;
      left -= count;
      x += count;
      if (x < width) continue;
      x = 0;
      y = y + 1 < noise_.GetHeight() ? y + 1 : 0;
    }
  }
  for (Sprite& sprite : sprites_) {
    if (sprite.IsVisible()) sprite.SetDirty(true);
  }
}

bool NoiseEffect::Update(uint32_t) {
  if (pages_.lost()) return true;
  draw();
  return false;
}

void NoiseEffect::Finish() {
  for (Sprite& sprite : sprites_) sprite.SetVisible(false);
}

int32_t NoiseEffect::Control(const Args& args) {
  pages_.SetSeen(sprites_[0], args.flag(0), args.flag(1));
  show();
  return 0;
}

}  // namespace vn
