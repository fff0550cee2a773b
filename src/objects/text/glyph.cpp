/*
 * Reshapes coverage bitmaps by thickening, spreading and cropping them. Both outlines share one
 * loop: forDisc lists the offsets of a disc with their weights, spread lays the glyph at each of
 * them over a larger bitmap, and only the rule that joins two pixels differs. What grows also
 * moves its origin, so the glyph keeps its place at the pen, and no step changes the advance.
 */
#include "objects/text/glyph.h"

#include <algorithm>
#include <cstdlib>

#include "display/kernels/blend_tables.h"

namespace vn {

namespace {

// About the distance from (0, 0), without a root.
int32_t distance(int32_t dx, int32_t dy) {
  // (3, 4) gives t = 4 and so 4 + 1 = 5; the terms in brackets stay 0 while high is below 32.
  const int32_t low = std::min(std::abs(dx), std::abs(dy)), high = std::max(std::abs(dx), std::abs(dy));
  const int32_t t = low + low / 2;
  return high + t / 4 + (t / 64 - high / 128 - high / 32);
}

// Calls visit(dx, dy, weight) for every offset of a disc.
template <class Visit>
void forDisc(int32_t radius, Visit visit) {
  for (int32_t dy = -radius; dy <= radius; ++dy) {
    for (int32_t dx = -radius; dx <= radius; ++dx) {
      const int32_t d = distance(dx, dy);
      // Weights fall from radius + 1 in the centre to 1 at the rim; at radius 1 the corners count
      // too.
      if (d <= radius) visit(dx, dy, radius - d + 1);
    }
  }
}

// Lays a glyph over itself at every offset of a disc: each pixel d below becomes add(s, d, weight).
template <class Add>
void spread(Glyph& glyph, int32_t radius, Add add) {
  Glyph wide;
  wide.origin = {glyph.origin.x - radius, glyph.origin.y - radius};
  wide.advance = glyph.advance;
  wide.width = glyph.width + 2 * radius;
  wide.height = glyph.height + 2 * radius;
  wide.coverage.resize(size_t(wide.width) * wide.height);
  forDisc(radius, [&](int32_t dx, int32_t dy, int32_t weight) {
    for (int32_t y = 0; y < glyph.height; ++y) {
      const uint8_t* from = &glyph.coverage[size_t(y) * glyph.width];
      // Adding the radius keeps the start inside: dx = -radius lands in column 0. The source must
      // stay another buffer, for copies must not spread themselves.
      uint8_t* to = &wide.coverage[size_t(y + dy + radius) * wide.width + dx + radius];
#pragma GCC ivdep
      for (int32_t x = 0; x < glyph.width; ++x) to[x] = add(from[x], to[x], weight);
    }
  });
  glyph = std::move(wide);
}

}  // namespace

void Embolden(Glyph& glyph, int32_t fontHeight) {
  if (glyph.empty()) return;
  // A font height of 120 gives 3 more columns, one of them to the left; the brightest of the
  // shifted copies wins.
  const int32_t wider = std::min(fontHeight / 50 + 1, 8), width = glyph.width + wider;
  std::vector<uint8_t> bold(size_t(width) * glyph.height);
  for (int32_t y = 0; y < glyph.height; ++y) {
    for (int32_t shift = 0; shift <= wider; ++shift) {
      const uint8_t* from = &glyph.coverage[size_t(y) * glyph.width];
      uint8_t* to = &bold[size_t(y) * width + shift];
      for (int32_t x = 0; x < glyph.width; ++x) to[x] = std::max(to[x], from[x]);
    }
  }
  glyph.coverage = std::move(bold);
  glyph.width = width;
  glyph.origin.x -= wider / 2;
}

int32_t EdgeNormaliser(int32_t radius) {
  int32_t sum = 0;
  forDisc(radius, [&](int32_t, int32_t, int32_t weight) { sum += weight; });
  return 65536 / std::max(sum, 1);
}

void OutlineGrey(Glyph& glyph, const OutlineParams& outline) {
  if (glyph.empty()) return;
  const int64_t strength = std::max(outline.strength, 0);
  const int32_t radius = outline.radius;
  if (radius == 0) {
    if (strength > 255) return;
    for (uint8_t& value : glyph.coverage) value = BlendProduct[strength][value];
    return;
  }
  // At radius 1 the weights sum to 10, which gives 6553; with strength 512 a full pixel adds 50 to
  // each neighbour, so one beside a straight edge gets 150.
  const int64_t factor = strength * EdgeNormaliser(radius);
  spread(glyph, radius, [=](uint32_t s, uint32_t d, int32_t weight) {
    // At the upper limit even the faintest pixel is full.
    const uint32_t scale = static_cast<uint32_t>(std::min<int64_t>(weight * factor >> 8, 255 << 16));
    // The limit keeps s * scale within 32 bits, as 255 * 255 * 65536 is just below 2^32.
    return static_cast<uint8_t>(std::min(d + (s * scale >> 16), 255u));
  });
}

void OutlineMono(Glyph& glyph, int32_t radius) {
  if (glyph.empty() || radius == 0) return;
  spread(glyph, radius, [](uint8_t s, uint8_t d, int32_t) -> uint8_t { return s | d ? 255 : 0; });
}

void CropGlyph(Glyph& glyph, const Rect& area) {
  const Rect kept = Rect::at(glyph.origin.x, glyph.origin.y, glyph.width, glyph.height).intersected(area);
  if (kept.empty()) {
    // Even a blank moves the pen, so the advance stays.
    glyph = {glyph.origin, glyph.advance};
    return;
  }
  const auto width = static_cast<int32_t>(kept.width()), height = static_cast<int32_t>(kept.height());
  std::vector<uint8_t> coverage;
  for (int32_t y = 0; y < height; ++y) {
    const auto row = glyph.coverage.begin() + size_t(kept.top - glyph.origin.y + y) * glyph.width;
    coverage.insert(coverage.end(), row + (kept.left - glyph.origin.x), row + (kept.right - glyph.origin.x));
  }
  glyph = {{kept.left, kept.top}, glyph.advance, width, height, std::move(coverage)};
}

}  // namespace vn
