/*
 * Checks the set of rectangles that have to be redrawn. Rectangles go in by AddRect(), which
 * leaves out empty ones, joins neighbours and cuts overlaps, and Coalesce() may afterwards join
 * more. Fixed examples show the exact lists, then random ones are compared with a plain grid of
 * cells, so that the result covers the same area, each cell once and in order.
 */
#include "display/images/dirty_region.h"

#include <gtest/gtest.h>

#include <vector>

#include "display/pictures.h"

namespace vn {
namespace {

std::vector<Rect> added(std::initializer_list<Rect> rects, bool coalesce = false) {
  DirtyRegion region;
  for (const Rect& rect : rects) region.AddRect(rect);
  if (coalesce) region.Coalesce();
  return {region.begin(), region.end()};
}

TEST(DirtyRegion, MergesCutsAndOrders) {
  using Rects = std::vector<Rect>;
  // The first has no width and the second has its right edge left of its left edge; both count as
  // empty.
  EXPECT_EQ(added({{5, 5, 5, 9}, {9, 9, 3, 12}}), Rects{});
  EXPECT_EQ(added({{0, 0, 10, 10}, {0, 0, 10, 10}, {2, 3, 4, 5}}), (Rects{{0, 0, 10, 10}}));
  EXPECT_EQ(added({{0, 0, 10, 10}, {10, 0, 20, 10}}), (Rects{{0, 0, 20, 10}}));
  EXPECT_EQ(added({{10, 0, 20, 10}, {0, 0, 10, 10}}), (Rects{{0, 0, 20, 10}}));
  // The last one closes the gap and must join with both sides.
  EXPECT_EQ(added({{0, 0, 10, 10}, {20, 0, 30, 10}, {10, 0, 20, 10}}), (Rects{{0, 0, 30, 10}}));
  // The earlier rectangle is cut at y = 5 and the later one stays whole: 50 + 25 + 100 cells are
  // the 200 of both less the 25 they share.
  EXPECT_EQ(added({{0, 0, 10, 10}, {5, 5, 15, 15}}), (Rects{{0, 0, 10, 5}, {0, 5, 5, 10}, {5, 5, 15, 15}}));
  EXPECT_EQ(added({{4, 4, 6, 6}, {0, 0, 10, 10}}), (Rects{{0, 0, 10, 10}}));
  EXPECT_EQ(added({{0, 0, 10, 5}, {0, 5, 10, 10}}, true), (Rects{{0, 0, 10, 10}}));
  EXPECT_EQ(added({{0, 0, 4, 10}, {4, 2, 8, 10}, {4, 0, 8, 2}}, true), (Rects{{0, 0, 8, 10}}));
}

// Covers exactly what was added, without overlaps and in order, also after coalescing.
TEST(DirtyRegion, CoversWhatWasAdded) {
  constexpr int kSide = 24;
  Dice dice(1);
  for (int round = 0; round < 4000; ++round) {
    DirtyRegion region;
    std::vector<int> wanted(kSide * kSide);
    Rect bounds;
    for (int count = dice.number(1, 14); count > 0; --count) {
      const int32_t x = dice.number(0, kSide - 1), y = dice.number(0, kSide - 1);
      // The right and bottom edges may equal x and y, so empty rectangles are tried as well.
      const Rect rect{x, y, dice.number(x, kSide), dice.number(y, kSide)};
      region.AddRect(rect);
      // An empty rectangle must not widen the bounds, even though it has a position.
      if (!rect.empty()) bounds = bounds.united(rect);
      for (int32_t row = rect.top; row < rect.bottom; ++row) {
        for (int32_t column = rect.left; column < rect.right; ++column) wanted[row * kSide + column] = 1;
      }
    }
    EXPECT_EQ(region.bounds(), bounds);
    for (const bool coalesced : {false, true}) {
      if (coalesced) region.Coalesce();
      // Cells are counted rather than marked: an overlap gives 2 and differs from the 1 in wanted.
      std::vector<int> covered(kSide * kSide);
      Rect last{-1, -1, 0, 0};
      for (const Rect& rect : region) {
        ASSERT_FALSE(rect.empty());
        // Rectangles are sorted by top, then by left.
        ASSERT_TRUE(last.top < rect.top || (last.top == rect.top && last.left < rect.left));
        last = rect;
        for (int32_t row = rect.top; row < rect.bottom; ++row) {
          for (int32_t column = rect.left; column < rect.right; ++column) ++covered[row * kSide + column];
        }
      }
      ASSERT_EQ(covered, wanted) << "round " << round << (coalesced ? " coalesced" : "");
    }
  }
}

TEST(DirtyRegion, ForgetsWhenCleared) {
  DirtyRegion region;
  region.AddRect({1, 2, 3, 4});
  region.Clear();
  EXPECT_TRUE(region.empty());
  EXPECT_EQ(region.bounds(), Rect());
}

}  // namespace
}  // namespace vn
