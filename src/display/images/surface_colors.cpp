// Changes of a surface's own colours. 8-bit surfaces change through their palette, which the kernels see as one row of
// 256 pixels.
#include <array>

#include "display/images/dib_surface.h"
#include "display/images/gradient_table.h"
#include "display/images/graphics_library.h"
#include "display/kernels/blend_tables.h"
#include "display/kernels/copy_rows.h"
#include "display/kernels/filter_rows.h"

namespace vn {

namespace {

// One row of 256 colours of 4 bytes each, hence the pitch of 1024.
PixelArea areaOf(Palette& palette) { return {reinterpret_cast<uint8_t*>(palette.data()), 1024, 256, 1}; }

// Level 255 changes nothing. Below it the colours are darkened; above it white is mixed in with
// the excess as opacity, so 300 gives 45 and 510 gives 255, plain white.
void brighten(PixelArea area, uint16_t level) {
  if (level < 255) DarkenRows32(area, static_cast<uint8_t>(level));
  if (level > 255) FillColorRows32(area, 0xFFFFFF, static_cast<uint8_t>(level - 255));
}

using ByteMap = std::array<uint8_t, 256>;

template <class Rule>
ByteMap byteMap(Rule rule) {
  // Rules may leave the range 0 to 255; ClampByte brings their results back before the narrowing
  // cast.
  ByteMap map;
  for (int i = 0; i < 256; ++i) map[i] = static_cast<uint8_t>(ClampByte(rule(i)));
  return map;
}

}  // namespace

// The saved palette stands for the colours before the first change of brightness; any other change makes it obsolete.
void DibSurface::paletteChanged() {
  savedPalette_.reset();
  ClearColorKey();
  MarkAllChanged();
}

bool DibSurface::Brightness(uint16_t level, const Rect* rect) {
  if (!pixels() || level > 510) return false;
  if (GetBits() == 8) {
    if (rect || !palette_) return false;
    // Each call starts from the saved palette, so levels do not add up: 100 followed by 255 brings
    // the first colours back. The pixels of 32-bit surfaces are changed in place and have no such
    // way back.
    if (!savedPalette_) savedPalette_ = std::make_unique<Palette>(*palette_);
    *palette_ = *savedPalette_;
    brighten(areaOf(*palette_), level);
    // paletteChanged would drop the saved palette that the next call needs.
    MarkAllChanged();
    return true;
  }
  Rect part;
  if (!clipped(rect, part)) return false;
  if (level == 255) return true;
  brighten(area(part), level);
  MarkChanged(part);
  return true;
}

bool DibSurface::mapValues(const uint8_t* map, const Rect* rect) {
  Rect part;
  if (!clipped(rect, part)) return false;
  (GetBits() == 8 ? MapRows8 : MapAlphaRows32)(area(part), map);
  return true;
}

bool DibSurface::BrightnessValues(uint16_t level, const Rect* rect) {
  if (!pixels() || level > 511) return false;
  const ByteMap map = byteMap([&](int value) {
    // Both 255 and 256 keep the values. Above that the product shrinks while the addend grows: 384
    // maps 0 to 128 and 255 to 127 + 128 = 255, and 511 maps everything to 255.
    return level < 256 ? BlendProduct[level][value] : BlendProduct[511 - level][value] + level - 256;
  });
  return mapValues(map.data(), rect);
}

bool DibSurface::AlphaBalance(uint16_t gain, int16_t offset, const Rect* rect) {
  if (!pixels() || gain > 256 || offset < -255 || offset > 255) return false;
  // Gain 128 is neutral and 256 doubles. The offset is added before clamping: value 200 with gain
  // 256 and offset -200 becomes 400 - 200 = 200.
  return mapValues(byteMap([&](int value) { return (value * gain >> 7) + offset; }).data(), rect);
}

bool DibSurface::SetWholeAlpha(uint8_t alpha) {
  if (!pixels() || GetBits() != 32) return false;
  MapAlphaRows32(area(GetFullRect()), byteMap([=](int) { return alpha; }).data());
  MarkAllChanged();
  return true;
}

int DibSurface::FillColor(uint8_t r, uint8_t g, uint8_t b, uint8_t opacity, const Rect* rect) {
  if (!pixels() || GetBits() != 32) return 1;
  Rect part;
  if (opacity == 0 || !clipped(rect, part)) return 0;
  if (const GraphicsLibrary* library = activeGraphicsLibrary()) {
    // Here a result of 0 is the failure, while drawByLibrary takes a positive one for it.
    if (!library->FillColorRect(*this, rgb(r, g, b), opacity, &part).result) return 2;
  } else {
    FillColorRows32(area(part), rgb(r, g, b), opacity, GetColorKey());
  }
  MarkChanged(part);
  return 0;
}

int DibSurface::AddColor(uint8_t r, uint8_t g, uint8_t b, const Rect* rect) {
  if (!pixels() || GetBits() != 32) return 1;
  Rect part;
  if (rgb(r, g, b) == 0 || !clipped(rect, part)) return 0;
  AddColorRows32(area(part), rgb(r, g, b), GetColorKey());
  MarkChanged(part);
  return 0;
}

int DibSurface::SubColor(uint8_t r, uint8_t g, uint8_t b, const Rect* rect) {
  if (!pixels() || GetBits() != 32) return 1;
  Rect part;
  if (rgb(r, g, b) == 0 || !clipped(rect, part)) return 0;
  SubColorRows32(area(part), rgb(r, g, b), GetColorKey());
  MarkChanged(part);
  return 0;
}

int DibSurface::Grayscale(const Rect* rect) {
  if (!pixels()) return 1;
  if (GetBits() == 8) {
    if (rect) return 3;
    // The indices become grey levels, and the palette the ramp that shows them.
    const Palette& colors = paletteForReading();
    // The levels must be worked out before the ramp replaces the palette. A pixel with index 7
    // gets the grey of colour 7 as its new index.
    const ByteMap levels = byteMap([&](int i) {
      return static_cast<int>(greyOf(colors[i] >> 16 & 0xFF, colors[i] >> 8 & 0xFF, colors[i] & 0xFF));
    });
    MapRows8(area(GetFullRect()), levels.data());
    *palette_ = grayRamp();
    paletteChanged();
    return 0;
  }
  Rect part;
  if (!clipped(rect, part)) return 0;
  GreyRows32(area(part), GetColorKey());
  MarkChanged(part);
  return 0;
}

int DibSurface::ColorBalance(const vn::ColorBalance& balance, const Rect* rect) {
  if (!pixels() || (GetBits() == 8 && !palette_)) return 1;
  if (GetBits() == 8 && rect) return 2;
  // Gains and offsets are checked before a pixel or palette entry is touched, so code 3 leaves the
  // surface as it was.
  for (const int32_t gain : {balance.redGain, balance.greenGain, balance.blueGain}) {
    if (gain < 0 || gain > 256) return 3;
  }
  for (const int32_t offset : {balance.redOffset, balance.greenOffset, balance.blueOffset}) {
    if (offset < -255 || offset > 255) return 3;
  }
  if (GetBits() == 8) {
    ColorBalanceRows32(areaOf(*palette_), balance);
    paletteChanged();
    return 0;
  }
  Rect part;
  if (!clipped(rect, part)) return 0;
  ColorBalanceRows32(area(part), balance, GetColorKey());
  MarkChanged(part);
  return 0;
}

int DibSurface::Invert(uint8_t mode, const Rect* rect) {
  if (!pixels() || (GetBits() == 8 && mode == 0 && !palette_)) return 1;
  // Mode 0 inverts the palette and leaves the indices; as all pixels share the palette, a part
  // cannot be inverted that way and gives 2. Other modes invert the indices, 10 becoming 245,
  // which works for a part.
  if (GetBits() == 8 && mode == 0) {
    if (rect) return 2;
    InvertRows32(areaOf(*palette_), 0);
    paletteChanged();
    return 0;
  }
  Rect part;
  if (!clipped(rect, part)) return 0;
  if (GetBits() == 8) {
    MapRows8(area(part), byteMap([](int index) { return 255 - index; }).data());
    ClearColorKey();
  } else {
    InvertRows32(area(part), mode, GetColorKey());
  }
  MarkChanged(part);
  return 0;
}

int DibSurface::Smooth(uint8_t mode, const Rect* rect) {
  if (!pixels()) return 1;
  Rect part;
  if (!clipped(rect, part)) return 0;
  // Code 1 already means no pixels, so the kernels' codes move up by one.
  if (const int code = GetBits() == 8 ? Smooth3x3_8(area(part)) : SmoothRows32(area(part), mode)) return code + 1;
  ClearColorKey();
  MarkChanged(part);
  return 0;
}

int DibSurface::Mosaic(int32_t blockSize, uint8_t anchor, const Rect* rect) {
  if (!pixels()) return 1;
  Rect part;
  // Blocks of a single pixel would change nothing.
  if (blockSize < 2 || !clipped(rect, part)) return 0;
  (GetBits() == 8 ? Mosaic8 : MosaicRows32)(area(part), {blockSize, blockSize}, anchor);
  ClearColorKey();
  MarkChanged(part);
  return 0;
}

int DibSurface::FillGradient(uint8_t direction, uint32_t from, uint32_t to, const Rect* rect) {
  if (!pixels()) return 1;
  if (direction > 1) return 3;
  Rect part;
  if (!clipped(rect, part)) return 0;
  GlyphGradientTable ramp;
  const int64_t length = direction == 0 ? part.width() : part.height();
  // The ramp is asked for the part's length in columns or rows and built before the first pixel is
  // written, so code 2 leaves the surface unchanged.
  if (ramp.Build(static_cast<int32_t>(length), from, to, GetBits())) return 2;
  const auto fill = [&](const Rect& pixels, uint32_t value) {
    if (GetBits() == 8)
      FillRows8(area(pixels), static_cast<uint8_t>(value));
    else
      FillRows32(area(pixels), value);
  };
  for (int32_t i = 0; i < ramp.size(); ++i) {
    const int32_t x = part.left + i, y = part.top + i;
    // Direction 0 writes single pixels of the top row, direction 1 a full row for each entry.
    fill(direction == 0 ? Rect{x, part.top, x + 1, part.top + 1} : Rect{part.left, y, part.right, y + 1},
         ramp.entries()[i]);
  }
  if (direction == 0) {  // all rows are like the first
    const PixelArea rows = area(part);
    // The part's width is copied, not the pitch, so pixels beside the part keep their values.
    const size_t size = static_cast<size_t>(rows.width) * (GetBits() / 8);
    for (int32_t y = 1; y < rows.height; ++y) std::memcpy(rows.pixels + y * rows.pitch, rows.pixels, size);
  }
  ClearColorKey();
  MarkChanged(part);
  return 0;
}

}  // namespace vn
