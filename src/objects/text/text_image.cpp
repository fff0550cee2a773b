#include "objects/text/text_image.h"

#include <span>

#include "objects/text/gdi_text_font.h"

namespace vn {

namespace {

// From a picture with alpha, which the display has not: what is hardly covered gets the key, and no letter has it. Thin
// strokes of small letters cover less than half of their pixels.
void cutOut(DibSurface& picture, uint32_t key) {
  constexpr uint32_t kLeastAlpha = 96, kNextGreen = 0x000100;
  for (int32_t y = 0; y < picture.GetHeight(); ++y) {
    auto* row = reinterpret_cast<uint32_t*>(picture.GetRowPointer(y));
    for (uint32_t& pixel : std::span(row, static_cast<size_t>(picture.GetWidth()))) {
      const uint32_t color = pixel & 0xFFFFFF;
      pixel = pixel >> 24 < kLeastAlpha ? key : color == key ? color ^ kNextGreen : color;
    }
  }
}

}  // namespace

int TextImage::SetText(std::string_view text, TextFont* font) {
  Release();
  if (text.empty()) return 1;
  if (!font) return 5;
  const TextExtent extent = font->MeasureString(text, true);
  const Rect box = font->RotateRect(extent.offset.x, extent.offset.y, extent.size.width, extent.size.height);
  DibSurface picture;
  if (picture.Create(clampTo32(box.width()), clampTo32(box.height()), 32, kWithContext)) return 4;
  const auto* gdi = dynamic_cast<GdiTextFont*>(font);
  const bool keyed = !gdi || gdi->transparent();
  if (keyed && font->backColor == TextFont::kUnseenColor) {
    // Smooth edges would take on that colour, which nobody has chosen for what lies behind the text.
    if (font->DrawStringWithAlpha(&picture, -box.left, -box.top, text)) return 6;
    cutOut(picture, font->backColor);
  } else {
    picture.FillArgb(font->backColor);
    if (font->DrawStringOnImage(&picture, -box.left, -box.top, text)) return 6;
  }
  if (take(picture)) return 4;
  if (keyed) SetRawColorKey(font->backColor);
  return 0;
}

}  // namespace vn
