/*
 * Falls back from the named font to the default while that lives, then to one made on first need
 * and kept for all later calls.
 */
#include "objects/text/font_system.h"

#include "objects/text/gdi_text_font.h"
#include "platform/encoding.h"

namespace vn {

TextFont* FontSystem::orDefault(TextFont* font) {
  if (font) return font;
  if (defaultFont) return defaultFont.get();
  if (!ownFont) {
    constexpr int32_t kHeight = 16;
    ownFont = std::make_unique<GdiTextFont>(platform);
    ownFont->SetFont(kHeight, false, false, sjis("ＭＳ ゴシック"));
    ownFont->edgeMode = kOutlineEdge;  // buttons are light, most pictures dark
  }
  return ownFont.get();
}

}  // namespace vn
