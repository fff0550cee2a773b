// Where the game's picture lies in a larger or smaller client area, and how points go from one to the other.
#pragma once

#include <optional>

#include "base/rect.h"

namespace vn {

// As large as it fits with its own shape, in the middle; empty when one of the two is.
Rect placePicture(Size picture, Size client);
// Nothing outside of the picture, or when it has no place.
std::optional<Point> toPicture(Point client, Size picture, const Rect& place);
Point toClient(Point pixel, Size picture, const Rect& place);            // the middle of the pixel
Rect toClientArea(const Rect& pixels, Size picture, const Rect& place);  // as it stands while there is no picture

// A hand that clicks may have moved the pointer from one to the other: nobody has gone anywhere with it.
bool isSamePlace(Point a, Point b);

}  // namespace vn
