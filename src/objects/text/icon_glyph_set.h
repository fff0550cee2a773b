// Small pictures in the line of text, written "@12": the cells of an 8-bit sheet whose values are coverage, drawn like
// glyphs in the text's colour. A sheet may hold two sets, A for smooth and B for hard glyphs. Owned by its GlyphFont.
#pragma once

#include <string_view>

#include "objects/text/glyph.h"

namespace vn {

class YgpPluginHost;

class IconGlyphSet {
 public:
  // Bit 0 of `which` loads set A, bit 1 set B, which begins in the next row of cells. 0; 1: no such picture, and the
  // icons stay; 2: the cells do not fit into the picture, and there are no icons.
  int Load(YgpPluginHost& host, std::string_view name, int32_t count, int32_t cellWidth, int32_t cellHeight,
           uint8_t which);
  void Clear();
  void SetEscapement(int32_t tenthsOfDegree);
  void SetRasterParams(const OutlineParams& outline);

  SharedGlyph GetGlyph(int32_t index, uint8_t glyphFormat, bool outlined);  // null: none of that number
  int32_t cellWidth() const { return cellWidth_; }

 private:
  struct Set {
    std::vector<SharedGlyph> plain, outlined;  // outlined ones are made when they are first wanted
  };
  Glyph cellGlyph() const;  // without its coverage

  Set sets_[2];
  int32_t cellWidth_ = 0, cellHeight_ = 0;
  int32_t escapement_ = 0;
  OutlineParams outline_;
};

}  // namespace vn
