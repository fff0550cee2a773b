/*
 * Changes layer pictures in place by tint, flip, blur or black bands, and sets a page's background
 * with its anchor. A picture can have several holders, so makeOwn has to come before any of these
 * changes, or the other holders see them too. Nothing is remembered here: mirrorImage and
 * blurImage report through flags and return value what the caller has to keep.
 */
#include "scenario/nvs/layer_pictures.h"

#include <algorithm>
#include <charconv>

#include "display/images/library_operations.h"
#include "objects/compositor/draw_stage.h"
#include "scenario/nvs/screen_layout.h"

namespace vn {

void showBackground(DrawStage& page, DibSurface* image, Point at) {
  page.SetBackgroundImage(image, at.x, at.y, true);
  if (!image || !page.target()) return;
  // Each axis takes the larger of picture and page: on a page 800 wide, a picture of 640 turns
  // about 400, one of 1000 about 500.
  page.SetBackgroundAnchor({std::max(image->GetWidth(), page.target()->GetWidth()) / 2,
                            std::max(image->GetHeight(), page.target()->GetHeight()) / 2});
}

void makeOwn(std::shared_ptr<DibSurface>& image) {
  if (image.use_count() == 1) return;
  auto copy = std::make_shared<DibSurface>();
  copy->CreateLike(image.get(), 2);
  image = std::move(copy);
}

void applyColorFilter(DibSurface& image, int mode) {
  static constexpr ColorBalance kBrown{152, 128, 107, 24, 0, -4};
  static constexpr ColorBalance kEvening{132, 132, 126, 8, 8, -9};
  static constexpr ColorBalance kNight{125, 120, 131, -13, 2, 0};
  constexpr uint16_t kDarkened = 150;
  switch (mode) {
    case 1:
      image.Grayscale();
      break;
    case 2:
      image.Grayscale();
      image.ColorBalance(kBrown);
      break;
    case 3:
      image.Invert(0);
      break;
    case 5:
      image.ColorBalance(kEvening);
      break;
    case 6:
      image.ColorBalance(kNight);
      break;
    // 0 lands here as well and darkens, so a caller that wants no filter must not call at all.
    default:
      image.Brightness(kDarkened);
  }
}

void mirrorImage(DibSurface& image, bool x, uint8_t& mirroredX, bool y, uint8_t& mirroredY) {
  if (x) {
    mirroredX = !mirroredX;
    ImageFlipHorizontal(image, nullptr);
  }
  if (y) {
    mirroredY = !mirroredY;
    ImageFlipVertical(image, nullptr);
  }
}

void drawBands(DibSurface& image) {
  constexpr int32_t kHeight = 90, kLower = kScreenSize.height - kHeight;
  for (const int32_t y : {0, kLower}) image.FillArgbXYWH(0, y, image.GetWidth(), kHeight, 0);
}

double scaleOf(float recorded) {
  char text[32];
  // The shortest text that gives this float back is read again as a double: 0.1f widened directly
  // would be 0.10000000149, this way it is 0.1.
  const std::to_chars_result shortest = std::to_chars(text, text + sizeof(text), recorded);
  double scale = recorded;
  std::from_chars(text, shortest.ptr, scale);
  return scale;
}

uint8_t blurImage(DibSurface& image, int radius) {
  // Keeps the result within the byte returned: 0 blurs with 1, 300 with 255.
  radius = std::clamp(radius, 1, 255);
  ImageBoxBlur(image, radius, radius, nullptr, image.hasAlpha());  // clear pixels lend no colour
  return static_cast<uint8_t>(radius);
}

}  // namespace vn
