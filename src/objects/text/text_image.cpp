#include "objects/text/text_image.h"

#include "objects/text/gdi_text_font.h"

namespace vn {

int TextImage::SetText(std::string_view text, TextFont* font) {
  Release();
  if (text.empty()) return 1;
  if (!font) return 5;
  const TextExtent extent = font->MeasureString(text, true);
  const Rect box = font->RotateRect(extent.offset.x, extent.offset.y, extent.size.width, extent.size.height);
  DibSurface picture;
  if (picture.Create(clampTo32(box.width()), clampTo32(box.height()), 32, kWithContext)) return 4;
  picture.FillArgb(font->backColor);
  if (font->DrawStringOnImage(&picture, -box.left, -box.top, text)) return 6;
  if (take(picture)) return 4;
  const auto* gdi = dynamic_cast<GdiTextFont*>(font);
  if (!gdi || gdi->transparent()) SetRawColorKey(font->backColor);
  return 0;
}

}  // namespace vn
