#include "objects/text/surface_text.h"

#include "objects/text/gdi_text_font.h"
#include "objects/text/glyph_font.h"

namespace vn {

namespace {

void markText(DibSurface& surface, Rect rect) {
  if (surface.ClipToClip(rect)) surface.MarkChanged(rect);
}

int drawFirst(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont& font) {
  if (font.glyphFormat() != kHardGlyphs) {
    surface.setHasAlpha(true);
    return font.DrawStringWithAlpha(&surface, x, y, text);
  }
  const uint32_t back = font.backColor;
  const uint8_t r = static_cast<uint8_t>(back >> 16), g = static_cast<uint8_t>(back >> 8),
                b = static_cast<uint8_t>(back);
  surface.Fill(r, g, b);
  // The whole surface is the background already.
  auto* gdi = dynamic_cast<GdiTextFont*>(&font);
  const bool keyed = !gdi || gdi->transparent();
  if (gdi) gdi->SetBackground(true, back);
  const int result =
      gdi && surface.hasContext() ? DrawTextGdi(surface, x, y, text, gdi) : DrawText(surface, x, y, text, &font);
  if (gdi) gdi->SetBackground(keyed, back);
  if (result == 0 && keyed) surface.SetColorKeyRGB(r, g, b);
  return result;
}

}  // namespace

int CreateFromText(DibSurface& surface, std::string_view text, TextFont* font, uint8_t flags) {
  if (text.empty()) return 1;
  if (!font) return 2;
  const Rect box = font->boxOf(0, 0, text);
  if (box.width() > INT32_MAX || box.height() > INT32_MAX ||
      surface.Create(static_cast<int32_t>(box.width()), static_cast<int32_t>(box.height()), 32, flags) != 0) {
    return 3;
  }
  if (drawFirst(surface, -box.left, -box.top, text, *font) == 0) return 0;
  surface.Release();
  return 4;
}

int DrawText(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font) {
  if (!surface.GetPixels() || text.empty()) return 1;
  if (!font) return 2;
  Rect drawn;
  const int result = font->DrawStringOnImage(&surface, x, y, text, &drawn);
  if (result != 0) return result + 2;
  markText(surface, drawn);
  return 0;
}

int DrawTextGdi(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font) {
  if (!surface.GetPixels() || !surface.hasContext() || text.empty()) return 1;
  auto* gdi = dynamic_cast<GdiTextFont*>(font);
  if (!gdi) return 2;
  if (gdi->DrawString(surface, x, y, text) != 0) return 3;
  markText(surface, gdi->boxOf(x, y, text));
  return 0;
}

int DrawTextGlyph(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font) {
  if (!surface.GetPixels() || text.empty()) return 1;
  auto* glyphs = dynamic_cast<GlyphFont*>(font);
  if (!glyphs) return 2;
  Rect drawn;
  const int result = glyphs->DrawString(&surface, x, y, text, &drawn);
  if (result != 0) return result + 2;
  markText(surface, drawn);
  return 0;
}

}  // namespace vn
