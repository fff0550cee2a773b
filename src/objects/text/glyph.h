// A glyph ready to be drawn: coverage from 0 to 255. Shared, never changed once it is finished; caches, icon sets and
// drawing code hold it as long as they need it. Below, what is done to a raw glyph first.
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

struct OutlineParams {
  int32_t strength = 1024;  // 256 is 1.0
  int32_t radius = 2;
  bool operator==(const OutlineParams&) const = default;
};

// Widens the strokes by 1 to 8 pixels, the more the higher the font. The first is for hard glyphs.
void EmboldenMono(Glyph& glyph, int32_t fontHeight);
void EmboldenGrey(Glyph& glyph, int32_t fontHeight);
// Replace the glyph by the mask of its outline, which covers the glyph too: it is drawn below the glyph. The bitmap
// grows by the radius on each side.
void OutlineGrey(Glyph& glyph, const OutlineParams& outline);
void OutlineMono(Glyph& glyph, int32_t radius);

// 65536 / the sum of the weights of a disc.
int32_t EdgeNormaliser(int32_t radius);
// The mask of a soft outline, 2 * radius larger than `source` both ways; rows without gaps.
std::vector<uint8_t> RasterizeEdgeMask(const uint8_t* source, ptrdiff_t pitch, int32_t width, int32_t height,
                                       const OutlineParams& outline);

}  // namespace vn
