// What several pictures of the station share: the umbrellas that it lends, the tags with their numbers, its wall.
#pragma once

#include <string_view>

#include "paper.h"

namespace vn::demo {

// The ten, from the first nail to the last.
struct Lent {
  Color cloth, handle;
};
extern const Lent kLent[10];

// Folded, and hanging by its handle from `at`; 240 long at size 1.
void paintFolded(Canvas& canvas, Vec at, double size, const Lent& umbrella, double tilt = 0);
// Open, the red one: its tip at (0, -292), its rim between x -92 and 92.
void paintOpen(Group& umbrella, Color light);
void paintTag(Canvas& canvas, Vec at, double width, double height, std::u32string_view letters, double size,
              double thickness);

// The planks of the waiting room, with or without the floor below them.
void paintWall(Canvas& canvas, bool floor = true);

}  // namespace vn::demo
