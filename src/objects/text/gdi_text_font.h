// Text as a system draws it: whole strings, with an optional background, underline and strike-out. No cache, no icons
// ("@" is a letter), no gradient. For texts in surfaces; whoever made the font owns it.
#pragma once

#include "objects/text/text_painter.h"

namespace vn {

class GdiTextFont : public TextFont {
 public:
  explicit GdiTextFont(Fonts& fonts) : TextFont(fonts) {}

  bool RendersGlyphs() const override { return false; }
  int RecreateFont() override;

  // Without `transparent` texts stand on a box of the background colour.
  void SetBackground(bool transparent, uint32_t color);
  bool transparent() const { return transparent_; }

  TextExtent MeasureString(std::string_view text, bool withEdge = false) override;
  // Straight into an image that the system can draw into. 0; 1: no font or no text.
  int DrawString(DibImage& image, int32_t x, int32_t y, std::string_view text);
  int DrawStringOnImage(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                        Point* pen = nullptr) override;
  int DrawStringWithAlpha(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                          Point* pen = nullptr) override;

 private:
  int32_t lineWidth(std::string_view line) const;
  // A whole text as one glyph; false when it would be larger than any screen could show.
  bool drawMask(std::string_view text, bool smooth, Glyph& mask);
  // Marks a rectangle that turns with the text about the pen position.
  void addBar(Glyph& mask, Point pen, const Rect& bar, uint8_t value) const;
  void drawBackground(DibImage& image, int32_t x, int32_t y, std::string_view text, uint32_t color) const;
  int drawOn(TextTarget target, DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds);
  void paint(TextTarget target, DibImage& image, Point place, const Glyph& mask, bool smooth, uint32_t ink,
             uint32_t edge) const;

  std::unique_ptr<FontFace> large_;  // four times as high, for smooth edges; opened when it is first needed
  bool transparent_ = true;
};

}  // namespace vn
