// Which glyphs of an OpenType font take another form in vertical text, from its table "GSUB" (big-endian).
#pragma once

#include <cstdint>
#include <unordered_map>

#include "base/bytes.h"

namespace vn {

// Glyph by glyph what the feature "vert" (else "vrt2") puts in its place. Empty for a font without it or with bad data.
std::unordered_map<uint16_t, uint16_t> readVerticalForms(ByteView gsub);

}  // namespace vn
