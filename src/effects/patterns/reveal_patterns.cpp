/*
 * Reveals the picture in small blocks, chosen by chance, by a fixed order or by their place. The
 * patterns walk the picture row by row through forBlocks or revealBlocks and leave it to
 * PatternPieces to cut blocks that stick out at the edges. Progress arrives here as 1 to 255,
 * because DrawTransitionFrame deals with both ends itself.
 */
#include "effects/patterns/pattern_families.h"

namespace vn::patterns {

// One generator for the whole program, returned by reference so that SteadyBlocks can exchange its
// state and put it back.
SubtractiveRandom& generator() {
  static SubtractiveRandom own(1);
  return own;
}

namespace {

uint32_t randomByte() { return randomNumber() & 255; }

template <class Work>
void forBlocks(const PatternPieces& pieces, int32_t width, int32_t height, Work work) {
  for (int32_t y = 0; y < pieces.height; y += height) {
    for (int32_t x = 0; x < pieces.width; x += width) work(x, y);
  }
}

// Neighbours that are chosen together are drawn in one piece.
template <class Test>
void revealBlocks(PatternPieces& pieces, int32_t width, int32_t height, Test chosen) {
  for (int32_t y = 0; y < pieces.height; y += height) {
    int32_t begin = 0;  // of those that wait
    for (int32_t x = 0; x < pieces.width; x += width) {
      // Asked exactly once for each block and in a fixed order, so equal random numbers fall to
      // the same blocks in every frame. With blocks of 4, if 0 and 4 are chosen and 8 is not, one
      // piece from 0 to 8 is drawn and the next may begin at 12.
      if (chosen(x, y)) continue;
      if (begin < x) pieces.drawInPlace({begin, y, x, y + height});
      begin = x + width;
    }
    if (begin < pieces.width) pieces.drawInPlace({begin, y, pieces.width, y + height});
  }
}

}  // namespace

void BlockScatter(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const uint32_t spread = progress < 128 ? 10 : progress < 200 ? 6 : progress < 230 ? 4 : 2;
  const auto neighbour = [&](int32_t place, int32_t size, int32_t extent) {
    const int32_t moved = place + static_cast<int32_t>(randomNumber() % spread);
    // A block that would read past the end stays where it is: with an extent of 12, place 4 and
    // size 4, a step of 4 gives 8, but a step of 5 would end at 13 and gives 4 again.
    return moved + std::min(size, extent - place) > extent ? place : moved;
  };
  forBlocks(pieces, 4, 2, [&](int32_t x, int32_t y) {
    if (randomByte() <= static_cast<uint32_t>(progress)) return pieces.drawInPlace({x, y, x + 4, y + 2});
    const int32_t fromX = neighbour(x, 4, pieces.width), fromY = neighbour(y, 2, pieces.height);
    pieces.draw({fromX, fromY, fromX + 4, fromY + 2}, x, y);
  });
}

// From an edge, a soft front moves over the picture.
void BlockDissolve(PatternPieces& pieces, int32_t progress, int32_t edge, int32_t) {
  const int32_t width = pieces.width, height = pieces.height;
  const auto chance = [&](int32_t x, int32_t y) -> int64_t {
    // Runs from -254 to 254. From the top with a height of 100, row 0 has 253 + front: -1 at
    // progress 1, so nothing shows yet, and 253 at progress 128, when the bottom row has just 0.
    const int64_t front = 2 * progress - 256;
    switch (edge) {
      case kFromTop:
        return int64_t{height - 1 - y} * 256 / height + front;
      case kFromBottom:
        return int64_t{y} * 256 / height + front;
      case kFromLeft:
        return int64_t{width - 1 - x} * 256 / width + front;
      case kFromRight:
        return int64_t{x} * 256 / width + front;
      default:
        return progress;
    }
  };
  // The comparison is made in signed 64 bits, so a negative chance is never met.
  revealBlocks(pieces, 4, 2, [&](int32_t x, int32_t y) { return randomByte() <= chance(x, y); });
}

void RadialDissolve(PatternPieces& pieces, int32_t progress, int32_t, int32_t) {
  const int64_t reach = (int64_t{pieces.width} + pieces.height) * progress >> 8;
  revealBlocks(pieces, 2, 2, [&](int32_t x, int32_t y) {
    // Twice the distance from the centre, compared without its root.
    const int64_t dx = int64_t{2} * x - pieces.width, dy = int64_t{2} * y - pieces.height;
    // The random byte draws the edge in by up to 255 half pixels, which makes it soft. Without the
    // test for > 0, the square of a negative value would let blocks in.
    const int64_t within = reach - randomByte() + 1;
    return within > 0 && dx * dx + dy * dy < within * within;
  });
}

void SquareGrid(PatternPieces& pieces, int32_t progress, int32_t cell, int32_t) {
  // With cells of 8, progress 100 gives squares of 3; below 32 there is nothing to draw.
  const int32_t side = progress * cell >> 8;
  if (side == 0) return;
  forBlocks(pieces, cell, cell, [&](int32_t x, int32_t y) { pieces.drawInPlace({x, y, x + side, y + side}); });
}

// Of every 4 x 4 blocks one after the other appears, along a spiral.
void SpiralDither(PatternPieces& pieces, int32_t progress, int32_t block, int32_t outward) {
  // The step at which each block appears: the first table winds inwards from a corner, the second
  // outwards from the middle. Progress >> 4 gives steps 0 to 15, so all blocks are there from 240
  // on.
  static constexpr uint8_t kOrder[2][4][4] = {{{0, 1, 2, 3}, {11, 12, 13, 4}, {10, 15, 14, 5}, {9, 8, 7, 6}},
                                              {{6, 7, 8, 9}, {5, 0, 1, 10}, {4, 3, 2, 11}, {15, 14, 13, 12}}};
  revealBlocks(pieces, block, block,
               [&](int32_t x, int32_t y) { return kOrder[outward][y / block % 4][x / block % 4] <= progress >> 4; });
}

// Each cell's part of the picture rises into it from below, after a delay of its own.
void RisingCells(PatternPieces& pieces, int32_t progress, int32_t cell, int32_t) {
  forBlocks(pieces, cell, cell, [&](int32_t x, int32_t y) {
    const int32_t delay = noiseBytes()[((x >> 3) + 13 * y) & 255] >> 1;
    // With a cell of 8, delay 64 and progress 96, 160 * 8 >> 7 is 10, so 2 rows show: the top two
    // of the part, landing on the cell's last two. A cell is full once delay and progress reach
    // 256.
    const int32_t shown = std::min(((delay + progress) * cell >> 7) - cell, cell);
    if (shown > 0) pieces.draw({x, y, x + cell, y + shown}, x, y + cell - shown);
  });
}

}  // namespace vn::patterns
