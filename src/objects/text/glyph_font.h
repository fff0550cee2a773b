// The font of the game's text: takes one glyph at a time from the platform, makes it bold, outlined or hard, keeps it
// in a cache and blends it into images, with shadow, outline, gradient, any direction of the line, and icons ("@12").
#pragma once

#include "display/images/gradient_table.h"
#include "objects/text/glyph_cache.h"
#include "objects/text/icon_glyph_set.h"
#include "objects/text/text_painter.h"

namespace vn {

class GlyphFont : public TextFont {
 public:
  explicit GlyphFont(Fonts& fonts, uint16_t cacheCapacity = 512);  // 0: no cache

  bool RendersGlyphs() const override { return true; }
  void SetGlyphFormat(uint8_t format) override;
  int RecreateFont() override;

  // How outlines look: 256 is the strength 1.0 of a soft edge, the radius is in pixels.
  void SetRasterParams(int32_t strength, int32_t radius);
  // Colours the text from `top` to `bottom` of its line. 0, or the table's error; the gradient is off then.
  int SetGradient(bool on, uint32_t top, uint32_t bottom, bool rebuild = true);
  bool gradientOn() const { return gradientOn_; }
  uint32_t gradientTop() const { return gradientTop_; }
  uint32_t gradientBottom() const { return gradientBottom_; }
  void SetCacheCapacity(uint16_t glyphs) { cache_.SetCapacity(glyphs); }
  // Cuts the cells of a picture into icons; results as IconGlyphSet::Load.
  int LoadIconSet(YgpPluginHost& host, std::string_view name, int32_t count, int32_t cellWidth, int32_t cellHeight,
                  uint8_t which);

  TextExtent MeasureString(std::string_view text, bool withEdge = false) override;
  // Onto a 32-bit image whose own alpha counts: message text over a see-through window. Arguments and results as those
  // of DrawStringOnImage.
  int DrawString(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                 Point* pen = nullptr);
  int DrawStringOnImage(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                        Point* pen = nullptr) override;
  int DrawStringWithAlpha(DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds = nullptr,
                          Point* pen = nullptr) override;

  // What a line of text paints when it is drawn at (0, 0), but for its edges, and where the pen stands then.
  Rect InkOf(std::string_view text, Point* pen = nullptr);
  // The glyph of a character code or of an icon's number; null when there is none.
  SharedGlyph GetGlyph(int32_t code, bool icon, bool outlined);

 private:
  int drawText(TextTarget target, DibImage* image, int32_t x, int32_t y, std::string_view text, Rect* bounds,
               Point* pen);
  GlyphInk inkFor(const Glyph& glyph) const;
  SharedGlyph rasterise(uint16_t code, bool outlined);

  GlyphCache cache_;
  std::vector<std::string> cachedFaces_;  // without the "@"
  uint8_t cachedFace_ = 0;                // the place of the present one
  std::unique_ptr<IconGlyphSet> icons_;
  GlyphGradientTable gradient_;
  uint32_t gradientTop_ = 0xFFFFFF, gradientBottom_ = 0;
  bool gradientOn_ = false;
  OutlineParams outline_;
  Point baseline_;  // from a line's pen position to the line on which glyphs stand
};

}  // namespace vn
