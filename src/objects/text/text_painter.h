// Gives glyphs their edge and their colour while a text is drawn. Fonts make one for each drawing.
#pragma once

#include "objects/text/glyph_blend.h"
#include "objects/text/text_font.h"

namespace vn {

enum class TextTarget : uint8_t {
  kImage,    // paints, and leaves the alpha alone
  kOver,     // onto a 32-bit image whose own alpha counts
  kPicture,  // makes a picture: colour, and coverage as its alpha; 32 bits
};

struct TextPainter {
  DibImage& image;
  TextTarget target;
  bool hard;  // glyphs without soft edges
  uint8_t edgeMode;
  uint32_t edgeColor;
  Point shadow;  // as it is drawn
  Rect bounds;   // grows with all that is written

  // `outline` is null unless the edge mode asks for one.
  void draw(const Glyph& glyph, const Glyph* outline, Point pen, const GlyphInk& ink);

 private:
  void grow(const Rect& written);
  void drawPicture(const Glyph& glyph, const Glyph* outline, Point pen, const GlyphInk& ink);
};

}  // namespace vn
