// Text drawn into surfaces, which then know what changed. A null font is refused: FontSystem::orDefault finds the one
// that stands in.
#pragma once

#include <string_view>

#include "display/images/dib_surface.h"
#include "objects/text/text_font.h"

namespace vn {

// Makes the surface just large enough for a text and draws it there: with alpha, or on a colour key when the font's
// glyphs are hard. `flags` are SurfaceFlags. 0; 1: no text; 2: no font; 3: no such surface; 4: drawing failed, and the
// surface is empty.
int CreateFromText(DibSurface& surface, std::string_view text, TextFont* font, uint8_t flags);

// All three: 0; 1: no pixels or no text; 2: no font, or one of the wrong kind.
int DrawText(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font);  // any font
// With a GdiTextFont, into a surface that the system can draw into (else 1).
int DrawTextGdi(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font);
// With a GlyphFont, onto a surface whose own alpha counts.
int DrawTextGlyph(DibSurface& surface, int32_t x, int32_t y, std::string_view text, TextFont* font);

}  // namespace vn
