// Surfaces that draw with the graphics-operations library, as they do in a game.
#include <gtest/gtest.h>

#include "display/images/graphics_library.h"
#include "display/pictures.h"

namespace vn {
namespace {

class LibraryDrawing : public testing::Test {
 protected:
  LibraryDrawing() { SetActiveGraphicsLibrary(library_.get()); }
  ~LibraryDrawing() override { SetActiveGraphicsLibrary(nullptr); }

  // A member is created before the constructor's body and destroyed after the destructor's, so the
  // active pointer is set to a finished object and cleared while that object still exists.
  std::unique_ptr<GraphicsLibrary> library_{GetLibrary()};
};

// All operations that the library takes over.
int draw(int operation, DibSurface& surface, DibSurface& source, Point at, const Size* size, const Rect* rect,
         uint8_t opacity, int32_t angle) {
  const uint8_t r = opacity;
  switch (operation) {
    case 0:
      return surface.AlphaBlt(&source, at.x, at.y, rect);
    case 1:
      return surface.AlphaBltScaled(&source, size, at.x, at.y, rect);
    case 2:
      return surface.BltScaled(&source, size, at.x, at.y, rect);
    case 3:
      return surface.OpacityBlt(&source, opacity, at.x, at.y, rect);
    case 4:
      return surface.OpacityBltScaled(&source, opacity, size, at.x, at.y, rect);
    case 5:
      return surface.AddBlt(&source, opacity, at.x, at.y, rect);
    case 6:
      return surface.AlphaBltOpacity(0, &source, opacity, at.x, at.y, rect);
    case 7:
      return surface.AlphaBltOpacityScaled(0, &source, opacity, size, at.x, at.y, rect);
    case 8:
      return surface.BlendBlt3(&source, opacity, at.x, at.y, rect);
    case 9:
      return surface.BlendBlt3Scaled(&source, opacity, size, at.x, at.y, rect);
    case 10:
      return surface.FillColor(r, r, r, opacity, rect);
    case 11:
      return surface.BltRotated(&source, 4, at.x, at.y, angle, 90000, rect);
    default:
      return surface.BltRotatedInverse(&source, 0, at.x, at.y, angle, 40000, opacity, rect);
  }
}
// Must be the highest case in draw plus one for the default: a smaller number leaves operations
// out, a larger one repeats the last. The 13000 rounds below give each operation 1000 turns.
constexpr int kOperations = 13;

TEST_F(LibraryDrawing, StaysInsideTheClipAndMarksWhatItChanged) {
  Dice dice(51);
  for (int round = 0; round < 13000; ++round) {
    DibSurface surface, other;
    makeRandom(surface, 24, 20, 32, dice);
    makeRandom(other, dice.number(1, 20), dice.number(1, 20), 32, dice);
    const Rect clip = dice.rect(24, 20), rect = dice.rect(20, 20);
    surface.SetClipRect(&clip);
    // Zero and negative sizes occur here, so the code that draw returns is ignored; the pixels and
    // the marks alone are judged.
    const Size size{dice.number(-3, 40), dice.number(-3, 40)};
    const std::vector<uint32_t> before = pixelsOf(surface);
    // In about one round of five the surface is drawn onto itself, where reading and writing can
    // overlap.
    DibSurface& source = dice.chance(20) ? surface : other;
    draw(round % kOperations, surface, source, {dice.number(-25, 25), dice.number(-25, 25)},
         dice.chance(80) ? &size : nullptr, dice.chance(50) ? &rect : nullptr, static_cast<uint8_t>(dice.word()),
         dice.number(0, 511));
    const std::vector<uint32_t> after = pixelsOf(surface);
    // The list runs row by row, so i = 50 is the pixel at x = 2, y = 2.
    for (int32_t i = 0; i < 24 * 20; ++i) {
      ASSERT_TRUE(after[i] == before[i] || surface.GetClipRect().contains(Point{i % 24, i / 24}))
          << "operation " << round % kOperations;
    }
    ASSERT_TRUE(changesAreMarked(surface, before)) << "operation " << round % kOperations;
  }
}

// The stage redraws changed rectangles alone: they must fit the rest without a seam.
TEST_F(LibraryDrawing, PartsFitTogether) {
  Dice dice(52);
  for (int round = 0; round < 13000; ++round) {
    const int operation = round % kOperations;
    DibSurface whole, parts, source;
    makeRandom(whole, 24, 20, 32, dice);
    // parts needs the same pixels as whole at the start, since blending mixes in what is already
    // there.
    parts.CreateLike(&whole, 0);
    makeRandom(source, dice.number(2, 20), dice.number(2, 20), 32, dice);
    const Point at{dice.number(-12, 20), dice.number(-12, 20)};
    const Size size{dice.number(1, 40), dice.number(1, 40)};
    const uint8_t opacity = static_cast<uint8_t>(dice.word());
    const int32_t angle = dice.number(0, 511);
    EXPECT_EQ(draw(operation, whole, source, at, &size, nullptr, opacity, angle), 0);
    // The three rectangles cover the 24 by 20 pixels exactly once: 168 + 143 + 169 = 480. With an
    // overlap a blend would be applied twice, with a gap old pixels would remain.
    for (const Rect& part : {Rect{0, 0, 24, 7}, {0, 7, 11, 20}, {11, 7, 24, 20}}) {
      parts.SetClipRect(&part);
      EXPECT_EQ(draw(operation, parts, source, at, &size, nullptr, opacity, angle), 0);
    }
    ASSERT_EQ(pixelsOf(whole), pixelsOf(parts)) << "operation " << operation << " round " << round;
  }
}

TEST_F(LibraryDrawing, QuarterTurnsKeepEveryPixel) {
  constexpr int32_t kWidth = 6, kHeight = 4, kAt = 20;
  DibSurface source;
  source.Create(kWidth, kHeight, 32, 0);
  source.setHasAlpha(true);
  // Colours count from 1 to 24, so each pixel can be told from the others and from the empty
  // background.
  for (int32_t i = 0; i < kWidth * kHeight; ++i) source.SetPixel(i % kWidth, i / kWidth, 0xFF000001 + i);
  const auto pixel = [&](int32_t x, int32_t y) { return source.GetPixel(x, y); };
  for (int32_t turns = 0; turns < 8; ++turns) {
    DibSurface surface;
    surface.Create(40, 40, 32, kWithRegion);
    // 512 steps make a full turn, so 128 is a quarter; turns 4 to 7 repeat the angles with the
    // inverse call.
    const int32_t angle = turns % 4 * 128;
    const int code = turns < 4 ? surface.BltRotated(&source, 0, kAt, kAt, angle, 65536)
                               : surface.BltRotatedInverse(&source, 0, kAt, kAt, angle, 65536, 255);
    ASSERT_EQ(code, 0);
    for (int32_t y = 0; y < 40; ++y) {
      for (int32_t x = 0; x < 40; ++x) {
        const int32_t dx = x - kAt, dy = y - kAt;
        // Leads from a target pixel back to its source. After one quarter the target (20, 19) has
        // dx = 0 and dy = -1, which gives source (0, 0). The -1 is needed because the first pixel
        // above or left of the anchor has the offset -1, not 0.
        const Point from[] = {{dx, dy}, {-1 - dy, dx}, {-1 - dx, -1 - dy}, {dy, -1 - dx}};  // turned to the left
        const Point at = from[turns % 4];
        const uint32_t wanted = source.GetFullRect().contains(at) ? pixel(at.x, at.y) & 0xFFFFFF : 0;
        ASSERT_EQ(surface.GetPixel(x, y) & 0xFFFFFF, wanted) << turns << ": " << x << ", " << y;
      }
    }
  }
}

TEST_F(LibraryDrawing, NothingVisibleIsNoFailure) {
  DibSurface surface, source;
  surface.Create(8, 8, 32, kWithRegion);
  source.Create(4, 4, 32, 0);
  const Size size{5, 5};
  for (int operation = 0; operation < kOperations; ++operation) {
    const Rect outside{20, 20, 24, 24};
    // A fill has no position, so a rectangle outside of the surface takes its place.
    const Rect* rect = operation == 10 ? &outside : nullptr;
    EXPECT_EQ(draw(operation, surface, source, {50, 50}, &size, rect, 100, 5), 0) << operation;
  }
  // Here the source does lie on the surface, but opacity 0 draws nothing and so must mark nothing.
  EXPECT_EQ(surface.AlphaBltOpacity(0, &source, 0, 0, 0), 0);
  EXPECT_FALSE(surface.changed());
}

}  // namespace
}  // namespace vn
