/*
 * Paints by asking functions about places. A Shape gives the distance to its edge and a Shade the
 * colour; fill() asks both at the middle of each pixel in the area and turns the distance into
 * coverage. write() takes its coverage from the glyphs of a font instead. Both end in blend(),
 * which lays the ink over pixels whose colours are already multiplied by their alpha, and
 * picture() divides that out again at the end.
 */
#include "gamekit/painter.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "base/text.h"
#include "platform/encoding.h"
#include "platform/fonts.h"

namespace vn::gamekit {

namespace {

// Clamping the part makes fades keep their end colours beyond both ends. Colour and alpha are
// mixed apart, so white fading to 0x00000000 turns grey on the way, while fading to 0xFFFFFF00
// keeps it white.
Ink mix(const Ink& a, const Ink& b, float part) {
  part = std::clamp(part, 0.0f, 1.0f);
  const auto between = [part](float from, float to) { return from + (to - from) * part; };
  Ink ink;
  ink.red = between(a.red, b.red);
  ink.green = between(a.green, b.green);
  ink.blue = between(a.blue, b.blue);
  ink.alpha = between(a.alpha, b.alpha);
  return ink;
}

std::unique_ptr<FontFace> openFace(int32_t size) {
  // The fonts are made on the first call and kept; faces are opened anew for each text.
  static const std::unique_ptr<Fonts> fonts = makeFonts();
  std::unique_ptr<FontFace> face = fonts->open({.face = sjis("ＭＳ Ｐゴシック"), .height = size});
  if (!face) throw std::runtime_error("there is no font");
  return face;
}

}  // namespace

Ink::Ink(uint32_t rgba)
    : red((rgba >> 24) / 255.0f),
      green((rgba >> 16 & 255) / 255.0f),
      blue((rgba >> 8 & 255) / 255.0f),
      alpha((rgba & 255) / 255.0f) {}

// --- Shapes.

Shape box(float left, float top, float right, float bottom, float radius) {
  const float centreX = (left + right) / 2, centreY = (top + bottom) / 2;
  // The half sizes of the inner box that is left when the rounding is taken off. A radius above
  // half the shorter side would make one of them negative.
  const float halfWidth = (right - left) / 2 - radius, halfHeight = (bottom - top) / 2 - radius;
  return [=](float x, float y) {
    const float dx = std::abs(x - centreX) - halfWidth, dy = std::abs(y - centreY) - halfHeight;
    // Outside the inner box the first part counts, inside it the second; taking off the radius
    // then moves the edge out and rounds the corners. For box(0, 0, 10, 10, 2) the half sizes are
    // 3: the place (12, 5) gives 4 + 0 - 2 = 2, the centre 0 - 3 - 2 = -5.
    return std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - radius;
  };
}

Shape disc(float centreX, float centreY, float radius) {
  return [=](float x, float y) { return std::hypot(x - centreX, y - centreY) - radius; };
}

Shape line(float x1, float y1, float x2, float y2, float width) {
  // The lower limit avoids a division by zero when both ends are the same place; the line is then
  // a disc.
  const float dx = x2 - x1, dy = y2 - y1, square = std::max(dx * dx + dy * dy, 1e-6f);
  return [=](float x, float y) {
    // Where along the line the nearest place lies, from 0 to 1. The clamp makes the ends round.
    const float part = std::clamp(((x - x1) * dx + (y - y1) * dy) / square, 0.0f, 1.0f);
    return std::hypot(x - x1 - part * dx, y - y1 - part * dy) - width / 2;
  };
}

Shape polygon(std::vector<std::pair<float, float>> corners) {
  return [corners = std::move(corners)](float x, float y) {
    float distance = 1e9f;
    bool inside = false;
    // `before` starts at the last corner, so the polygon closes by itself. Without corners the
    // loop does not run, and every place is far outside.
    for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++) {
      const auto [ax, ay] = corners[before];
      const auto [bx, by] = corners[i];
      distance = std::min(distance, line(ax, ay, bx, by, 0)(x, y));
      // Counts the edges that a ray to the right crosses; an odd number means inside. Level edges
      // fail the first test, so by - ay is not 0 in the division.
      if ((ay > y) != (by > y) && x < (bx - ax) * (y - ay) / (by - ay) + ax) inside = !inside;
    }
    return inside ? -distance : distance;
  };
}

// Half the width lies on either side of the edge: a disc of radius 10 with width 4 becomes a ring
// from 8 to 12.
Shape outline(Shape shape, float width) {
  return [shape = std::move(shape), width](float x, float y) { return std::abs(shape(x, y)) - width / 2; };
}
Shape both(Shape a, Shape b) {
  return [a = std::move(a), b = std::move(b)](float x, float y) { return std::min(a(x, y), b(x, y)); };
}
// The minus turns `b` inside out, and the larger distance is below 0 only where both conditions
// hold.
Shape without(Shape a, Shape b) {
  return [a = std::move(a), b = std::move(b)](float x, float y) { return std::max(a(x, y), -b(x, y)); };
}

// --- Colours.

Shade plain(Ink ink) {
  return [ink](float, float) { return ink; };
}
Shade fade(Ink top, Ink bottom, float from, float to) {
  return [=](float, float y) { return mix(top, bottom, (y - from) / (to - from)); };
}
Shade fadeAcross(Ink left, Ink right, float from, float to) {
  return [=](float x, float) { return mix(left, right, (x - from) / (to - from)); };
}

// --- Painting.

void Painter::blend(int32_t x, int32_t y, const Ink& ink, float coverage) {
  // The one check before the index is formed: glyphs may reach over the edge, and `area` must stay
  // within the picture for it to hold.
  if (!area.contains(Point{x, y})) return;
  Ink& pixel = pixels_[size_t(y) * size_.width + x];
  // The ink's colours are not yet multiplied by alpha, the pixel's are. White at half coverage on
  // an empty pixel leaves 0.5 in all four parts.
  const float alpha = ink.alpha * std::clamp(coverage, 0.0f, 1.0f), left = 1 - alpha;
  pixel.red = pixel.red * left + ink.red * alpha;
  pixel.green = pixel.green * left + ink.green * alpha;
  pixel.blue = pixel.blue * left + ink.blue * alpha;
  pixel.alpha = pixel.alpha * left + alpha;
}

void Painter::fill(const Shape& shape, const Shade& shade, float softness) {
  for (int32_t y = area.top; y < area.bottom; ++y) {
    for (int32_t x = area.left; x < area.right; ++x) {
      const float atX = static_cast<float>(x) + 0.5f, atY = static_cast<float>(y) + 0.5f;
      // On the edge itself half a pixel is covered. With a softness of 1, a distance of -0.25
      // gives 0.75, and from 0.5 outwards nothing is painted. Values above 1 are cut by blend().
      const float coverage = 0.5f - shape(atX, atY) / softness;
      if (coverage > 0) blend(x, y, shade(atX, atY), coverage);
    }
  }
}

float Painter::widthOf(const std::string& text, int32_t size) {
  const std::unique_ptr<FontFace> face = openFace(size);
  const std::string letters = sjis(text);
  float width = 0;
  // Characters differ in their number of bytes, so the step is the length of the present one.
  for (size_t at = 0; at < letters.size(); at += characterLength(letters, at))
    width += static_cast<float>(face->advance(characterAt(letters, at)));
  return width;
}

void Painter::write(const std::string& text, float x, float y, int32_t size, Ink ink) {
  constexpr float kFull = 64;
  const std::unique_ptr<FontFace> face = openFace(size);
  const std::string letters = sjis(text);
  auto penX = static_cast<int32_t>(std::lround(x - widthOf(text, size) / 2));
  const FontMetrics metrics = face->metrics();
  // Puts the middle of the font's height at y: for y = 20, a height of 24 and an ascent of 20, the
  // baseline is at 20 - 12 + 20 = 28.
  const auto baseline = static_cast<int32_t>(std::lround(y)) - metrics.height / 2 + metrics.ascent;
  for (size_t at = 0; at < letters.size(); at += characterLength(letters, at)) {
    FaceGlyph glyph;
    // A character without a glyph is left out and does not move the pen.
    if (!face->glyph(characterAt(letters, at), GlyphLevels::k65, glyph)) continue;
    // Coverage lies row by row without gaps, in levels from 0 to 64. An empty glyph makes no step,
    // so there is no division by its width of 0.
    for (int32_t i = 0; i < glyph.width * glyph.height; ++i) {
      blend(penX + glyph.originX + i % glyph.width, baseline - glyph.originY + i / glyph.width, ink,
            static_cast<float>(glyph.coverage[i]) / kFull);
    }
    penX += glyph.advanceX;
  }
}

Picture Painter::picture() const {
  Picture picture{size_.width, size_.height, {}};
  for (const Ink& ink : pixels_) {
    const auto byte = [&](float value) {
      return static_cast<uint32_t>(std::lround(std::clamp(value, 0.0f, 1.0f) * 255));
    };
    // A stored red of 0.25 under an alpha of 0.5 was 0.5 and becomes 128. Pixels without alpha
    // become 0 instead of dividing by it.
    const float scale = ink.alpha > 0 ? 1 / ink.alpha : 0;
    picture.pixels.push_back(byte(ink.alpha) << 24 | byte(ink.red * scale) << 16 | byte(ink.green * scale) << 8 |
                             byte(ink.blue * scale));
  }
  return picture;
}

}  // namespace vn::gamekit
