/*
 * Computes a picture of 64 by 64 pixels, one pixel at a time, without any image file. Each shape
 * is a rounded rectangle whose coverage serves as its share in the blend, so edges come out smooth
 * and later shapes lie over earlier ones. The outermost shape colours nothing and gives the
 * opacity.
 */
#include "app/icon.h"

#include <algorithm>
#include <cmath>

namespace vn {

namespace {

constexpr int32_t kSide = 64;

// A rectangle with round corners; how much of the pixel it covers, 0 to 1.
float covers(const Rect& rect, float radius, int32_t x, int32_t y) {
  const float px = static_cast<float>(x) + 0.5F, py = static_cast<float>(y) + 0.5F;
  // Distance to the rectangle shrunk by the radius, which may be at most half the shorter side, or
  // the clamp's limits cross. The moon, 15 wide with radius 7.5, shrinks to one point and becomes
  // a circle.
  const float dx = px - std::clamp(px, static_cast<float>(rect.left) + radius, static_cast<float>(rect.right) - radius);
  const float dy = py - std::clamp(py, static_cast<float>(rect.top) + radius, static_cast<float>(rect.bottom) - radius);
  return std::clamp(radius + 0.5F - std::sqrt(dx * dx + dy * dy), 0.0F, 1.0F);
}

}  // namespace

// An evening sky, and in front of it a window with text.
CursorImage makeIcon() {
  CursorImage icon{.size = {kSide, kSide}, .hotSpot = {}, .pixels = {}};
  constexpr Rect kFrame{2, 2, 62, 62}, kMoon{38, 9, 53, 24}, kPage{8, 34, 56, 56};
  constexpr Rect kLines[] = {{13, 39, 50, 42}, {13, 45, 44, 48}, {13, 51, 28, 53}};
  for (int32_t y = 0; y < kSide; ++y) {
    for (int32_t x = 0; x < kSide; ++x) {
      const float down = static_cast<float>(y) / kSide;
      float color[] = {40 + 150 * down, 52 + 60 * down, 110 + 30 * down};
      const auto paint = [&](float share, float red, float green, float blue) {
        const float over[] = {red, green, blue};
        for (int i = 0; i < 3; ++i) color[i] += (over[i] - color[i]) * share;
      };
      paint(covers(kMoon, 7.5F, x, y), 255, 236, 190);
      // Less than full cover lets a little sky through.
      paint(covers(kPage, 4, x, y) * 0.92F, 250, 248, 244);
      for (const Rect& line : kLines) paint(covers(line, 1, x, y), 70, 76, 110);
      uint32_t pixel = static_cast<uint32_t>(255 * covers(kFrame, 12, x, y));
      for (const float channel : color) pixel = pixel << 8 | static_cast<uint32_t>(channel);
      icon.pixels.push_back(pixel);
    }
  }
  return icon;
}

}  // namespace vn
