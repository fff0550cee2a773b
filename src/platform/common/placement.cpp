#include "platform/placement.h"

#include <cstdlib>

namespace vn {

Rect placePicture(Size picture, Size client) {
  if (picture.width < 1 || picture.height < 1 || client.width < 1 || client.height < 1) return {};
  int64_t width = client.width, height = client.height;
  if (width * picture.height > height * picture.width) {
    width = picture.width * height / picture.height;
  } else {
    height = picture.height * width / picture.width;
  }
  return Rect::at((client.width - width) / 2, (client.height - height) / 2, width, height);
}

std::optional<Point> toPicture(Point client, Size picture, const Rect& place) {
  if (!place.contains(client)) return std::nullopt;
  return Point{static_cast<int32_t>((int64_t{client.x} - place.left) * picture.width / place.width()),
               static_cast<int32_t>((int64_t{client.y} - place.top) * picture.height / place.height())};
}

Point toClient(Point pixel, Size picture, const Rect& place) {
  if (picture.width < 1 || picture.height < 1) return {place.left, place.top};
  return {clampTo32(place.left + (2 * int64_t{pixel.x} + 1) * place.width() / (2 * picture.width)),
          clampTo32(place.top + (2 * int64_t{pixel.y} + 1) * place.height() / (2 * picture.height))};
}

Rect toClientArea(const Rect& pixels, Size picture, const Rect& place) {
  if (place.empty()) return pixels;
  const auto x = [&](int64_t at) { return place.left + at * place.width() / picture.width; };
  const auto y = [&](int64_t at) { return place.top + at * place.height() / picture.height; };
  return Rect::at(x(pixels.left), y(pixels.top), x(pixels.right) - x(pixels.left), y(pixels.bottom) - y(pixels.top));
}

bool isSamePlace(Point a, Point b) {
  constexpr int32_t kClicks = 32;
  return std::abs(a.x - b.x) <= kClicks && std::abs(a.y - b.y) <= kClicks;
}

}  // namespace vn
