// A glyph ready to be drawn: coverage from 0 to 255. Finished glyphs never change; caches, icon sets and drawing code
// share them. Below, what a raw glyph may go through first.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "base/rect.h"

namespace vn {

struct Glyph {
  Point origin;   // from the pen position to the bitmap's left top corner
  Point advance;  // of the pen
  int32_t width = 0, height = 0;
  std::vector<uint8_t> coverage;  // width * height; none for a blank

  bool empty() const { return coverage.empty(); }
};
using SharedGlyph = std::shared_ptr<const Glyph>;

constexpr int32_t kLargestRadius = 64;

struct OutlineParams {
  int32_t strength = 1024;  // 256 is 1.0
  int32_t radius = 2;       // 0 to kLargestRadius
  bool operator==(const OutlineParams&) const = default;
};

// Widens the strokes by 1 to 8 pixels, the more the higher the font.
void Embolden(Glyph& glyph, int32_t fontHeight);

// These turn a glyph into the mask of its outline, which the radius makes larger on every side. The mask covers the
// glyph too: it is drawn below the glyph.
void OutlineGrey(Glyph& glyph, const OutlineParams& outline);
void OutlineMono(Glyph& glyph, int32_t radius);
// 65536 / the sum of a disc's weights: what makes a soft outline of strength 256 as dark as the glyph.
int32_t EdgeNormaliser(int32_t radius);

// Keeps what lies in `area`, as seen from the pen position.
void CropGlyph(Glyph& glyph, const Rect& area);

}  // namespace vn
