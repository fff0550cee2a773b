// What the layers of a scene do to their pictures: tints, mirrors, blurs. Pages share a picture until one changes it.
#pragma once

#include <cstdint>
#include <memory>

#include "display/images/dib_surface.h"

namespace vn {

class DrawStage;

// From its pixel `at` on; null: the page's colour. Pictures that are smaller than the page turn about its middle, too.
void showBackground(DrawStage& page, DibSurface* image, Point at);

// Takes a copy when somebody else holds the picture too.
void makeOwn(std::shared_ptr<DibSurface>& image);

// 1 without colours, 2 in brown, 3 inverted, 5 in the evening, 6 at night; others darken.
void applyColorFilter(DibSurface& image, int mode);
constexpr bool changesBackgrounds(int filter) { return filter <= 4; }  // the others only people
// A second filter is refused, but inverting twice takes the first one back.
constexpr bool filterAllowed(int applied, int mode) { return mode == 0 || applied == 0 || (applied == 3 && mode == 3); }

// Each turns its flag.
void mirrorImage(DibSurface& image, bool x, uint8_t& mirroredX, bool y, uint8_t& mirroredY);

void drawBands(DibSurface& image);  // black, above and below

uint8_t blurImage(DibSurface& image, int radius);  // the radius that it took: at least 1

// Scales come from short texts, and records keep them as floats: the number that the text meant.
double scaleOf(float recorded);

}  // namespace vn
