/*
 * Compares cross-fades and rule transitions with a plain calculation for each pixel, in all three
 * alpha modes. The function faded gives the mixed pixel for one weight; the tests add the cases
 * where a source pixel has to arrive unchanged. Colour-only and additive results must match
 * exactly, straight alpha may differ by 1 in a channel. Cutting at the borders and refused
 * arguments are checked separately.
 */
#include <cmath>

#include "pixelops/picture.h"
#include "pixelops/reference.h"

namespace vn {
namespace {

using reference::mix;

// The weight, 0 to 255, is the share of b. Colour-only mode writes an alpha of 0, and additive
// mode treats alpha like a colour.
uint32_t faded(AlphaMode mode, uint32_t a, uint32_t b, int weight) {
  const auto linear = [=](int s, int d) { return mix(d, s, weight); };
  if (mode == AlphaMode::kColorOnly) return reference::pixelOf(b, a, 0, linear);
  if (mode == AlphaMode::kAdditive) return reference::pixelOf(b, a, linear(b >> 24, a >> 24), linear);
  // Lifts 128..255 to 129..256, so that 255 means b alone.
  const int o = weight > 127 ? weight + 1 : weight;
  // Straight colours count by their alpha as well as by the weight. If b is fully transparent, the
  // colour stays that of a and only the alpha falls, from 255 to 155 at weight 100. Where both are
  // transparent, the share is 0 instead of 0 / 0.
  const double first = (a >> 24) * (256 - o), second = (b >> 24) * o;
  const double share = first + second > 0 ? second / (first + second) : 0;
  return reference::pixelOf(b, a, mix(a >> 24, b >> 24, o),
                            [=](int s, int d) { return int(std::lround(d + (s - d) * share)); });
}

constexpr AlphaMode kModes[] = {AlphaMode::kColorOnly, AlphaMode::kStraight, AlphaMode::kAdditive};

TEST(CrossFade, MixesTwoPictures) {
  Picture first(90, 20), second(90, 20);
  for (const AlphaMode mode : kModes) {
    for (int opacity = 0; opacity < 256; ++opacity) {
      Picture target(90, 20);
      const auto drawn = library().CrossFadeRect(target, first, second, opacity, mode, {}, {}, {}, {});
      ASSERT_EQ(drawn.result, 0);
      ASSERT_EQ(drawn.changed, target.GetFullRect());
      // Pixels lie without gaps between rows, so x alone may run through the whole picture.
      for (int32_t i = 0; i < 90 * 20; ++i) {
        const uint32_t a = first.at(i, 0), b = second.at(i, 0);
        // Both ends are plain copies, alpha included. Calculated at 255, the mix would stop 1/256
        // short of b, and colour-only mode would clear the alpha.
        const uint32_t expected = opacity == 0 ? a : opacity == 255 ? b : faded(mode, a, b, opacity);
        ASSERT_LE(difference(target.at(i, 0), expected), mode == AlphaMode::kStraight ? 1 : 0)
            << std::hex << a << " and " << b << std::dec << " at " << opacity << " in mode " << int(mode);
      }
    }
  }
}

TEST(CrossFade, CutsAllPicturesAlike) {
  Picture first(50, 40), second(30, 40);
  const Picture before(60, 50);
  Picture after = before;
  const auto drawn =
      library().CrossFadeRect(after, first, second, 100, AlphaMode::kAdditive, {-10, 5}, {40, 100}, {2, 0}, {4, -3});
  // Ten columns fall off the left, so the pictures start at x 12 and 14, and the second has 30 -
  // 14 = 16 left. Its origin of -3 skips three rows: drawing begins at y 8 with row 3 of the first
  // picture, whose 37 remaining rows end at 45.
  ASSERT_EQ(drawn.changed, (Rect{0, 8, 16, 45}));
  expectUntouchedOutside(before, after, drawn.changed);
  // With those origins, target 3, 9 shows 12 + 3, 3 + 1 of the first picture and 14 + 3, 0 + 1 of
  // the second.
  EXPECT_EQ(after.at(3, 9), faded(AlphaMode::kAdditive, first.at(15, 4), second.at(17, 1), 100));
  EXPECT_EQ(library().CrossFadeRect(after, first, second, 100, AlphaMode::kAdditive, {60, 0}, {}, {}, {}).result, -1);
  // The most negative position must be cut away without overflowing.
  EXPECT_EQ(
      library().CrossFadeRect(after, first, second, 0, AlphaMode::kAdditive, {INT32_MIN, 0}, {5, 5}, {}, {}).result,
      -1);
  EXPECT_EQ(library().CrossFadeRect(after, first, second, 9, AlphaMode(3), {}, {}, {}, {}).changed, Rect{});
}

TEST(RuleTransition, ShowsTheSecondPictureWhereTheRuleIsDark) {
  Picture first(256, 3), second(256, 3), rule(256, 3, 8);
  // The value wraps at 256, so each of the three rows runs from 0 to 255.
  for (int32_t i = 0; i < 256 * 3; ++i) rule.at8(i, 0) = i;
  for (const AlphaMode mode : kModes) {
    for (const int vagueness : {0, 1, 64, 511, 512, 600}) {
      for (const int phase : {0, 1, 128, 254, 255}) {
        Picture target(256, 3);
        const auto drawn =
            library().RuleTransitionRect(target, first, second, rule, phase, vagueness, mode, {}, {}, {}, {}, {});
        ASSERT_EQ(drawn.changed, target.GetFullRect());
        // Rule values below scaled - vagueness show the second picture, those from scaled on the
        // first, and the band between fades. Phase 128 with vagueness 64 gives 160 and a band from
        // 96; rule 128 in its middle gets the weight 255 - 127 = 128.
        const int scaled = phase * (vagueness + 256) >> 8;
        for (int32_t i = 0; i < 256 * 3; ++i) {
          const int r = i % 256;
          const uint32_t a = first.at(i, 0), b = second.at(i, 0);
          // With a vagueness of 0 the first two cases cover every rule value, so the division is
          // never reached.
          const int weight = r < scaled - vagueness ? 255
                             : r >= scaled          ? 0
                                           : std::clamp(255 + (scaled - vagueness - r) * 255 / vagueness, 0, 255);
          uint32_t expected = faded(mode, a, b, weight);
          // Below a vagueness of 512, pixels outside the band are copied unchanged; from 512 on
          // they go through the mix even at weight 0 or 255. Hence both 511 and 512 are tried.
          if (phase == 0 || (vagueness < 512 && r >= scaled)) expected = a;
          // Must come after the line above: at phase 255 and vagueness 0, scaled is 255 and rule
          // 255 would still pick the first picture, but the last phase shows the second
          // everywhere.
          if (phase == 255 || (phase != 0 && vagueness < 512 && r < scaled - vagueness)) expected = b;
          ASSERT_LE(difference(target.at(i, 0), expected), mode == AlphaMode::kStraight ? 1 : 0)
              << "rule " << r << ", phase " << phase << ", vagueness " << vagueness << ", mode " << int(mode);
        }
      }
    }
  }
  EXPECT_EQ(
      library().RuleTransitionRect(first, first, second, second, 9, 9, AlphaMode::kAdditive, {}, {}, {}, {}, {}).result,
      -1)
      << "a rule has 8 bits";
}

}  // namespace
}  // namespace vn
