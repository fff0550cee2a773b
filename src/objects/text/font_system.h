// What all fonts of the program share. Owned by the application.
#pragma once

#include "objects/text/font_families.h"
#include "objects/text/text_font.h"

namespace vn {

struct FontSystem {
  Fonts& platform;
  uint16_t glyphCacheCapacity = 512;  // of the glyph fonts that are made from now on
  Weak<TextFont> defaultFont;         // for texts that name no font
  FontList families;

  // For a text that may name no font. Scripts destroy the default font while it is in use; the engine's own stands in.
  TextFont* orDefault(TextFont* font);

  std::unique_ptr<TextFont> ownFont;  // made when it is first needed
};

}  // namespace vn
