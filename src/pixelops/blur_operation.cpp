// Box blur in place. Sums of whole columns move down with the window, so that the cost does not grow with the box.
#include <new>
#include <vector>

#include "pixelops/operations.h"
#include "pixelops/rows.h"

namespace vn {

namespace {

Drawn<bool> BoxBlurRect(EngineBitmap& bitmap, int32_t xExtent, int32_t yExtent, const Rect* area, bool weighted) try {
  constexpr int64_t LargestBox = 0xFFFFFF;  // pixels whose sum still fits into 32 bits
  const PixelArea picture = pixelsOf(bitmap, 32);
  const Rect part = clippedArea(bitmap, area);
  if (!picture.pixels || part.empty()) return {false, {}};
  const int64_t reachX = std::abs(int64_t{xExtent}), reachY = std::abs(int64_t{yExtent});
  if (reachX == 0 && reachY == 0) return {true, {}};
  if (2 * reachX + 1 > LargestBox / (2 * reachY + 1)) return {false, {}};

  const auto moveSums = columnSums(weighted);
  const auto average = boxAverage(weighted);
  const int64_t left = std::max<int64_t>(part.left - reachX, 0);
  const int64_t right = std::min<int64_t>(part.right + reachX, picture.width);
  const int32_t columns = static_cast<int32_t>(right - left);
  std::vector<uint32_t> sums(4 * (right - left + 1));  // the last column stays 0 and stands for all outside
  const auto column = [&](int64_t x) { return &sums[4 * ((x < left || x > right ? right : x) - left)]; };
  const auto row = [&](int64_t y) { return y >= 0 && y < picture.height ? pixelAt(picture, left, y) : nullptr; };
  for (int64_t y = std::max<int64_t>(part.top - reachY, 0); y <= part.top + reachY && y < picture.height; ++y) {
    moveSums(sums.data(), row(y), nullptr, columns);
  }

  // Blurred rows wait here until no window needs the original any more.
  const int64_t lines = std::min(reachY + 1, part.height()), width = part.width();
  std::vector<uint32_t> waiting(lines * width);
  const auto line = [&](int64_t y) { return &waiting[(y - part.top) % lines * width]; };
  const auto writeBack = [&](int64_t y) { std::copy_n(line(y), width, pixelAt(picture, part.left, y)); };

  for (int64_t y = part.top; y < part.bottom; ++y) {
    if (y - lines >= part.top) writeBack(y - lines);
    const int64_t rows = std::min<int64_t>(y + reachY + 1, picture.height) - std::max<int64_t>(y - reachY, 0);
    uint32_t running[4] = {};
    for (int64_t x = std::max<int64_t>(part.left - reachX, 0); x <= part.left + reachX && x < picture.width; ++x) {
      for (int c = 0; c < 4; ++c) running[c] += column(x)[c];
    }
    for (int64_t x = part.left, count = 1; x < part.right; x += count) {
      // Windows that the bitmap's edges cut change their size from pixel to pixel, all others go in one run.
      const int64_t first = std::max<int64_t>(x - reachX, 0), end = std::min<int64_t>(x + reachX + 1, picture.width);
      count = end - first == 2 * reachX + 1 ? std::min<int64_t>(part.right, picture.width - reachX) - x : 1;
      average(line(y) + (x - part.left), running, column(x + reachX + 1), column(x - reachX),
              static_cast<uint32_t>((end - first) * rows), static_cast<int32_t>(count));
    }
    if (y + 1 < part.bottom) moveSums(sums.data(), row(y + reachY + 1), row(y - reachY), columns);
  }
  for (int64_t y = part.bottom - lines; y < part.bottom; ++y) writeBack(y);
  return {true, part};
} catch (const std::bad_alloc&) {
  return {false, {}};
}

}  // namespace

void addBlur(GraphicsLibrary& library) { library.BoxBlurRect = BoxBlurRect; }

}  // namespace vn
